#include "tools/pagepreview/TestHostile.h"

namespace {

constexpr int kMillion = kIsInstrumented ? 100'000 : 1'000'000;

const std::string kPages = "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n";
const std::string kPage = "3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] /Contents 4 0 R >> endobj\n";
const std::string kContent = "4 0 obj << /Length @ >> stream\n0 0 5 5 re f\nendstream endobj\n";
const std::string kTrailer = "trailer << /Root 1 0 R >>\n";

// A document of these objects and a catalog with the given entries.
std::string Document(const std::string& objects, const std::string& catalog = "/Pages 2 0 R") {
    return GMakeTestPdf("1 0 obj << /Type /Catalog " + catalog + " >> endobj\n" + objects + kTrailer);
}

// Ten digits in the text become the place of another text.
std::string PointTo(std::string pdf, const std::string& digits, const std::string& target) {
    std::string place = std::to_string(pdf.find(target));
    place.insert(0, 10 - place.size(), '0');
    return pdf.replace(pdf.find(digits), 10, place);
}

// The document again, with a cross-reference stream as object 9 that says more about it.
std::string WithXRefStream(const std::string& entries, const std::string& data, const std::string& objects = "") {
    std::string pdf = Document(kPages + kPage + kContent + objects +
                               "9 0 obj << /Type /XRef /Root 1 0 R /Prev 1111111111 /Length @ " + entries +
                               " >> stream\n" + data + "\nendstream endobj\n");
    pdf = PointTo(pdf, "1111111111", "xref\n");
    return pdf + "startxref\n" + std::to_string(pdf.find("9 0 obj")) + "\n%%EOF\n";
}

std::string ContentOf(const std::string& object) {
    return Document(kPages + kPage + "4 0 obj " + object + " endobj\n");
}

const HostileCase kStructures[] = {
    // References
    {"TableBeforeItself", 0,
     [] {
         const std::string pdf = GMakeTestPdf("1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n" + kPages + kPage +
                                              kContent + "trailer << /Root 1 0 R /Prev 1111111111 >>\n");
         return PointTo(pdf, "1111111111", "xref\n");
     }},
    {"ObjectStreamsInOneAnother", 0,
     [] {
         return WithXRefStream("/Size 10 /W [1 1 1] /Index [6 2]", {2, 7, 0, 2, 6, 0});
     }},
    {"ContentInAnObjectStreamThatNeedsIt", 1,
     [] {
         return WithXRefStream("/Size 10 /W [1 1 1] /Index [4 1]", {2, 6, 0},
                               "6 0 obj << /Type /ObjStm /N 4 0 R /First 4 0 R /Length 4 0 R >> stream\n4 0 5\n"
                               "endstream endobj\n");
     }},
    {"EntriesOfNegativeWidth", 0, [] { return WithXRefStream("/Size 10 /W [-5 2 5] /Index [0 9]", "abcdefgh"); }},
    {"EntriesWithoutWidth", 0, [] { return WithXRefStream("/Size 10 /W [0 0 0] /Index [0 2147483647]", "abcdefgh"); }},
    {"EntriesForImpossibleNumbers", 0,
     [] { return WithXRefStream("/Size 2147483647 /W [1 2 1] /Index [2147483640 99 -5 9]", "abcdefghijkl"); }},
    {"AHundredMillionEntries", 1,
     [] {
         return WithXRefStream("/Size 200000000 /W [1 0 0] /Filter /FlateDecode",
                               Deflate(std::string(100'000'000, '\1')));
     }},
    {"ObjectsThatAreThemselves", 0,
     [] { return Document(kPages + kPage + "4 0 obj 5 0 R endobj 5 0 obj 4 0 R endobj 6 0 obj 6 0 R endobj\n"); }},
    {"LengthIsTheStreamItself", 0, [] { return ContentOf("<< /Length 4 0 R >> stream\n0 0 5 5 re f\nendstream"); }},
    {"NegativeLength", 0, [] { return ContentOf("<< /Length -99 >> stream\n0 0 5 5 re f\nendstream"); }},
    {"EndlessLength", 0, [] { return ContentOf("<< /Length 2147483647 >> stream\n0 0 5 5 re f\nendstream"); }},
    {"AnObjectOfTenMillionArrays", 1,
     [] { return Document(kPages + kPage + kContent, "/Pages 2 0 R /A [" + Repeat("[]", 10'000'000) + "]"); }},
    {"NestedArraysInAnObject", 1,
     [] { return Document(kPages + kPage + kContent, "/Pages 2 0 R /A " + Repeat("[", kMillion)); }},
    {"NestedDictionariesWithoutATable", 1,
     [] { return "%PDF-1.4\n" + Repeat("1 0 obj << /A ", kMillion) + "startxref 7"; }},
    {"AMillionEmptyObjects", 1, [] { return "%PDF-1.4\n" + Repeat("1 0 obj ", kMillion); }},

    // Pages
    {"NoPages", 1, [] { return Document("2 0 obj << /Type /Pages /Kids [] /Count 0 >> endobj\n"); }},
    {"PagesInThemselves", 1,
     [] { return Document("2 0 obj << /Type /Pages /Kids [2 0 R 2 0 R] /Count 5 /Parent 2 0 R >> endobj\n"); }},
    {"PageIsItsOwnParent", 0,
     [] { return Document(kPages + "3 0 obj << /Type /Page /Parent 3 0 R /Contents 4 0 R >> endobj\n" + kContent); }},
    {"WrongCounts", 0,
     [] {
         return Document("2 0 obj << /Type /Pages /Kids [5 0 R 3 0 R] /Count -2147483648 >> endobj\n" + kPage +
                         kContent +
                         "5 0 obj << /Type /Pages /Kids [null 7] /Count 2147483647 /Parent 2 0 R >> endobj\n");
     }},
    {"AThousandLevelsOfPages", 1,
     [] {
         std::string objects = "2 0 obj << /Type /Pages /Kids [10 0 R] /Count 1 >> endobj\n";
         for (int i = 10; i < 10'000; ++i) {
             objects += std::to_string(i) + " 0 obj << /Type /Pages /Count 1 /Kids [" + std::to_string(i + 1) +
                        " 0 R] >> endobj\n";
         }
         return Document(objects);
     }},
    {"DamagedAnnotations", 0,
     [] {
         return PageWith("", "", "5 0 obj << /Type /Annot /Subtype /Stamp /AP << /N 7 >> >> endobj\n",
                         "/Annots [null 99 0 R 5 0 R << /Subtype /Link >> 5 (text) [] << /Rect [0 0 9 9] >>]");
     }},

    // Streams
    {"AHundredThousandFilters", 0,
     [] {
         return ContentOf("<< /Length @ /Filter [" + Repeat("/ASCIIHexDecode ", 100'000) +
                          "] >> stream\n00\nendstream");
     }},
    {"UnknownPredictor", 0,
     [] {
         return ContentOf(
             "<< /Length @ /Filter [/FlateDecode /FlateDecode] /DecodeParms [<< /Predictor 99 >> "
             "<< /Predictor 15 /Colors 2147483647 /BitsPerComponent 0 /Columns -1 >>] >> stream\n" +
             Deflate(Deflate("0 0 5 5 re f")) + "\nendstream");
     }},
    {"ContentOfManyGigabytes", 0,
     [] {
         return ContentOf("<< /Length @ /Filter [/FlateDecode /FlateDecode /FlateDecode] >> stream\n" +
                          Deflate(Deflate(Deflate(Repeat("0 0 5 5 re f\n", 20 * kMillion)))) + "\nendstream");
     }},
    {"ContentFromAnotherFile", 0,
     [] { return ContentOf("<< /Length 0 /F (/etc/hostname) /FFilter [] >> stream\n\nendstream"); }},
    {"ContentFromADevice", 0, [] { return ContentOf("<< /Length 0 /F (/dev/zero) >> stream\n\nendstream"); }},
    {"ManyContents", 0,
     [] {
         return Document(kPages + "3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] /Contents [" +
                         Repeat("4 0 R ", kMillion / 5) + "] >> endobj\n" + kContent);
     }},

    // Encryption
    {"EncryptedByNonsense", 1,
     [] {
         return GMakeTestPdf(
             "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n" + kPages + kPage + kContent +
             "trailer << /Root 1 0 R /ID [()] /Encrypt << /Filter /Standard /V 4 /R 4 /Length -8 /O (a) "
             "/U () /P 4294967292 /CF << /StdCF << /CFM /AESV2 /Length 0 >> >> /StmF /StdCF >> >>\n");
     }},
    {"EncryptionDescribesItself", 1,
     [] {
         return GMakeTestPdf("1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n" + kPages + kPage + kContent +
                             "5 0 obj 5 0 R endobj trailer << /Root 1 0 R /Encrypt 5 0 R >>\n");
     }},
};

}  // namespace

using HostileStructure = HostileFiles;
TEST_P(HostileStructure, EndsSoon) {
    Check();
}
INSTANTIATE_TEST_SUITE_P(Structure, HostileStructure, testing::ValuesIn(kStructures), NameOfCase);

#ifndef G_POOL_IS_MALLOC  // the sanitizers can't live with a limit
// Three inline images of 170 MB. With time to spare, so that it is the memory that ends it.
TEST_F(TestPreview, MemoryEndsBelow512MB) {
    const std::string image = "BI /W 17000 /H 10000 /BPC 8 /CS /G ID " + std::string(170'000'000, 'a') + " EI\n";
    const std::string page = "3 0 obj << /Type /Page /Contents [4 0 R 4 0 R 4 0 R] >> endobj\n";
    const std::string objects = "4 0 obj " + DeflatedStream(image) + " endobj\n";
    seconds_ = 30;
    const Result result = Preview(Write("a.pdf", Document(kPages + page + objects)), At("out.jpg"));
    EXPECT_LT(result.megabytes, 512);
    EXPECT_EQ(result.code, 1);
    EXPECT_EQ(result.output, "Processing a.pdf\n    Exception on page 0: Out of memory:\n");
}
#endif
