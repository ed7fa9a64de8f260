#include "pdf/objects/document/GADocFactory.h"

#include <utility>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GInStream.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

namespace {

std::unique_ptr<GADocFactory>& Installed() {
    static std::unique_ptr<GADocFactory> factory;
    return factory;
}

// Data as they are stored. They cost work too: a file can have the same ones read again and again, and filters that
// make nothing of them.
class StoredData : public GInStream {
  public:
    explicit StoredData(std::unique_ptr<GInStream> source) : source_(std::move(source)) {}

    std::unique_ptr<GInStream> Clone() override {
        std::unique_ptr<GInStream> source = source_->Clone();
        return source ? std::make_unique<StoredData>(std::move(source)) : nullptr;
    }
    int32_t Read(GBuffer& out, int32_t max) override {
        const int32_t count = source_->Read(out, max);
        GWorkBudget::SpendDecodedBytes(out.GetLength());
        return count;
    }
    int64_t Skip(int64_t count) override { return source_->Skip(count); }
    void Reset() override { source_->Reset(); }

  private:
    const std::unique_ptr<GInStream> source_;
};

// How images are encoded again.
struct GAEncoderSettings {
    static constexpr int32_t kDCTQuality = 95;
    static constexpr bool kJPXLossless = true;
    static constexpr double kJPXRate = 1;
};

// Under which keys a dictionary keeps its filters and their parameters.
struct FilterKeys {
    GNameKey filter;
    GNameKey params;
};

const GNameKey kFilter("Filter"), kDecodeParms("DecodeParms"), kF("F"), kDP("DP"), kFFilter("FFilter"),
    kFDecodeParms("FDecodeParms");

bool HasExternalData(const GADict& dict) {
    return !dict.Get(kF).IsNull();
}

FilterKeys GetFilterKeys(const GADict& dict) {
    if (dict.IsInline()) {
        const GAType type = dict.Get(kFilter).GetType();
        const bool isLong = type == GAType::Name || type == GAType::Array;
        return {isLong ? kFilter : kF, dict.Has(kDecodeParms) ? kDecodeParms : kDP};
    }
    return HasExternalData(dict) ? FilterKeys{kFFilter, kFDecodeParms} : FilterKeys{kFilter, kDecodeParms};
}

GADict GetParamsOfSingle(const GAObject& params) {
    if (params.GetType() == GAType::Dict) return params.ToDict();
    if (params.GetType() == GAType::Array && params.ToArray().GetCount() == 1) {
        // Writers put null there for filters without parameters.
        const GAObject only = params.ToArray().Get(0);
        return only.IsNull() ? GADict() : only.ToDict();
    }
    return {};
}

GAFilter NewImageFilter(const GBuffer& name, const GADict& params, const GADict& dict) {
    static const GNameKey kWidth("Width"), kW("W"), kHeight("Height"), kH("H"), kColorSpace("ColorSpace"),
        kBits("BitsPerComponent");
    const int32_t size[2] = {(dict.Has(kWidth) ? dict.Get(kWidth) : dict.Get(kW)).ToNumber().GetInt(),
                             (dict.Has(kHeight) ? dict.Get(kHeight) : dict.Get(kH)).ToNumber().GetInt()};
    if (name[0] == 'J') {
        return GAJPXFilterImp::Create(size, -1, GAAsInt(dict.Get(kBits), 8), GAEncoderSettings::kJPXRate,
                                      GAEncoderSettings::kJPXLossless);
    }
    const int32_t components = GAColorSpaceComponentCount(dict.Get(kColorSpace));
    const GAFilter filter = GADCTFilterImp::Create(-1, size[0], size[1], components, GAEncoderSettings::kDCTQuality);
    if (params.IsSet()) filter.ReadParams(params);
    return filter;
}

// An empty handle for names that mean nothing.
GAFilter MakeFilter(const GBuffer& name, const GADict& params, const GADict& dict) {
    switch (name.IsEmpty() ? '\0' : name[0]) {
        case 'A':
            return name == "ASCIIHexDecode" || name == "AHx" ? GAASCIIHexFilterImp::Create()
                                                             : GAASCII85FilterImp::Create();
        case 'C':
            if (name != "Crypt")
                return params.IsSet() ? GACCITTFilterImp::CreateFromParams(params) : GAFilter(new GACCITTFilterImp);
            if (!GAIsIdentityCryptFilter(params)) throw GAExLowLevel(kGAErrorSecurityHandler);
            return {};
        case 'D':
            return NewImageFilter(name, params, dict);
        case 'F':
            return params.IsSet() ? GAFlateFilterImp::CreateFromParams(params) : GAFlateFilterImp::Create(1, 1, 1, 8);
        case 'J': {
            if (name == "JPXDecode") return NewImageFilter(name, params, dict);
            if (name != "JBIG2Decode") return {};
            const GAFilter filter = GAJBIG2FilterImp::Create();
            if (params.IsSet()) filter.ReadParams(params);
            return filter;
        }
        case 'L':
            return params.IsSet() ? GALZWFilterImp::CreateFromParams(params) : GALZWFilterImp::Create(1, 1, 8, 1, 1);
        case 'R':
            return GARunLengthFilterImp::Create();
        default:
            return {};
    }
}

// What is written in an old value's place: as indirect as that was.
GAStorage GetStorageLike(const GAObject& old, bool isInline) {
    if (isInline) return GAStorage::Inline;
    return old.IsIndirect() ? GAStorage::Indirect : GAStorage::Direct;
}

bool HasName(const GAObject& value, GAFilterKind kind) {
    return value.GetType() == GAType::Name && GAFilterKindFromName(value.ToName().GetName()) == kind;
}

// Writes a list in decoding order. Names that say the right thing already stay as they are.
class FilterWriter {
  public:
    FilterWriter(const GADict& dict, const GAObject& oldNames, const GAObject& oldParams)
        : dict_(dict), doc_(dict.GetDoc()), inline_(dict.IsInline()), oldNames_(oldNames), oldParams_(oldParams) {}

    void Write(const GArray<GAFilter>& list, FilterKeys keys) const {
        if (list.IsEmpty()) {
            dict_.Remove(keys.params);
            dict_.Remove(keys.filter);
        } else if (list.GetCount() == 1) {
            WriteSingle(list[0], keys);
        } else {
            WriteNames(list, keys.filter);
            WriteParams(list, keys.params);
        }
    }

  private:
    GAName MakeName(GAFilterKind kind, GAStorage storage) const {
        return GAName(doc_, GAFilterNameFromKind(kind), storage);
    }

    void WriteSingle(const GAFilter& filter, FilterKeys keys) const {
        if (!HasName(oldNames_, filter.GetKind()) || !dict_.Has(keys.filter))
            dict_.Put(keys.filter, MakeName(filter.GetKind(), GetStorageLike(oldNames_, inline_)));
        const GADict params(doc_, GetStorageLike(oldParams_, inline_));
        filter.WriteParams(params);
        Replace(keys.params, params, params.GetCount() > 0);
    }

    void WriteNames(const GArray<GAFilter>& list, GNameKey key) const {
        const bool hasArray = oldNames_.GetType() == GAType::Array;
        const GAArray names =
            hasArray ? oldNames_.ToArray() : GAArray(doc_, inline_ ? GAStorage::Inline : GAStorage::Direct);
        while (names.GetCount() > list.GetCount()) names.Remove(names.GetCount() - 1);
        for (int32_t i = 0; i < list.GetCount(); ++i) {
            const bool isNew = i >= names.GetCount();
            const GAObject old = names.Get(i);
            if (isNew || !HasName(old, list[i].GetKind()))
                names.Put(i, MakeName(list[i].GetKind(), GetStorageLike(isNew ? names : old, inline_)));
        }
        if (!hasArray || !dict_.Has(key)) dict_.Put(key, names);
    }

    void WriteParams(const GArray<GAFilter>& list, GNameKey key) const {
        const GAArray all(doc_, GetStorageLike(oldParams_, inline_));
        bool hasParams = false;
        for (const GAFilter& filter : list) {
            const GADict params(doc_, inline_ ? GAStorage::Inline : GAStorage::Direct);
            filter.WriteParams(params);
            hasParams |= params.GetCount() > 0;
            all.Append(params.GetCount() > 0 ? GAObject(params) : GANull());
        }
        Replace(key, all, hasParams);
    }

    void Replace(GNameKey key, const GAObject& value, bool isNeeded) const {
        if (isNeeded) {
            dict_.Put(key, value);
        } else {
            dict_.Remove(key);
        }
    }

    const GADict& dict_;
    const GADoc doc_;
    const bool inline_;
    const GAObject oldNames_;
    const GAObject oldParams_;
};

}  // namespace

GADocFactory* GADocFactory::Get() {
    return Installed().get();
}

void GADocFactory::Set(std::unique_ptr<GADocFactory> factory) {
    Installed() = std::move(factory);
}

void GADocFactory::GetFilters(const GADict& dict, GArray<GAFilter>& list) {
    list.Clear();
    const FilterKeys keys = GetFilterKeys(dict);
    const GAObject filter = dict.Get(keys.filter);
    if (filter.GetType() == GAType::Name)
        return NewFilter(list, filter.ToName().GetName(), GetParamsOfSingle(dict.Get(keys.params)), dict);
    if (filter.GetType() != GAType::Array) return;
    const GAArray names = filter.ToArray();
    const GAObject params = dict.Get(keys.params);
    // A single filter may have a dictionary, also where its name stands in an array.
    const bool isOfSingle = names.GetCount() == 1 && params.GetType() == GAType::Dict;
    const GAArray paramsOfEach = params.IsNull() || isOfSingle ? GAArray() : params.ToArray();
    for (int32_t i = 0; i < names.GetCount(); ++i) {
        const GAObject name = names.Get(i);
        if (name.GetType() != GAType::Name) continue;
        const GAObject own = paramsOfEach.IsSet() ? paramsOfEach.Get(i) : params;
        NewFilter(list, name.ToName().GetName(), GAAsDict(own), dict);
        // NewDecodeStream refuses such a chain; nobody needs to know how long it is.
        if (list.GetCount() > kMaxFilters) return;
    }
}

void GADocFactory::NewFilter(GArray<GAFilter>& list, const GBuffer& name, const GADict& params, const GADict& dict) {
    const GAFilter filter = MakeFilter(name, params, dict);
    if (filter.GetImp()) list.Append(filter);
}

std::unique_ptr<GInStream> GADocFactory::NewDecodeStream(std::unique_ptr<GInStream> source,
                                                         const GArray<GAFilter>& list) {
    if (list.GetCount() > kMaxFilters) throw GSimpleException(kErrorInvalidData);
    source = std::make_unique<StoredData>(std::move(source));
    for (const GAFilter& filter : list) source = filter.NewDecodeStream(std::move(source));
    return source;
}

std::unique_ptr<GInStream> GADocFactory::NewEncodeStream(GInStream& source, const GArray<GAFilter>& list) {
    std::unique_ptr<GInStream> stream = list.IsEmpty() ? source.Clone() : list[0].NewEncodeStreamBorrowed(source);
    if (!stream) throw GSimpleException(kErrorInvalidData);
    for (int32_t i = 1; i < list.GetCount(); ++i) stream = list[i].NewEncodeStream(std::move(stream));
    return stream;
}

void GADocFactory::SetFilters(const GADict& dict, const GArray<GAFilter>& list) {
    GArray<GAFilter> used;
    for (const GAFilter& filter : list) {
        const GAFilterKind kind = filter.GetKind();
        const bool becomesFlate = kind == GAFilterKind::LZW || kind == GAFilterKind::JBIG2;
        used.Append(becomesFlate ? GAFlateFilterImp::Create(1, 1, 1, 8) : filter);
    }
    SetFiltersOfEncodedData(dict, used);
}

void GADocFactory::SetFiltersOfEncodedData(const GADict& dict, const GArray<GAFilter>& list) {
    GArray<GAFilter> decoding;
    for (int32_t i = list.GetCount(); i-- > 0;) decoding.Append(list[i]);
    if (dict.IsInline()) return SetInlineFilters(dict, decoding);
    if (HasExternalData(dict)) return SetExternalFilters(dict, decoding);
    dict.Remove(kF);
    dict.Remove(kDP);
    FilterWriter(dict, dict.Get(kFilter), dict.Get(kDecodeParms)).Write(decoding, {kFilter, kDecodeParms});
}

void GADocFactory::SetInlineFilters(const GADict& dict, const GArray<GAFilter>& list) {
    const GAObject names = dict.Has(kFilter) ? dict.Get(kFilter) : dict.Get(kF);
    const FilterWriter writer(dict, names, dict.Get(kDecodeParms));
    dict.Remove(kF);
    dict.Remove(kDP);
    writer.Write(list, {kFilter, kDecodeParms});
}

void GADocFactory::SetExternalFilters(const GADict& dict, const GArray<GAFilter>& list) {
    FilterWriter(dict, dict.Get(kFFilter), dict.Get(kFDecodeParms)).Write(list, {kFFilter, kFDecodeParms});
}

bool GAIsIdentityCryptFilter(const GADict& params) {
    static const GNameKey kName("Name");
    return !params.IsSet() || params.Get(kName).IsNull() || GAIsName(params.Get(kName), "Identity");
}

int32_t GAColorSpaceComponentCount(const GAObject& colorSpace) {
    static const GNameKey kN("N");
    if (colorSpace.GetType() == GAType::Name) {
        const GAName name = colorSpace.ToName();
        return name.EqualsText("DeviceRGB")    ? 3
               : name.EqualsText("DeviceCMYK") ? 4
               : name.EqualsText("DeviceGray") ? 1
                                               : -1;
    }
    if (colorSpace.GetType() != GAType::Array || colorSpace.ToArray().GetCount() != 2) return -1;
    const GAArray array = colorSpace.ToArray();
    if (array.Get(0).GetType() != GAType::Name) return -1;
    const GAName family = array.GetName(0);
    if (family.EqualsText("CalRGB") || family.EqualsText("Lab")) return 3;
    if (family.EqualsText("CalGray")) return 1;
    return family.EqualsText("ICCBased") ? array.GetStream(1).GetDict().GetNumber(kN).GetInt() : -1;
}
