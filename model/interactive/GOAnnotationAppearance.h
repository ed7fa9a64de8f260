#pragma once

#include <memory>

#include "foundation/memory/GBuffer.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "pdf/objects/values/GAStream.h"

class GOAnnotationAppearance;

class GOAppearanceContent : public GOContent {
  public:
    explicit GOAppearanceContent(GOAnnotationAppearance* appearance);
    GOAppearanceContent(const GOAppearanceContent& source, GOCloneStrategy& strategy) : GOContent(source, strategy) {}

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::AppearanceContent); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    // That of the appearance stream.
    void GetMatrix(GMatrix& matrix) const;
};

// One appearance stream of an annotation.
class GOAnnotationAppearance : public GOContainer {
  public:
    // The look is N, R or D; the state is empty for a look without states.
    GOAnnotationAppearance(const GAStream& stream, char look, const GBuffer& state);
    ~GOAnnotationAppearance() override;

    GOContent* GetContent() override;
    // What the stream's own resources lack is found in those of the page.
    GOResourceManager* GetResourceManager() override;
    void GetInitialGraphicsState(GOGraphicsState& state) override;
    // Fits the appearance into the rectangle of the annotation that is being visited.
    GMatrix GetContentMatrix() const override;
    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Container); }
    // The content is parsed only for visitors that want appearances.
    void Accept(GOVisitor& visitor) override;

    // The identity when the stream has none.
    void GetMatrix(GMatrix& matrix) const;
    char GetLook() const { return look_; }
    const GBuffer& GetState() const { return state_; }

  private:
    GAStream stream_;
    char look_;
    GBuffer state_;
    std::unique_ptr<GOResourceManager> resources_;
    std::unique_ptr<GOAppearanceContent> content_;
};
