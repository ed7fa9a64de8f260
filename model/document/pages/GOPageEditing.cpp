#include <unordered_set>

#include "foundation/containers/GArray.h"
#include "foundation/messages/GException.h"
#include "foundation/signals/GProgress.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GODetaching.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/writing/GOContentGenerator.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/errors/GOHandles.h"
#include "model/document/pages/GOPage.h"
#include "model/document/pages/GOPageImp.h"
#include "model/document/pages/GOPageTree.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/interactive/GOAnnotation.h"
#include "pdf/objects/document/GAModifiedStateGuard.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// What changes a page: its annotations, the articles that run through it, and its viewing modes.
//
// In a viewing mode the page's own dictionary shows other viewers a crop box or contents made for them. What the page
// had before stands under "TQVM:ViewModeSupport", with a mark for each of the two, until it is restored. That is always
// a copy: an undo or redo may have to put the very value that was there back in its place, and a direct value can stand
// in one place only.

GOPageImp& GOPage::GetImp() {
    if (!imp_) imp_ = GOObjectImpFactory::Get().CreatePageImp(*this);
    return *imp_;
}

void GOPage::CopyPageDict() {
    dict_ = GOCopyPageDict(dict_);
    annotations_.reset();
}

static GOPermission GetNeededPermission(const GOAnnotation& annotation) {
    return annotation.GetSubtypeKind() == GOAnnotKind::Text ? kGOAnnotate : kGOModify;
}

// While the list isn't read yet, the annotation is only written: reading it later finds it.
void GOPage::AddAnnotation(std::unique_ptr<GOAnnotation> annotation) {
    GetDocument().CheckPermissions(GetNeededPermission(*annotation));
    GOCheckBelongsTo(annotation->GetDict(), dict_.GetDoc());
    GetImp().AddAnnotation(*annotation);
    annotation->SetPage(this);
    if (annotations_) annotations_->Append(std::move(annotation));
}

bool GOPage::RemoveAnnotation(GOAnnotation& annotation) {
    GetDocument().CheckPermissions(GetNeededPermission(annotation));
    const bool isRemoved = GetImp().RemoveAnnotation(annotation);
    for (int32_t i = 0; annotations_ && i < annotations_->GetCount(); ++i) {
        if ((*annotations_)[i].get() != &annotation) continue;
        annotations_->RemoveAt(i);
        break;
    }
    return isRemoved;
}

// The first bead after this one that lies on another page; not set when there is none. Beads are linked in a ring,
// unless the file is damaged.
static GADict FindBeadOffPage(const GADict& bead, const GADict& page) {
    std::unordered_set<GAObject, GAObjectIdentityHash> seen = {bead};
    GADict next = GAFindDict(bead, "N");
    while (next.IsSet() && GAFindDict(next, "P") == page) {
        if (!seen.insert(next).second) return {};
        next = GAFindDict(next, "N");
    }
    return next;
}

static void RemoveThread(const GADict& thread, const GADict& catalog) {
    const GAObject threads = catalog.Get(GNameKey("Threads"));
    if (threads.GetType() == GAType::Array) threads.ToArray().RemoveObject(thread);
}

void GOPage::UnlinkBeads() {
    const GAObject beads = dict_.Get(GNameKey("B"));
    if (beads.GetType() != GAType::Array) return;
    const GAArray array = beads.ToArray();
    for (int32_t i = 0; i < array.GetCount(); ++i) {
        if (array.Get(i).GetType() != GAType::Dict) continue;
        const GADict bead = array.GetDict(i);
        const GADict next = FindBeadOffPage(bead, dict_);
        const GADict previous = GAFindDict(bead, "V");
        if (next.IsSet() && previous.IsSet() && GAFindDict(previous, "P") != dict_) {
            next.Put(GNameKey("V"), previous);
            previous.Put(GNameKey("N"), next);
        }
        // A thread's first bead has to lead to the thread; the others may.
        const GADict thread = GAFindDict(bead, "T");
        if (GAFindDict(thread, "F") != bead) continue;
        if (next.IsSet()) {
            next.Put(GNameKey("T"), thread);
            thread.Put(GNameKey("F"), next);
        } else {
            RemoveThread(thread, GetDocument().GetGADoc().GetCatalog());
        }
    }
}

void GOPage::ClaimWidgets() {
    // Nothing can refer to a page that stands directly among the kids of its node.
    if (dict_.IsDirect()) return;
    const GNameKey pageKey("P");
    const GAObject annots = dict_.Get(GNameKey("Annots"));
    if (annots.GetType() != GAType::Array) return;
    for (int32_t i = 0; i < annots.ToArray().GetCount(); ++i) {
        const GADict annotation = GAAsDict(annots.ToArray().Get(i));
        const bool isWidget = annotation.IsSet() && GAIsName(annotation.Get(GNameKey("Subtype")), "Widget");
        if (isWidget && !GAFindDict(annotation, pageKey).IsSet()) annotation.Put(pageKey, dict_);
    }
}

static void PutCopy(const GADict& dict, const GNameKey& key, GAObject value) {
    value.CopyToDoc(dict.GetDoc(), false);
    dict.Put(key, value);
}

// Whoever changes the page's resources means those that it keeps.
static void FollowCopy(GOResourceManager* resources, const GAObject& old, const GAObject& copy) {
    if (resources && !(copy == old) && resources->GetResourcesDict() == old) resources->SetResourcesDict(copy.ToDict());
}

// Gives the page its own value of the entry back, or none when it had none.
static void RestoreEntry(const GADict& page, const GADict& modes, const char* name) {
    const GNameKey key(name);
    if (modes.Has(key)) {
        PutCopy(page, key, modes.Get(key));
        modes.Remove(key);
    } else {
        page.Remove(key);
    }
}

GADict GOPage::GetViewModeDict() const {
    return GAFindDict(dict_, GOGetViewModeKey());
}

GADict GOPage::GetOrCreateViewModeDict() {
    if (const GADict modes = GetViewModeDict(); modes.IsSet()) return modes;
    const GADict modes(dict_.GetDoc(), GAStorage::Indirect);
    dict_.Put(GOGetViewModeKey(), modes);
    return modes;
}

void GOPage::RemoveEmptyViewModeDict() {
    const GADict modes = GetViewModeDict();
    const bool isUsed =
        modes.IsSet() && (modes.Has(GNameKey("UsingAltContents")) || modes.Has(GNameKey("UsingAltCropBox")));
    if (modes.IsSet() && !isUsed) dict_.Remove(GOGetViewModeKey());
}

bool GOPage::HasBox(GOBox box) const {
    const GAObject own = box == GOBox::Crop ? GetViewModeEntry("UsingAltCropBox", "CropBox") : GAObject();
    return own.IsSet() ? !own.IsNull() : HasBoxInTree(box);
}

void GOPage::SetAltCropBox(const GRect& rect) {
    const GAUnnoticedEdit edit(dict_.GetDoc());
    const GADict modes = GetOrCreateViewModeDict();
    const GNameKey mark("UsingAltCropBox");
    if (!modes.Has(mark)) {
        if (HasBox(GOBox::Crop)) {
            const GAArray own(dict_.GetDoc(), GAStorage::Direct);
            own.SetRect(GetBox(GOBox::Crop, false, GOPageSpace::User));
            modes.Put(GetBoxKey(GOBox::Crop), own);
        }
        modes.Put(mark, GABool(dict_.GetDoc(), true, GAStorage::Direct));
    }
    GetImp().SetBox(GOBox::Crop, rect);
}

void GOPage::RestoreCropBox() {
    const GAUnnoticedEdit edit(dict_.GetDoc());
    const GADict modes = GetViewModeDict();
    const GNameKey mark("UsingAltCropBox");
    if (modes.IsSet() && modes.Has(mark)) {
        RestoreEntry(dict_, modes, "CropBox");
        modes.Remove(mark);
    }
    RemoveEmptyViewModeDict();
}

// Only those of before the first time are the page's own.
void GOPage::SaveOriginalContents() {
    const GADict modes = GetOrCreateViewModeDict();
    const GNameKey mark("UsingAltContents");
    const bool isSaved = modes.Has(mark);
    for (const GNameKey& key : {GNameKey("Contents"), GNameKey("Resources")}) {
        if (!dict_.Has(key)) continue;
        const GAObject own = dict_.Get(key);
        dict_.Remove(key);
        if (isSaved) continue;
        PutCopy(modes, key, own);
        FollowCopy(resources_.get(), own, modes.Get(key));
    }
    modes.Put(mark, GABool(dict_.GetDoc(), true, GAStorage::Direct));
}

static bool HasAppearances(const GADict& page) {
    const GAObject annots = page.Get(GNameKey("Annots"));
    for (int32_t i = 0; annots.GetType() == GAType::Array && i < annots.ToArray().GetCount(); ++i) {
        if (GAFindDict(GAAsDict(annots.ToArray().Get(i)), "AP").IsSet()) return true;
    }
    return false;
}

void GOPage::WriteBack(GOContent& content) {
    if (!content.IsComplete()) return;
    const GADoc doc = dict_.GetDoc();
    const GAUnnoticedEdit edit(doc);
    const GOProcessingScope documentScope(GetDocument());
    const GOProcessingScope pageScope(*this);
    const GProgressStep step(0);

    const bool isForeign = content.FindPage() != this;
    for (int32_t i = 0; isForeign && i < content.GetCount(); ++i) GODetachFromPage(*content.GetAt(i));
    GOResourceManager resources(GADict(doc, GAStorage::Direct));
    resources.SetParent(GetResourceManager()->GetParent());
    resources.ReadResources(GetResourceManager()->EnsureResourcesDict());
    if (HasAppearances(dict_)) resources.NoteNestedContent();
    GBuffer data;
    {
        GOContentGenerator generator(data, resources);
        content.Accept(generator);
    }
    SaveOriginalContents();
    if (!data.IsEmpty()) {
        const GArray<GAFilter> filters{GAFlateFilterImp::Create(1, 1, 1, 8)};
        dict_.Put(GNameKey("Contents"), GAStream(doc, GADict(doc, GAStorage::Direct), data, filters, false));
    }
    dict_.Put(GNameKey("Resources"), resources.EnsureResourcesDict());
    resources.ClearChanged();
}

void GOPage::RestoreContents() {
    const GAUnnoticedEdit edit(dict_.GetDoc());
    const GADict modes = GetViewModeDict();
    const GNameKey mark("UsingAltContents");
    if (modes.IsSet() && modes.Has(mark)) {
        const GNameKey resources("Resources");
        const GAObject kept = modes.Get(resources);
        RestoreEntry(dict_, modes, "Contents");
        RestoreEntry(dict_, modes, "Resources");
        FollowCopy(resources_.get(), kept, dict_.Get(resources));
        modes.Remove(mark);
    }
    RemoveEmptyViewModeDict();
}
