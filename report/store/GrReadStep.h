#pragma once

#include <cstdint>
#include <optional>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GNonCopyable.h"

class GAObject;

// Counts one stored object for as long as it is being read. Stored reports may contain themselves, and may name one
// object from many places at every level, so that a few hundred bytes describe billions of values.
//
// The outermost step begins a reading, and all steps inside it share one budget. What is met for the first time is
// free, since the file paid for it with its size: a report may be as large as it likes. All that lies in an indirect
// object that is met again costs.
class GrReadStep : GNonCopyable {
  public:
    explicit GrReadStep(const GAObject& stored);
    ~GrReadStep();

    // False when the object lies too deep or the budget is used up.
    explicit operator bool() const { return reading_->depth <= kMaxReportNesting && reading_->budget >= 0; }
    // For what has no empty form to fall back on: throws GAExWrongObjectType then.
    void Require() const;

    // Work that the object causes beyond being read; it costs when the object is met again.
    void Spend(int64_t bytes) const;
    // A comparison in vain with something that hashes alike. Outside a reading it is free.
    static void SpendCollision();

  private:
    struct Reading {
        GVisitedSet<int32_t> met;
        int32_t depth = 0;
        int32_t repeatedDepth = 0;
        int64_t budget = kMaxRepeatedReportParts;
    };

    static constinit inline thread_local Reading* reading_ = nullptr;
    std::optional<Reading> own_;
    bool isRepeated_ = false;
};
