#include "tools/aids/round-trip/GContentSteps.h"

#include <memory>

#include "fonts/formats/encodings/GFEncoding.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "model/content/elements/GOContent.h"
#include "model/content/forms/GOXObject.h"
#include "model/content/forms/GOXObjectResource.h"
#include "model/content/text/GOText.h"
#include "model/document/GODocument.h"
#include "model/document/GODocumentImp.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/catalog/GOBookmark.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPage.h"
#include "model/resources/fonts/GOFontResource.h"
#include "pdf/objects/document/GAModifiedStateGuard.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GAValues.h"
#include "tools/aids/round-trip/GRoundTripSteps.h"

namespace {

GAName MakeName(const GADoc& doc, const char* text) {
    return GAName(doc, GNameKey(text), GAStorage::Direct);
}
GANumber MakeNumber(const GADoc& doc, int32_t value) {
    return GANumber(doc, value, GAStorage::Direct);
}

// Of a content that can't be read to its end nothing is written.
GOContent& GetWholeContent(GOPage& page) {
    GOContent& content = *page.GetContent();
    if (!content.IsComplete()) throw GOSimpleException(kGOContentNotGenerated);
    return content;
}

// Without the entry, the old content is no longer kept.
void WriteForGood(GOPage& page) {
    page.WriteBack(*page.GetContent());
    const GAUnnoticedEdit edit(page.GetPageDict().GetDoc());
    page.GetPageDict().Remove(GNameKey("TQVM:ViewModeSupport"));
}

GOText* FindText(const GOContent& content) {
    for (int32_t i = 0; i < content.GetCount(); ++i) {
        if (content.GetAt(i)->IsKindOf(GOType::Text)) return static_cast<GOText*>(content.GetAt(i));
    }
    return nullptr;
}

// The words in the codes of the font. False when letters would be missing or lie on one another.
bool Encode(const GBuffer& words, GOFontResource& font, GBuffer& codes) {
    const GSharedObject<GFEncoding> encoding(font.GetEncoding());
    return encoding->ConvertFrom(words, GUTF8Encoding::GetGlobal(), codes) == GEncoding::kExact &&
           !font.LacksGlyphs(codes);
}

// A font that every viewer has, with the letters of Western Europe.
GSharedObject<GOFontResource> MakeHelvetica(const GADoc& doc) {
    const GADict dict(doc, GAStorage::Indirect);
    dict.Put(GNameKey("Type"), MakeName(doc, "Font"));
    dict.Put(GNameKey("Subtype"), MakeName(doc, "Type1"));
    dict.Put(GNameKey("BaseFont"), MakeName(doc, "Helvetica"));
    dict.Put(GNameKey("Encoding"), MakeName(doc, "WinAnsiEncoding"));
    return GOObjectFactory::Get()->GetFontResource(dict);
}

}  // namespace

void GRetype(GRoundTrip& trip, std::string_view utf8) {
    const GSharedObject<GOPage> page = trip.document.GetPage(0);
    GOText* const text = FindText(GetWholeContent(*page));
    if (!text) throw GCustomException(kErrorGeneral, "no text");
    const GBuffer words(utf8);
    GBuffer codes;
    GOFontResource* const own = text->GetFont();  // damaged content may have none
    if (!own || !Encode(words, *own, codes)) {
        const GSharedObject<GOFontResource> font = MakeHelvetica(trip.document.GetGADoc());
        if (!Encode(words, *font, codes)) throw GCustomException(kErrorGeneral, "no font has all letters");
        text->SetFont(font.Get());
        font->EmbedFont();
    }
    // The text may have been moved about between its runs.
    for (int32_t i = 0; i < text->GetRunCount(); ++i) text->SetRun(i, i == 0 ? codes : GBuffer());
    for (int32_t i = 0; i <= text->GetRunCount(); ++i) text->SetAdjustment(i, 0);
    WriteForGood(*page);
}

// A red and a blue sample, 200 points wide and 100 high.
void GAddImage(GRoundTrip& trip, std::string_view) {
    const GSharedObject<GOPage> page = trip.document.GetPage(0);
    const GADoc& doc = trip.document.GetGADoc();
    const GADict dict(doc, GAStorage::Direct);
    dict.Put(GNameKey("Subtype"), MakeName(doc, "Image"));
    dict.Put(GNameKey("ColorSpace"), MakeName(doc, "DeviceRGB"));
    dict.Put(GNameKey("BitsPerComponent"), MakeNumber(doc, 8));
    dict.Put(GNameKey("Width"), MakeNumber(doc, 2));
    dict.Put(GNameKey("Height"), MakeNumber(doc, 1));
    const GBuffer samples(std::string_view("\xFF\0\0\0\0\xFF", 6));
    const GArray<GAFilter> filters{GAFlateFilterImp::Create(1, 1, 1, 8)};
    const GAStream stream(doc, dict, samples, filters, false);
    std::unique_ptr<GOXObject> image = GOObjectFactory::Get()->GetXObjectResource(stream)->CreateElement();
    image->SetMatrix({200, 0, 0, 100, 0, 0});
    GetWholeContent(*page).Append(std::move(image));
    WriteForGood(*page);
}

void GAddBookmark(GRoundTrip& trip, std::string_view title) {
    const GADoc& doc = trip.document.GetGADoc();
    const GAArray target(doc, GAStorage::Direct);
    target.Append(trip.document.GetPage(trip.document.GetPageCount() - 1)->GetPageDict());
    target.Append(MakeName(doc, "Fit"));
    const GADict item(doc, GAStorage::Indirect);
    const GString text(GBuffer(title), GUTF8Encoding::GetGlobal(), true);
    item.Put(GNameKey("Title"), GAString(doc, text, GAStorage::Direct));
    item.Put(GNameKey("Dest"), target);
    trip.document.GetImp().GetOutlines(true)->AppendChild(*GOObjectFactory::Get()->GetBookmark(item));
}
