// post-messages PID: posts messages into the mailbox of a process, as the host program does. Each line of standard
// input is the id of a message, a space and its text. Waits while there is no mailbox yet or it is full.

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <memory>
#include <string>

#include "foundation/GFoundation.h"
#include "foundation/messages/GException.h"
#include "foundation/text/GProtectedText.h"
#include "platform/GPlatform.h"
#include "platform/GProcessInfo.h"
#include "platform/messaging/GIPCRegistry.h"

namespace {

std::unique_ptr<GIPCChannel> FindMailbox(int32_t process) {
    while (GProcessInfo::GetGlobal()->IsProcessRunning(process)) {
        if (const int32_t mailbox = GIPCRegistry().FindMailboxID(process)) {
            return GIPCChannel::OpenMailbox(process, mailbox);
        }
        GSleepMilliseconds(5);
    }
    return nullptr;
}

bool PostAll(int32_t process) {
    const std::unique_ptr<GIPCChannel> mailbox = FindMailbox(process);
    for (std::string line; mailbox && std::getline(std::cin, line);) {
        const size_t space = line.find(' ');
        const GBuffer payload(GProtectText(space == line.npos ? "" : line.substr(space + 1)));
        if (payload.GetLength() > GIPCChannel::kLargestPayload) {
            std::fputs("post-messages: the text is too long\n", stderr);
            return false;
        }
        while (!mailbox->PostMessage(std::atoi(line.c_str()), payload)) {
            if (!GProcessInfo::GetGlobal()->IsProcessRunning(process)) return false;
            GSleepMilliseconds(5);
        }
    }
    return mailbox != nullptr;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fputs("usage: post-messages PID\n", stderr);
        return 2;
    }
    GFoundationInit();
    bool isDone = false;
    try {
        isDone = PostAll(std::atoi(argv[1]));
    } catch (const GException& exception) {
        std::fprintf(stderr, "post-messages: error %d\n", exception.GetCode());
    }
    GFoundationTerminate();
    return isDone ? 0 : 1;
}
