#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "model/document/GOObject.h"
#include "pdf/objects/GADict.h"

class GBuffer;
class GOAnnotationAppearance;
class GOPage;
struct GRect;

// One annotation of a page: a view of its dictionary, which keeps no copy of any entry.
class GOAnnotation : public GOObject {
  public:
    explicit GOAnnotation(const GADict& dict);
    ~GOAnnotation() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Annotation); }
    std::unique_ptr<GOObject> Clone(GOCloneStrategy& strategy) const override;
    // Its appearances first. A failure in one of them goes to the visitor's handler.
    void Accept(GOVisitor& visitor) override;

    const GADict& GetDict() const { return dict_; }
    // Null until a page hands the annotation out.
    GOPage* GetPage() const { return page_; }
    void SetPage(GOPage* page) { page_ = page; }

    // These two throw GAExWrongObjectType when the dictionary lacks them.
    const GBuffer& GetSubtype() const;
    void GetRect(GRect& rect) const;

  private:
    void LoadAppearances();

    GADict dict_;
    GOPage* page_ = nullptr;
    std::vector<std::unique_ptr<GOAnnotationAppearance>> appearances_;
    bool appearancesLoaded_ = false;
};
