#pragma once

#include "colour/spaces/patterns/GOPatternResource.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"

class GADict;
class GOTilingColorSpace;

// What a tile shows.
class GOTilingPatternContent : public GOContent {
  public:
    explicit GOTilingPatternContent(GOTilingColorSpace& pattern);
    GOTilingPatternContent(const GOTilingPatternContent& other, GOCloneStrategy& strategy);

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::TilingPatternContent); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    virtual void GetGraphicsState(GOGraphicsState& state) const;
    virtual bool IsColored() const { return colored_; }

  private:
    bool colored_;
};

// A small content that is painted again and again. It has resources of its own, and starts from the graphics state in
// which the content that uses it started; what is parsed keeps the state of its first use.
class GOTilingColorSpace : public GOPatternResource, public GOContainer {
  public:
    explicit GOTilingColorSpace(const GAObject& stream);
    GOTilingColorSpace(const GOTilingColorSpace& source, GOCloneStrategy& strategy);
    ~GOTilingColorSpace() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::TilingColorSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    void ResetState() override;

    GOColorSpaceType GetType() const override { return GOColorSpaceType::TilingPattern; }
    void GetFamilyName(GBuffer& name) const override;
    bool IsSameSpace(const GOColorSpaceResource& other) const override { return IsEquivalentTo(other); }
    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue>) const override { return nullptr; }
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return nullptr; }
    void ClampValue(GOColorValue&) const override {}
    // Throws GOSimpleException 1118000: there is none.
    GOColorSpaceResource* GetBaseSpace() const override;
    GOColorSpaceResource* GetProcessSpace() const override { return nullptr; }

    // Without a usable box, 1118002.
    void GetBBox(GRect& box) const override;
    // As they stand in the file: they may be 0, which missing ones are too, or negative.
    double GetXStep() const { return GetStep("XStep"); }
    double GetYStep() const { return GetStep("YStep"); }
    void GetMatrix(GMatrix& matrix) const;
    // Uncoloured patterns take the colour of whoever uses them. Those that don't say are coloured.
    bool IsColored() const;

    // Parsed on first use. Names that its own resources lack are looked up in those of the current page.
    GOContent* GetContent() override;
    GOResourceManager* GetResourceManager() override;
    virtual void GetGraphicsState(GOGraphicsState& state) const;
    void GetInitialGraphicsState(GOGraphicsState& state) override { GetGraphicsState(state); }
    GMatrix GetContentMatrix() const override;

    // A new pattern for a content that was changed; null for any other. This pattern keeps its stream, and reads it
    // again when asked for its content.
    GSharedObject<GOColorSpaceResource> WriteContent(bool compress);

    // Does nothing once the content was parsed.
    void ResetGraphicsState(const GOGraphicsState& state) override;

  private:
    GADict GetDict() const;
    double GetStep(const char* key) const;

    std::unique_ptr<GOResourceManager> resources_;
    std::unique_ptr<GOGraphicsState> state_;  // null for the default one
    std::unique_ptr<GOTilingPatternContent> content_;
    bool parsed_ = false;
};
