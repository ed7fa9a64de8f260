#include "pdf/objects/values/GAStream.h"

#include <algorithm>

#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GMemoryInStream.h"
#include "pdf/objects/bodies/GATypedImps.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/walks/GAHashingStrategy.h"
#include "pdf/objects/walks/GAVisitor.h"

namespace {

GAStream NewStream(const GADoc& doc, const GADict& dict, const GBuffer& data, const GArray<GAFilter>& filters,
                   bool encoded) {
    GMemoryInStream stream(data);
    return doc.RequireObjectFactory().NewStream(dict, stream, encoded, filters);
}

}  // namespace

GAStream::GAStream(GAStreamImp* imp) : GAObject(imp->AsObject()) {}
GAStream::GAStream(const GADoc& doc, const GADict& dict, const GBuffer& data, const GArray<GAFilter>& filters,
                   bool encoded)
    : GAStream(::NewStream(doc, dict, data, filters, encoded)) {}
GAStream::GAStream(const GADoc& doc, const GADict& dict, GInStream& data, const GArray<GAFilter>& filters, bool encoded)
    : GAStream(doc.RequireObjectFactory().NewStream(dict, data, encoded, filters)) {}

GADict GAStream::GetDict() const {
    return RequireImp().AsStream()->GetDict();
}
void GAStream::GetData(GBuffer& out) const {
    RequireImp().AsStream()->GetData(out);
}
std::unique_ptr<GInStream> GAStream::GetStream(bool decoded) const {
    return RequireImp().AsStream()->GetStream(decoded);
}
void GAStream::GetFilters(GArray<GAFilter>& filters) const {
    RequireImp().AsStream()->GetFilters(filters);
}

void GAReadUpToDamage(GInStream& data, GBuffer& out) {
    int32_t chunk = 65536;
    if (data.Read(out, chunk) < chunk) return;
    GBuffer more;
    for (int32_t count = chunk; count == chunk;) {
        chunk = std::min(out.GetLength(), 16 * 1024 * 1024);
        count = data.Read(more, chunk);
        if (count <= 0) return;
        if (out.GetLength() + int64_t{count} > kMaxDataInMemory) throw GSimpleException(kErrorInvalidData);
        out += more;
    }
}

int32_t GAStream::Hash(GAHashingStrategy& strategy) const {
    GAHashingStrategy::Level level(strategy);
    if (!level.MayLookInside()) return 0;
    GBuffer start;
    GetStream(false)->Read(start, 1024);
    uint32_t hash = 0;
    for (char byte : start.GetView()) hash = (hash << 4 | hash >> 28) ^ static_cast<uint8_t>(byte);
    return static_cast<int32_t>(hash);
}

void GAStream::Flatten(GATokenStack& tokens) const {
    tokens.push_back({GAToken::Kind::StreamEnd, *this});
    tokens.push_back({GAToken::Kind::Enter, GetDict()});
    tokens.push_back({GAToken::Kind::StreamBegin, *this});
}
