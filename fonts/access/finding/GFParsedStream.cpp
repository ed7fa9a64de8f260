#include "fonts/access/finding/GFParsedStream.h"

#include "fonts/access/finding/GFParsedStreamFactory.h"

bool GFParsedStreamImp::IsSameSource(const GFParsedStreamImp& other) const {
    // Letter case makes another file.
    if (sources_.IsEmpty() || sources_.GetCount() != other.sources_.GetCount()) return false;
    for (int32_t i = 0; i < sources_.GetCount(); ++i) {
        if (!(sources_[i].GetPathString() == other.sources_[i].GetPathString())) return false;
    }
    return true;
}

GNameKey GFParsedStream::GetKind() const {
    if (!imp_) throw GFException(kGFNoData);
    return imp_->GetKindId();
}

GFParsedStream::GFParsedStream(const GPathName& path) : imp_(GFParsedStreamFactory::Get().ParsePath(path)) {}

GFParsedStream::GFParsedStream(const GArray<GPathName>& paths) : imp_(GFParsedStreamFactory::Get().ParsePaths(paths)) {}

GFParsedStream::GFParsedStream(GInStream& stream) : imp_(GFParsedStreamFactory::Get().ParseStream(stream)) {}
