#include "platform/GProcessInfo.h"

static std::unique_ptr<GProcessInfo> global;

GProcessInfo* GProcessInfo::GetGlobal() {
    return global.get();
}

void GProcessInfo::SetGlobal(std::unique_ptr<GProcessInfo> info) {
    global = std::move(info);
}
