#include "model/document/errors/GOErrorReporter.h"

static std::unique_ptr<GOErrorReporter>& GetInstalled() {
    static std::unique_ptr<GOErrorReporter> installed;
    return installed;
}

GOErrorReporter* GOErrorReporter::Get() {
    return GetInstalled().get();
}

void GOErrorReporter::Set(std::unique_ptr<GOErrorReporter> reporter) {
    GetInstalled() = std::move(reporter);
}
