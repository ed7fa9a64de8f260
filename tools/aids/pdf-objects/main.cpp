// Shows what a PDF file holds: its trailer, the number of its pages, an object, or the content of a page.

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

#include "foundation/GGuards.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GInStream.h"
#include "foundation/streams/GOutStream.h"
#include "foundation/text/GString.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/reading/GAXRef.h"
#include "pdf/objects/GAObjectLayer.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/values/GAValues.h"

namespace {

constexpr char kUsage[] =
    "usage: pdf-objects FILE [trailer | pages | check | object NUMBER | data NUMBER | content PAGE] [PASSWORD]\n"
    "  data gives the decoded data of a stream; pages count from 1; check reads every object and stream.\n";

class StandardOutput : public GOutStream {
  public:
    int32_t Write(const GBuffer& bytes) override {
        return static_cast<int32_t>(fwrite(bytes.GetData(), 1, bytes.GetLength(), stdout));
    }
};

GBuffer GetText(const GException& exception) {
    return exception.GetFullMessageText().EncodeToBuffer(GUTF8Encoding::GetGlobal());
}

void Print(const GAObject& object) {
    StandardOutput out;
    object.GetImp()->AsNative()->WriteObject(out, nullptr, nullptr);
    putchar('\n');
}

// The leaves of the page tree, in order.
std::vector<GADict> FindPages(const GADoc& doc) {
    const GNameKey kKids("Kids");
    std::vector<GADict> pages;
    GVisitedSet<const GAObjectImp*> seen;
    std::vector<GAObject> open{doc.GetCatalog().Get(GNameKey("Pages"))};
    while (!open.empty()) {
        const GAObject node = open.back();
        open.pop_back();
        if (node.GetType() != GAType::Dict || !seen.Add(node.GetImp())) continue;
        const GAObject kids = node.ToDict().Get(kKids);
        if (kids.GetType() == GAType::Array) {
            for (int32_t i = kids.ToArray().GetCount(); i-- > 0;) open.push_back(kids.ToArray().Get(i));
        } else {
            pages.push_back(node.ToDict());
        }
    }
    return pages;
}

void PrintData(const GAObject& stream) {
    GBuffer data;
    GAReadUpToDamage(*stream.ToStream().GetStream(true), data);
    StandardOutput().Write(data);
}

void PrintContent(const GADict& page) {
    const GAObject contents = page.Get(GNameKey("Contents"));
    if (contents.GetType() == GAType::Stream) return PrintData(contents);
    if (contents.GetType() != GAType::Array) return;
    for (int32_t i = 0; i < contents.ToArray().GetCount(); ++i) {
        if (i > 0) putchar('\n');
        PrintData(contents.ToArray().Get(i));
    }
}

// Reads everything that the file holds, and tells how much of it can't be read.
void Check(const GADoc& doc) {
    int32_t objects = 0, streams = 0, failures = 0;
    const auto last = static_cast<int32_t>(static_cast<GADocNativeImp*>(doc.GetImp())->GetXRef().GetMaxObjectNumber());
    for (int32_t number = 1; number <= last; ++number) {
        try {
            const GAObject object = doc.GetImp()->GetObject(number);
            objects += object.IsNull() ? 0 : 1;
            if (object.GetType() != GAType::Stream) continue;
            ++streams;
            GBuffer data;
            object.ToStream().GetData(data);
        } catch (const GException& exception) {
            ++failures;
            fprintf(stderr, "%d: %s\n", number, GetText(exception).GetCString());
        }
    }
    printf("%d objects, %d streams, %d can't be read\n", objects, streams, failures);
}

void Run(const GADoc& doc, const char* command, int32_t number) {
    if (strcmp(command, "trailer") == 0) {
        Print(static_cast<GADocNativeImp*>(doc.GetImp())->GetNativeFactory().GetTrailer());
    } else if (strcmp(command, "pages") == 0) {
        printf("%zu\n", FindPages(doc).size());
    } else if (strcmp(command, "check") == 0) {
        Check(doc);
    } else if (strcmp(command, "object") == 0) {
        Print(doc.GetImp()->GetObject(number));
    } else if (strcmp(command, "data") == 0) {
        PrintData(doc.GetImp()->GetObject(number));
    } else if (strcmp(command, "content") == 0) {
        PrintContent(FindPages(doc).at(number - 1));
    }
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        fputs(kUsage, stderr);
        return 2;
    }
    const char* const command = argc > 2 ? argv[2] : "trailer";
    const bool hasNumber =
        strcmp(command, "object") == 0 || strcmp(command, "data") == 0 || strcmp(command, "content") == 0;
    const int32_t number = hasNumber && argc > 3 ? atoi(argv[3]) : 1;
    const int passwordAt = hasNumber ? 4 : 3;
    GAInitialize();
    int result = 0;
    try {
        char* const path = realpath(argv[1], nullptr);
        const GPathName name(path ? path : argv[1]);
        free(path);
        const GADoc doc = GADocFactory::Get()->OpenDocument(name, argc > passwordAt ? argv[passwordAt] : "", false);
        Run(doc, command, number);
        doc.Close();
    } catch (const GException& exception) {
        fprintf(stderr, "%s\n", GetText(exception).GetCString());
        result = 1;
    } catch (const std::exception& exception) {
        fprintf(stderr, "%s\n", exception.what());
        result = 1;
    }
    GATerminate();
    return result;
}
