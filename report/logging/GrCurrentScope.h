#pragma once

#include "foundation/memory/GNonCopyable.h"

class GrRDBSlicePage;
class GrReportDatabase;

// Makes a database or a page slice the current one until the end of the block. Scopes of databases nest; after that of
// a page slice none is current.
class GrCurrentScope : GNonCopyable {
  public:
    explicit GrCurrentScope(GrReportDatabase& database);
    explicit GrCurrentScope(GrRDBSlicePage& slice);
    ~GrCurrentScope();

  private:
    const bool isOfDatabase_;
    GrReportDatabase* const outer_ = nullptr;
};
