#pragma once

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "model/document/GOTypeMask.h"

class GOCloneStrategy;
class GOColorSpaceResource;
class GOContent;
class GOGraphicsState;
class GOResourceManager;
class GOVisitor;

// Part of whatever owns a content together with its resources: pages, forms, tiling patterns, Type 3 fonts, soft masks
// and appearances.
class GOContainer {
  public:
    GOContainer();
    GOContainer(const GOContainer& source, GOCloneStrategy& strategy);
    virtual ~GOContainer();
    GOContainer(const GOContainer&) = delete;
    GOContainer& operator=(const GOContainer&) = delete;

    // Parsed on first use. Both may be null for owners that lack them.
    virtual GOContent* GetContent() = 0;
    virtual GOResourceManager* GetResourceManager() = 0;
    // The state that the content starts from.
    virtual void GetInitialGraphicsState(GOGraphicsState& state) = 0;
    // From the content's space to that of the content around it.
    virtual GMatrix GetContentMatrix() const { return GMatrix(); }
    virtual const GOTypeMask& GetClassMask() const = 0;
    virtual void Accept(GOVisitor& visitor) = 0;

    // What the resources put in the place of device colours; null where they say nothing.
    GOColorSpaceResource* GetDefaultCMYK() const;
    GOColorSpaceResource* GetDefaultGray() const;
    GOColorSpaceResource* GetDefaultRGB() const;

    // Reads them from the resources. Constructors of owners call it last.
    void UpdateDefaultColorSpaces();

    // These write the resources too. Null removes the entry.
    void SetDefaultCMYK(GOColorSpaceResource* space);
    void SetDefaultGray(GOColorSpaceResource* space);
    void SetDefaultRGB(GOColorSpaceResource* space);

  private:
    GSharedObject<GOColorSpaceResource> defaultCMYK_;
    GSharedObject<GOColorSpaceResource> defaultGray_;
    GSharedObject<GOColorSpaceResource> defaultRGB_;
};
