#include "model/document/GOTypeMask.h"

#include <array>

namespace {

constexpr auto BuildClassMasks() {
    using enum GOType;
    struct Bases {
        GOType type, first, second = None;
    };
    // Bases stand before what derives from them.
    constexpr Bases table[] = {
        {Document, Object},
        {Page, Object, Container},
        {Content, Object},
        {PageContent, Content},
        {FormContent, Content},
        {Type3GlyphContent, Content},
        {TilingPatternContent, Content},
        {SoftMaskContent, Content},
        {AppearanceContent, Content},
        {ContentObject, Object},
        {InlinePS, ContentObject},
        {Mark, ContentObject},
        {SubPath, ContentObject},
        {SubPathEditable, SubPath},
        {UnknownObject, ContentObject},
        {Element, ContentObject},
        {InlineImage, Element, ImageInterface},
        {Path, Element, PathBase},
        {Shading, Element},
        {Text, Element, TextBase},
        {XObject, Element},
        {Form, XObject, Container},
        {Image, XObject, ImageInterface},
        {PSXObject, XObject},
        {ClippingObject, ContentObject},
        {ClipPath, ClippingObject, PathBase},
        {ClipText, ClippingObject, TextBase},
        {ClippingGroup, ClippingObject},
        {TextClippingGroup, ClippingGroup},
        {Resource, Object},
        {ColorSpaceResource, Resource},
        {ExtGStateResource, Resource},
        {FontResource, Resource},
        {Type0FontResource, FontResource},
        {SimpleFontResource, FontResource},
        {MMFontResource, SimpleFontResource},
        {Type1FontResource, SimpleFontResource},
        {TrueTypeFontResource, SimpleFontResource},
        {Type3FontResource, SimpleFontResource},
        {PropertiesResource, Resource},
        {ShadingResource, Resource},
        {XObjectResource, Resource},
        {FormResource, XObjectResource},
        {ImageResource, XObjectResource},
        {PSXObjectResource, XObjectResource},
        {UniformColorSpace, ColorSpaceResource},
        {IndexedSpace, UniformColorSpace},
        {TilingBaseSpace, UniformColorSpace},
        {CalibratedColorSpace, UniformColorSpace},
        {CalibratedGraySpace, CalibratedColorSpace},
        {CalibratedRGBSpace, CalibratedColorSpace},
        {ICCSpace, CalibratedColorSpace},
        {LabSpace, CalibratedColorSpace},
        {DeviceColorSpace, UniformColorSpace},
        {DeviceCMYKSpace, DeviceColorSpace},
        {DeviceGraySpace, DeviceColorSpace},
        {DeviceRGBSpace, DeviceColorSpace},
        {SpecialColorSpace, UniformColorSpace},
        {DeviceNSpace, SpecialColorSpace},
        {SeparationSpace, SpecialColorSpace},
        {PatternResource, ColorSpaceResource},
        {ShadingColorSpace, PatternResource},
        {TilingColorSpace, PatternResource},
        {UncoloredTilingColorSpace, PatternResource},
        {Annotation, Object},
        {Bookmark, Object},
        {OCGroup, Object},
        {InteractiveFormField, Object},
        {TextField, InteractiveFormField},
        {SignatureField, InteractiveFormField},
    };
    std::array<GOTypeMask, size_t(AppearanceContent) + 1> masks;
    for (size_t code = 1; code < masks.size(); ++code) masks[code].Init(GOType(code));
    for (const Bases& entry : table) {
        GOTypeMask& mask = masks[size_t(entry.type)];
        mask |= masks[size_t(entry.first)];
        mask |= masks[size_t(entry.second)];
    }
    return masks;
}

constexpr auto classMasks = BuildClassMasks();

}  // namespace

const GOTypeMask& GOTypeMask::OfClass(GOType type) {
    return classMasks[size_t(type)];
}
