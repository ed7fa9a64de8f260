#pragma once

#include <memory>
#include <vector>

#include "fonts/access/finding/GFParsedStreamManager.h"

class GFFileManager;

// Knows where installed fonts and CMaps are found. The program pushes the folders that it brings; what is pushed last
// is asked first.
class GOFontManager {
  public:
    // Null while the object model is stopped.
    static GOFontManager* Get();
    // Counted: the first makes the manager, the last destroys it.
    static void Initialize();
    static void Terminate();

    GOFontManager();
    ~GOFontManager();

    // Finds nothing until something is pushed.
    GFParsedStreamManager& GetParsedStreamManager();

    // Stand-alone: what was pushed before isn't asked.
    void PushFileManager(std::unique_ptr<GFFileManager> files, bool standAlone);
    void PopFileManager();

  private:
    struct Level {
        std::unique_ptr<GFParsedStreamManager> files;
        // The files and those below; null for a stand-alone level.
        std::unique_ptr<GFParsedStreamManager> combined;
    };

    int32_t starts_ = 0;
    GFParsedStreamManager nothing_;
    std::vector<Level> levels_;
};
