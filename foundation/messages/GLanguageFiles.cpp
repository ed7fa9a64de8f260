#include "foundation/messages/GLanguageFiles.h"

#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/messages/GStringFileReader.h"
#include "foundation/messages/GStringTables.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/GFileSystemIterator.h"

namespace {

GLanguageFiles& GetFiles() {
    static auto* files = new GLanguageFiles;
    return *files;
}

bool IsNumber(const GBuffer& text) {
    for (char c : text.GetView()) {
        if (c < '0' || c > '9') return false;
    }
    return !text.IsEmpty();
}

}  // namespace

GLanguageList& GLanguageList::GetGlobal() {
    static auto* list = new GLanguageList;
    return *list;
}

const GLanguageList::Entry& GLanguageList::FindOrAdd(const GPathName& file) {
    for (const Entry& entry : entries_) {
        if (entry.file == file) return entry;
    }
    // Looking for texts below may lead here again.
    Entry& entry = entries_.emplace_back(Entry{file, {}, {}, {}});
    GStringFileReader reader(file);
    reader.Read();
    entry.language = reader.GetLanguage();
    GFindStringForLanguage(entry.language, kMessageNameInRomanScript, entry.nameInRomanScript);
    GFindStringForLanguage(entry.language, kMessageNameInJapaneseScript, entry.nameInJapaneseScript);
    return entry;
}

void GSetLanguageFiles(const GLanguageFiles& files) {
    GetFiles() = files;
    GLanguageList::GetGlobal().Clear();
}

void GReadLanguageFiles(const GString& language) {
    const GLanguageFiles& files = GetFiles();
    if (files.folder.IsEmpty() || !GFileSystem::IsExistingFolder(files.folder)) return;
    for (GFileSystemIterator i(files.folder, kItemFiles, 0); i.GetCurrent(); i.Next()) {
        if (GIsLanguageFile(*i.GetCurrent(), files, language)) GLanguageList::GetGlobal().FindOrAdd(*i.GetCurrent());
    }
}

void GReadAllLanguageFiles() {
    if (GetFiles().listForAvailableLanguages) GReadLanguageFiles(GString());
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
