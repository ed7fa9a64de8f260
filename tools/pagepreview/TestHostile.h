#pragma once

#include <zlib.h>

#include <functional>
#include <string>
#include <vector>

#include "pdf/file/GTestPdf.h"
#include "tools/pagepreview/TestPreview.h"

// A document that was made to hurt, the exit code that it must end with unless its picture is cut short, and
// words that tell what stopped it.
struct HostileCase {
    const char* name;
    int code;
    std::function<std::string()> make;
    const char* words = "";
};
inline void PrintTo(const HostileCase& hostile, std::ostream* out) {
    *out << hostile.name;
}

inline std::string NameOfCase(const testing::TestParamInfo<HostileCase>& info) {
    return info.param.name;
}

// Each document ends soon, in little memory, with a picture or with the line that tells why there is none. With KEEP
// in the environment, the documents are kept in the folder that it names.
class HostileFiles : public TestPreview, public testing::WithParamInterface<HostileCase> {
  protected:
    void Check() const {
        const std::string document = Write("hostile.pdf", GetParam().make());
        if (const char* folder = std::getenv("KEEP")) {
            std::filesystem::copy_file(document, std::string(folder) + "/" + GetParam().name + ".pdf",
                                       std::filesystem::copy_options::overwrite_existing);
        }
        const Result result = Preview(document, At("out.jpg"));
        std::printf("%6.2f s %5ld MB  %s\n", result.seconds, result.megabytes, GetParam().name);
        // Whether the work allowed lasts depends on the build and the machine.
        const bool isCutShort = result.output.ends_with("\nAction has been canceled\n");
        if (isCutShort) {
            EXPECT_EQ(result.output.find("canceled"), result.output.rfind("canceled")) << result.output.substr(0, 2000);
        }
        EXPECT_EQ(result.code, isCutShort ? 1 : GetParam().code) << result.output.substr(0, 2000);
        EXPECT_NE(result.output.find(GetParam().words), std::string::npos) << result.output.substr(0, 2000);
        if (!kIsInstrumented) {
            EXPECT_LT(result.seconds, 5);
            EXPECT_LT(result.megabytes, 512);
        }
        if (result.code == 0 || isCutShort) {
            const std::string picture = Read("out.jpg");
            EXPECT_TRUE(picture.starts_with("\xff\xd8") && picture.ends_with("\xff\xd9"));
        } else {
            EXPECT_NE(result.output.find("    Exception"), std::string::npos) << result.output.substr(0, 2000);
        }
    }
};

inline std::string Repeat(const std::string& text, int count) {
    std::string result;
    result.reserve(text.size() * static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) result += text;
    return result;
}

inline std::string Deflate(const std::string& data) {
    uLongf size = compressBound(data.size());
    std::string result(size, '\0');
    compress2(reinterpret_cast<Bytef*>(result.data()), &size, reinterpret_cast<const Bytef*>(data.data()), data.size(),
              9);
    result.resize(size);
    return result;
}

inline std::string DeflatedStream(const std::string& data, const std::string& entries = "") {
    return "<< /Filter /FlateDecode /Length @ " + entries + " >> stream\n" + Deflate(data) + "\nendstream";
}

// One page of 100 x 100 units; its content is object 4, and others begin at 5.
inline std::string PageWith(const std::string& content, const std::string& resources = "",
                            const std::string& objects = "", const std::string& entries = "") {
    return GMakeTestPdf(
        "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
        "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n"
        "3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 100 100] /Contents 4 0 R\n"
        "/Resources << " +
        resources + " >> " + entries +
        " >> endobj\n"
        "4 0 obj " +
        DeflatedStream("0 0.5 1 rg 0 0 50 100 re f\n" + content) + " endobj\n" + objects +
        "trailer << /Root 1 0 R >>\n");
}
