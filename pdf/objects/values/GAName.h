#pragma once

#include "foundation/text/GNameKey.h"
#include "pdf/objects/values/GAObject.h"

class GBuffer;

// A name is held without its slash and with its escapes resolved. Compare it with a key constant where there is one:
// that costs one pointer comparison.
class GAName : public GAObject {
  public:
    GAName() = default;
    explicit GAName(GANameImp* imp);
    GAName(const GADoc& doc, const GBuffer& name, GAStorage storage);
    GAName(const GADoc& doc, GNameKey name, GAStorage storage);

    GNameKey GetKey() const;
    // Valid as long as the process.
    const GBuffer& GetName() const;
    bool Equals(GNameKey name) const { return GetKey() == name; }
    bool Equals(const GBuffer& name) const;
    bool NotEquals(const GBuffer& name) const { return !Equals(name); }
    bool EqualsText(const char* name) const;

    // Replaces out by the name as PDF text, without a slash.
    static void Escape(const GBuffer& name, GBuffer& out);

    int32_t Hash(GAHashingStrategy& strategy) const;
    void Flatten(GATokenStack& tokens) const;
};
