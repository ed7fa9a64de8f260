#pragma once

#include "model/document/resources/GOResource.h"
#include "pdf/objects/values/GADict.h"

// The property list of marked content.
class GOPropertiesResource : public GOResource {
  public:
    explicit GOPropertiesResource(const GADict& dict) : dict_(dict) {}
    GOPropertiesResource(const GOPropertiesResource& source, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::PropertiesResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    const GAObject& GetPDFObject() const override { return dict_; }
    void SetPDFObject(const GAObject& object) override;
    GOResource* CreateFromPDFObject(const GAObject& object) const override;

    GADict GetDict() const { return dict_; }

  private:
    GADict dict_;
};
