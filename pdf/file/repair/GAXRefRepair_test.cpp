#include "pdf/file/repair/GAXRefRepair.h"

#include <gmock/gmock.h>

#include <map>

#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/streams/GOutStream.h"
#include "foundation/text/GString.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/file/reading/GAXRef.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

namespace {

class TextOutStream : public GOutStream {
  public:
    int32_t Write(const GBuffer& bytes) override {
        text += bytes.GetView();
        return bytes.GetLength();
    }
    std::string text;
};

// The text of every object, with the data of streams. The streams that hold the file's structure are left out.
std::map<int, std::string> ReadObjects(std::string_view bytes, bool writable = false) {
    GAInitialize();
    std::map<int, std::string> objects;
    {
        const GTestFile file(bytes);
        const GADoc doc = GADocFactory::Get()->OpenDocument(file.GetPath(), GBuffer(), writable);
        const int last = static_cast<int>(static_cast<GADocNativeImp*>(doc.GetImp())->GetXRef().GetMaxObjectNumber());
        for (int number = 1; number <= last; ++number) {
            const GAObject object = doc.GetImp()->GetObject(number);
            if (object.IsNull()) continue;
            TextOutStream out;
            if (object.GetType() == GAType::Stream) {
                if (object.ToStream().GetDict().Has(GNameKey("Type"))) continue;
                GBuffer data;
                object.ToStream().GetData(data);
                out.Write(data);
            } else {
                object.GetImp()->AsNative()->WriteObject(out, nullptr, nullptr);
            }
            objects[number] = out.text;
        }
        objects[0] = doc.GetCatalog().GetName(GNameKey("Type")).GetName().GetCString();
        doc.Close();
    }
    GATerminate();
    return objects;
}

std::string Replace(std::string text, std::string_view what, std::string_view by) {
    for (size_t at = text.find(what); at != std::string::npos; at = text.find(what, at + by.size()))
        text.replace(at, what.size(), by);
    return text;
}

std::string ClearOffsets(std::string file) {
    constexpr std::string_view kInUse = " 00000 n ";
    for (size_t at = file.find(kInUse); at != std::string::npos; at = file.find(kInUse, at + 1))
        file.replace(at - 10, 10, 10, '0');
    return file;
}

using Damage = std::string (*)(const std::string& file);
const Damage kDamages[] = {
    [](const std::string& file) { return Replace(file, "startxref", ""); },
    [](const std::string& file) { return Replace(file, "startxref\n", "startxref\n9"); },
    [](const std::string& file) { return Replace(file, "startxref\n", "startxref\n12 "); },
    [](const std::string& file) { return std::string(500, 'x') + file; },
    [](const std::string& file) { return ClearOffsets(file); },
    [](const std::string& file) { return Replace(file, "%PDF-1.7\n", "%PDF-1.7\n% what lies behind has moved\n"); },
    // Without some of its sections.
    [](const std::string& file) { return Replace(Replace(file, "xref\n0 1", "xxxx\n0 1"), "/XRef", "/xxxx"); },
};

TEST(GAXRefRepair, DamagedFilesHaveTheObjectsOfTheSoundOne) {
    const char text[] = R"(
        1 0 obj << /Type /Catalog /Pages 2 0 R /Old true >> endobj
        2 0 obj << /Kids [3 0 R] /Count 1 >> endobj
        3 0 obj << /Contents 4 0 R >> endobj
        4 0 obj << /Length @ >> stream
7 0 obj is only data
endstream endobj
        5 0 obj (to be changed) endobj
        trailer << /Root 1 0 R >>
        1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
        5 0 obj (changed) endobj
        trailer << /Root 1 0 R >>)";
    for (const GTestXRef form : {GTestXRef::Table, GTestXRef::Stream}) {
        const std::string file = GMakeTestPdf(text, form);
        const auto sound = ReadObjects(file);
        EXPECT_EQ(sound.size(), 6u);
        for (const Damage& damage : kDamages) {
            for (const bool writable : {false, true})
                EXPECT_EQ(ReadObjects(damage(file), writable), sound) << "damage " << &damage - kDamages;
        }
    }
}

std::string GetOpeningFailure(std::string_view bytes) {
    try {
        ReadObjects(bytes);
        return "";
    } catch (const GException& exception) {
        const std::string text = exception.GetFullMessageText().EncodeToBuffer(GUTF8Encoding::GetGlobal()).GetCString();
        GATerminate();
        return text;
    }
}

TEST(GAXRefRepair, ObjectsThatCanNotBeReadAreReported) {
    const std::string catalog = "%PDF-1.4\n1 0 obj<</Type/Catalog>>endobj\n";
    EXPECT_EQ(GetOpeningFailure(catalog + "2 3 obj <</A 1 endobj\n"),
              "Corrupt PDF: Invalid object (2, 3) was found at file offset 40: Corrupt PDF: Parser error");
    EXPECT_EQ(GetOpeningFailure(catalog + "trailer <</A 1 endobj\n"),
              "Corrupt PDF: Invalid trailer was found at offset 40: Corrupt PDF: Parser error");
}

TEST(GAXRefRepair, FindsWhatIsLeft) {
    const std::string catalog = "%PDF-1.4\n1 0 obj<</Type/Catalog>>endobj\n";
    const struct {
        const char* what;
        std::string rest;
        const char* second;
    } cases[] = {
        {"a download that broke off", "2 0 obj(two)endobj 3 0 obj<</A(", "(two)"},
        {"the last version counts", "2 0 obj(one)endobj 2 0 obj(two)endobj", "(two)"},
        {"a length that is too large", "4 0 obj<</Type/X/Length 99>>stream\nx\nendstream endobj 2 0 obj(two)endobj",
         "(two)"},
        {"a length that leads back", "2 0 obj(two)endobj 4 0 obj<</Type/X/Length -40>>stream\nx\nendstream endobj",
         "(two)"},
        {"a length in another object", "4 0 obj<</Type/X/Length 5 0 R>>stream\nx\nendstream endobj 2 0 obj(two)",
         "(two)"},
        {"no ends at all", "3 0 obj 7 4 0 obj[1 0 R] 2 0 obj(two)", "(two)"},
        {"stray words", "2 0 obj<</A /Arial Unicode>>endobj", "<< /A /Arial\r>>"},
    };
    for (const auto& c : cases) {
        auto objects = ReadObjects(catalog + c.rest);
        EXPECT_EQ(objects[0], "Catalog") << c.what;
        EXPECT_THAT(objects[2], testing::HasSubstr(c.second)) << c.what;
    }
}

TEST(GAXRefRepair, FindsTheCatalogInAnObjectStream) {
    std::string file = GMakeTestPdf(
        "1 0 obj << /A 2 0 R >> endobj 2 0 obj << /Type /Catalog >> endobj 3 0 obj (three) endobj trailer << >>",
        GTestXRef::Stream);
    file.resize(file.find("/Type /XRef"));
    const auto objects = ReadObjects(file);
    EXPECT_EQ(objects.at(0), "Catalog");
    EXPECT_EQ(objects.size(), 4u);
}

TEST(GAXRefRepair, FindsPagesThatAreListedWithAFalseGeneration) {
    std::string file = GMakeTestPdf(
        "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj 2 0 obj << /Kids [] >> endobj trailer << /Root 1 0 R >>");
    file.replace(file.rfind("00000 n"), 5, "00002");
    EXPECT_TRUE(ReadObjects(file).contains(2));
}

TEST(GAXRefRepair, OneBadObjectReadsAsNull) {
    // The cross-reference is sound, so the others don't suffer.
    const std::string file = GMakeTestPdf(
        "1 0 obj << /Type /Catalog >> endobj 2 0 obj << /A >> endobj 3 0 obj (three) endobj trailer << /Root 1 0 R >>");
    const auto objects = ReadObjects(file);
    EXPECT_FALSE(objects.contains(2));
    EXPECT_TRUE(objects.contains(3));
}

}  // namespace
