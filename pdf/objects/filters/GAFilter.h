#pragma once

#include <utility>

#include "pdf/objects/filters/GAFilterImp.h"

// A counted handle to a filter description. Lists of filters are GArray<GAFilter>.
class GAFilter {
  public:
    GAFilter() = default;
    explicit GAFilter(GAFilterImp* imp) : imp_(imp) {}

    GAFilterImp* GetImp() const { return imp_.Get(); }
    GAFilterKind GetKind() const { return imp_->GetKind(); }

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) const {
        return imp_->NewEncodeStream(std::move(source));
    }
    std::unique_ptr<GInStream> NewEncodeStreamBorrowed(GInStream& source) const {
        return imp_->NewEncodeStreamBorrowed(source);
    }
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) const {
        return imp_->NewDecodeStream(std::move(source));
    }
    void WriteParams(const GADict& decodeParms) const { imp_->WriteParams(decodeParms); }
    void ReadParams(const GADict& decodeParms) const { imp_->ReadParams(decodeParms); }

  private:
    GSharedObject<GAFilterImp> imp_;
};
