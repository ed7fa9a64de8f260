#include "colour/spaces/patterns/GOShadingRecoloring.h"

#include <memory>

#include "colour/management/GCColorManipulation.h"
#include "colour/spaces/GOColorSpaceHelpers.h"
#include "colour/spaces/functions/GOConvertingFunctions.h"
#include "colour/spaces/functions/GOFunctionType2.h"
#include "colour/spaces/functions/GOFunctionType3.h"
#include "colour/spaces/patterns/GOShadingFunctionStitcher.h"
#include "colour/spaces/patterns/GOShadingImp.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "colour/spaces/patterns/GOShadingVertices.h"
#include "filters/bits/GBitWriter.h"
#include "foundation/geometry/GGeometry.h"
#include "foundation/geometry/GSampledFunction.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "model/content/elements/GOElement.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

namespace {

constexpr int32_t kShadingKind = 6;

int32_t GetIntent(const GOElement& element) {
    if (const int32_t intent = GCGetColorManipulation()->GetRenderingIntent(true)) return intent;
    const GBuffer& name = element.GetRenderingIntent();
    return name == "AbsoluteColorimetric" ? 4 : name == "Saturation" ? 2 : name == "Perceptual" ? 1 : 3;
}

void PutColors(const GADict& dict, const GArray<double>& background, const GOColorSpaceResource& target) {
    const GADoc doc = dict.GetDoc();
    if (dict.Has(GNameKey("Background"))) dict.Put(GNameKey("Background"), GAMakeNumbers(doc, background));
    GAObject space = target.GetPDFObject();
    space.CopyToDoc(doc, false);
    dict.Put(GNameKey("ColorSpace"), space);
}

void PutRange(const GADict& dict, GFunction& colors) {
    const GNameKey key("Range");
    if (const GArray<double>* range = colors.GetRange()) {
        dict.Put(key, GAMakeNumbers(dict.GetDoc(), *range));
    } else {
        dict.Remove(key);
    }
}

// Converts the colours of a mesh and collects its new data.
class GOShadingColorConvertor : public GOShadingVertexOperator {
  public:
    GOShadingColorConvertor(GFunction& colors, GOColorSpaceResource& target) : colors_(colors), target_(target) {}

    void Apply(GOShadingVertexBase& element) override {
        GArray<GOColor> colors;
        element.GetColors(colors);
        GArray<GArray<double>> converted;
        for (const GOColor& color : colors) {
            GArray<double> in, out;
            if (color.GetValue()) color.GetValue()->GetComponents(in);
            colors_.Evaluate(in, out);
            converted.Append(std::move(out));
        }
        element.SetColors(converted, target_);
        element.Write(writer_);
    }

    GAObject CreateStream(const GAStream& mesh, const GArray<double>& background) {
        writer_.Flush();
        const GADoc doc = mesh.GetDoc();
        const GADict dict = GACloneShallow(mesh.GetDict()).ToDict();
        for (const char* key : {"Length", "Filter", "DecodeParms"}) dict.Remove(GNameKey(key));
        PutColors(dict, background, target_);
        GArray<double> decode = GOReadNumbers(dict.GetArray(GNameKey("Decode")));
        decode.SetCount(4);
        GODecodeRanges ranges;
        target_.GetDefaultDecode(ranges);
        decode.AppendRange(GOFlattenRanges(ranges));
        dict.Put(GNameKey("Decode"), GAMakeNumbers(doc, decode));
        const GNameKey width("BitsPerComponent");
        dict.Put(width, GANumber(doc, GOShadingVertexBase::GetConvertedWidth(dict.GetNumber(width).GetInt()),
                                 GAStorage::Direct));
        return GAStream(doc, dict, data_, {GAFlateFilterImp::Create(1, 1, 1, 8)}, false);
    }

  private:
    GFunction& colors_;
    GOColorSpaceResource& target_;
    GBuffer data_;
    GMemoryOutStream stream_{data_};
    GBitWriter writer_{&stream_};
};

// An end of an exponential function. A missing one stays so where its conversion is what missing ones mean.
void GOConvertFunctionEntry(const GADict& dict, GNameKey key, double missing, GFunction& colors) {
    const bool isThere = dict.Has(key);
    GArray<double> out;
    colors.Evaluate(isThere ? GOReadNumbers(dict.GetArray(key)) : GArray<double>{missing}, out);
    if (isThere || out.GetCount() != 1 || !GIsClose(out[0], missing)) dict.Put(key, GAMakeNumbers(dict.GetDoc(), out));
}

bool HasExactForm(const GOFunction& function) {
    return function.GetKind() == GOFunctionKind::Exponential || function.GetKind() == GOFunctionKind::Stitching;
}

}  // namespace

GAObject GOConvertType2Function(GOFunctionType2& function, GFunction& colors, const GADoc& doc) {
    const GAObject copy = GACloneShallow(function.GetPDFObject(), doc);
    const GADict dict = GAGetDictOf(copy);
    PutRange(dict, colors);
    GOConvertFunctionEntry(dict, GNameKey("C0"), 0, colors);
    GOConvertFunctionEntry(dict, GNameKey("C1"), 1, colors);
    return copy;
}

GAObject GOConvertType3Function(GOFunctionType3& function, GFunction& colors, const GADoc& doc) {
    const GAArray parts(doc, GAStorage::Direct);
    for (const GSharedObject<GOFunction>& part : function.GetFunctions()) {
        if (!part) throw GAExWrongObjectType();
        parts.Append(GOConvertFunction(*part, colors, doc));
    }
    const GAObject copy = GACloneShallow(function.GetPDFObject(), doc);
    PutRange(GAGetDictOf(copy), colors);
    GAGetDictOf(copy).Put(GNameKey("Functions"), parts);
    return copy;
}

GAObject GOConvertFunction(GOFunction& function, GFunction& colors, const GADoc& doc) {
    switch (function.GetKind()) {
        case GOFunctionKind::Exponential:
            return GOConvertType2Function(static_cast<GOFunctionType2&>(function), colors, doc);
        case GOFunctionKind::Stitching:
            return GOConvertType3Function(static_cast<GOFunctionType3&>(function), colors, doc);
        default:
            return GOMakeSampledConversion(function, colors, doc);
    }
}

// Shadings are functions of one parameter or of a point.
GAObject GOMakeSampledConversion(GFunction& function, GFunction& colors, const GADoc& doc) {
    const int32_t inputs = function.GetDomainSize() / 2;
    if (inputs < 1 || inputs > 2) throw GAExWrongObjectType();
    GFunctionPair both(function, colors);
    const GSampledFunction samples(both, inputs == 1 ? 256 : 64);
    return GOObjectFactory::Get()->CreateSampledFunction(doc, samples)->GetPDFObject();
}

GAObject GOConvertShadingFunction(GOShadingResource& shading, GFunction& colors) {
    const auto adapter = shading.GetImp().MakeFunctionAdapter();
    if (!adapter) return GANull();
    const GADoc doc = shading.GetPDFObject().GetDoc();
    const auto& functions = shading.GetImp().GetFunctions();
    if (functions.GetCount() > 1) return GOMakeSampledConversion(*adapter, colors, doc);
    GSharedObject<GOFunction> function = functions[0];
    if (!HasExactForm(*function)) {
        if (auto fitted = GOShadingFunctionStitcher(shading).CreateFunction(doc)) function = fitted;
    }
    return GOConvertFunction(*function, colors, doc);
}

GAObject GOConvertShadingDict(GOShadingResource& shading, GOColorSpaceResource& target, GFunction& colors) {
    GArray<double> background;
    if (!shading.GetBackground().IsEmpty()) colors.Evaluate(shading.GetBackground(), background);
    const GAObject function = GOConvertShadingFunction(shading, colors);
    const GAObject& object = shading.GetPDFObject();
    if (shading.GetShadingType() >= 4 && function.IsNull()) {
        GOShadingColorConvertor convertor(colors, target);
        GOShadingVertexReader(shading.GetImp()).ForEach(convertor);
        return convertor.CreateStream(object.ToStream(), background);
    }
    const GAObject copy = GACloneShallow(object);
    PutColors(GAGetDictOf(copy), background, target);
    if (!function.IsNull()) GAGetDictOf(copy).Put(GNameKey("Function"), function);
    return copy;
}

bool GOShadingNeedsConversion(GOShadingResource& shading, GOColorSpaceResource& target) {
    const GOColorSpaceResource& underlying = *GOColorSpaceGetUnderlying(shading.GetColorSpace());
    if (target.GetType() == GOColorSpaceType::Separation) return !underlying.IsSameSpace(target);
    const auto to = GOCreateGCColorSpace(&target), from = GOCreateGCColorSpace(&underlying);
    if (!to) return false;
    if (!from || from->GetKind() != to->GetKind()) return true;
    const GCColorManipulation& settings = *GCGetColorManipulation();
    if (!settings.IsEnabled(true)) return false;
    GCConversionKey key;
    const auto source = GOGetConversionProfile(*from, kShadingKind, true, &key);
    const auto destination = GOGetConversionProfile(*to, kShadingKind, false, &key);
    return !(source == destination) || settings.FindDeviceLinkForKind(key, kShadingKind);
}

GAObject GOConvertShadingColors(GOShadingResource& shading, GOColorSpaceResource& target, bool force) {
    if (!force && !GOShadingNeedsConversion(shading, target)) return GANull();
    const GOContentObject* current = GOProcessingContext::GetCurrentElement();
    if (!current || !current->IsKindOf(GOType::Element)) return GANull();
    const auto& element = static_cast<const GOElement&>(*current);

    GArray<GSharedObject<GOFunction>> transfer;
    element.GetTransferFunctions(transfer);
    GOConversionSettings settings;
    settings.objectKind = kShadingKind;
    settings.managed = GCGetColorManipulation()->IsEnabled(true);
    settings.intent = GetIntent(element);
    for (const GSharedObject<GOFunction>& function : transfer) settings.transfer.Append(function.Get());
    settings.undercolorRemoval = element.GetUndercolorRemoval();
    settings.blackGeneration = element.GetBlackGeneration();

    GOColorSpaceResource& source = *shading.GetColorSpace();
    if (target.GetType() != GOColorSpaceType::Separation) {
        GOColorConvertorFunction colors(source, target, settings);
        return GOConvertShadingDict(shading, target, colors);
    }
    GOColorConvertorFunction toGray(source, *GOObjectFactory::Get()->GetDeviceGray(), settings);
    GOTintCreatorFunction toTint;
    GFunctionPair colors(toGray, toTint);
    return GOConvertShadingDict(shading, target, colors);
}
