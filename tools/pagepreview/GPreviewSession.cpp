#include "tools/pagepreview/GPreviewSession.h"

#include <sys/resource.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <ctime>
#include <memory>
#include <stdexcept>

#include "colour/management/GCColorManipulation.h"
#include "colour/management/GCICCProfileCache.h"
#include "fonts/access/finding/GFFileManager.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/messages/GException.h"
#include "foundation/signals/GProgress.h"
#include "model/resources/fonts/GOFontManager.h"
#include "pdf/objects/document/GADocFactory.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/GSpecialFolder.h"
#include "renderer/GprModule.h"
#include "tools/pagepreview/GPreviewJob.h"
#include "visitors/GOErrorReporterConsole.h"

namespace {

GPathName Resource(const char* relative) {
    return GSpecialFolder(kFolderResources).Combine(relative);
}

void CheckResources() {
    const GPathName folder = GSpecialFolder(kFolderResources);
    if (GFileSystem::IsExistingFolder(folder)) return;
    throw std::runtime_error("the folder " + GToUTF8(folder.GetDisplayPath()) + " is missing");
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
    GCICCProfileCache& profiles = *GCICCProfileCache::Get();
    if (const auto xyz = profiles.FindProfileFromPath(folder.Combine("Generic XYZ Profile.icc"))) {
        colors.SetXYZProfile(xyz);
    }
    for (const GenericProfile& profile : kProfiles) {
        const GPathName path = folder.Combine(profile.file);
        if (!profiles.FindProfileFromPath(path)) continue;
        for (const bool source : {true, false}) {
            if (!source && !profile.isTarget) continue;
            colors.SetDefaultProfilePath(profile.family, path, source, otherObjects);
            colors.SetDefaultProfileState(profile.family, source, GCProfileState::Set, otherObjects);
        }
    }
}

void SetUpColor() {
    GCColorManipulation& colors = *GCGetColorManipulation();
    colors.PushSettings();
    ConfigureColorStack(colors, false);
    ConfigureColorStack(colors, true);
}

// A signal handler can't empty the buffer of the standard output, so no line may wait there.
void GiveUpAfter(rlim_t milliseconds) {
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::signal(SIGPROF, [](int) {
        constexpr std::string_view kLine = "    Exception: the document takes too long:\n";
        [[maybe_unused]] const ssize_t written = write(STDOUT_FILENO, kLine.data(), kLine.size());
        _exit(1);
    });
    const itimerval timer{
        {}, {static_cast<time_t>(milliseconds / 1000), static_cast<suseconds_t>(milliseconds % 1000 * 1000)}};
    setitimer(ITIMER_PROF, &timer, nullptr);
}

// Of the limit. To read a shape takes about as long as to paint it.
constexpr double kShareOfReading = 0.6;

// Asks for the time wherever a long operation could be cancelled. Then reading has no work left, but painting does.
class ReadingClock : public GProgressCenter {
  public:
    void Begin(double) override {
        if (isOver_ || static_cast<double>(std::clock()) < end_) return;
        isOver_ = true;
        try {
            GWorkBudget::SpendOperations(INT64_MAX);
        } catch (const GException&) {
            // Whoever reads on gets the same.
        }
    }
    void End() override {}
    void CheckAbort() override {}

  private:
    static double GetEnd() {
        rlimit limit{};
        if (getrlimit(RLIMIT_CPU, &limit) != 0) limit.rlim_cur = kMaxSeconds;
        return static_cast<double>(limit.rlim_cur) * kShareOfReading * CLOCKS_PER_SEC;
    }

    const double end_ = GetEnd();
    bool isOver_ = false;
};

}  // namespace

GReadingTime::GReadingTime() {
    GProgressCenter::SetGlobal(std::make_unique<ReadingClock>());
}

GReadingTime::~GReadingTime() {
    GProgressCenter::SetGlobal(nullptr);
}

GPreviewSession::GPreviewSession() {
    if (!GprInitialize()) throw std::runtime_error("the renderer could not be started");
    CheckResources();
    GADocFactory::Get()->SetReadsOtherFiles(false);
    GOErrorReporter::Set(std::make_unique<GOErrorReporterConsole>());
    SetUpFonts();
    SetUpColor();
}

void GPreviewSession::End() try {
    GCGetColorManipulation()->PopSettings();
    GOFontManager::Get()->PopFileManager();
    GOErrorReporter::Set(nullptr);
    GprTerminate();
} catch (const GException& exception) {
    GPrintException(exception);
}

// At the soft limit the system sends a signal, and goes on sending it.
void GPreviewSession::LimitTime() {
    // A server's threads often have all signals blocked, and what they start inherits that.
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGXCPU);
    sigaddset(&signals, SIGPROF);
    sigprocmask(SIG_UNBLOCK, &signals, nullptr);
    std::signal(SIGXCPU, [](int) { GWorkBudget::Exhaust(); });
    rlimit limit{};
    if (getrlimit(RLIMIT_CPU, &limit) != 0) return;
    if (limit.rlim_cur == RLIM_INFINITY) {
        limit.rlim_cur = kMaxSeconds;
        setrlimit(RLIMIT_CPU, &limit);
    }
    GiveUpAfter(std::min<rlim_t>(limit.rlim_cur, INT32_MAX) * 1500);
}

void GPreviewSession::LimitMemory([[maybe_unused]] int64_t documentSize) {
#ifndef G_POOL_IS_MALLOC  // the sanitizers reserve terabytes
    rlimit limit{};
    if (getrlimit(RLIMIT_DATA, &limit) != 0 || limit.rlim_cur != RLIM_INFINITY) return;
    limit.rlim_cur =
        static_cast<rlim_t>(std::max(kMaxMemory, std::min<int64_t>(documentSize, INT32_MAX) * kMaxMemoryPerByte));
    setrlimit(RLIMIT_DATA, &limit);
#endif
}
