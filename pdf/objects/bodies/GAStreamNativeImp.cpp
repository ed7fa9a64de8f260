#include "pdf/objects/bodies/GAStreamNativeImp.h"

#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/document/GAStandardSecurityHandler.h"
#include "pdf/objects/filters/GAExternalFile.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"
#include "platform/files/GCopyStream.h"

namespace {

const GNameKey& LengthKey() {
    static const GNameKey key("Length");
    return key;
}

const GNameKey& FileKey() {
    static const GNameKey key("F");
    return key;
}

int64_t GetLength(const GADict& dict) {
    return std::max<int64_t>(dict.GetNumber(LengthKey()).GetInt64(), 0);
}

}  // namespace

GAStreamNativeImp::GAStreamNativeImp(const GADict& dict, std::unique_ptr<GPartialInStream> source)
    : dict_(dict), source_(std::move(source)), endIsKnown_(false) {}

GAStreamNativeImp::GAStreamNativeImp(const GAObjectID& id, const GADict& dict, std::unique_ptr<GPartialInStream> source)
    : GAObjectNativeImp(id), dict_(dict), source_(std::move(source)), endIsKnown_(true) {
    GetDictImp().PrepareForContainer(id);
    GetDictImp().SetIdWord({id.word | GAObjectID::kDirect, id.generation});
}

void GAStreamNativeImp::ReplaceDataSource(std::unique_ptr<GPartialInStream> source) {
    source_ = std::move(source);
    endIsKnown_ = true;
}

void GAStreamNativeImp::GetData(GBuffer& out) {
    const std::unique_ptr<GInStream> stream = GetStream(true);
    int32_t chunk = 65536;
    if (stream->Read(out, chunk) < chunk) return;
    GBuffer more;
    for (int32_t count = chunk; count == chunk;) {
        chunk = std::min(out.GetLength(), 16 * 1024 * 1024);
        count = stream->Read(more, chunk);
        if (count <= 0) return;
        if (out.GetLength() + int64_t{count} > kMaxDataInMemory) throw GSimpleException(kErrorInvalidData);
        out += more;
    }
}

std::unique_ptr<GInStream> GAStreamNativeImp::GetStream(bool decoded) {
    std::unique_ptr<GInStream> data;
    if (const GAObject file = dict_.Get(FileKey()); !file.IsNull()) {
        data = GAOpenExternalFile(file, GetDoc());
    } else {
        if (!endIsKnown_) source_->SetLength(GetLength(dict_));
        endIsKnown_ = true;
        data = source_->Clone();
        if (!data) throw GSimpleException(kErrorInvalidData);
    }
    if (!decoded) return data;
    GArray<GAFilter> filters;
    GetFilters(filters);
    return GADocFactory::NewDecodeStream(std::move(data), filters);
}

void GAStreamNativeImp::GetFilters(GArray<GAFilter>& filters) const {
    GADocFactory::GetFilters(dict_, filters);
}

GAObject GAStreamNativeImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    const GAStream source(this);
    GAObject found;
    if (strategy.FindCloneIn(target, source, found)) return found;
    if (const GAObject file = dict_.Get(FileKey()); !file.IsNull()) return CloneExternal(file, strategy, target);
    return static_cast<GANativeObjectFactory&>(target.RequireObjectFactory()).CopyStream(source, strategy);
}

// The data moves into the target's file.
GAObject GAStreamNativeImp::CloneExternal(const GAObject& file, GACloneStrategy& strategy, const GADoc& target) {
    const GADict dict(target, GAStorage::Direct);
    if (dict_.Get(LengthKey()).IsIndirect()) dict.Put(LengthKey(), GANumber(target, 0, GAStorage::Indirect));
    const std::unique_ptr<GInStream> data = GAOpenExternalFile(file, GetDoc());
    const GAStream clone = target.RequireObjectFactory().NewStream(dict, *data, true, {});
    strategy.AddClone(GAObject(this), clone);
    strategy.CloneAllEntries(dict_, dict, target, LengthKey());
    return clone;
}

GAObject GAStreamNativeImp::Copy(GAStorageCopier&, const GADoc&) {
    throw GAExWrongObjectType();
}

bool GAStreamNativeImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentStream(GAStream(this), other);
}

int32_t GAStreamNativeImp::Hash(GAHashingStrategy& strategy) {
    return GAStream(this).Hash(strategy);
}

void GAStreamNativeImp::Flatten(GATokenStack& tokens) {
    GAStream(this).Flatten(tokens);
}

void GAStreamNativeImp::SetIdWord(const GAObjectID& id) {
    GAObjectNativeImp::SetIdWord(id);
    GetDictImp().SetObjectNumber(id);
}

void GAStreamNativeImp::SetObjectNumber(const GAObjectID& id) {
    GAObjectNativeImp::SetObjectNumber(id);
    GetDictImp().SetObjectNumber(id);
}

void GAStreamNativeImp::AttachToDoc(const GSharedObject<GADocLink>& doc) {
    GAObjectNativeImp::AttachToDoc(doc);
    GetDictImp().AttachToDoc(doc);
}

void GAStreamNativeImp::Decrypt(const GAStandardSecurityHandler& handler) {
    // Without a length the data can't be read anyway, and GetStream says so.
    if (!dict_.Has(FileKey()) && dict_.Get(LengthKey()).GetType() == GAType::Number) {
        source_->SetLength(GetLength(dict_));
        const auto number = static_cast<int32_t>(GetID().GetNumber());
        source_ = std::make_unique<GPartialInStream>(
            handler.NewDecryptStream(std::move(source_), number, GetID().generation), 0, -1);
        endIsKnown_ = true;
    }
    GetDictImp().Decrypt(handler);
}

void GAStreamNativeImp::HashUpdate(GAHashAccumulator& accumulator) {
    GetDictImp().HashUpdate(accumulator);
    GBuffer start;
    GetStream(false)->Read(start, 1024);
    uint32_t hash = 0;
    for (int32_t i = 0; i < start.GetLength(); ++i) hash = (hash << 4 | hash >> 28) ^ start[i];
    accumulator.hash ^= hash;
}

int64_t GAStreamNativeImp::WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) {
    std::unique_ptr<GInStream> data = GetStream(false);
    if (encryption) {
        const GAObjectID id = GASaveTable::GetNewID(numbers, GetID());
        data = encryption->NewEncryptStream(std::move(data), static_cast<int32_t>(id.GetNumber()), id.generation);
    }
    SetLength(*data);
    int64_t written = GetDictImp().WriteObject(out, numbers, encryption);
    written += out.Write("\rstream\n");
    written += static_cast<int64_t>(GCopyStream(*data, out));
    return written + out.Write("\rendstream");
}

// Encryption pads, so the stored data may be longer or shorter than what the dictionary says.
void GAStreamNativeImp::SetLength(GInStream& data) {
    const auto length = static_cast<int64_t>(GGetStreamLength(data));
    if (length != GetLength(dict_))
        dict_.Put(LengthKey(), GANumber(GetDoc(), static_cast<double>(length), GAStorage::Direct));
}
