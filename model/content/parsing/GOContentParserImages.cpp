#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/GLimits.h"
#include "model/content/elements/GOContent.h"
#include "model/content/forms/GOForm.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/images/GOImage.h"
#include "model/resources/images/GOInlineImage.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAValues.h"

// External objects, shadings and images.
//
// Nothing in a content says where the data of an inline image ends: "EI" may occur inside it. So the image is asked at
// each "EI" that white space follows whether the bytes before it are a whole image. When they never are, the image is
// passed over, and what follows its first "EI" is read as content.

void GOContentParser::AddElement(const GBuffer& name) {
    std::unique_ptr<GOXObject> element = resources_->CreateXObjectElement(name);
    if (element->IsKindOf(GOType::Form)) {
        static_cast<GOForm&>(*element).SetFormGraphicsState(GetGraphicsState());
    } else {
        element->SetGraphicsState(GetGraphicsState());
    }
    if (element->IsKindOf(GOType::Image)) AddColors(static_cast<GOImage&>(*element));
    AddObject(std::move(element));
}

void GOContentParser::AddShading(const GBuffer& name) {
    GOShadingResource& shading = *defaults_.Replace(resources_->GetShading(name));
    std::unique_ptr<GOElement> element = GOObjectFactory::Get()->CreateShadingElement(shading);
    element->SetGraphicsState(GetGraphicsState());
    AddObject(std::move(element));
}

void GOContentParser::ReadInlineImage() {
    auto image = std::make_unique<GOInlineImage>();
    // Its colour space may be one of the content's resources.
    image->SetParent(content_);
    try {
        ReadImageDictionary(*image);
        ReadImageData(*image);
    } catch (const GOException&) {
        throw;
    } catch (const GAException&) {
        throw GOSimpleException(kGOBadInlineImage);
    }
    image->SetGraphicsState(GetGraphicsState());
    AddColors(*image);
    AddObject(std::move(image));
}

void GOContentParser::AddColors(GOImageInterface& image) {
    if (image.IsImageMask()) ReportColorUse(1);
    image.UseDefaultColorSpaces(defaults_);
}

void GOContentParser::ReadImageDictionary(GOInlineImage& image) {
    for (;;) {
        GOToken token = lexer_->NextToken();
        if (token == GOToken::ID || token == GOToken::End) return;
        const GNameKey key(lexer_->GetName());
        token = lexer_->NextToken();
        if (token == GOToken::ID || token == GOToken::End) return;
        if (const GAObject value = ReadValue(token); value.IsSet() && !value.IsNull()) {
            image.GetDictionary().Put(key, value);
        }
    }
}

static bool IsTextFilter(const GAName& filter) {
    return filter.EqualsText("ASCIIHexDecode") || filter.EqualsText("AHx") || filter.EqualsText("ASCII85Decode") ||
           filter.EqualsText("A85");
}

// Data in text form may begin right after the operator, as its decoders pass over white space.
static bool IsTextData(const GOInlineImage& image) {
    const GAObject filter = image.GetParameter("F", "Filter");
    if (filter.GetType() == GAType::Name) return IsTextFilter(filter.ToName());
    if (filter.GetType() != GAType::Array) return false;
    const GAArray filters = filter.ToArray();
    for (int32_t i = 0; i < filters.GetCount(); ++i) {
        if (IsTextFilter(filters.GetName(i))) return true;
    }
    return false;
}

// One character of white space belongs to the operator. A JPEG never begins with any, but more of it may stand there.
void GOContentParser::SkipImageStart(const GOInlineImage& image) {
    if (IsTextData(image)) return;
    GArray<GAFilter> filters;
    image.GetFilters(filters);
    const bool isJPEG = !filters.IsEmpty() && filters[0].GetKind() == GAFilterKind::DCT;
    do {
        if (lexer_->AtEnd()) return;
        if (!GOInlineImage::IsWhiteSpace(lexer_->Read())) return lexer_->Unread();
    } while (isJPEG);
}

void GOContentParser::ReadImageData(GOInlineImage& image) {
    SkipImageStart(image);
    GBuffer data;
    int32_t firstEnd = -1;
    uint8_t window[3];
    for (uint8_t& byte : window) byte = lexer_->Read();
    // The last "EI" of a content may end it.
    for (int32_t beyondEnd = 0; beyondEnd < 2;) {
        const bool atEnd = lexer_->AtEnd();
        if (window[0] == 'E' && window[1] == 'I' && (GOInlineImage::IsWhiteSpace(window[2]) || atEnd)) {
            if (imageTrials_ <= kMaxInlineImageTrials && image.SetData(data, imageTrials_)) return;
            if (firstEnd < 0) firstEnd = data.GetLength();
        }
        data.AppendByte(window[0]);
        window[0] = window[1];
        window[1] = window[2];
        window[2] = lexer_->Read();
        if (atEnd) ++beyondEnd;
    }
    data.AppendByte(window[0]);
    imageTrials_ += data.GetLength();
    if (firstEnd >= 0 && imageTrials_ <= kMaxInlineImageTrials) lexer_->ReadAgain(data.Substring(firstEnd + 2));
    throw GOSimpleException(kGOBadInlineImage);
}
