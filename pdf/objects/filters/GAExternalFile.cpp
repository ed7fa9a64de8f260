#include "pdf/objects/filters/GAExternalFile.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "foundation/encodings/GUTF8Encoding.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/files/GFileInStream.h"
#include "platform/system/PUNIXSystemException.h"

namespace {

std::string GetName(const GAObject& value) {
    static const GNameKey kF("F"), kFS("FS"), kEF("EF"), kUnix("Unix");
    GAObject name = value;
    if (value.GetType() == GAType::Dict) {
        const GADict dict = value.ToDict();
        if (dict.Has(kEF)) throw GASimpleException(kGAErrorEmbeddedFile);
        if (const GAObject system = dict.Get(kFS); system.GetType() == GAType::Name) {
            if (system.ToName().EqualsText("URL")) throw GASimpleException(kGAErrorURLFile);
            return {};
        }
        name = dict.Get(kF);
        if (name.GetType() != GAType::String) name = dict.Get(kUnix);
    }
    if (name.GetType() != GAType::String) return {};
    GBuffer text;
    name.ToString().GetText().Encode(text, GUTF8Encoding::GetGlobal());
    return std::string(text.GetView());
}

// The file that the name leads to, if it lies in the folder; otherwise an empty path.
std::filesystem::path FindInFolder(const std::filesystem::path& folder, const std::string& name) {
    std::error_code error;
    const std::filesystem::path file = std::filesystem::canonical(folder / name, error);
    if (error || !std::filesystem::is_regular_file(file, error)) return {};
    const auto [end, rest] = std::mismatch(folder.begin(), folder.end(), file.begin(), file.end());
    return end == folder.end() ? file : std::filesystem::path();
}

}  // namespace

std::unique_ptr<GInStream> GAOpenExternalFile(const GAObject& value, const GADoc& doc) {
    std::string name = GetName(value);
    if (!GADocFactory::Get()->ReadsOtherFiles()) throw GAExLowLevelNative(kGAErrorExternalFile);
    std::error_code error;
    const auto folder = std::filesystem::canonical(doc.GetPathName().GetParent().GetSystemPath(), error);
    if (name.empty() || error) throw GAExLowLevelNative(kGAErrorExternalFile);
    std::filesystem::path file = FindInFolder(folder, name);
    if (file.empty()) {
        // Old files write the folders of a path as a Mac did.
        std::replace(name.begin(), name.end(), ':', '/');
        name.erase(0, name.find_first_not_of('/'));
        file = FindInFolder(folder, name);
    }
    if (file.empty()) throw GAExLowLevelNative(kGAErrorExternalFile);
    try {
        return std::make_unique<GFileInStream>(GPathName(file.c_str()));
    } catch (const PUNIXSystemException& failure) {
        // To someone who may not read it, it is missing.
        if (failure.GetErrorNumber() == EACCES) throw GAExLowLevelNative(kGAErrorExternalFile);
        throw;
    }
}
