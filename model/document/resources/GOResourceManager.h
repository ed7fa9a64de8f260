#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GADict.h"

class GAStream;
template <class T>
class GArray;
class GOColorSpaceResource;
class GOExtGStateResource;
class GOFontResource;
class GOPage;
class GOPropertiesResource;
class GOResource;
class GOShadingResource;
class GOXObject;
class GOXObjectResource;
struct GOResourceCopies;

// Finds and names the resources of one content. A name that is missing here is looked up in the parent: a page's
// manager owns those of the page tree nodes above it, and a form's borrows that of its page.
//
// What is found is lent by the object factory: who keeps it counts it.
class GOResourceManager {
  public:
    // Without a resources dictionary until one is needed.
    explicit GOResourceManager(const GADoc& doc);
    explicit GOResourceManager(const GADict& resources);
    virtual ~GOResourceManager();
    // Over what a content's owner has as Resources, whatever that is. A page lends its own; may be null.
    static std::unique_ptr<GOResourceManager> Create(const GAObject& resources, const GADoc& doc, GOPage* lender);
    GOResourceManager(const GOResourceManager&) = delete;
    GOResourceManager& operator=(const GOResourceManager&) = delete;

    void SetParent(GOResourceManager* parent);
    void SetOwnedParent(std::unique_ptr<GOResourceManager> parent);
    GOResourceManager* GetParent() const { return parent_; }

    // These throw the category's GOSimpleException when the name is missing.
    GOExtGStateResource* GetExtGState(const GBuffer& name);
    GOXObjectResource* GetXObject(const GBuffer& name);
    GOFontResource* GetFont(const GBuffer& name);
    GOPropertiesResource* GetProperties(const GBuffer& name);
    GOShadingResource* GetShading(const GBuffer& name);
    GOColorSpaceResource* GetPatternResource(const GBuffer& name);

    // Null for a Pattern colour space, which GetPatternBaseSpace then lends, and for a missing name that isn't
    // required.
    GOColorSpaceResource* GetColorSpace(const GBuffer& name, bool required, bool searchParents);
    // What cs and CS mean by the name: also the device spaces.
    GOColorSpaceResource* ResolveColorSpace(const GBuffer& name);
    // Of the last space that was asked for; null when that was no pattern space, or one without a base.
    GOColorSpaceResource* GetPatternBaseSpace() const;
    // What scn and SCN mean by the name: an uncoloured pattern is joined with the space of its colours.
    GOColorSpaceResource* GetPattern(const GBuffer& name, GOColorSpaceResource* patternSpace);

    // The element that Do paints.
    std::unique_ptr<GOXObject> CreateXObjectElement(const GBuffer& name);

    // Of this dictionary alone; null when absent or unusable.
    GOColorSpaceResource* GetDefaultGray();
    GOColorSpaceResource* GetDefaultRGB();
    GOColorSpaceResource* GetDefaultCMYK();
    // Null removes the entry.
    void SetDefaultGray(GOColorSpaceResource* space);
    void SetDefaultRGB(GOColorSpaceResource* space);
    void SetDefaultCMYK(GOColorSpaceResource* space);
    // Where GODefaultColorSpaces keeps its copies, for all managers below the same topmost one.
    std::shared_ptr<GOResourceCopies>& GetDefaultCopies() {
        return parent_ ? parent_->GetDefaultCopies() : defaultCopies_;
    }
    // Those that the other has, or inherits when it has no dictionary.
    void CopyDefaultSpaces(GOResourceManager& other);

    // The name of the resource in this dictionary, as content writes it but for the slash. One that isn't there yet is
    // added; a graphics state equal to one that is there goes by the name of that.
    GBuffer GetResourceName(GOResource& resource);
    // The same for one that is known to look up no names here; see NoteNestedContent.
    GBuffer GetSelfContainedName(GOResource& resource);
    // A new graphics state without entries, for the caller to fill and then to name.
    GOExtGStateResource* CreateExtGState();

    // The resource as it can be used away from the page whose resources these are. Contents without resources of their
    // own find theirs here, and would find others or none on another page: such a resource, or one that leads to such
    // contents, gets a copy that has what they take. Any other stays the same.
    GSharedObject<GOResource> Detach(GOResource& resource);
    GAObject Detach(const GAObject& object);

    // Between these two a content is written. Then the dictionary keeps only what the content named, what contents
    // without resources of their own found here, and the default colour spaces. The dictionary and its categories are
    // replaced, since other contents may share the old ones.
    void BeginGeneration();
    // Failures of the object layer end it: then the dictionary holds more than it needs.
    void WriteResources();
    // For a dictionary that several contents share: writing one of them only adds.
    void SetKeepExistingEntries(bool keep) { keepExistingEntries_ = keep; }
    // A form, pattern, glyph, soft mask or appearance looks here for the names that its own resources lack, and only
    // parsing it would tell which: so none is dropped. Naming such a resource says the same.
    void NoteNestedContent() { hasNestedContent_ = true; }
    bool HasNestedContent() const { return hasNestedContent_; }

    GADoc GetDocument() const { return doc_; }
    const GADict& GetResourcesDict() const { return resources_; }
    void SetResourcesDict(const GADict& resources);
    const GADict& EnsureResourcesDict();
    // Takes over the names of another dictionary in place of those of the same categories here.
    void ReadResources(const GADict& resources);
    // Whether the dictionary is a new one that the owner has yet to store.
    bool IsChanged() const { return changed_; }
    void ClearChanged() { changed_ = false; }

  private:
    struct Category;
    enum CategoryIndex { kExtGState, kColorSpace, kXObject, kFont, kProperties, kShading, kPattern, kCategoryCount };

    struct NameHash {
        size_t operator()(const GBuffer& name) const { return size_t(uint32_t(name.Hash())); }
    };
    struct JoinedPattern {
        GAObject pattern, space, array;
    };

    static const Category& GetCategory(CategoryIndex index);

    GAObject MakeDetached(const GAObject& object);
    GAObject DetachEntries(const GADict& resources);
    GADict MakeOwnResources(const GArray<GAStream>& contents);

    // The null object when this dictionary has no such entry.
    GAObject GetEntry(CategoryIndex index, const GBuffer& name) const;
    GAObject Find(CategoryIndex index, const GBuffer& name);
    void NoteChildUse(const GOResourceManager& child, const GBuffer& name);
    void MakeResourcesDictDirect();
    void PurgeCaches();
    void DropUnusedEntries();
    bool IsUsed(CategoryIndex index, const GBuffer& name) const;
    void CompleteProcedureSet();
    const GBuffer& GetOrAddName(GOResource& resource);
    // Here or above: a new name must not hide one that a nested content finds there.
    bool IsNameTaken(CategoryIndex index, const GBuffer& name) const;
    const GBuffer& AddResource(GOResource& resource, CategoryIndex index);
    GADict EnsureCategoryDict(CategoryIndex index);
    // Not set when there is none.
    GAObject FindEquivalentExtGState(const GAObject& state);
    GOColorSpaceResource* GetDefaultSpace(const char* name, int32_t componentCount);
    void SetDefaultSpace(const char* name, GOColorSpaceResource* space);
    void SetParentPointer(GOResourceManager* parent);

    std::array<std::unordered_map<GBuffer, GAObject, NameHash>, kCategoryCount> cache_;
    // Of what was looked up or added here.
    std::unordered_map<GAObject, GBuffer, GAObjectIdentityHash> objectNames_;
    // The graphics states of the cache: a page may have thousands. Made anew where it has not as many.
    std::unordered_multimap<int32_t, GAObject> statesByHash_;
    std::array<int32_t, kCategoryCount> nameCounters_{};
    using Names = std::unordered_set<GBuffer, NameHash>;
    Names usedNames_;  // since the last generation began
    // By those who looked here; what is left of managers that are gone stands under null.
    std::unordered_map<const GOResourceManager*, Names> childUses_;
    GADict resources_;
    GADoc doc_;
    bool changed_ = false;
    bool keepExistingEntries_ = false;
    bool hasNestedContent_ = false;
    GOResourceManager* parent_ = nullptr;
    std::unique_ptr<GOResourceManager> ownedParent_;
    std::unordered_set<GOResourceManager*> children_;
    GSharedObject<GOColorSpaceResource> patternSpace_;
    std::map<std::pair<const GAObjectImp*, const GAObjectImp*>, JoinedPattern> joinedPatterns_;
    std::shared_ptr<GOResourceCopies> defaultCopies_;
    std::unordered_map<GAObject, GAObject, GAObjectIdentityHash> detached_;
    int32_t detachingDepth_ = 0;
};
