#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GADict.h"

class GBuffer;
class GString;

// A check's settings in a PDF dictionary, under numbers in place of names. Reader and writer must agree on the form.
//
// Compact keys are the number in base 62, lowest digit first ("u0Q" for 100000); others are decimal. With text values,
// every value is a string, and lists can't be stored.
class GrParamDict {
  public:
    GrParamDict(const GADict& dict, const GADoc& doc, bool compactKeys, bool textValues)
        : dict_(dict), doc_(doc), compactKeys_(compactKeys), textValues_(textValues) {}

    // A handle that isn't set stores nothing.
    void Put(int32_t id, const GAObject& value);
    void PutInt(int32_t id, int32_t value) { Put(id, MakeInt(value)); }
    void PutBool(int32_t id, bool value) { Put(id, MakeBool(value)); }
    void PutIntArray(int32_t id, const GArray<int32_t>& values) { Put(id, MakeIntArray(values)); }

    // False for what is missing or of another type.
    bool Has(int32_t id) const { return dict_.Has(GetKey(id)); }
    bool Get(int32_t id, GAObject& out) const;
    bool GetInt(int32_t id, int32_t& out) const { return ReadInt(dict_.Get(GetKey(id)), out); }
    bool GetBool(int32_t id, bool& out) const { return ReadBool(dict_.Get(GetKey(id)), out); }
    bool GetIntArray(int32_t id, GArray<int32_t>& out) const { return ReadIntArray(dict_.Get(GetKey(id)), out); }

    GAObject MakeInt(int32_t value) const;
    GAObject MakeBool(bool value) const;
    // Not set with text values.
    GAObject MakeIntArray(const GArray<int32_t>& values) const;

    // Without text values a name will do for a string, and a number or flag that can't be read becomes 0 or false.
    bool ReadText(const GAObject& value, GString& out) const;
    bool ReadBytes(const GAObject& value, GBuffer& out) const;
    bool ReadInt(const GAObject& value, int32_t& out) const;
    bool ReadBool(const GAObject& value, bool& out) const;
    // Out holds the numbers before the first element that is none.
    bool ReadIntArray(const GAObject& value, GArray<int32_t>& out) const;

  private:
    GNameKey GetKey(int32_t id) const;

    GADict dict_;
    GADoc doc_;
    bool compactKeys_;
    bool textValues_;
};
