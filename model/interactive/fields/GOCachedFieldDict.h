#pragma once

#include <cstdint>

#include "pdf/objects/document/GAObjectCache.h"
#include "pdf/objects/values/GADict.h"

// A field's dictionary across saves. A save kills the handle and may renumber the objects, but it keeps the order of
// the form's Fields: so the place there is noted before the save, and the dictionary is fetched from it straight after.
// When the save fails the handle lives on.
class GOCachedFieldDict : public GAObjectCache {
  public:
    explicit GOCachedFieldDict(const GADict& dict);
    // A new, empty dictionary at the end of Fields.
    GOCachedFieldDict(const GADoc& doc, GAStorage storage);

    // Not set once the document is closed, or was saved while Fields didn't list the dictionary.
    GADict GetDict() const { return dict_.IsSet() && !dict_.IsDead() ? dict_ : Fetch(); }
    // Reads the entry V from the file again.
    void ReloadValue();
    // Where Fields lists the dictionary now. It spares the next save a search, which would otherwise begin at the
    // front.
    void NoteIndex(int32_t index) { index_ = index; }

  private:
    void ValidityChanged(bool valid) override;
    void AppendToFields();
    GADict Fetch() const;

    GADict dict_;
    int32_t index_ = -1;
};
