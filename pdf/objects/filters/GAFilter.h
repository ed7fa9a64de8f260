#pragma once

#include <utility>

#include "pdf/objects/filters/GAFilterImp.h"

// A counted handle to a filter description. Lists of filters are GArray<GAFilter>.
class GAFilter {
  public:
    GAFilter() = default;
    explicit GAFilter(GAFilterImp* imp) : _imp(imp) {}

    GAFilterImp* GetImp() const { return _imp.Get(); }
    GAFilterKind GetKind() const { return _imp->GetKind(); }

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) const {
        return _imp->NewEncodeStream(std::move(source));
    }
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) const {
        return _imp->NewDecodeStream(std::move(source));
    }
    void WriteParams(const GADict& decodeParms) const { _imp->WriteParams(decodeParms); }
    void ReadParams(const GADict& decodeParms) const { _imp->ReadParams(decodeParms); }

  private:
    GSharedObject<GAFilterImp> _imp;
};
