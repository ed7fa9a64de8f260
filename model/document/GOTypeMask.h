#pragma once

#include <cstddef>
#include <cstdint>

// One code for each class of the object model, and from All on, for sets of classes.
enum class GOType : int32_t {
    None = 0,
    Object = 1,
    Document,
    Page,
    Container,
    Content,
    PageContent,
    FormContent,
    Type3GlyphContent,
    TilingPatternContent,
    SoftMaskContent,
    ProcessOnceContent,
    ContentObject,
    InlinePS = 15,
    Mark,
    SubPath,
    Element,
    InlineImage,
    PathBase,
    Path,
    ClipPath,
    Shading,
    TextBase,
    Text,
    ClipText,
    XObject,
    Form,
    Image,
    PSXObject,
    Resource,
    ColorSpaceResource,
    ExtGStateResource,
    FontResource,
    Type0FontResource,
    SimpleFontResource,
    MMFontResource,
    Type1FontResource,
    TrueTypeFontResource,
    Type3FontResource,
    PropertiesResource,
    ShadingResource,
    XObjectResource,
    FormResource,
    ImageResource,
    PSXObjectResource,
    ClippingObject,
    ClippingGroup,
    TextClippingGroup,
    Annotation,
    Bookmark,
    ImageInterface,
    OCGroup,
    UnknownObject,
    UniformColorSpace,
    IndexedSpace,
    TilingBaseSpace,
    CalibratedColorSpace,
    CalibratedGraySpace,
    CalibratedRGBSpace,
    ICCSpace,
    LabSpace,
    DeviceColorSpace,
    DeviceCMYKSpace,
    DeviceGraySpace,
    DeviceRGBSpace,
    SpecialColorSpace,
    DeviceNSpace,
    SeparationSpace,
    PatternResource,
    ShadingColorSpace,
    TilingColorSpace,
    UncoloredTilingColorSpace,
    SubPathEditable,
    InteractiveFormField,
    TextField = 77,
    SignatureField = 79,
    AppearanceContent,

    All,
    Contents,
    PageAndFormContents,
    NestedContents,
    Resources,
    ColorSpaces,
    ContentObjects,
    Elements,
    PaintedElements,
    Clips,
};

// A set of classes of the object model. A class's own mask holds its own bit and those of the classes it derives from,
// so that "is a" is one test for a common bit:
//
//     if (object.GetClassMask().Intersects(GOType::Path)) ...
class GOTypeMask {
  public:
    constexpr GOTypeMask() = default;
    // A single class without its bases, or one of the sets.
    constexpr GOTypeMask(GOType code) { Init(code); }  // NOLINT: a code stands for its mask everywhere

    constexpr void Init(GOType code);

    constexpr bool Intersects(const GOTypeMask& other) const {
        return ((words_[0] & other.words_[0]) | (words_[1] & other.words_[1]) | (words_[2] & other.words_[2])) != 0;
    }
    constexpr GOTypeMask operator|(const GOTypeMask& other) const { return GOTypeMask(*this) |= other; }
    constexpr GOTypeMask& operator|=(const GOTypeMask& other) {
        for (int i = 0; i < 3; ++i) words_[i] |= other.words_[i];
        return *this;
    }
    constexpr GOTypeMask& Remove(const GOTypeMask& other) {
        for (int i = 0; i < 3; ++i) words_[i] &= ~other.words_[i];
        return *this;
    }
    constexpr bool operator==(const GOTypeMask& other) const = default;

    // The mask of a class with all it derives from: what its GetClassMask answers. Lives for ever.
    static const GOTypeMask& OfClass(GOType type);

  private:
    struct Range {
        GOType first, last;
    };
    template <size_t N>
    constexpr void AddRanges(const Range (&ranges)[N]) {
        for (const Range& range : ranges) {
            for (int32_t code = int32_t(range.first); code <= int32_t(range.last); ++code) AddBit(code);
        }
    }
    constexpr void AddBit(int32_t code) { words_[(code - 1) / 32] |= uint32_t(1) << ((code - 1) % 32); }

    uint32_t words_[3] = {0, 0, 0};
};

constexpr void GOTypeMask::Init(GOType code) {
    using enum GOType;
    *this = GOTypeMask();
    switch (code) {
        case None:
            break;
        case All:
            for (uint32_t& word : words_) word = ~uint32_t(0);
            break;
        case Contents:
            AddRanges({{Content, SoftMaskContent}, {AppearanceContent, AppearanceContent}});
            break;
        case PageAndFormContents:
            AddRanges({{PageContent, FormContent}});
            break;
        case NestedContents:
            AddRanges({{Type3GlyphContent, SoftMaskContent}});
            break;
        case Resources:
            AddRanges({{Resource, PSXObjectResource},
                       {UniformColorSpace, SeparationSpace},
                       {ShadingColorSpace, UncoloredTilingColorSpace}});
            break;
        case ColorSpaces:
            AddRanges({{ColorSpaceResource, ColorSpaceResource},
                       {UniformColorSpace, SeparationSpace},
                       {ShadingColorSpace, UncoloredTilingColorSpace}});
            break;
        case ContentObjects:
            AddRanges({{ContentObject, PSXObject}, {ClippingObject, ClippingObject}, {UnknownObject, UnknownObject}});
            break;
        case Elements:
        case PaintedElements:
            AddRanges({{InlinePS, InlinePS},
                       {SubPath, InlineImage},
                       {Path, Path},
                       {Shading, Shading},
                       {Text, Text},
                       {XObject, PSXObject}});
            break;
        case Clips:
            AddRanges({{ClipPath, ClipPath}, {ClipText, ClipText}, {ClippingObject, TextClippingGroup}});
            break;
        default:
            AddBit(int32_t(code));
    }
}
