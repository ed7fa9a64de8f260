#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/forms/GOTransparencyGroup.h"
#include "model/document/GOObject.h"
#include "pdf/objects/values/GADict.h"

class GAStream;
class GOAnnotation;
class GODocument;
class GOPageContent;
class GOPageImp;
class GOPageSignature;
struct GOStreamHashes;

enum class GOBox : int32_t { Media = 1, Crop, Art, Trim, Bleed };
// User space is that of the page's content; page space is turned and scaled as the page is shown.
enum class GOPageSpace : int32_t { User = 1, Page = 2 };

// What stands in for a missing box.
struct GOPageBoxFallback {
    GOBox crop = GOBox::Media, art = GOBox::Crop, bleed = GOBox::Crop, trim = GOBox::Crop;

    constexpr GOBox GetFallback(GOBox missing) const {
        switch (missing) {
            case GOBox::Crop:
                return crop;
            case GOBox::Art:
                return art;
            case GOBox::Trim:
                return trim;
            case GOBox::Bleed:
                return bleed;
            default:
                return GOBox::Media;
        }
    }
};

// One page dictionary of a document. What is derived from it is made on first use and kept: resources, content,
// annotations.
//
// A page may be in a viewing mode: its Contents, Resources or CropBox then are there for other viewers, and those that
// hold here stand in a dictionary of our own.
class GOPage : public GOObject, public GRefCount, public GOContainer, public GOTransparencyGroup {
  public:
    GOPage(GODocument& document, const GADict& dict, int32_t index);
    // A blank page, which belongs to no place in the document yet.
    GOPage(GODocument& document, const GRect& mediaBox);
    // A clone stands over the same dictionary, and belongs to no place in the document yet.
    GOPage(const GOPage& source, GOCloneStrategy& strategy);
    ~GOPage() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Page); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    // The page, its content and its annotations, as the visitor's strategy wants them. A failure in one part goes to
    // the visitor's handler and doesn't keep the others from being visited.
    void Accept(GOVisitor& visitor) override;

    const GADict& GetPageDict() const { return dict_; }
    // Throws 1000102 for a page that has outlived its document, or a save, as do
    // its boxes, what it hasn't read yet, and every change.
    GODocument& GetDocument() const;
    // The place in the page tree; negative when it has none.
    int32_t GetIndex() const { return index_; }
    void SetIndex(int32_t index) { index_ = index; }

    // All zero when there is no such box and none to take its place.
    GRect GetBox(GOBox box, bool clipToMediaBox, GOPageSpace space) const;
    static const GNameKey& GetBoxKey(GOBox box);
    // Whether the page has the box itself or, if it is one that is inherited, from above.
    bool HasBoxInTree(GOBox box) const;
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
    GOColorSpaceResource* GetGroupColorSpace() { return GetBlendColorSpace(); }
    void SetGroupColorSpace(GOColorSpaceResource* space) { SetBlendColorSpace(space); }
    bool GetKnockout() const override;
    void SetKnockout(bool knockout) override;
    bool GetIsolated() const override;
    void SetIsolated(bool isolated) override;

    // Read on first use. What is no annotation is left out.
    GArray<std::unique_ptr<GOAnnotation>>& GetAnnotations();
    // After somebody else has changed Annots. Annotations that it still lists stay the objects that they were.
    void RefreshAnnotations();
    void AddAnnotation(std::unique_ptr<GOAnnotation> annotation);
    // The annotation goes with it when it is the page's own object. False when the page had no such one.
    bool RemoveAnnotation(GOAnnotation& annotation);

    // Changes of boxes and rotation. Annotations go through the page.
    GOPageImp& GetImp();
    // Gives the page a dictionary of its own when another page has the same.
    void CopyPageDict();
    // Takes the page out of the articles that run through it.
    void UnlinkBeads();
    // Lets each widget name its page. The form keeps those of a deleted page, and a save must know where they belong.
    void ClaimWidgets();

    // Not set when the page is in no viewing mode.
    GADict GetViewModeDict() const;
    // Another crop box for other viewers; for this object the page keeps the one it had. Like its opposite, this is no
    // change of the document: it can't be undone, and doesn't ask for a save.
    void SetAltCropBox(const GRect& rect);
    void RestoreCropBox();
    // Shows other viewers this content. The page keeps the one it had, which this library goes on reading, also when
    // the saved file is opened again: edits made then start from there, and the next write-back drops those of this
    // one. To make the written content the page's own, remove "TQVM:ViewModeSupport" from the page's dictionary before
    // the save, within a GAUnnoticedEdit.
    void WriteBack(GOContent& content);
    // Takes back contents that were written for other viewers.
    void RestoreContents();

    // Also in the middle of a walk. Who signs many pages lends the hashes, so that each stream is read once.
    void ComputeContentSignature(GOPageSignature& signature, GOStreamHashes* streams = nullptr);

    // Sends signal 314 with the page.
    void NotifyChanged();

  private:
    // Whether the page has the box as this object sees it.
    bool HasBox(GOBox box) const;
    GADict GetOrCreateViewModeDict();
    void RemoveEmptyViewModeDict();
    void SaveOriginalContents();
    GAObject GetViewModeEntry(const char* mode, const char* key) const;
    GRect ReadBox(GOBox box) const;

    void CollectContentStreams(GArray<GAStream>& streams) const;
    void AcceptContent(GOVisitor& visitor);
    void AcceptAnnotations(GOVisitor& visitor);
    void StreamContentOnce(GOVisitor& visitor);

    int32_t index_;
    GADict dict_;
    std::weak_ptr<GODocument> document_;
    std::unique_ptr<GOPageImp> imp_;
    std::unique_ptr<GOResourceManager> resources_;
    std::unique_ptr<GOPageContent> content_;
    GSharedObject<GOColorSpaceResource> blendColorSpace_;
    std::unique_ptr<GArray<std::unique_ptr<GOAnnotation>>> annotations_;
};
