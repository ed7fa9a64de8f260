#include "platform/system/PMacXProcessInfo.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>

#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "platform/files/GPathName.h"

namespace {

// The kernel keeps this much of a program's name.
constexpr size_t kCommandLength = 15;

struct Process {
    int32_t pid;
    int32_t parent = 0;
    char state = 0;
    std::string command = {};
};

// "/proc/N/stat" begins "N (command) state parent", and the command may hold blanks and parentheses.
bool ReadProcess(Process& process) {
    char text[512];
    snprintf(text, sizeof text, "/proc/%d/stat", process.pid);
    const std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(text, "re"), fclose);
    const size_t length = file ? fread(text, 1, sizeof text - 1, file.get()) : 0;
    text[length] = 0;
    const char* const begin = strchr(text, '(');
    const char* const end = strrchr(text, ')');
    if (!begin || !end) return false;
    process.command.assign(begin + 1, end);
    return sscanf(end + 1, " %c %d", &process.state, &process.parent) == 2;
}

template <class Visitor>
void ForEachProcess(bool ownUserOnly, Visitor visit) {
    DIR* const listing = opendir("/proc");
    if (!listing) return;
    while (const dirent* entry = readdir(listing)) {
        Process process{atoi(entry->d_name)};
        struct stat status;
        if (process.pid <= 0 || fstatat(dirfd(listing), entry->d_name, &status, 0) == -1) continue;
        if (ownUserOnly && status.st_uid != getuid()) continue;
        if (ReadProcess(process)) visit(process);
    }
    closedir(listing);
}

}  // namespace

int64_t PMacXProcessInfo::GetPhysicalMemory() {
    return int64_t{sysconf(_SC_PHYS_PAGES)} * sysconf(_SC_PAGESIZE);
}

int32_t PMacXProcessInfo::GetProcessID() {
    return getpid();
}

void PMacXProcessInfo::FindProcessesByName(const GString& name, GArray<int32_t>& pids, bool ownUserOnly) {
    pids.RemoveAll();
    const GBuffer command = name.EncodeToBuffer(GASCIIEncoding::GetGlobal());
    ForEachProcess(ownUserOnly, [&](const Process& process) {
        if (command.GetView().substr(0, kCommandLength) == process.command) pids.Append(process.pid);
    });
}

void PMacXProcessInfo::ListProcesses(GArray<GString>& names, bool ownUserOnly) {
    names.RemoveAll();
    ForEachProcess(ownUserOnly, [&](const Process& process) {
        char path[PATH_MAX] = {};
        const std::string link = "/proc/" + std::to_string(process.pid) + "/exe";
        const bool isKnown = readlink(link.c_str(), path, sizeof path - 1) > 0;
        names.Append(isKnown ? GPathName(path).GetFileName()
                             : GString(process.command.c_str(), GUTF8Encoding::GetGlobal(), true));
    });
}

GArray<int32_t> PMacXProcessInfo::GetChildProcesses(int32_t pid) {
    GArray<int32_t> children;
    ForEachProcess(true, [&](const Process& process) {
        if (process.parent == pid) children.Append(process.pid);
    });
    return children;
}

bool PMacXProcessInfo::IsRunning(int32_t pid) {
    if (pid <= 0 || (kill(pid, 0) == -1 && errno != EPERM)) return false;
    Process process{pid};
    return !ReadProcess(process) || process.state != 'Z';
}

void PMacXProcessInfo::RaiseOpenFileLimit() {
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) == -1 || limit.rlim_cur == limit.rlim_max) return;
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
}

void PMacXProcessInfo::OpenStandardStreams() {
    for (int stream = STDIN_FILENO; stream <= STDERR_FILENO; ++stream) {
        // The lowest free number is this one.
        if (fcntl(stream, F_GETFD) == -1) (void)!open("/dev/null", O_RDWR);
    }
}
