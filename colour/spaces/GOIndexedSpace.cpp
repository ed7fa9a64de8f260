#include "colour/spaces/GOIndexedSpace.h"

#include <algorithm>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOColorErrors.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GInStream.h"
#include "foundation/streams/GMemoryInStream.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

enum IndexedElement : int32_t { kBase = 1, kHival = 2, kLookup = 3 };

bool GOIndexedValue::IsEqual(const GOColorValue& other) const {
    return other.GetKind() == kIndexed && static_cast<const GOIndexedValue&>(other).GetIndex() == index_;
}

GOColorValue& GOIndexedValue::Assign(const GOColorValue& other) {
    GArray<double> components;
    other.GetComponents(components);
    if (!components.IsEmpty()) SetIndex(GToInt32(components[0]));
    return *this;
}

GOIndexedSpace::GOIndexedSpace(const GAObject& array) : GOUniformColorSpace(array) {}
GOIndexedSpace::GOIndexedSpace(const GOIndexedSpace& source, GOCloneStrategy& strategy)
    : GOUniformColorSpace(source, strategy) {}
GOIndexedSpace::~GOIndexedSpace() = default;

GSharedObject<GOResource> GOIndexedSpace::CreateCopy(GOCloneStrategy& strategy) const {
    const auto copy = GMakeShared<GOIndexedSpace>(*this, strategy);
    try {
        // The strategy may have put another base in, for which the palette has too few or too many numbers.
        GOColorSpaceResource& base = *GetBaseSpace();
        if (copy->GetBaseSpace()->GetComponentCount() != base.GetComponentCount()) copy->SetBaseSpace(base);
    } catch (const GException&) {
        // What is damaged is copied as it is.
    }
    return copy;
}

void GOIndexedSpace::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitColorSpace(*this); });
    GOGuardVisit(visitor, [&] { visitor.GetProcessingStrategy().ProcessResourceOnce(GetBaseSpace(), visitor); });
}

void GOIndexedSpace::ForgetDerived() {
    base_.Reset();
    hival_ = -1;
    table_ = Table::Unread;
    colors_.Clear();
}

std::unique_ptr<GOColorValue> GOIndexedSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    if (!value || value->GetKind() == GOColorValue::kIndexed) return value;
    if (!GOIsGenericValue(*value, 1)) return nullptr;
    auto index = std::make_unique<GOIndexedValue>();
    index->Assign(*value);
    return index;
}

void GOIndexedSpace::ClampValue(GOColorValue& value) const {
    auto& index = static_cast<GOIndexedValue&>(value);
    index.SetIndex(std::max(0, std::min(index.GetIndex(), GetHival())));
}

int32_t GOIndexedSpace::GetDefaultDecode(GODecodeRanges& ranges) const {
    ranges.RemoveAll();
    ranges.Append({0, GetHival()});
    return 1;
}

GOColorSpaceResource* GOIndexedSpace::GetBaseSpace() const {
    if (!base_) base_ = GOGetComponentSpace(GetPDFObject().ToArray().Get(kBase), kGOAlternateSpaceMissing);
    return base_.Get();
}

void GOIndexedSpace::SetBaseSpace(GOColorSpaceResource& base) {
    const GAArray array = GetPDFObject().ToArray();
    GAObject object = base.GetPDFObject();
    object.CopyToDoc(array.GetDoc(), array.IsInline());
    array.Put(kBase, object);
    ForgetDerived();
}

int32_t GOIndexedSpace::GetHival() const {
    if (hival_ >= 0) return hival_;
    try {
        return hival_ = GToInt32(GetPDFObject().ToArray().GetNumber(kHival).GetReal());
    } catch (const GAException&) {
        throw GOSimpleException(kGOHighestIndexNotRead);
    }
}

GAObject GOIndexedSpace::GetLookup() const {
    return GetPDFObject().ToArray().Get(kLookup);
}

// Reads in blocks: what a file promises isn't reserved before it is there.
static GBuffer ReadLookup(const GAObject& lookup, int64_t limit, int32_t errorCode) {
    if (lookup.GetType() == GAType::String) return lookup.ToString().GetBytes();
    if (lookup.GetType() != GAType::Stream) throw GOSimpleException(errorCode);
    const std::unique_ptr<GInStream> data = lookup.ToStream().GetStream(true);
    GBuffer bytes, block;
    while (data && bytes.GetLength() < limit && data->Read(block, 4096) > 0) bytes += block;
    return bytes;
}

bool GOIndexedSpace::ReadColors(const GOColorSpaceResource& base, int64_t count) const {
    GODecodeRanges ranges;
    const int32_t components = base.GetDefaultDecode(ranges);
    if (count < 1 || count > kMaxIndexedColors) throw GOSimpleException(kGOColorTableNotRead);
    const int64_t size = count * components;
    const GBuffer bytes = ReadLookup(GetLookup(), size, kGOColorTableNotRead);

    GArray<double> colors;
    colors.Reserve(static_cast<int32_t>(size));
    for (int32_t i = 0; i < size; ++i) {
        const auto [low, high] = ranges[i % components];
        colors.Append((i < bytes.GetLength() ? bytes[i] : 0) * ((high - low) / 255) + low);
    }
    colors_ = std::move(colors);
    return bytes.GetLength() >= size;
}

// A table that can't be read is asked for by every pixel.
const GArray<double>& GOIndexedSpace::GetColors() const {
    if (table_ == Table::Unread) {
        const GOColorSpaceResource& base = *GetBaseSpace();
        const int64_t count = int64_t{GetHival()} + 1;
        table_ = Table::Bad;
        table_ = ReadColors(base, count) ? Table::Whole : Table::Short;
    }
    if (table_ == Table::Bad) throw GOSimpleException(kGOColorTableNotRead);
    return colors_;
}

GOColorNValue GOIndexedSpace::GetLookupColor(int32_t index) const {
    const GArray<double>& colors = GetColors();
    if (table_ == Table::Short) throw GOSimpleException(kGOColorTableNotRead);
    const int32_t components = colors.GetCount() / (GetHival() + 1);
    GArray<double> color;
    color.AppendRange(colors.GetData() + std::clamp(index, 0, GetHival()) * components, components);
    return GOColorNValue(color);
}

std::unique_ptr<GOColor> GOIndexedSpace::ToBaseColor(const GOColorValue& value) const {
    if (value.GetKind() != GOColorValue::kIndexed) return nullptr;
    const int32_t index = static_cast<const GOIndexedValue&>(value).GetIndex();
    return std::make_unique<GOColor>(GetBaseSpace(), std::make_unique<GOColorNValue>(GetLookupColor(index)));
}

std::unique_ptr<GOColor> GOIndexedSpace::ToBaseColorResolved(const GOColorValue& value) const {
    const auto base = ToBaseColor(value);
    return base ? base->ResolveToBase() : nullptr;
}

void GOIndexedSpace::SetLookup(const GAObject& lookup) {
    const GAArray array = GetPDFObject().ToArray();
    const GBuffer bytes = ReadLookup(lookup, kMaxDataInMemory, kGOColorTableNotSet);
    const GAStorage storage = array.IsInline() ? GAStorage::Inline : GAStorage::Direct;
    const int32_t highest = bytes.GetLength() / GetBaseSpace()->GetComponentCount() - 1;
    if (array.IsInline()) {
        const GAString text(array.GetDoc(), bytes, storage);
        text.SetHex(true);
        array.Put(kLookup, text);
    } else {
        GAObject own = lookup;
        own.CopyToDoc(array.GetDoc(), false);
        array.Put(kLookup, own);
    }
    array.Put(kHival, GANumber(array.GetDoc(), highest, storage));
    hival_ = -1;
    table_ = Table::Unread;
    colors_.Clear();
}

void GOIndexedSpace::SetLookupData(GInStream& data) {
    const GADoc doc = GetPDFObject().GetDoc();
    const GADict dict(doc, GAStorage::Direct);
    SetLookup(GAStream(doc, dict, data, {GAFlateFilterImp::Create(1, 1, 1, 8)}, false));
}
