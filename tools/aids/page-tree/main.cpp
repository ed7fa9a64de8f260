#include <cstdio>
#include <filesystem>
#include <string>

#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/messages/GException.h"
#include "foundation/text/GString.h"
#include "model/document/GODocument.h"
#include "model/document/errors/GOErrorReporter.h"
#include "model/document/pages/GOPage.h"
#include "platform/files/GPathName.h"
#include "tools/aids/GAidFonts.h"
#include "visitors/GOErrorReporterConsole.h"
#include "visitors/GOVModule.h"
#include "visitors/GOVPrintTree.h"

// page-tree FILE [PAGE]: prints what a page consists of; pages are counted from 0.

static int PrintPage(const char* path, int32_t index) {
    try {
        GODocument document{GPathName(std::filesystem::absolute(path).c_str())};
        std::string tree;
        GOVPrintTree printer(tree);
        document.GetPage(index)->Accept(printer);
        std::fputs(tree.c_str(), stdout);
        return 0;
    } catch (GException& exception) {
        std::printf("%s\n", exception.GetFullMessageText().EncodeToBuffer(GPlatformEncoding::GetSystem()).GetCString());
        return 1;
    }
}

int main(int count, char** arguments) {
    if (count < 2 || !GOVInitialize()) return 2;
    GOErrorReporter::Set(std::make_unique<GOErrorReporterConsole>());
    GSetUpAidFonts();
    const int result = PrintPage(arguments[1], count > 2 ? std::atoi(arguments[2]) : 0);
    GOErrorReporter::Set(nullptr);
    GOVTerminate();
    return result;
}
