#include "foundation/GLanguageFiles.h"

#include <vector>

#include "foundation/GASCIIEncoding.h"
#include "foundation/GStringFileReader.h"
#include "platform/GFileSystem.h"
#include "platform/GFileSystemIterator.h"

namespace {

struct State {
    GLanguageFiles files;
    std::vector<GPathName> read;
};

State& GetState() {
    static auto* state = new State;
    return *state;
}

bool IsNumber(const GBuffer& text) {
    for (char c : text.GetView()) {
        if (c < '0' || c > '9') return false;
    }
    return !text.IsEmpty();
}

void ReadOnce(const GPathName& file) {
    std::vector<GPathName>& read = GetState().read;
    for (const GPathName& known : read) {
        if (known == file) return;
    }
    read.push_back(file);
    GStringFileReader(file).Read();
}

}  // namespace

void GSetLanguageFiles(const GLanguageFiles& files) { GetState() = {files, {}}; }

void GReadLanguageFiles(const GString& language) {
    const GLanguageFiles& files = GetState().files;
    if (files.folder.IsEmpty() || !GFileSystem::IsExistingFolder(files.folder)) return;
    for (GFileSystemIterator i(files.folder, kItemFiles, 0); i.GetCurrent(); i.Next()) {
        if (GIsLanguageFile(*i.GetCurrent(), files, language)) ReadOnce(*i.GetCurrent());
    }
}

void GReadAllLanguageFiles() {
    if (GetState().files.listForAvailableLanguages) GReadLanguageFiles(GString());
}

bool GIsLanguageFile(const GPathName& file, const GLanguageFiles& files, const GString& language) {
    if (!file.GetExtension().IsEqualNoCase("lng")) return false;
    GString name = file.GetBaseName();
    GString id = language;
    name.MakeUpper();
    id.MakeUpper();
    int32_t prefixLength = files.prefix.GetCharCount();
    if (name.GetCharCount() < prefixLength + files.versionDigits + id.GetCharCount()) return false;
    if (name.Substring(0, prefixLength) != files.prefix || name.Find(id) < 0) return false;
    GBuffer version = name.Substring(prefixLength, files.versionDigits).EncodeToBuffer(GASCIIEncoding::GetGlobal());
    int32_t number = version.ToLong();
    return IsNumber(version) && number >= files.lowestVersion && number <= files.highestVersion;
}
