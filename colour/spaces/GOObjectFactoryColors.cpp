#include "colour/spaces/GOCalibratedColorSpace.h"
#include "colour/spaces/GODeviceColorSpace.h"
#include "colour/spaces/GODeviceNSpace.h"
#include "colour/spaces/GOICCSpace.h"
#include "colour/spaces/GOIndexedSpace.h"
#include "colour/spaces/GOLabSpace.h"
#include "colour/spaces/functions/GOFunctionType0.h"
#include "colour/spaces/functions/GOFunctionType2.h"
#include "colour/spaces/functions/GOFunctionType3.h"
#include "colour/spaces/functions/GOFunctionType4.h"
#include "colour/spaces/patterns/GOShadingColorSpace.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "colour/spaces/patterns/GOUncoloredTilingColorSpace.h"
#include "foundation/streams/GInStream.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// The object factory's members that make colour spaces and functions.

static GSharedObject<GOResource> MakeFromName(const GAName& name) {
    if (name.EqualsText("DeviceGray")) return new GODeviceGraySpace(name);
    if (name.EqualsText("DeviceRGB")) return new GODeviceRGBSpace(name);
    if (name.EqualsText("DeviceCMYK")) return new GODeviceCMYKSpace(name);
    return nullptr;
}

static GOColorSpaceResource* FindDeviceSpace(GOObjectFactory& factory, const GAName& family) {
    if (family.EqualsText("DeviceGray")) return factory.GetDeviceGray();
    if (family.EqualsText("DeviceRGB")) return factory.GetDeviceRGB();
    if (family.EqualsText("DeviceCMYK")) return factory.GetDeviceCMYK();
    return nullptr;
}

static GSharedObject<GOResource> MakeFromArray(GOObjectFactory& factory, const GAArray& array) {
    const GAName family = array.GetName(0);
    if (family.EqualsText("ICCBased")) return new GOICCSpace(array);
    if (family.EqualsText("Indexed")) return new GOIndexedSpace(array);
    if (family.EqualsText("Separation")) return new GOSeparationSpace(array);
    if (family.EqualsText("DeviceN")) return new GODeviceNSpace(array);
    if (family.EqualsText("CalRGB")) return new GOCalibratedRGBSpace(array);
    if (family.EqualsText("CalGray")) return new GOCalibratedGraySpace(array);
    if (family.EqualsText("Lab")) return new GOLabSpace(array);
    if (family.EqualsText("Pattern") && array.GetCount() == 2) return new GOTilingBaseSpace(array);
    if (family.EqualsText("UncoloredPattern")) return new GOUncoloredTilingColorSpace(array);
    return FindDeviceSpace(factory, family);
}

static GSharedObject<GOResource> MakePattern(const GAObject& object) {
    const bool isStream = object.GetType() == GAType::Stream;
    const GADict dict = isStream ? object.ToStream().GetDict() : object.ToDict();
    switch (dict.GetNumber(GNameKey("PatternType")).GetInt()) {
        case 1:
            return new GOTilingColorSpace(object.ToStream());
        case 2:
            return new GOShadingColorSpace(object.ToDict());
        default:
            return nullptr;
    }
}

GOColorSpaceResource* GOObjectFactory::GetColorSpace(const GAObject& object, bool useSingletons) {
    return static_cast<GOColorSpaceResource*>(
        GetOrMakeResource(object, GOType::ColorSpaceResource, [&]() -> GSharedObject<GOResource> {
            switch (object.GetType()) {
                case GAType::Name:
                    return useSingletons ? FindDeviceSpace(*this, object.ToName()) : MakeFromName(object.ToName());
                case GAType::Array:
                    return MakeFromArray(*this, object.ToArray());
                case GAType::Dict:
                case GAType::Stream:
                    return MakePattern(object);
                default:
                    return nullptr;
            }
        }));
}

static GSharedObject<GOFunction> MakeFunction(const GAObject& object) {
    if (object.GetType() == GAType::Name) {
        return object.ToName().EqualsText("Identity") ? new GOFunctionIdentity(object) : nullptr;
    }
    const GADict dict = GAGetDictOf(object);
    switch (dict.GetNumber(GNameKey("FunctionType")).GetInt()) {
        case 0:
            return new GOFunctionType0(object);
        case 2:
            return new GOFunctionType2(object);
        case 3:
            return new GOFunctionType3(object);
        case 4:
            return new GOFunctionType4(object);
        default:
            return nullptr;
    }
}

GOFunction* GOObjectFactory::GetFunction(const GAObject& object) {
    return GetOrMakeFunction(object, [&] { return MakeFunction(object); });
}

GOFunction* GOObjectFactory::CreateSampledFunction(const GADoc& doc, const GSampledFunction& samples) {
    const GAUndoSuspender suspender(doc);
    const GSharedObject<GOFunction> function = new GOFunctionType0(doc, samples);
    return GetOrMakeFunction(function->GetPDFObject(), [&] { return function; });
}

// New colour spaces. Elements keep them over an undo, so making them isn't recorded.

static GAArray MakeSpaceArray(const GADoc& doc, const char* family) {
    const GAArray array(doc, GAStorage::Indirect);
    array.Append(GAName(doc, GNameKey(family), GAStorage::Direct));
    return array;
}

static GAArray MakeSpaceArray(const GADoc& doc, const char* family, const GOColorSpaceResource& base) {
    const GAArray array = MakeSpaceArray(doc, family);
    GAObject object = base.GetPDFObject();
    object.CopyToDoc(doc, false);
    array.Append(object);
    return array;
}

GOColorSpaceResource* GOObjectFactory::CreatePatternSpace(const GADoc& doc, GOColorSpaceResource& base) {
    const GAUndoSuspender suspender(doc);
    return GetColorSpace(MakeSpaceArray(doc, "Pattern", base));
}

GOColorSpaceResource* GOObjectFactory::CreateCalGraySpace(const GADoc& doc) {
    const GAUndoSuspender suspender(doc);
    const GAArray array = MakeSpaceArray(doc, "CalGray");
    const GADict dict(doc, GAStorage::Direct);
    dict.Put(GNameKey("WhitePoint"), GAMakeNumbers(doc, {0.9595, 1, 1.089}));
    dict.Put(GNameKey("BlackPoint"), GAMakeNumbers(doc, {0, 0, 0}));
    dict.Put(GNameKey("Gamma"), GANumber(doc, 2.2222, GAStorage::Direct));
    array.Append(dict);
    return GetColorSpace(array);
}

GOColorSpaceResource* GOObjectFactory::CreateLabSpace(const GADoc& doc) {
    const GAUndoSuspender suspender(doc);
    const GAArray array = MakeSpaceArray(doc, "Lab");
    const GADict dict(doc, GAStorage::Direct);
    dict.Put(GNameKey("WhitePoint"), GAMakeNumbers(doc, {0.95, 1, 1.089}));
    dict.Put(GNameKey("BlackPoint"), GAMakeNumbers(doc, {0, 0, 0}));
    dict.Put(GNameKey("Range"), GAMakeNumbers(doc, {-128, 127, -128, 127}));
    array.Append(dict);
    return GetColorSpace(array);
}

GOColorSpaceResource* GOObjectFactory::CreateIndexedSpace(const GADoc& doc, GOColorSpaceResource& base, int32_t highest,
                                                          const GBuffer& lookup) {
    const GAUndoSuspender suspender(doc);
    const GAArray array = MakeSpaceArray(doc, "Indexed", base);
    array.Append(GANumber(doc, highest, GAStorage::Direct));
    array.Append(GAString(doc, lookup, GAStorage::Direct));
    return GetColorSpace(array);
}

GOColorSpaceResource* GOObjectFactory::CreateICCBasedSpace(const GADoc& doc, GInStream& profile, int32_t componentCount,
                                                           const std::vector<std::pair<double, double>>& ranges) {
    const GAUndoSuspender suspender(doc);
    const GADict dict(doc, GAStorage::Direct);
    dict.Put(GNameKey("N"), GANumber(doc, componentCount, GAStorage::Direct));
    GArray<double> range;
    for (const auto& [low, high] : ranges) range.AppendRange({low, high});
    dict.Put(GNameKey("Range"), GAMakeNumbers(doc, range));
    const GAArray array = MakeSpaceArray(doc, "ICCBased");
    array.Append(GAStream(doc, dict, profile, {}, false));
    return GetColorSpace(array);
}
