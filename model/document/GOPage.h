#pragma once

#include <cstdint>
#include <memory>

#include "foundation/GArray.h"
#include "foundation/GMatrix.h"
#include "foundation/GRefCount.h"
#include "model/content/GOContainer.h"
#include "model/content/GOTransparencyGroup.h"
#include "model/document/GOObject.h"
#include "pdf/objects/GADict.h"

class GAStream;
class GOAnnotation;
class GODocument;
class GOPageContent;

enum class GOBox : int32_t { Media = 1, Crop, Art, Trim, Bleed };
// User space is that of the page's content; page space is turned and scaled as the page is shown.
enum class GOPageSpace : int32_t { User = 1, Page = 2 };

// One page dictionary of a document. What is derived from it is made on first use and kept: resources, content,
// annotations.
//
// A page may be in a viewing mode: its Contents, Resources or CropBox then are there for other viewers, and those that
// hold here stand in a dictionary of our own.
class GOPage : public GOObject, public GRefCount, public GOContainer, public GOTransparencyGroup {
  public:
    GOPage(GODocument& document, const GADict& dict, int32_t index);
    // A clone stands over the same dictionary, and belongs to no place in the document yet.
    GOPage(const GOPage& source, GOCloneStrategy& strategy);
    ~GOPage() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Page); }
    std::unique_ptr<GOObject> Clone(GOCloneStrategy& strategy) const override;
    // The page, its content and its annotations, as the visitor's strategy wants them. A failure in one part goes to
    // the visitor's handler and doesn't keep the others from being visited.
    void Accept(GOVisitor& visitor) override;

    const GADict& GetPageDict() const { return dict_; }
    GODocument& GetDocument() const { return document_; }
    // The place in the page tree; negative when it has none.
    int32_t GetIndex() const;
    void SetIndex(int32_t index) { index_ = index; }

    // All zero when there is no such box and none to take its place.
    GRect GetBox(GOBox box, bool clipToMediaBox, GOPageSpace space) const;
    // From user space to page space.
    GMatrix GetPageMatrix() const;
    double GetUserUnit() const;
    // In degrees, as the file has it.
    int32_t GetRotate() const;

    // Parsed on first use. A failure passes to the caller; what was parsed before it is there from then on.
    GOContent* GetContent() override;
    // Null while nothing was parsed.
    GOPageContent* GetParsedContent() const { return content_.get(); }
    GOResourceManager* GetResourceManager() override;
    void GetInitialGraphicsState(GOGraphicsState& state) override;

    bool IsTransparencyGroup() const override;
    void RemoveTransparencyGroup() override;
    GOColorSpaceResource* GetBlendColorSpace() override;
    void SetBlendColorSpace(GOColorSpaceResource* space) override;
    bool GetKnockout() const override;
    void SetKnockout(bool knockout) override;
    bool GetIsolated() const override;
    void SetIsolated(bool isolated) override;

    // Read on first use. What is no annotation is left out.
    GArray<std::unique_ptr<GOAnnotation>>& GetAnnotations();

    // Sends signal 314 with the page.
    void NotifyChanged();

  private:
    GAObject GetViewModeEntry(const char* mode, const char* key) const;
    GRect ReadBox(GOBox box) const;
    GADict GetGroupDict() const;
    GADict GetOrCreateGroupDict();
    bool GetGroupFlag(const char* key) const;
    void SetGroupFlag(const char* key, bool value);

    void CollectContentStreams(GArray<GAStream>& streams) const;
    void AcceptContent(GOVisitor& visitor);
    void AcceptAnnotations(GOVisitor& visitor);
    void StreamContentOnce(GOVisitor& visitor);

    int32_t index_;
    GADict dict_;
    GODocument& document_;
    std::unique_ptr<GOResourceManager> resources_;
    std::unique_ptr<GOPageContent> content_;
    GSharedObject<GOColorSpaceResource> blendColorSpace_;
    std::unique_ptr<GArray<std::unique_ptr<GOAnnotation>>> annotations_;
};
