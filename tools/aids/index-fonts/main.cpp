// index-fonts CACHE FOLDER...: describes the fonts and CMaps in the folders, so that pagepreview finds them by name
// without opening them all.

#include <cstdio>

#include "fonts/access/GFModule.h"
#include "fonts/access/finding/GFFileManager.h"

int main(int argc, char** argv) {
    if (argc < 3) {
        std::fprintf(stderr, "usage: index-fonts CACHE FOLDER...\n");
        return 2;
    }
    if (!GFInitialize()) return 1;
    const GPathName cache(argv[1]);
    bool isWritten = false;
    {
        GFFileManager files;
        files.UseCache(cache, false);
        for (int i = 2; i < argc; ++i) files.AddFolder(argv[i]);
        isWritten = files.Update();
    }
    GFTerminate();
    if (!isWritten) std::fprintf(stderr, "index-fonts: can't write %s\n", argv[1]);
    return isWritten ? 0 : 1;
}
