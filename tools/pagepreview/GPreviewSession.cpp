#include "tools/pagepreview/GPreviewSession.h"

#include <sys/resource.h>

#include <csignal>
#include <memory>
#include <stdexcept>

#include "colour/management/GCColorManipulation.h"
#include "colour/management/GCICCProfileCache.h"
#include "fonts/access/GFFileManager.h"
#include "foundation/GException.h"
#include "foundation/GGuards.h"
#include "model/resources/GOFontManager.h"
#include "platform/GFileSystem.h"
#include "platform/GSpecialFolder.h"
#include "renderer/GprModule.h"
#include "tools/pagepreview/GPreviewJob.h"
#include "visitors/GOErrorReporterConsole.h"

namespace {

GPathName Resource(const char* relative) {
    return GSpecialFolder(kFolderResources).Combine(relative);
}

void SetUpFonts() {
    auto files = std::make_unique<GFFileManager>();
    files->UseCache(Resource("FontInfoCache"), true);
    GPathName folder = Resource("CMaps");
    files->AddFolder(folder);
    folder.SetBaseName("Fonts");
    files->AddFolder(folder);
    GOFontManager::Get()->PushFileManager(std::move(files), false);
}

struct GenericProfile {
    const char* file;
    GCColorFamily family;
    bool isTarget;  // also what colours are converted to
};

constexpr GenericProfile kProfiles[] = {
    {"Generic Gray Profile.icc", GCColorFamily::Gray, false},
    {"Generic RGB Profile.icc", GCColorFamily::RGB, true},
    {"Generic CMYK Profile.icc", GCColorFamily::CMYK, false},
    {"Generic Lab Profile.icc", GCColorFamily::Lab, false},
};

void ConfigureColorStack(GCColorManipulation& colors, bool otherObjects) {
    colors.SetEngineType(GCEngineType::LittleCMS);
    colors.SetRenderingIntent(0, otherObjects);
    colors.SetBlackPointCompensation(true);
    const GPathName folder = Resource("ICCProfiles/Generic");
    const GPathName xyz = folder.Combine("Generic XYZ Profile.icc");
    if (GFileSystem::IsFile(xyz)) colors.SetXYZProfile(GCICCProfileCache::Get()->GetProfileFromPath(xyz));
    for (const GenericProfile& profile : kProfiles) {
        const GPathName path = folder.Combine(profile.file);
        if (!GFileSystem::IsFile(path)) continue;
        for (const bool source : {true, false}) {
            if (!source && !profile.isTarget) continue;
            colors.SetDefaultProfilePath(profile.family, path, source, otherObjects);
            colors.SetDefaultProfileState(profile.family, source, GCProfileState::Set, otherObjects);
        }
    }
}

void SetUpColor() {
    GCInitColorManagement();
    GCColorManipulation& colors = *GCGetColorManipulation();
    colors.PushSettings();
    ConfigureColorStack(colors, false);
    ConfigureColorStack(colors, true);
}

}  // namespace

GPreviewSession::GPreviewSession() {
    if (!GprInitialize()) throw std::runtime_error("the renderer could not be started");
    GOErrorReporter::Set(std::make_unique<GOErrorReporterConsole>());
    SetUpFonts();
    SetUpColor();
}

void GPreviewSession::End() try {
    GCGetColorManipulation()->PopSettings();
    GCTermColorManagement();
    GOFontManager::Get()->PopFileManager();
    GOErrorReporter::Set(nullptr);
    GprTerminate();
} catch (const GException& exception) {
    GPrintException(exception);
}

// At the soft limit the system sends a signal, and goes on sending it.
void GPreviewSession::LimitTime() {
    std::signal(SIGXCPU, [](int) { GWorkBudget::Exhaust(); });
    rlimit limit{};
    if (getrlimit(RLIMIT_CPU, &limit) != 0 || limit.rlim_cur != RLIM_INFINITY) return;
    limit.rlim_cur = kMaxSeconds;
    setrlimit(RLIMIT_CPU, &limit);
}
