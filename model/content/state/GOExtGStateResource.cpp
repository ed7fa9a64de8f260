#include "model/content/state/GOExtGStateResource.h"

#include "colour/spaces/functions/GOFunction.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GABool.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/values/GANumber.h"
#include "visitors/GOVisitGuard.h"

namespace {

GOFunction* GetFunction(const GAObject& object) {
    return GOObjectFactory::Get()->GetFunction(object);
}

// Sets one entry of an extended graphics state. The dictionary tells which of two entries counts.
using Apply = void (*)(GOGraphicsState& state, const GAObject& value, const GADict& dict);

void ApplyStrokeOverprint(GOGraphicsState& state, const GAObject& value, const GADict& dict) {
    const bool on = value.ToBool().Get();
    state.SetStrokeOverprint(on);
    if (!dict.Has(GNameKey("op"))) state.SetFillOverprint(on);
}

void ApplyDash(GOGraphicsState& state, const GAObject& value, const GADict&) {
    const GAArray dash = value.ToArray(), lengths = dash.GetArray(0);
    GArray<double> array;
    const int32_t count = lengths.GetCount();
    for (int32_t i = 0; i < count; ++i) array.Append(lengths.GetNumber(i).GetReal());
    state.SetDash(array, dash.GetNumber(1).GetReal());
}

void ApplyTransfer(GOGraphicsState& state, const GAObject& value, const GADict&) {
    if (value.GetType() != GAType::Array) return state.SetTransferFunction(GetFunction(value));
    GArray<GSharedObject<GOFunction>> functions;
    for (int32_t i = 0; i < 4; ++i) functions.Append(GetFunction(value.ToArray().Get(i)));
    state.SetTransferFunctions(functions);
}

void ApplyHalftonePhase(GOGraphicsState& state, const GAObject& value, const GADict&) {
    const GAArray phase = value.ToArray();
    const auto get = [&](int32_t i) { return i < phase.GetCount() ? phase.GetNumber(i).GetInt() : 0; };
    state.SetHalftonePhase(get(0), get(1));
}

void ApplyBlendMode(GOGraphicsState& state, const GAObject& value, const GADict&) {
    if (value.GetType() != GAType::Array) return state.SetBlendMode(value.ToName().GetName());
    const GAArray array = value.ToArray();
    GArray<GBuffer> names;
    const int32_t count = array.GetCount();
    for (int32_t i = 0; i < count; ++i) names.Append(array.GetName(i).GetName());
    state.SetBlendModes(names);
}

void ApplySoftMask(GOGraphicsState& state, const GAObject& value, const GADict&) {
    if (value.GetType() == GAType::Name) return state.ClearSoftMask();
    GOSoftMaskDict* mask = GOObjectFactory::Get()->GetSoftMask(value.ToDict());
    // A mask that masks itself would also keep itself alive.
    if (mask->IsOpen()) return state.ClearSoftMask();
    state.SetSoftMask(mask);
}

// What is no font with its size is passed over: the text may well have another.
void ApplyFont(GOGraphicsState& state, const GAObject& value, const GADict&) {
    if (value.GetType() != GAType::Array) return;
    const GAObject font = value.ToArray().Get(0), size = value.ToArray().Get(1);
    if (font.GetType() != GAType::Dict || size.GetType() != GAType::Number) return;
    state.SetFont(GOObjectFactory::Get()->GetFontResource(font.ToDict()));
    state.SetFontSize(size.ToNumber().GetReal());
}

using State = GOGraphicsState;

template <void (State::*Set)(double)>
void ApplyReal(State& state, const GAObject& value, const GADict&) {
    (state.*Set)(value.ToNumber().GetReal());
}
template <void (State::*Set)(bool)>
void ApplyBool(State& state, const GAObject& value, const GADict&) {
    (state.*Set)(value.ToBool().Get());
}
// Line caps and joins: other numbers are passed over.
template <void (State::*Set)(int32_t)>
void ApplyStyle(State& state, const GAObject& value, const GADict&) {
    const int32_t style = value.ToNumber().GetInt();
    if (style >= 0 && style <= 2) (state.*Set)(style);
}
template <void (State::*Set)(GOFunction*)>
void ApplyFunction(State& state, const GAObject& value, const GADict&) {
    (state.*Set)(GetFunction(value));
}

struct Entry {
    GNameKey key;
    Apply apply;
    GNameKey newerKey;  // which counts in this one's place where both are there
};

const Entry* FindEntry(GNameKey key) {
    static const Entry entries[] = {
        {GNameKey("ca"), ApplyReal<&State::SetFillAlpha>, {}},
        {GNameKey("CA"), ApplyReal<&State::SetStrokeAlpha>, {}},
        {GNameKey("BM"), ApplyBlendMode, {}},
        {GNameKey("SMask"), ApplySoftMask, {}},
        {GNameKey("AIS"), ApplyBool<&State::SetAlphaIsShape>, {}},
        {GNameKey("op"), ApplyBool<&State::SetFillOverprint>, {}},
        {GNameKey("OP"), ApplyStrokeOverprint, {}},
        {GNameKey("OPM"),
         [](State& state, const GAObject& value, const GADict&) { state.SetOverprintMode(value.ToNumber().GetInt()); },
         {}},
        {GNameKey("SA"),
         [](State& state, const GAObject& value, const GADict&) {
             state.SetStrokeAdjustment(value.ToBool().Get() ? kAdjustOn : kAdjustOff);
         },
         {}},
        {GNameKey("TK"), ApplyBool<&State::SetTextKnockout>, {}},
        {GNameKey("LW"), ApplyReal<&State::SetLineWidth>, {}},
        {GNameKey("LC"), ApplyStyle<&State::SetLineCap>, {}},
        {GNameKey("LJ"), ApplyStyle<&State::SetLineJoin>, {}},
        {GNameKey("ML"), ApplyReal<&State::SetMiterLimit>, {}},
        {GNameKey("FL"), ApplyReal<&State::SetFlatness>, {}},
        {GNameKey("D"), ApplyDash, {}},
        {GNameKey("Font"), ApplyFont, {}},
        {GNameKey("RI"),
         [](State& state, const GAObject& value, const GADict&) { state.SetRenderingIntent(value.ToName().GetName()); },
         {}},
        {GNameKey("SM"), ApplyReal<&State::SetSmoothness>, {}},
        {GNameKey("BG"), ApplyFunction<&State::SetBlackGeneration>, GNameKey("BG2")},
        {GNameKey("BG2"), ApplyFunction<&State::SetBlackGeneration>, {}},
        {GNameKey("UCR"), ApplyFunction<&State::SetUndercolorRemoval>, GNameKey("UCR2")},
        {GNameKey("UCR2"), ApplyFunction<&State::SetUndercolorRemoval>, {}},
        {GNameKey("TR"), ApplyTransfer, GNameKey("TR2")},
        {GNameKey("TR2"), ApplyTransfer, {}},
        {GNameKey("HT"), [](State& state, const GAObject& value, const GADict&) { state.SetHalftone(value); }, {}},
        {GNameKey("HTP"), ApplyHalftonePhase, {}},
    };
    for (const Entry& entry : entries) {
        if (entry.key == key) return &entry;
    }
    return nullptr;
}

}  // namespace

GOExtGStateResource::GOExtGStateResource(const GADict& dict) : dict_(dict) {}

GOExtGStateResource::GOExtGStateResource(const GOExtGStateResource& other, GOCloneStrategy& strategy)
    : GOResource(other) {
    GAObject dict = other.dict_;
    strategy.ClonePDFObject(dict);
    dict_ = dict.ToDict();
}

GSharedObject<GOResource> GOExtGStateResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOExtGStateResource>(*this, strategy);
}

void GOExtGStateResource::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitExtGState(*this); });
}

void GOExtGStateResource::SetPDFObject(const GAObject& object) {
    dict_ = object.ToDict();
}

GOResource* GOExtGStateResource::CreateFromPDFObject(const GAObject& object) const {
    return GOObjectFactory::Get()->GetExtGStateResource(object.ToDict());
}

void GOExtGStateResource::ApplyTo(GOGraphicsState& state) const {
    try {
        GNameKey key;
        GAObject value;
        for (GADictIterator entries(dict_); entries.Next(key, value);) {
            const Entry* entry = FindEntry(key);
            if (!entry || value.IsNull() || (entry->newerKey && dict_.Has(entry->newerKey))) continue;
            entry->apply(state, value, dict_);
        }
    } catch (const GOException&) {
        throw;
    } catch (const GAException&) {
        throw GOSimpleException(kGOInvalidExtGState);
    }
}

void GOExtGStateResource::SetStrokeOverprint(bool on) {
    PutBool("OP", on);
}
void GOExtGStateResource::SetFillOverprint(bool on) {
    PutBool("op", on);
}
void GOExtGStateResource::SetOverprintMode(int32_t mode) {
    PutNumber("OPM", mode);
}
void GOExtGStateResource::SetStrokeAlpha(double alpha) {
    PutNumber("CA", alpha);
}
void GOExtGStateResource::SetFillAlpha(double alpha) {
    PutNumber("ca", alpha);
}
void GOExtGStateResource::SetSmoothness(double smoothness) {
    PutNumber("SM", smoothness);
}
void GOExtGStateResource::SetAlphaIsShape(bool on) {
    PutBool("AIS", on);
}
void GOExtGStateResource::SetTextKnockout(bool on) {
    PutBool("TK", on);
}

void GOExtGStateResource::SetStrokeAdjustment(int32_t adjustment) {
    if (adjustment == kAdjustUnset) return dict_.Remove(GNameKey("SA"));
    if (adjustment == kAdjustOff || adjustment == kAdjustOn) PutBool("SA", adjustment == kAdjustOn);
}

void GOExtGStateResource::SetBlendMode(const GBuffer& name) {
    PutName("BM", name == "Compatible" ? GBuffer("Normal") : name);
}

void GOExtGStateResource::SetBlendModes(const GArray<GBuffer>& names) {
    if (names.IsEmpty()) return dict_.Remove(GNameKey("BM"));
    GArray<GBuffer> written;
    for (const GBuffer& name : names) written.AppendIfAbsent(name == "Compatible" ? GBuffer("Normal") : name);
    if (written.GetCount() == 1) return PutName("BM", written[0]);
    const GADoc doc = dict_.GetDoc();
    const GAArray array(doc, GAStorage::Direct);
    for (const GBuffer& name : written) array.Append(GAName(doc, name, GAStorage::Direct));
    dict_.Put(GNameKey("BM"), array);
}

void GOExtGStateResource::SetSoftMaskNone() {
    PutName("SMask", "None");
}

void GOExtGStateResource::SetSoftMask(GOSoftMaskDict* mask) {
    if (!mask) return dict_.Remove(GNameKey("SMask"));
    PutCopy("SMask", mask->GetDict(), false);
}

void GOExtGStateResource::SetBlackGeneration(GOFunction* function) {
    PutFunction("BG", "BG2", function);
}
void GOExtGStateResource::SetUndercolorRemoval(GOFunction* function) {
    PutFunction("UCR", "UCR2", function);
}
void GOExtGStateResource::SetTransferFunction(GOFunction* function) {
    PutFunction("TR", "TR2", function);
}

void GOExtGStateResource::SetTransferFunctions(const GArray<GSharedObject<GOFunction>>& functions) {
    const int32_t count = functions.GetCount();
    if (count != 0 && count != 1 && count != 4) return;
    if (count < 4 || functions.Contains(nullptr)) return SetTransferFunction(count == 1 ? functions[0].Get() : nullptr);
    const GADoc doc = dict_.GetDoc();
    const GAArray array(doc, GAStorage::Direct);
    for (const GSharedObject<GOFunction>& function : functions) {
        GAObject object = function->GetPDFObject();
        object.CopyToDoc(doc, false);
        array.Append(object);
    }
    dict_.Put(GNameKey("TR"), array);
    dict_.Remove(GNameKey("TR2"));
}

void GOExtGStateResource::SetHalftone(const GAObject& halftone) {
    if (halftone.IsNull()) return PutName("HT", "Default");
    PutCopy("HT", halftone, dict_.IsInline());
}

void GOExtGStateResource::SetHalftonePhase(int32_t x, int32_t y) {
    const GADoc doc = dict_.GetDoc();
    const GAArray phase(doc, GAStorage::Direct);
    phase.Append(GANumber(doc, x, GAStorage::Direct));
    phase.Append(GANumber(doc, y, GAStorage::Direct));
    dict_.Put(GNameKey("HTP"), phase);
}

void GOExtGStateResource::PutBool(const char* key, bool value) {
    dict_.Put(GNameKey(key), GABool(dict_.GetDoc(), value, GAStorage::Direct));
}
void GOExtGStateResource::PutNumber(const char* key, double value) {
    dict_.Put(GNameKey(key), GANumber(dict_.GetDoc(), value, GAStorage::Direct));
}
void GOExtGStateResource::PutName(const char* key, const GBuffer& name) {
    dict_.Put(GNameKey(key), GAName(dict_.GetDoc(), name, GAStorage::Direct));
}

void GOExtGStateResource::PutCopy(const char* key, GAObject object, bool isInline) {
    object.CopyToDoc(dict_.GetDoc(), isInline);
    dict_.Put(GNameKey(key), object);
}

void GOExtGStateResource::PutFunction(const char* key, const char* newerKey, GOFunction* function) {
    if (function) {
        PutCopy(key, function->GetPDFObject(), false);
        dict_.Remove(GNameKey(newerKey));
    } else {
        PutName(newerKey, "Default");
        dict_.Remove(GNameKey(key));
    }
}
