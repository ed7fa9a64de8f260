#include "report/logging/GrCurrentScope.h"

#include <utility>

#include "report/store/GrRDBSlicePage.h"
#include "report/store/GrReportDatabase.h"

GrCurrentScope::GrCurrentScope(GrReportDatabase& database)
    : isOfDatabase_(true), outer_(std::exchange(GrReportDatabase::current_, &database)) {}

GrCurrentScope::GrCurrentScope(GrRDBSlicePage& slice) : isOfDatabase_(false) {
    GrRDBSlicePage::current_ = &slice;
}

GrCurrentScope::~GrCurrentScope() {
    if (isOfDatabase_) {
        GrReportDatabase::current_ = outer_;
    } else {
        GrRDBSlicePage::current_ = nullptr;
    }
}
