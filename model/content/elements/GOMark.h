#pragma once

#include <cstdint>
#include <memory>

#include "model/content/elements/GOContentObject.h"
#include "model/content/elements/GOMarkedContent.h"

// A marked-content point, or a sequence that encloses nothing.
class GOMark : public GOContentObject {
  public:
    enum Kind : int32_t { kPoint = 0, kEmptySequence = 1 };

    GOMark(const GBuffer& tag, int32_t kind);
    GOMark(const GBuffer& tag, const GAObject& properties, int32_t kind);
    GOMark(const GBuffer& tag, GOPropertiesResource* resource, int32_t kind);
    GOMark(const GOMark& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Mark); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    bool IsEmptySequence() const { return kind_ == kEmptySequence; }
    const GBuffer& GetTag() const { return properties_.GetTag(); }
    bool HasProperties() const { return properties_.HasProperties(); }
    // The dictionary, or a null object.
    GAObject GetProperties() const { return properties_.GetProperties(); }
    // Null when the properties stand inline, or when there are none.
    GOPropertiesResource* GetPropertiesResource() const { return properties_.GetPropertiesResource(); }
    void SetProperties(const GAObject& properties);
    void SetPropertiesResource(GOPropertiesResource* resource);

  private:
    GOMarkProperties properties_;
    int32_t kind_;
};
