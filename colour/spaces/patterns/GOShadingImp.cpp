#include "colour/spaces/patterns/GOShadingImp.h"

#include <algorithm>
#include <limits>

#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/GOColorSpaceHelpers.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/functions/GOFunctionType0.h"
#include "colour/spaces/functions/GOFunctionType2.h"
#include "colour/spaces/functions/GOFunctionType3.h"
#include "colour/spaces/patterns/GOGradients.h"
#include "colour/spaces/patterns/GOMeshes.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

std::unique_ptr<GOShadingImp> GOShadingImp::Create(const GAObject& object) {
    const GADict dict = GAGetDictOf(object);
    const int32_t type = dict.GetNumber(GNameKey("ShadingType")).GetInt();
    switch (type) {
        case 1:
            return std::make_unique<GOShadingImpType1>(object);
        case 2:
            return std::make_unique<GOShadingImpType2>(object);
        case 3:
            return std::make_unique<GOShadingImpType3>(object);
        case 4:
            return std::make_unique<GOShadingImpType4>(object);
        case 5:
            return std::make_unique<GOShadingImpType5>(object);
        case 6:
        case 7:
            return std::make_unique<GOShadingImpType6_7>(object, type);
        default:
            throw GOSimpleException(kGOShadingSpaceNotRead);
    }
}

GOShadingImp::GOShadingImp(const GAObject& object) : object_(object) {}
GOShadingImp::~GOShadingImp() = default;

GADict GOShadingImp::GetDict() const {
    return GAGetDictOf(object_);
}

GArray<double> GOShadingImp::ReadOptional(const char* key) const {
    const GAObject entry = GetDict().Get(GNameKey(key));
    return entry.GetType() == GAType::Array ? GOReadNumbers(entry.ToArray()) : GArray<double>();
}

GOColorSpaceResource* GOShadingImp::GetColorSpace() {
    if (!space_) {
        GOColorSpaceResource* space = GOObjectFactory::Get()->GetColorSpace(GetColorSpaceObject());
        if (!space || !space->IsUniform()) throw GOSimpleException(kGOShadingSpaceNotRead);
        space_ = space;
    }
    return space_.Get();
}

GAObject GOShadingImp::GetColorSpaceObject() const {
    return GetDict().Get(GNameKey("ColorSpace"));
}

void GOShadingImp::SetColorSpaceObject(GAObject object) {
    const GADict dict = GetDict();
    object.CopyToDoc(dict.GetDoc(), false);
    dict.Put(GNameKey("ColorSpace"), object);
    space_.Reset();
}

// Down to the last part, none of which may be null.
static GAObject CopyWithParts(GOFunction& function) {
    const GAObject copy = GACloneShallow(function.GetPDFObject());
    if (function.GetKind() != GOFunctionKind::Stitching) return copy;
    const GAArray parts(copy.GetDoc(), GAStorage::Direct);
    for (const auto& part : static_cast<GOFunctionType3&>(function).GetFunctions()) parts.Append(CopyWithParts(*part));
    GAGetDictOf(copy).Put(GNameKey("Functions"), parts);
    return copy;
}

// Other shadings and inks may use the same function, so the change is made in a copy.
bool GOShadingImp::SetComponentCount(int32_t count) {
    const Functions& functions = GetFunctions();
    if (functions.GetCount() != 1 || !functions[0]->CanSetOutputCount(count)) return false;
    const bool hasBackground = !GetBackground().IsEmpty();
    const GSharedObject<GOFunction> own = GOObjectFactory::Get()->GetFunction(CopyWithParts(*functions[0]));
    own->SetOutputCount(count);
    ReplaceFunction(*own);
    if (hasBackground) {
        background_.SetCount(count);
        GetDict().Put(GNameKey("Background"), GAMakeNumbers(object_.GetDoc(), background_));
    }
    return true;
}

bool GOShadingImp::ConvertToColorSpace(GOColorSpaceResource& space) {
    const int32_t count = space.GetComponentCount();
    if (count != GetColorSpace()->GetComponentCount() && !SetComponentCount(count)) return false;
    try {
        SetColorSpaceObject(space.GetPDFObject());
    } catch (const GAException&) {
        throw GOSimpleException(kGOShadingSpaceNotSet);
    }
    return true;
}

const GArray<double>& GOShadingImp::GetBackground() {
    if (!backgroundRead_) {
        if (GetDict().Has(GNameKey("Background"))) {
            background_ = GOReadNumbers(GetDict().GetArray(GNameKey("Background")));
        }
        backgroundRead_ = true;
    }
    return background_;
}

const GRect& GOShadingImp::GetBBox() {
    if (boxKnown_) return box_;
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    GRect box{-kInfinity, -kInfinity, kInfinity, kInfinity};
    if (GetDict().Has(GNameKey("BBox"))) GetDict().GetArray(GNameKey("BBox")).GetRect(box);
    if (GRect bounds; GetBounds(bounds)) {
        box = {std::max(box.x0, bounds.x0), std::max(box.y0, bounds.y0), std::min(box.x1, bounds.x1),
               std::min(box.y1, bounds.y1)};
    }
    isEmpty_ = box.x0 > box.x1 || box.y0 > box.y1;
    box_ = isEmpty_ ? GRect() : box;
    boxKnown_ = true;
    return box_;
}

// Functions.

const GOShadingImp::Functions& GOShadingImp::GetFunctions() {
    if (functionsRead_) return functions_;
    Functions functions;
    const auto append = [&](const GAObject& object) {
        GOFunction* function = GOObjectFactory::Get()->GetFunction(object);
        if (!function) throw GAExWrongObjectType();
        functions.Append(function);
    };
    const GAObject entry = GetDict().Get(GNameKey("Function"));
    if (entry.GetType() == GAType::Array) {
        const GAArray array = entry.ToArray();
        const int32_t count = array.GetCount();
        for (int32_t i = 0; i < count; ++i) append(array.Get(i));
    } else if (!entry.IsNull()) {
        append(entry);
    }
    functions_ = std::move(functions);
    functionsRead_ = true;
    return functions_;
}

std::unique_ptr<GShadingFunctionAdapter> GOShadingImp::MakeFunctionAdapter() {
    GArray<GFunction*> functions;
    for (const GSharedObject<GOFunction>& function : GetFunctions()) functions.Append(function.Get());
    return functions.IsEmpty() ? nullptr : std::make_unique<GShadingFunctionAdapter>(functions);
}

void GOShadingImp::Evaluate(const GArray<double>& in, GArray<double>& out) {
    const Functions& functions = GetFunctions();
    if (functions.GetCount() == 1) return functions[0]->Evaluate(in, out);
    out.RemoveAll();
    GArray<double> outputs;
    for (const GSharedObject<GOFunction>& function : functions) {
        function->Evaluate(in, outputs);
        out.Append(outputs.IsEmpty() ? 0 : outputs[0]);
    }
}

bool GOShadingImp::Paint(const GArray<double>& in, GOColorValue& color) {
    GArray<double> components;
    Evaluate(in, components);
    color.Assign(GOColorNValue(components));
    return true;
}

bool GOShadingImp::PaintBackground(GOColorValue& color) {
    if (GetBackground().IsEmpty()) return false;
    color.Assign(GOColorNValue(GetBackground()));
    return true;
}

void GOShadingImp::GetDomain(GArray<double>& domain) {
    domain = ReadOptional("Domain");
}

static bool HasSameCounts(GFunction& a, GFunction& b) {
    return a.GetInputCount() == b.GetInputCount() && a.GetOutputCount() == b.GetOutputCount();
}

bool GOShadingImp::SetFunction(GOFunction& function) {
    const auto own = MakeFunctionAdapter();
    if (!own || !HasSameCounts(*own, function) || !(*own->GetDomain() == *function.GetDomain())) return false;
    ReplaceFunction(function);
    return true;
}

void GOShadingImp::ReplaceFunction(GOFunction& function) {
    GAObject object = function.GetPDFObject();
    object.CopyToDoc(object_.GetDoc(), false);
    GetDict().Put(GNameKey("Function"), object);
    functionsRead_ = false;
}

// Ink.

void GOShadingImp::GetEndColors(GOColorValue& first, GOColorValue& second) {
    GArray<double> light, dark;
    const bool additive = GOColorSpaceIsAdditive(*GetColorSpace());
    for (int32_t i = GetColorSpace()->GetComponentCount(); i > 0; --i) {
        light.Append(additive);
        dark.Append(!additive);
    }
    first.Assign(GOColorNValue(light));
    second.Assign(GOColorNValue(dark));
}

static void SetAll(GArray<uint8_t>& flags) {
    std::fill(flags.begin(), flags.end(), uint8_t{1});
}

void GOShadingImp::GetUsedComponents(GArray<uint8_t>& flags, bool) {
    flags.RemoveAll();
    flags.SetCount(GetColorSpace()->GetComponentCount());
    SetAll(flags);
}

// Whether the function's range leaves an output no choice but the value.
static bool IsPinned(GOFunction& function, int32_t output, double value) {
    const GArray<double>* range = function.GetRange();
    return range && 2 * output + 1 < range->GetCount() && (*range)[2 * output] == value &&
           (*range)[2 * output + 1] == value;
}

static bool IsSampledOutputUsed(GOFunctionType0& function, int32_t output, int32_t outputs, double value) {
    GArray<double> zero, atZero;
    zero.SetCount(function.GetInputCount());
    function.Evaluate(zero, atZero);
    if (atZero[output] != value) return true;
    const GArray<double>& samples = function.GetSampleValues();
    for (int32_t i = output; i < samples.GetCount(); i += outputs) {
        if (samples[i] != samples[output]) return true;
    }
    return false;
}

// Sets the flags of the outputs that may be something else than the value.
static void GOFunctionFindUsedOutputs(GOFunction& function, double value, GArray<uint8_t>& flags) {
    if (function.GetKind() == GOFunctionKind::Stitching) {
        for (const GSharedObject<GOFunction>& part : static_cast<GOFunctionType3&>(function).GetFunctions()) {
            if (!part) return SetAll(flags);
            GOFunctionFindUsedOutputs(*part, value, flags);
        }
        return;
    }
    const int32_t outputs = function.GetOutputCount();
    for (int32_t i = 0; i < flags.GetCount(); ++i) {
        if (flags[i] || IsPinned(function, i, value)) continue;
        if (function.GetKind() == GOFunctionKind::Exponential && i < outputs) {
            auto& exponential = static_cast<GOFunctionType2&>(function);
            flags[i] = exponential.GetExponent() != 0 || exponential.GetC1()[i] != value;
        } else if (function.GetKind() == GOFunctionKind::Sampled && i < outputs) {
            flags[i] = IsSampledOutputUsed(static_cast<GOFunctionType0&>(function), i, outputs, value);
        } else {
            flags[i] = 1;
        }
    }
}

void GOShadingImp::FindUsedComponents(GArray<uint8_t>& flags, bool withBackground) {
    flags.RemoveAll();
    flags.SetCount(GetColorSpace()->GetComponentCount());
    double noInk = 0;
    switch (GetColorSpace()->GetType()) {
        case GOColorSpaceType::DeviceGray:
            noInk = 1;
            break;
        case GOColorSpaceType::DeviceCMYK:
        case GOColorSpaceType::DeviceN:
        case GOColorSpaceType::Separation:
            break;
        default:
            return SetAll(flags);
    }
    if (withBackground) {
        const int32_t count = std::min(GetBackground().GetCount(), flags.GetCount());
        for (int32_t i = 0; i < count; ++i) flags[i] = GetBackground()[i] != noInk;
    }
    const Functions& functions = GetFunctions();
    if (functions.GetCount() == 1) return GOFunctionFindUsedOutputs(*functions[0], noInk, flags);
    for (int32_t i = 0; i < std::min(functions.GetCount(), flags.GetCount()); ++i) {
        GArray<uint8_t> flag{flags[i]};
        GOFunctionFindUsedOutputs(*functions[i], noInk, flag);
        flags[i] = flag[0];
    }
}
