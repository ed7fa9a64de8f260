#include "report/store/GrReadStep.h"

#include "foundation/memory/GBuffer.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

// In proportion to the memory that comes of it.
static constexpr int64_t kCostOfContainer = 16;
static constexpr int64_t kBytesPerPart = 32;

static int64_t GetCost(const GAObject& stored) {
    switch (stored.GetType()) {
        case GAType::Array:
        case GAType::Dict:
            return kCostOfContainer;
        case GAType::String:
            return 1 + stored.ToString().PeekBytes().GetLength() / kBytesPerPart;
        case GAType::Name:
            return 1 + stored.ToName().GetName().GetLength() / kBytesPerPart;
        default:
            return 1;
    }
}

GrReadStep::GrReadStep(const GAObject& stored) {
    Reading& reading = reading_ ? *reading_ : own_.emplace(Reading());
    if (stored.IsSet()) {
        isRepeated_ = stored.IsIndirect() && !stored.IsNull() && !reading.met.Add(stored.GetObjectNumber());
        if (isRepeated_ || reading.repeatedDepth > 0) reading.budget -= GetCost(stored);
    }
    reading.repeatedDepth += isRepeated_;
    ++reading.depth;
    reading_ = &reading;
}

GrReadStep::~GrReadStep() {
    reading_->repeatedDepth -= isRepeated_;
    --reading_->depth;
    if (own_) reading_ = nullptr;
}

void GrReadStep::Require() const {
    if (!*this) throw GAExWrongObjectType();
}

void GrReadStep::Spend(int64_t bytes) const {
    if (reading_->repeatedDepth > 0) reading_->budget -= bytes / kBytesPerPart;
}

void GrReadStep::SpendCollision() {
    if (reading_ && --reading_->budget < 0) throw GAExWrongObjectType();
}
