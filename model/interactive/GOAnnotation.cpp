#include "model/interactive/GOAnnotation.h"

#include <utility>

#include "colour/spaces/GOColor.h"
#include "foundation/containers/GArray.h"
#include "foundation/signals/GSignal.h"
#include "foundation/text/GString.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/pages/GOPage.h"
#include "model/document/pages/GOPageTree.h"
#include "model/interactive/GOAnnotationAppearance.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAModifiedStateGuard.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

static constexpr int32_t kHidden = 2;

GOAnnotation::GOAnnotation(const GADict& dict) : dict_(dict) {}

GOAnnotation::GOAnnotation(GNameKey subtype, const GRect& rect, const GADoc& doc)
    : dict_(doc, GAStorage::Indirect), isNew_(true) {
    PutName("Type", "Annot");
    PutName("Subtype", subtype.GetBuffer());
    const GAArray sides(doc, GAStorage::Direct);
    sides.SetRect(rect);
    dict_.Put(GNameKey("Rect"), sides);
}

GOAnnotation::~GOAnnotation() = default;

GOClone GOAnnotation::Clone(GOCloneStrategy& strategy) const {
    GAObject copy = dict_;
    strategy.ClonePDFObject(copy);
    std::unique_ptr<GOAnnotation> annotation = GOObjectFactory::Get()->CreateAnnotation(copy.ToDict());
    if (copy != dict_) {
        annotation->dict_.Remove(GNameKey("P"));
        annotation->isNew_ = true;
    }
    return annotation;
}

void GOAnnotation::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(*this);
    const GOLendingScope lending(page_ ? page_ : GOProcessingContext::GetLendingPage());
    if (visitor.GetProcessingStrategy().WantsClass(GOType::AppearanceContent)) {
        GOGuardVisit(visitor, [&] { LoadAppearances(); });
    }
    for (const std::unique_ptr<GOAnnotationAppearance>& appearance : appearances_) {
        GOGuardVisit(visitor, [&] { appearance->Accept(visitor); });
    }
    GOGuardVisit(visitor, [&] { visitor.VisitAnnotation(*this); });
}

void GOAnnotation::SetPage(GOPage* page) {
    page_ = page;
    const GNameKey key("P");
    // Nothing can refer to a page that stands directly among the kids of its node.
    if (page && isNew_ && !dict_.Has(key) && page->GetPageDict().IsIndirect()) dict_.Put(key, page->GetPageDict());
}

void GOAnnotation::ChangeEntry(GNameKey key, const std::function<void()>& change) {
    const GOAnnotChangeMessage message{dict_, page_ ? page_->GetIndex() : -1, key};
    GSignal<GOAnnotChangeMessage>::Get(GOSignalAnnotationWillChange).Send(message);
    GSignal<GOAnnotChangeMessage>& done = GSignal<GOAnnotChangeMessage>::Get(GOSignalAnnotationDidChange);
    try {
        change();
    } catch (...) {
        done.Send(message);
        throw;
    }
    done.Send(message);
}

const GBuffer& GOAnnotation::GetSubtype() const {
    return dict_.GetName(GNameKey("Subtype")).GetName();
}

void GOAnnotation::GetRect(GRect& rect) const {
    dict_.GetArray(GNameKey("Rect")).GetRect(rect);
}

void GOAnnotation::SetRect(const GRect& rect) {
    const GNameKey key("Rect");
    ChangeEntry(key, [&] {
        const GAArray sides(dict_.GetDoc(), GAStorage::Direct);
        sides.SetRect(rect);
        dict_.Put(key, sides);
    });
}

bool GOAnnotation::GetQuadPoints(GArray<GOQuadrilateral>& quads) const {
    const GAObject entry = dict_.Get(GNameKey("QuadPoints"));
    if (entry.GetType() != GAType::Array) return false;
    const GAArray numbers = entry.ToArray();
    const int32_t count = numbers.GetCount();
    if (count % 8 != 0) return false;
    for (int32_t i = 0; i < count; i += 8) {
        GOQuadrilateral quad;
        for (int corner = 0; corner < 4; ++corner) {
            quad[corner] = {numbers.GetNumber(i + 2 * corner).GetReal(),
                            numbers.GetNumber(i + 2 * corner + 1).GetReal()};
        }
        quads.Append(quad);
    }
    return true;
}

void GOAnnotation::SetQuadPoints(const GArray<GOQuadrilateral>& quads) {
    GArray<double> numbers;
    for (const GOQuadrilateral& quad : quads) {
        for (int corner = 0; corner < 4; ++corner) {
            numbers.Append(quad[corner].x);
            numbers.Append(quad[corner].y);
        }
    }
    const GNameKey key("QuadPoints");
    ChangeEntry(key, [&] {
        if (quads.IsEmpty())
            dict_.Remove(key);
        else
            PutNumbers("QuadPoints", numbers);
    });
}

bool GOAnnotation::GetModificationDate(GBuffer& date) const {
    return ReadBytes("M", date);
}
void GOAnnotation::SetModificationDate(const GBuffer& date) {
    ChangeEntry(GNameKey("M"), [&] { PutBytes("M", date); });
}

void GOAnnotation::GetBorder(double& h, double& v, double& width, GArray<double>& dash) const {
    h = v = 0;
    width = 1;
    dash.Clear();
    const GNameKey key("Border");
    if (dict_.Get(key).IsNull()) return;
    const GAArray border = dict_.GetArray(key);
    h = border.GetNumber(0).GetReal();
    v = border.GetNumber(1).GetReal();
    width = border.GetNumber(2).GetReal();
    if (border.GetCount() < 4) return;
    const GAArray lengths = border.GetArray(3);
    for (int32_t i = 0; i < lengths.GetCount(); ++i) dash.Append(lengths.GetNumber(i).GetReal());
}

void GOAnnotation::SetBorder(double h, double v, double width, const GArray<double>& dash) {
    const GNameKey key("Border");
    ChangeEntry(key, [&] {
        // Others may share the old one.
        const GAArray border = GAMakeNumbers(dict_.GetDoc(), {h, v, width});
        if (!dash.IsEmpty()) border.Append(GAMakeNumbers(dict_.GetDoc(), dash));
        dict_.Put(key, border);
    });
}

bool GOAnnotation::GetColor(GOColor& color) const {
    return ReadColor("C", color);
}
void GOAnnotation::SetColor(const GOColor& color) {
    ChangeColor("C", color);
}

bool GOAnnotation::ReadColor(const char* key, GOColor& color) const {
    const GAObject entry = dict_.Get(GNameKey(key));
    if (entry.GetType() != GAType::Array) return false;
    const GAArray components = entry.ToArray();
    const auto get = [&](int32_t i) { return components.GetNumber(i).GetReal(); };
    const auto set = [&](GOColorSpaceResource* pageSpace, GOColorSpaceResource* deviceSpace, auto value) {
        color.Set(pageSpace ? pageSpace : deviceSpace, std::make_unique<decltype(value)>(value));
        return true;
    };
    GOObjectFactory& factory = *GOObjectFactory::Get();
    switch (components.GetCount()) {
        case 1:
            return set(page_ ? page_->GetDefaultGray() : nullptr, factory.GetDeviceGray(), GOTintValue(get(0)));
        case 3:
            return set(page_ ? page_->GetDefaultRGB() : nullptr, factory.GetDeviceRGB(),
                       GORGBValue(get(0), get(1), get(2)));
        case 4:
            return set(page_ ? page_->GetDefaultCMYK() : nullptr, factory.GetDeviceCMYK(),
                       GOCMYKValue(get(0), get(1), get(2), get(3)));
        default:
            return false;
    }
}

void GOAnnotation::ChangeColor(const char* key, const GOColor& color) {
    GArray<double> components;
    if (color.HasColorSpace() && color.GetColorSpace()->IsUniform() && color.GetValue()) {
        color.GetValue()->GetComponents(components);
    }
    const int32_t count = components.GetCount();
    ChangeEntry(GNameKey(key), [&] {
        if (count == 1 || count == 3 || count == 4)
            PutNumbers(key, components);
        else
            dict_.Remove(GNameKey(key));
    });
}

static bool IsMarkup(GOAnnotKind kind) {
    constexpr int32_t kMarkup = 0x393ff9;
    return (static_cast<int32_t>(kind) & kMarkup) != 0;
}

double GOAnnotation::GetOpacity() const {
    if (!IsMarkup(GetSubtypeKind())) return 1;
    return GAAsReal(dict_.Get(GNameKey("CA")), 1);
}

void GOAnnotation::SetOpacity(double opacity) {
    if (IsMarkup(GetSubtypeKind())) PutNumber("CA", opacity);
}

bool GOAnnotation::GetTitle(GBuffer& title) const {
    return ReadBytes("T", title);
}
void GOAnnotation::SetTitle(const GBuffer& title) {
    ChangeEntry(GNameKey("T"), [&] { PutBytes("T", title); });
}

GOAnnotation* GOAnnotation::GetPopup() {
    GADict popup;
    if (!popup_ && ReadDict("Popup", popup)) popup_ = GOObjectFactory::Get()->CreateAnnotation(popup);
    return popup_.get();
}

static void PutOrRemove(const GADict& dict, GNameKey key, const GAObject& value) {
    value.IsSet() ? dict.Put(key, value) : dict.Remove(key);
}

bool GOAnnotation::GetA(GADict& action) const {
    return ReadDict("A", action);
}
void GOAnnotation::SetA(const GADict& action) {
    ChangeEntry(GNameKey("A"), [&] { PutOrRemove(dict_, GNameKey("A"), action); });
}

bool GOAnnotation::GetAA(GADict& actions) const {
    return ReadDict("AA", actions);
}
void GOAnnotation::SetAA(const GADict& actions) {
    ChangeEntry(GNameKey("AA"), [&] { PutOrRemove(dict_, GNameKey("AA"), actions); });
}

// Viewing modes. Neither the document's modified state nor its undo history knows of them.

static constexpr char kUsingAltFlags[] = "UsingAltFlags";

GADict GOAnnotation::GetViewModeDict() const {
    return GAFindDict(dict_, GOGetViewModeKey());
}

GADict GOAnnotation::GetOrCreateViewModeDict() {
    GADict modes = GetViewModeDict();
    if (modes.IsSet()) return modes;
    modes = GADict(dict_.GetDoc(), GAStorage::Indirect);
    dict_.Put(GOGetViewModeKey(), modes);
    return modes;
}

// An undo puts other flags in their place.
static bool HasAltFlags(const GADict& annotation, const GADict& modes) {
    if (!modes.IsSet() || !modes.Has(GNameKey(kUsingAltFlags))) return false;
    const GNameKey key("F");
    return GAAsInt(annotation.Get(key), 0) == (GAAsInt(modes.Get(key), 0) | kHidden);
}

// What arrives is a copy: an undo or redo may have to put the very value that was there back in its place.
static void MoveEntry(GNameKey key, const GADict& from, const GADict& to) {
    GAObject value = from.Get(key);
    from.Remove(key);
    value.CopyToDoc(to.GetDoc(), false);
    to.Put(key, value);
}

int32_t GOAnnotation::GetFlags() const {
    const GADict modes = GetViewModeDict();
    const GADict& holder = HasAltFlags(dict_, modes) ? modes : dict_;
    const GNameKey key("F");
    return holder.Get(key).IsNull() ? 0 : holder.GetNumber(key).GetInt();
}

void GOAnnotation::SetFlags(int32_t flags) {
    const bool wasHidden = RestoreFlags();
    ChangeEntry(GNameKey("F"), [&] {
        PutNumber("F", flags);
        if (wasHidden) ApplyAltFlags();
    });
}

void GOAnnotation::ApplyAltFlags() {
    const GAUnnoticedEdit unrecorded(dict_.GetDoc());
    const GNameKey key("F");
    ChangeEntry(key, [&] {
        const int32_t flags = GetFlags();
        const GADict modes = GetOrCreateViewModeDict();
        if (!HasAltFlags(dict_, modes)) {
            MoveEntry(key, dict_, modes);
            modes.Put(GNameKey(kUsingAltFlags), GABool(dict_.GetDoc(), true, GAStorage::Direct));
        }
        PutNumber("F", flags | kHidden);
    });
}

bool GOAnnotation::RestoreFlags() {
    const GADict modes = GetViewModeDict();
    if (!modes.IsSet()) return false;
    const GAUnnoticedEdit unrecorded(dict_.GetDoc());
    const bool wasHidden = HasAltFlags(dict_, modes);
    if (wasHidden) {
        const GNameKey key("F");
        ChangeEntry(key, [&] {
            MoveEntry(key, modes, dict_);
            modes.Remove(GNameKey(kUsingAltFlags));
        });
    }
    dict_.Remove(GOGetViewModeKey());
    return wasHidden;
}

// Appearances: each look is a stream, or a dictionary with one stream for each state.

static GNameKey GetLookKey(char look) {
    return GNameKey(look == 'D' ? "D" : look == 'R' ? "R" : "N");
}

bool GOAnnotation::GetAppearanceDict(GADict& looks) const {
    return ReadDict("AP", looks);
}

void GOAnnotation::SetAppearanceDict(const GADict& looks) {
    const GNameKey key("AP");
    ChangeEntry(key, [&] { PutOrRemove(dict_, key, looks); });
}

void GOAnnotation::GetAppearanceStates(GArray<GBuffer>& states, char look) const {
    states.RemoveAll();
    GADict looks;
    if (!GetAppearanceDict(looks)) return;
    const GAObject entry = looks.Get(GetLookKey(look));
    if (entry.GetType() != GAType::Dict) return;
    GNameKey state;
    for (GADictIterator entries(entry.ToDict()); entries.NextKey(state);) states.Append(state.GetBuffer());
}

bool GOAnnotation::GetAppearanceState(GBuffer& state) const {
    const GNameKey key("AS");
    if (dict_.Get(key).IsNull()) return false;
    state = dict_.GetName(key).GetName();
    return true;
}
void GOAnnotation::SetAppearanceState(const GBuffer& state) {
    ChangeEntry(GNameKey("AS"), [&] { PutName("AS", state); });
}

bool GOAnnotation::GetAppearanceStream(GAStream& stream, const GBuffer& state, char look) const {
    GADict looks;
    if (!GetAppearanceDict(looks)) return false;
    GAObject entry = looks.Get(GetLookKey(look));
    if (entry.GetType() == GAType::Dict) entry = entry.ToDict().Get(GNameKey(state));
    if (entry.GetType() != GAType::Stream) return false;
    stream = entry.ToStream();
    return true;
}

void GOAnnotation::LoadAppearances() {
    if (std::exchange(appearancesLoaded_, true)) return;
    if (dict_.Get(GNameKey("AP")).GetType() != GAType::Dict) return;
    for (char look : {'N', 'R', 'D'}) {
        GArray<GBuffer> states;
        GetAppearanceStates(states, look);
        if (states.IsEmpty()) states.Append(GBuffer());
        for (const GBuffer& state : states) {
            GAStream stream;
            if (!GetAppearanceStream(stream, state, look)) continue;
            appearances_.push_back(std::make_unique<GOAnnotationAppearance>(stream, look, state));
        }
    }
}

void GOAnnotation::PutName(const char* key, const GBuffer& name) {
    dict_.Put(GNameKey(key), GAName(dict_.GetDoc(), name, GAStorage::Direct));
}
void GOAnnotation::PutText(const char* key, const GString& text) {
    dict_.Put(GNameKey(key), GAString(dict_.GetDoc(), text, GAStorage::Direct));
}
void GOAnnotation::PutBytes(const char* key, const GBuffer& bytes) {
    dict_.Put(GNameKey(key), GAString(dict_.GetDoc(), bytes, GAStorage::Direct));
}
void GOAnnotation::PutNumber(const char* key, double number) {
    dict_.Put(GNameKey(key), GANumber(dict_.GetDoc(), number, GAStorage::Direct));
}
void GOAnnotation::PutBool(const char* key, bool value) {
    dict_.Put(GNameKey(key), GABool(dict_.GetDoc(), value, GAStorage::Direct));
}
void GOAnnotation::PutNumbers(const char* key, const GArray<double>& numbers) {
    dict_.Put(GNameKey(key), GAMakeNumbers(dict_.GetDoc(), numbers));
}

bool GOAnnotation::ReadBool(const char* key) const {
    return !dict_.Get(GNameKey(key)).IsNull() && dict_.GetBool(GNameKey(key)).Get();
}
bool GOAnnotation::ReadBytes(const char* key, GBuffer& bytes) const {
    if (dict_.Get(GNameKey(key)).IsNull()) return false;
    bytes = dict_.GetString(GNameKey(key)).GetBytes();
    return true;
}
bool GOAnnotation::ReadDict(const char* key, GADict& dict) const {
    if (dict_.Get(GNameKey(key)).IsNull()) return false;
    dict = dict_.GetDict(GNameKey(key));
    return true;
}
bool GOAnnotation::ReadName(const char* key, const char* standard, GBuffer& name) const {
    name = standard;
    if (dict_.Get(GNameKey(key)).IsNull()) return false;
    name = dict_.GetName(GNameKey(key)).GetName();
    return true;
}
