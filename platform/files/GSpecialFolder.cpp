#include "platform/files/GSpecialFolder.h"

#include "foundation/GMutex.h"
#include "foundation/containers/GHashMap.h"
#include "platform/files/GFileSystem.h"
#include "platform/system/PUNIXFileSystem.h"

// The desktop's own conventions say where programs keep settings and data: in the folders that the XDG variables name,
// or else in fixed ones under the user's home.
namespace {

GPathName FindUserFolder(const char* variable, const char* underHome) {
    const GPathName named = PUNIXFileSystem::GetFolderFromEnvironment(variable);
    const GPathName folder = named.IsEmpty() ? PUNIXFileSystem::GetHome().Combine(underHome) : named;
    if (!folder.IsRelative() && !GFileSystem::IsExistingFolder(folder)) GFileSystem::CreateFolder(folder);
    return folder;
}

GPathName FindFolder(int32_t id) {
    switch (id) {
        case kFolderSystem:
        case kFolderSystem2:
            return "/usr";
        case kFolderTemporary:
            return "/tmp";
        case kFolderLocalPreferences:
            return "/etc";
        case kFolderUserPreferences:
            return FindUserFolder("XDG_CONFIG_HOME", ".config");
        case kFolderUserSupport:
            return FindUserFolder("XDG_DATA_HOME", ".local/share");
        case kFolderExecutable:
        case kFolderModule:
            return GFileSystem::GetExecutablePath();
        case kFolderResources:
            return GFileSystem::GetExecutablePath().GetParent().Combine("Resources");
        case kFolderCMaps:
            return GSpecialFolder(kFolderResources).Combine("CMap");
        case kFolderFontMetrics:
            return GSpecialFolder(kFolderResources).Combine("FontMetrics");
        case kFolderLanguages:
            return GSpecialFolder(kFolderResources).Combine("lng");
        case kFolderICCProfiles:
            return GSpecialFolder(kFolderResources).Combine("ICC");
        case kFolderXML:
            return GSpecialFolder(kFolderResources).Combine("xml");
        case kFolderArtwork:
            return GSpecialFolder(kFolderResources).Combine("Artwork");
        case kFolderMakerLocalPreferences:
            return GSpecialFolder(kFolderLocalPreferences).Combine("Tessary Prefs Folder");
        case kFolderMakerUserPreferences:
            return GSpecialFolder(kFolderUserPreferences).Combine("Tessary Prefs Folder");
        case kFolderMakerUserSupport:
            return GSpecialFolder(kFolderUserSupport).Combine("Tessary");
        default:
            return {};
    }
}

struct Cache {
    GMutex mutex;
    GHashMap<int32_t, GPathName> folders;
};

Cache& GetCache() {
    static Cache* const cache = new Cache;
    return *cache;
}

}  // namespace

GPathName GSpecialFolder(int32_t id) {
    Cache& cache = GetCache();
    const GMutexLock lock(cache.mutex);
    if (const GPathName* known = cache.folders.Find(id)) return *known;
    const GPathName folder = FindFolder(id);
    cache.folders.Put(id, folder);
    return folder;
}

void GClearSpecialFolders() {
    const GMutexLock lock(GetCache().mutex);
    GetCache().folders.Clear();
}
