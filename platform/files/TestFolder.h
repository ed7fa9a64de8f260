#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "foundation/GFoundation.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/messages/GException.h"
#include "platform/files/GPathName.h"

// A test with the foundation started and a folder of its own that disappears with it.
class TestFolder : public testing::Test {
  protected:
    TestFolder() {
        GFoundationInit();
        std::string name = (std::filesystem::temp_directory_path() / "test_XXXXXX").string();
        root_ = mkdtemp(name.data());
    }
    ~TestFolder() override {
        std::filesystem::remove_all(root_);
        GFoundationTerminate();
    }

    std::string GetRoot() const { return root_; }
    GPathName At(const std::string& name) const { return GPathName((root_ + "/" + name).c_str()); }
    GPathName Write(const std::string& name, const std::string& content = "") const {
        std::ofstream(root_ + "/" + name, std::ios::binary) << content;
        return At(name);
    }
    static std::string Read(const GPathName& path) {
        std::ifstream file(path.GetSystemPath(), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    size_t CountItems() const {
        return static_cast<size_t>(std::distance(std::filesystem::directory_iterator(root_), {}));
    }

  private:
    std::string root_;
};

// The code of the GException that the call throws, or 0.
template <class Call>
int32_t CodeThrownBy(Call call) {
    try {
        call();
    } catch (const GException& exception) {
        return exception.GetCode();
    }
    return 0;
}

inline std::string Text(const GString& text) {
    return GToUTF8(text);
}
inline std::string Text(const GPathName& path) {
    return path.GetSystemPath();
}
