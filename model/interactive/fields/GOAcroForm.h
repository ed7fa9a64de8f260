#pragma once

#include <cstdint>

class GAArray;
class GADict;
class GADoc;
class GAObject;

// The catalog's AcroForm dictionary. An entry of the wrong type counts as absent; what writes replaces it.

// Bits of SigFlags.
enum GOSigFlag : int32_t { kGOSignaturesExist = 1, kGOAppendOnly = 2 };

// Not set when the document has none, or is closed.
GADict GOGetAcroForm(const GADoc& doc);
bool GOGetAcroFormFields(const GADoc& doc, GAArray& fields);
GAArray GOGetOrCreateAcroFormFields(const GADoc& doc);

// A place of this very object in its document's Fields, or -1. The search spreads from near, so a good guess saves it.
int32_t GOFindInFields(const GADoc& doc, const GAObject& dict, int32_t near);
bool GOIsTopLevelField(const GADict& dict);
// The dictionary that stands for a field or its widget: itself, or its parent where Fields exists and doesn't list it.
GADict GOGetFieldKey(const GADict& dict);

// Links a field or widget with its parent, both ways.
void GOAddKid(const GADict& parent, const GADict& kid);

int32_t GOGetSigFlags(const GADoc& doc);
void GOSetSigFlags(const GADoc& doc, int32_t flags);
