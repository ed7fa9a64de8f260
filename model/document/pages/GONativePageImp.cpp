#include "model/document/pages/GONativePageImp.h"

#include "foundation/geometry/GMatrix.h"
#include "model/document/GODocument.h"
#include "model/document/pages/GOPage.h"
#include "model/interactive/GOAnnotation.h"
#include "pdf/objects/values/GAValues.h"

static const GNameKey& GetAnnotsKey() {
    static const GNameKey key("Annots");
    return key;
}

void GONativePageImp::SetBox(GOBox box, const GRect& rect) {
    const GADict& dict = page_.GetPageDict();
    const GAArray array(dict.GetDoc(), GAStorage::Direct);
    array.SetRect(rect);
    dict.Put(GOPage::GetBoxKey(box), array);
}

// An inherited crop box goes from this page alone.
void GONativePageImp::RemoveBox(GOBox box) {
    if (box == GOBox::Media) return;
    if (box == GOBox::Crop) {
        if (!page_.HasBoxInTree(box)) return;
        page_.GetDocument().PushDownInheritedAttributes();
    }
    page_.GetPageDict().Remove(GOPage::GetBoxKey(box));
}

void GONativePageImp::AddAnnotation(const GOAnnotation& annotation) {
    const GADict& dict = page_.GetPageDict();
    GAObject annots = dict.Get(GetAnnotsKey());
    if (annots.GetType() != GAType::Array) {
        annots = GAArray(dict.GetDoc(), GAStorage::Indirect);
        dict.Put(GetAnnotsKey(), annots);
    }
    annots.ToArray().Append(annotation.GetDict());
}

bool GONativePageImp::RemoveAnnotation(const GOAnnotation& annotation) {
    const GADict& dict = page_.GetPageDict();
    const GAObject value = dict.Get(GetAnnotsKey());
    if (value.GetType() != GAType::Array) return false;
    const GAArray annots = value.ToArray();
    const int32_t before = annots.GetCount();
    annots.RemoveObject(annotation.GetDict());
    const int32_t after = annots.GetCount();
    if (after == 0) dict.Remove(GetAnnotsKey());
    return after < before;
}

void GONativePageImp::SetRotate(int32_t degrees) {
    const int32_t turned = (degrees % 360 + 360) % 360;
    if (turned == page_.GetRotate()) return;
    const GADict& dict = page_.GetPageDict();
    dict.Put(GNameKey("Rotate"), GANumber(dict.GetDoc(), turned, GAStorage::Direct));
}
