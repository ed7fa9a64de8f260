#include <cstdio>
#include <filesystem>
#include <string>

#include "foundation/GException.h"
#include "foundation/GPlatformEncoding.h"
#include "foundation/GString.h"
#include "model/document/GODocument.h"
#include "model/document/GOErrorReporter.h"
#include "model/document/GOPage.h"
#include "platform/GPathName.h"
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
    const int result = PrintPage(arguments[1], count > 2 ? std::atoi(arguments[2]) : 0);
    GOErrorReporter::Set(nullptr);
    GOVTerminate();
    return result;
}
