#include "foundation/GGuards.h"
#include "foundation/containers/GArray.h"
#include "model/document/GODocument.h"
#include "model/document/pages/GONumberTree.h"
#include "model/document/pages/GOPageLabel.h"

// Page labels stand in a number tree under the place of the first page that they hold for. The pages up to the next key
// go on from there.

static GNameKey GetLabelsKey() {
    return GNameKey("PageLabels");
}

bool GODocument::HasPageLabels() const {
    return doc_.GetCatalog().Get(GetLabelsKey()).GetType() == GAType::Dict;
}

GADict GODocument::GetPageLabelTree() {
    if (!HasPageLabels()) {
        const GADict root(doc_, GAStorage::Indirect);
        GONumberTree(root).Insert(0, GOPageLabel(GOPageLabelStyle::Decimal, GString(), 1).ToDict(doc_));
        doc_.GetCatalog().Put(GetLabelsKey(), root);
    }
    return doc_.GetCatalog().GetDict(GetLabelsKey());
}

bool GODocument::FindLabelRange(int32_t index, int32_t& first, int32_t& last) const {
    if (!HasPageLabels()) return false;
    GArray<int32_t> keys;
    GONumberTree(doc_.GetCatalog().GetDict(GetLabelsKey())).GetKeys(keys);
    int32_t next = 0;
    while (next < keys.GetCount() && keys[next] <= index) ++next;
    if (next == 0) return false;
    first = keys[next - 1];
    last = next < keys.GetCount() ? keys[next] - 1 : INT32_MAX;
    return true;
}

void GODocument::GetPageLabel(int32_t index, GOPageLabel& label) const {
    int32_t first, last;
    if (!FindLabelRange(index, first, last)) return;
    GAObject dict;
    if (!GONumberTree(doc_.GetCatalog().GetDict(GetLabelsKey())).Get(first, dict)) return;
    label.FromDict(dict.ToDict(), GToInt32(int64_t{index} - first));
}

void GODocument::SetPageLabel(int32_t index, const GOPageLabel& label) {
    GONumberTree tree(GetPageLabelTree());
    GOPageLabel current;
    GetPageLabel(index, current);
    int32_t first, last;
    if (label == current || !FindLabelRange(index, first, last)) return;

    tree.Insert(index, label.ToDict(doc_));
    GOPageLabel neighbour;
    if (index < last) {
        current.SetStart(current.GetStart() + 1);
        tree.Insert(index + 1, current.ToDict(doc_));
    } else if (last < INT32_MAX) {
        GetPageLabel(index + 1, neighbour);
        if (neighbour.Continues(label)) tree.Remove(index + 1);
    }
    if (index == 0 || index != first) return;
    GetPageLabel(index - 1, neighbour);
    if (label.Continues(neighbour)) tree.Remove(index);
}
