#include "pdf/file/reading/GAObjectLoader.h"

#include <algorithm>

#include "foundation/GLimits.h"
#include "foundation/messages/GDataDamage.h"
#include "foundation/streams/GInStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/reading/GADecryption.h"
#include "pdf/file/reading/GANativeObjectParser.h"
#include "pdf/file/reading/GAObjectStream.h"
#include "pdf/file/reading/GAXRef.h"
#include "pdf/file/reading/GAXRefOriginal.h"
#include "pdf/file/repair/GAXRefRepair.h"
#include "pdf/file/storage/GAPDFFile.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GANativeIndirectReference.h"
#include "pdf/objects/values/GANull.h"
#include "pdf/objects/values/GAStream.h"

namespace {

// Documents are read along their pages, and the objects of a page lie in few streams.
constexpr size_t kMostDecodedStreams = 8;
constexpr int32_t kLargestKeptStream = 4 * 1024 * 1024;

}  // namespace

GAObjectLoader::GAObjectLoader(GADocNativeImp& doc, GAXRef& xref, const GADecryption& decryption)
    : doc_(doc), xref_(xref), decryption_(decryption) {}

GAObjectLoader::~GAObjectLoader() = default;

GSharedObject<GAObjectNativeImp> GAObjectLoader::Load(const GAObjectID& id) {
    if (missing_.Contains(id)) return {};
    if (loading_.size() >= kMaxNestedLoads || std::ranges::find(loading_, id) != loading_.end()) return {};
    loading_.push_back(id);
    struct Done {
        std::vector<GAObjectID>& loading;
        ~Done() { loading.pop_back(); }
    } done{loading_};
    Value object = Read(id);
    if (!object || object->GetType() == GAType::Null)
        missing_[id] = !object && xref_.IsInUse(id) && !IsListedWithoutPlace(id);
    return object;
}

void GAObjectLoader::ForgetFailures() {
    missing_.Clear();
    dead_.clear();
}

void GAObjectLoader::CheckNothingIsLost() const {
    const auto fail = [](const GAObjectID& id, int64_t offset) {
        throw GAMakeParserError(kGAContextInvalidObject, {id.GetNumber(), id.generation, offset});
    };
    for (const auto& [id, isUnreadable] : missing_) {
        if (isUnreadable) fail(id, xref_.GetByteOffset(xref_.IsCompressed(id) ? xref_.GetObjectStreamOf(id) : id));
    }
    const GAXRefRepair* const scan = doc_.FindRepair();
    if (!scan) return;
    for (const GAObjectID& id : dead_) {
        const std::optional<int64_t> offset = scan->FindObject(id);
        if (offset && !xref_.GetOriginal()->SpeaksOf(id.GetNumber())) fail(id, *offset);
    }
}

// Some writers list the numbers that they didn't use so. At offset 0 lies the header, and behind it perhaps an old
// version of the object.
bool GAObjectLoader::IsListedWithoutPlace(const GAObjectID& id) const {
    return xref_.IsListedInUse(id) && !xref_.IsCompressed(id) &&
           xref_.GetByteOffset(id) <= doc_.GetFile()->CheckHeader();
}

GSharedObject<GAObjectNativeImp> GAObjectLoader::Read(const GAObjectID& id) {
    const Value object = xref_.IsCompressed(id) ? ReadCompressed(id) : ReadAtOffset(id);
    if (!object) return {};
    object->AttachToDoc(doc_.GetLink());
    // An object that is nothing but a reference stands for the other object.
    if (const GANativeIndirectReference* const reference = object->AsReference())
        return reference->Resolve().GetImp()->AsNative();
    return object;
}

GSharedObject<GAObjectNativeImp> GAObjectLoader::ReadAtOffset(const GAObjectID& id) {
    bool fromFile = true;
    const std::unique_ptr<GInStream> listed = xref_.OpenObjectStream(id, fromFile);
    if (!listed) return {};
    Value object = fromFile && IsListedWithoutPlace(id) ? Value() : Parse(*listed, id, fromFile);
    if (!object && fromFile) {
        // Another object, or none, lies where the cross-reference says.
        const std::unique_ptr<GInStream> found = doc_.RepairXRef().OpenObjectStream(id);
        if (found) object = Parse(*found, id, fromFile);
    }
    if (!object) return {};
    object->AttachToDoc(doc_.GetLink());
    if (!fromFile || object->AsReference()) return object;
    if (const GAStandardSecurityHandler* const handler = decryption_.GetDecryptHandlerFor(*object))
        object->Decrypt(*handler);
    return object;
}

GSharedObject<GAObjectNativeImp> GAObjectLoader::Parse(GInStream& input, const GAObjectID& id, bool fromFile) {
    GANativeObjectParser parser(input, fromFile);
    try {
        Value object = parser.Parse();
        return !parser.GetHeader().IsDirect() && parser.GetHeader() == id ? object : Value();
    } catch (const GASimpleException& exception) {
        if (exception.GetCode() != kGAErrorParser) throw;
        // An empty object holds nothing that could be lost.
        return parser.WasEmpty() && parser.GetHeader() == id ? GANull().GetImp()->AsNative() : nullptr;
    }
}

GSharedObject<GAObjectNativeImp> GAObjectLoader::ReadCompressed(const GAObjectID& id) {
    const GAObjectID container{xref_.GetObjectStreamOf(id).GetNumber(), 0};
    if (xref_.IsCompressed(container)) return {};
    const Value object = GetObjectStream(container).Parse(id.GetNumber());
    if (object && !object->AsReference()) object->SetIdWord({id.GetNumber(), 0});
    return object;
}

GAObjectStream& GAObjectLoader::GetObjectStream(const GAObjectID& id) {
    auto found = std::ranges::find(streams_, id, &DecodedStream::id);
    if (found == streams_.end()) {
        DecodedStream decoded{id, nullptr};
        const GAObject object = doc_.GetNativeFactory().LoadObject(id);
        std::erase_if(streams_,
                      [](auto& other) { return other.stream && other.stream->GetSize() > kLargestKeptStream; });
        try {
            decoded.stream = std::make_unique<GAObjectStream>(object.ToStream());
        } catch (const GException& failure) {
            GPassOnUnlessDamage(failure);
            // Kept without its data, so that it isn't decoded for each of its members.
        }
        if (streams_.size() >= kMostDecodedStreams) streams_.pop_back();
        found = streams_.insert(streams_.begin(), std::move(decoded));
    }
    std::rotate(streams_.begin(), found, found + 1);
    if (!streams_.front().stream) throw GASimpleException(kGAErrorParser);
    return *streams_.front().stream;
}
