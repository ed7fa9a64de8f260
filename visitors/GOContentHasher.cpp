#include "visitors/GOContentHasher.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <string_view>
#include <vector>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/GOColorValue.h"
#include "colour/spaces/functions/GOFunction.h"
#include "colour/spaces/patterns/GOShading.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GDataDamage.h"
#include "foundation/streams/GInStream.h"
#include "model/content/clips/GOClipPath.h"
#include "model/content/clips/GOClipText.h"
#include "model/content/clips/GOClippingGroup.h"
#include "model/content/elements/GOBounds.h"
#include "model/content/elements/GOMarkedContent.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOXObjectResource.h"
#include "model/content/paths/GOPath.h"
#include "model/content/paths/GOSubPath.h"
#include "model/content/state/GOLineState.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/content/state/GOTransparencyState.h"
#include "model/content/text/GOText.h"
#include "model/resources/fonts/GOFontResource.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOInlineImage.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// Numbers count to four decimals: content is written back with five.
class GOContentHasher::Sum {
  public:
    uint64_t Get() const { return hash_; }

    void AddWord(uint64_t word) {
        hash_ = (hash_ ^ word) * 0x9E3779B97F4A7C15;
        hash_ ^= hash_ >> 29;
    }

    template <class... Numbers>
    void AddNumbers(Numbers... numbers) {
        (AddWord(std::bit_cast<uint64_t>(Round(double(numbers)))), ...);
    }

    void AddMatrix(const GMatrix& m) { AddNumbers(m.a, m.b, m.c, m.d, m.e, m.f); }

    void AddBytes(const GBuffer& bytes) {
        AddWord(uint64_t(bytes.GetLength()));
        for (int32_t at = 0; at < bytes.GetLength(); at += 8) {
            uint64_t word = 0;
            std::memcpy(&word, bytes.GetData() + at, size_t(std::min(8, bytes.GetLength() - at)));
            AddWord(word);
        }
    }

  private:
    // In two steps, as it happens to a number that is written back in between.
    static double Round(double number) { return std::round(std::round(number * 1e5) / 10) + 0.0; }

    uint64_t hash_ = 1;
};

namespace {

bool IsAmong(std::string_view key, std::initializer_list<std::string_view> keys) {
    return std::ranges::find(keys, key) != keys.end();
}

bool CountsInDict(const char*) {
    return true;
}

// Encryption changes the length; the others say nothing about looks, and may lead through the whole document.
bool CountsInStream(const char* key) {
    return !IsAmong(key, {"Length", "Metadata", "PieceInfo", "LastModified", "StructParent", "StructParents"});
}

bool CountsInForm(const char* key) {
    return IsAmong(key, {"BBox", "Matrix", "Group", "OC", "OPI", "Ref"});
}

template <class Work>
void IgnoreDamage(Work&& work) {
    try {
        work();
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
    }
}

}  // namespace

int32_t GOContentHasher::Hash(GOContentObject& object) {
    Sum sum;
    IgnoreDamage([&] { sum.AddWord(HashLayers(*object.GetMarkedContentState())); });
    if (object.IsKindOf(GOType::Element)) IgnoreDamage([&] { AddElement(sum, static_cast<GOElement&>(object)); });
    IgnoreDamage([&] { AddObject(sum, object); });
    return int32_t(sum.Get() ^ sum.Get() >> 32);
}

void GOContentHasher::AddObject(Sum& sum, GOContentObject& object) {
    if (object.IsKindOf(GOType::Path)) {
        const auto& path = static_cast<GOPath&>(object);
        AddOutline(sum, path);
        if (path.IsFilled()) AddColor(sum, path.GetFillColor());
        if (path.IsStroked()) AddLines(sum, path);
    } else if (object.IsKindOf(GOType::Text)) {
        const auto& text = static_cast<GOText&>(object);
        AddText(sum, text);
        sum.AddNumbers(text.IsTextFilled());
        if (text.IsTextFilled()) AddColor(sum, text.GetFillColor());
        if (text.IsTextStroked()) AddLines(sum, text);
    } else if (object.IsKindOf(GOType::Shading)) {
        sum.AddWord(HashValue(static_cast<GOShading&>(object).GetShadingResource()->GetPDFObject()));
    } else if (object.IsKindOf(GOType::InlineImage)) {
        const auto& image = static_cast<GOInlineImage&>(object);
        sum.AddBytes(image.GetData());
        sum.AddWord(HashValue(image.GetDictionary()));
        AddImageColors(sum, image);
    } else if (object.IsKindOf(GOType::XObject)) {
        const GOXObjectResource* resource = static_cast<GOXObject&>(object).GetResource();
        if (!resource) return;
        const GAObject& stream = resource->GetPDFObject();
        sum.AddWord(object.IsKindOf(GOType::Form) ? HashEntries(GAGetDictOf(stream), CountsInForm) : HashValue(stream));
        if (object.IsKindOf(GOType::Image)) AddImageColors(sum, static_cast<GOImage&>(object));
    }
}

void GOContentHasher::AddElement(Sum& sum, GOElement& element) {
    sum.AddMatrix(element.GetMatrix());
    sum.AddWord(HashTransparency(*element.GetTransparencyState()));
    sum.AddWord(HashClip(element.GetClipGroup()));
}

// The space may be one that the page's resources name.
void GOContentHasher::AddImageColors(Sum& sum, const GOImageInterface& image) {
    if (image.IsImageMask()) return AddColor(sum, image.GetMaskColor());
    if (const GOColorSpaceResource* space = image.GetColorSpace()) sum.AddWord(HashValue(space->GetPDFObject()));
}

void GOContentHasher::AddLines(Sum& sum, const GOPaintedElement& element) {
    sum.AddNumbers(element.GetLineWidth(), element.GetLineCap(), element.GetLineJoin(), element.GetMiterLimit(),
                   element.GetStrokeAdjustment(), element.GetDashPhase());
    for (double length : element.GetDashArray()) sum.AddNumbers(length);
    AddColor(sum, element.GetStrokeColor());
}

void GOContentHasher::AddColor(Sum& sum, const GOColor& color) {
    if (color.HasColorSpace()) sum.AddWord(HashValue(color.GetColorSpace()->GetPDFObject()));
    GArray<double> components;
    if (color.GetValue()) color.GetValue()->GetComponents(components);
    for (double component : components) sum.AddNumbers(component);
}

void GOContentHasher::AddOutline(Sum& sum, const GOPathBase& path) {
    sum.AddNumbers(path.GetFillRule());
    for (int32_t i = 0; i < path.GetSubPathCount(); ++i) sum.AddBytes(path.GetSubPath(i)->GetPathData().GetBuffer());
}

void GOContentHasher::AddText(Sum& sum, const GOTextBase& text) {
    for (int32_t i = 0; i < text.GetRunCount(); ++i) {
        sum.AddNumbers(text.GetAdjustment(i));
        sum.AddBytes(text.GetRun(i));
    }
    sum.AddMatrix(text.GetTextMatrix());
    sum.AddNumbers(text.GetFontSize(), text.GetCharSpacing(), text.GetWordSpacing(), text.GetHorizontalScaling(),
                   text.GetTextRise());
    if (text.GetFont()) sum.AddWord(HashValue(text.GetFont()->GetPDFObject()));
}

uint64_t GOContentHasher::HashClip(GOClippingObject* clip) {
    if (!clip) return 0;
    if (const auto known = shared_.find(clip); known != shared_.end()) return known->second;
    Sum sum;
    if (clip->IsKindOf(GOType::ClippingGroup)) {
        const auto& group = static_cast<GOClippingGroup&>(*clip);
        for (int32_t i = 0; i < group.GetCount(); ++i) sum.AddWord(HashClip(group.GetAt(i)));
    } else if (clip->IsKindOf(GOType::ClipPath)) {
        sum.AddMatrix(static_cast<GOClipPath&>(*clip).GetMatrix());
        AddOutline(sum, static_cast<GOClipPath&>(*clip));
    } else if (clip->IsKindOf(GOType::ClipText)) {
        sum.AddMatrix(static_cast<GOClipText&>(*clip).GetMatrix());
        AddText(sum, static_cast<GOClipText&>(*clip));
    }
    return shared_[clip] = sum.Get();
}

uint64_t GOContentHasher::HashTransparency(const GOTransparencyState& state) {
    if (const auto known = shared_.find(&state); known != shared_.end()) return known->second;
    Sum sum;
    sum.AddNumbers(state.GetStrokeOverprint(), state.GetFillOverprint(), state.GetOverprintMode(), state.GetFillAlpha(),
                   state.GetStrokeAlpha(), state.GetAlphaIsShape(), state.GetTextKnockout(), state.GetSmoothness());
    sum.AddBytes(state.GetRenderingIntent());
    sum.AddBytes(state.GetBlendMode());
    sum.AddWord(HashValue(state.GetHalftone()));
    if (const GOSoftMaskDict* mask = state.GetSoftMask()) {
        sum.AddWord(HashValue(mask->GetDict()));
        sum.AddMatrix(state.GetSoftMaskMatrix());
    }
    GArray<GSharedObject<GOFunction>> functions;
    state.GetTransferFunctions(functions);
    functions.Append(state.GetBlackGeneration());
    functions.Append(state.GetUndercolorRemoval());
    for (const GSharedObject<GOFunction>& function : functions) {
        sum.AddWord(function ? HashValue(function->GetPDFObject()) : 0);
    }
    return shared_[&state] = sum.Get();
}

// Listing the sequences takes time for each. Where they are nested without sense, only their number counts.
uint64_t GOContentHasher::HashLayers(const GOMarkedContentState& state) {
    if (state.GetCount() > kMaxNestedObjects) return uint64_t(state.GetCount());
    if (const auto known = shared_.find(&state); known != shared_.end()) return known->second;
    Sum sum;
    for (const GSharedObject<GOMarkedContentProperty>& item : state.GetItems()) {
        if (item->GetTag() == "OC") sum.AddWord(HashValue(item->GetProperties()));
    }
    return shared_[&state] = sum.Get();
}

uint64_t GOContentHasher::HashValue(const GAObject& value) {
    const GAType type = value.IsSet() ? value.GetType() : GAType::Null;
    Sum sum;
    sum.AddWord(uint64_t(type));
    if (type == GAType::Bool) sum.AddNumbers(value.ToBool().Get());
    if (type == GAType::Number) sum.AddNumbers(value.ToNumber().GetReal());
    if (type == GAType::Name) sum.AddBytes(value.ToName().GetName());
    if (type == GAType::String) sum.AddBytes(value.ToString().PeekBytes());
    if (type == GAType::Array || type == GAType::Dict || type == GAType::Stream) sum.AddWord(HashContainer(value));
    return sum.Get();
}

// Each is read once. Inside itself, and deeper than objects are nested, a container counts as 0.
uint64_t GOContentHasher::HashContainer(const GAObject& value) {
    const GDepthGuard guard(depth_, kMaxNestedObjects);
    if (!guard) return 0;
    const auto [known, isNew] = containers_.emplace(value, 0);
    uint64_t& hash = known->second;
    if (!isNew) return hash;
    Sum sum;
    if (value.GetType() == GAType::Array) {
        const GAArray array = value.ToArray();
        for (int32_t i = 0; i < array.GetCount(); ++i) sum.AddWord(HashValue(array.Get(i)));
    } else if (value.GetType() == GAType::Stream) {
        sum.AddWord(HashEntries(value.ToStream().GetDict(), CountsInStream));
        sum.AddWord(HashData(value.ToStream()));
    } else if (const GAObject type = value.ToDict().Get(GNameKey("Type"));
               !GAIsName(type, "Page") && !GAIsName(type, "Pages") && !GAIsName(type, "Catalog")) {
        sum.AddWord(HashEntries(value.ToDict(), CountsInDict));
    }
    return hash = sum.Get();
}

// A dictionary's own order depends on how it was filled.
uint64_t GOContentHasher::HashEntries(const GADict& dict, bool (*counts)(const char* key)) {
    std::vector<GNameKey> keys;
    GADictIterator entries(dict);
    for (GNameKey key; entries.NextKey(key);) {
        if (counts(key.GetBuffer().GetCString())) keys.push_back(key);
    }
    std::ranges::sort(keys, [](GNameKey a, GNameKey b) { return a.GetBuffer() < b.GetBuffer(); });
    Sum sum;
    for (GNameKey key : keys) {
        const GAObject value = dict.Get(key);
        if (value.IsNull()) continue;
        sum.AddBytes(key.GetBuffer());
        sum.AddWord(HashValue(value));
    }
    return sum.Get();
}

// As they are stored: decoding may take years. Data in other files are told by the file's name, and not opened.
uint64_t GOContentHasher::HashData(const GAStream& stream) {
    constexpr int32_t kChunk = 64 * 1024;
    if (stream.GetDict().Has(GNameKey("F"))) return 0;
    if (const auto known = streams_.find(stream); known != streams_.end()) return known->second;
    Sum sum;
    IgnoreDamage([&] {
        const std::unique_ptr<GInStream> data = stream.GetStream(false);
        for (GBuffer chunk; GReadFully(*data, chunk, kChunk) > 0;) sum.AddBytes(chunk);
    });
    return streams_[stream] = sum.Get();
}
