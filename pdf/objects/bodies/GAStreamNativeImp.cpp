#include "pdf/objects/bodies/GAStreamNativeImp.h"

#include <optional>

#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GADictNativeImp.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/document/GAStandardSecurityHandler.h"
#include "pdf/objects/filters/GAExternalFile.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"
#include "platform/files/GCopyStream.h"

namespace {

const GNameKey& LengthKey() {
    static const GNameKey key("Length");
    return key;
}

std::optional<int64_t> GetStatedLength(const GADict& dict) {
    const GAObject length = dict.Get(LengthKey());
    if (length.GetType() != GAType::Number || length.ToNumber().GetInt64() < 0) return std::nullopt;
    return length.ToNumber().GetInt64();
}

GAObject GetFirst(const GAObject& oneOrMore) {
    return oneOrMore.GetType() == GAType::Array ? oneOrMore.ToArray().Get(0) : oneOrMore;
}

}  // namespace

bool GAStaysClear(const GADict& dict) {
    static const GNameKey kFilter("Filter"), kParams("DecodeParms");
    return GAIsName(GetFirst(dict.Get(kFilter)), "Crypt") &&
           GAIsIdentityCryptFilter(GAAsDict(GetFirst(dict.Get(kParams))));
}

GAStreamNativeImp::GAStreamNativeImp(const GADict& dict, std::unique_ptr<GPartialInStream> source, bool fromFile)
    : dict_(dict), source_(std::move(source)), endIsKnown_(false), fromFile_(fromFile) {}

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
    GAReadUpToDamage(*stream, out);
    // Damage shows when the decoder is asked again.
    GBuffer rest;
    stream->Read(rest, 1);
}

bool GAStreamNativeImp::FindEnd() {
    if (endIsKnown_) return true;
    const std::optional<int64_t> stated = GetStatedLength(dict_);
    // The length may be a member of this very stream, which was read for it then.
    if (endIsKnown_) return true;
    GAStreamEnds own;
    GAStreamEnds& ends = fromFile_ && GetOwner() && !IsDead() ? GetOwner()->GetStreamEnds() : own;
    const std::optional<int64_t> length = ends.Measure(*source_, stated);
    source_->Reset();
    if (!length) return false;
    source_->SetLength(*length);
    endIsKnown_ = true;
    return true;
}

std::unique_ptr<GInStream> GAStreamNativeImp::OpenOwnData() {
    if (!FindEnd()) throw GASimpleException(kGAErrorStreamLength);
    std::unique_ptr<GInStream> data = source_->Clone();
    if (!data) throw GSimpleException(kErrorInvalidData);
    return data;
}

std::unique_ptr<GInStream> GAStreamNativeImp::GetStream(bool decoded) {
    static const GNameKey kF("F");
    const GAObject file = dict_.Get(kF);
    std::unique_ptr<GInStream> data = file.IsNull() ? OpenOwnData() : GAOpenExternalFile(file, GetDoc());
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
    return static_cast<GANativeObjectFactory&>(target.RequireObjectFactory()).CopyStream(*this, strategy);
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
    // Without an end the data can't be read anyway, and GetStream says so.
    if (!GAStaysClear(dict_) && FindEnd()) {
        const auto number = static_cast<int32_t>(GetID().GetNumber());
        source_ = std::make_unique<GPartialInStream>(
            handler.NewDecryptStream(std::move(source_), number, GetID().generation), 0, -1);
    }
    GetDictImp().Decrypt(handler);
}

void GAStreamNativeImp::HashUpdate(GAHashAccumulator& accumulator) {
    GetDictImp().HashUpdate(accumulator);
    GBuffer start;
    OpenOwnData()->Read(start, 1024);
    uint32_t hash = 0;
    for (int32_t i = 0; i < start.GetLength(); ++i) hash = (hash << 4 | hash >> 28) ^ start[i];
    accumulator.hash ^= hash;
}

int64_t GAStreamNativeImp::WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) {
    std::unique_ptr<GInStream> data = OpenOwnData();
    if (encryption && !GAStaysClear(dict_)) {
        const GAObjectID id = GASaveTable::GetNewID(numbers, GetID());
        data = encryption->NewEncryptStream(std::move(data), static_cast<int32_t>(id.GetNumber()), id.generation);
    }
    const auto length = static_cast<int64_t>(GGetStreamLength(*data));
    int64_t written = WriteDict(out, numbers, encryption, length);
    written += out.Write("\rstream\n");
    // Somebody has changed the file that holds the data.
    if (static_cast<int64_t>(GCopyStream(*data, out)) != length) throw GASimpleException(kGAErrorParser);
    return written + length + out.Write("\rendstream");
}

int64_t GAStreamNativeImp::WriteDict(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption,
                                     int64_t length) const {
    const bool keepsLength = GetStatedLength(dict_) == length && dict_.GetNumber(LengthKey()).IsInteger();
    int64_t written = out.Write("\r<<");
    written += static_cast<GADictNativeImp&>(GetDictImp())
                   .WriteEntries(out, numbers, encryption, keepsLength ? GNameKey() : LengthKey());
    if (!keepsLength) written += out.Write(GBuffer(" /Length ") + GBuffer(length));
    return written + out.Write("\r>>");
}
