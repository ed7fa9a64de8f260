#pragma once

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>

#include <cstddef>
#include <cstdint>
#include <iterator>

// Makes a call into the operating system fail with an error, as on a broken disk or a mount with rules of its own: in
// this process and those that it starts, up to their end. Only the calls with this value as an argument fail, unless
// the argument is -1. False when the system doesn't allow that.
inline bool GFailSystemCall(uint32_t number, uint32_t error, int argument = -1, uint32_t value = 0) {
    const auto place = static_cast<uint32_t>(argument == -1 ? offsetof(seccomp_data, nr)
                                                            : offsetof(seccomp_data, args) + argument * 8);
    sock_filter steps[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, number, 0, 3),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, place),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, argument == -1 ? number : value, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | error),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter{std::size(steps), steps};
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter) == 0;
}
