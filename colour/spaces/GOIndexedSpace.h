#pragma once

#include <vector>

#include "colour/spaces/GOColorSpaceResource.h"

class GInStream;
class GOImageChainingFilter;

class GOIndexedValue : public GOColorValue {
  public:
    explicit GOIndexedValue(int32_t index = 0) : index_(index) {}

    std::unique_ptr<GOColorValue> Clone() const override { return std::make_unique<GOIndexedValue>(*this); }
    bool IsEqual(const GOColorValue& other) const override;
    // A fraction is cut off.
    GOColorValue& Assign(const GOColorValue& other) override;
    Kind GetKind() const override { return kIndexed; }
    int32_t GetComponentCount() const override { return 1; }
    void GetComponents(GArray<double>& out) const override { out.Append(index_); }

    virtual void SetIndex(int32_t index) { index_ = index; }
    virtual int32_t GetIndex() const { return index_; }

  private:
    int32_t index_;
};

// A palette: [/Indexed base hival lookup]. The lookup is a string or stream with one byte for each component of each of
// the hival + 1 colours, where 0 stands for the low end of the component's range in the base space and 255 for the high
// end. Base, hival and the colours are read once.
class GOIndexedSpace : public GOUniformColorSpace {
  public:
    explicit GOIndexedSpace(const GAObject& array);
    GOIndexedSpace(const GOIndexedSpace& source, GOCloneStrategy& strategy);
    ~GOIndexedSpace() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::IndexedSpace); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;
    GOColorSpaceType GetType() const override { return GOColorSpaceType::Indexed; }
    void GetFamilyName(GBuffer& name) const override { ReadFamilyName(name); }
    bool IsSameSpace(const GOColorSpaceResource& other) const override { return IsEquivalentTo(other); }

    std::unique_ptr<GOColorValue> AdoptValue(std::unique_ptr<GOColorValue> value) const override;
    std::unique_ptr<GOColorValue> CreateInitialValue() const override { return std::make_unique<GOIndexedValue>(); }
    void ClampValue(GOColorValue& value) const override;
    int32_t GetComponentCount() const override { return 1; }
    int32_t GetDefaultDecode(GODecodeRanges& ranges) const override;

    // Throws GOSimpleException 1112022 where there is none that colours can have.
    GOColorSpaceResource* GetBaseSpace() const override;
    GOColorSpaceResource* GetProcessSpace() const override { return GetBaseSpace()->GetProcessSpace(); }
    std::unique_ptr<GOColor> ToBaseColor(const GOColorValue& value) const override;
    std::unique_ptr<GOColor> ToBaseColorResolved(const GOColorValue& value) const override;
    // Colours that were read are read anew.
    virtual void SetBaseSpace(GOColorSpaceResource& base);

    virtual int32_t GetHival() const;
    virtual GAObject GetLookup() const;
    // Sets hival to what the lookup holds.
    virtual void SetLookup(const GAObject& lookup);
    virtual void SetLookupData(GInStream& data);

    // All colours, one after the other, in the base space's components. What a lookup lacks is taken for zeros: an
    // image seldom needs the last colours, and isn't to be lost for them. Throws 1112026 for what is no lookup.
    const GArray<double>& GetColors() const;
    // The colour of an index, or of the nearest one that there is. A short lookup throws 1112026 too.
    GOColorNValue GetLookupColor(int32_t index) const;

    // The same palette after a filter that converts images, as a new space over the filter's colour space. Null when
    // the filter changes nothing. The filter gets a new source.
    GOColorSpaceResource* CreateFromImage(GOImageChainingFilter& filter);

  protected:
    void ForgetDerived() override;

  private:
    enum class Table { Unread, Whole, Short, Bad };

    // Whether the lookup held them all.
    bool ReadColors(const GOColorSpaceResource& base, int64_t count) const;

    mutable GSharedObject<GOColorSpaceResource> base_;
    mutable int32_t hival_ = -1;  // below 0 until it is read
    mutable Table table_ = Table::Unread;
    mutable GArray<double> colors_;
};
