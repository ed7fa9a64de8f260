#include "tools/aids/round-trip/GRoundTripSteps.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "foundation/encodings/GUTF8Encoding.h"
#include "model/content/elements/GOContent.h"
#include "model/content/forms/GOForm.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPage.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "model/interactive/fields/GOInteractiveFormManager.h"
#include "model/interactive/signatures/GODigitalSignatureSupportImp.h"
#include "model/interactive/signatures/GOSignatureField.h"
#include "model/interactive/signatures/GOSignatureRequest.h"
#include "model/resources/fonts/GOPageFonts.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAArray.h"
#include "tools/aids/round-trip/GContentSteps.h"

namespace {

void SaveWith(GRoundTrip& trip, const GADocSaveParams& params) {
    trip.document.Save(params);
}

template <uint32_t flags, GAObjectCompression compression = GAObjectCompression::Keep>
void Save(GRoundTrip& trip, std::string_view) {
    GADocSaveParams params;
    params.flags = flags;
    params.compression = compression;
    SaveWith(trip, params);
}

void SaveEncrypted(GRoundTrip& trip, std::string_view) {
    constexpr GADocSecuritySettings kAESAndLeastRestricted{
        .level = 3, .printing = 3, .changes = 6, .copying = 2, .metadata = 1};
    GADocSaveParams params;
    params.SetSecuritySettings(kAESAndLeastRestricted);
    params.SetUserPassword(GBuffer());
    params.SetOwnerPassword(GBuffer("owner"));
    SaveWith(trip, params);
}

void MarkChanged(GOContent& content);

// A form that can't be read to its end stays as it is.
void MarkChanged(GOForm& form) try {
    const GOProcessingScope scope(form);
    if (form.MayBeEntered() && form.GetContent()->IsComplete()) MarkChanged(*form.GetContent());
} catch (const GAException&) {
}

void MarkChanged(GOContent& content) {
    content.MarkChanged();
    for (int32_t i = 0; i < content.GetCount(); ++i) {
        if (content.GetAt(i)->IsKindOf(GOType::Form)) MarkChanged(static_cast<GOForm&>(*content.GetAt(i)));
    }
}

void WriteBack(GRoundTrip& trip, std::string_view) {
    const GSharedObject<GOPage> page = trip.document.GetPage(0);
    const GOProcessingScope scope(*page);
    GOContent& content = *page->GetContent();
    if (!content.IsComplete()) throw GOSimpleException(kGOContentNotGenerated);
    MarkChanged(content);
    page->WriteBack(content);
}

void Shuffle(GRoundTrip& trip, std::string_view) {
    GODocument& document = trip.document;
    const GSharedObject<GOPage> own = document.GetPage(0);
    GODocument input(trip.input);
    document.ImportPages(0, input, 0, 1);
    document.InsertNewPage(1, {0, 0, 100, 100});
    document.DeletePage(own->GetIndex());
    document.InsertPage(1, own);
    document.DeletePage(2);
    document.DeletePage(0);

    const int32_t step = document.BeginUndoStep();
    document.DeletePage(document.GetPageCount() / 2);
    document.Undo(step);
    if (document.GetPage(0)->GetPageDict() != own->GetPageDict()) throw GOSimpleException(kGOPageNotAcquired);
}

void SetTitle(GRoundTrip& trip, std::string_view title) {
    trip.document.SetInfo(GNameKey("Title"), GString(GBuffer(title), GUTF8Encoding::GetGlobal(), true));
}

bool IsFieldNameInUse(const GADoc& doc, const GString& name) {
    GAArray fields;
    if (!GOGetAcroFormFields(doc, fields)) return false;
    for (int32_t i = 0; i < fields.GetCount(); ++i) {
        if (GODigitalSignatureSupportImp::IsFieldNamed(fields.Get(i), name)) return true;
    }
    return false;
}

void Sign(GRoundTrip& trip, std::string_view identity) {
    const GADoc& doc = trip.document.GetGADoc();
    GString name = "Signature1";
    for (int32_t number = 2; IsFieldNameInUse(doc, name); ++number) name = GString("Signature") + GString(number);
    GOObjectImpFactory::Get().GetDigitalSignatureSupport().AddSignatureField(doc, name, 0, {}, GADict());
    const GPathName file(std::filesystem::absolute(identity).c_str());
    const char* const passPhrase = std::getenv("PASS_PHRASE");
    trip.document.SetSignatureRequest({file, GBuffer::Borrow(passPhrase ? passPhrase : ""), name});
}

void Verify(GRoundTrip& trip, std::string_view) {
    GOInteractiveFormManager& form = *GOObjectFactory::Get()->GetFormManager(trip.document.GetGADoc());
    bool isAnySigned = false;
    for (const GSharedObject<GOInteractiveFormField>& field : form.FindFields("Sig", GOWidgetFilter::All)) {
        const auto& signature = static_cast<const GOSignatureField&>(*field);
        if (!signature.IsSigned()) continue;
        if (!signature.Verify())
            throw GCustomException(kErrorGeneral, GString("signature not intact: ") + field->GetFullName());
        isAnySigned = true;
    }
    if (!isAnySigned) std::puts("no field is signed");
}

void EmbedFonts(GRoundTrip& trip, std::string_view) {
    for (const GSharedObject<GOFontResource>& font : GOGetFontsOfPage(*trip.document.GetPage(0))) font->EmbedFont();
}

constexpr GRoundTripStep kSteps[] = {
    {"save", "", Save<0>},
    {"save-incremental", "", Save<GADocSaveParams::kIncremental>},
    {"save-linearised", "", Save<GADocSaveParams::kLinearize>},
    {"save-compressed", "", Save<GADocSaveParams::kMergeEquivalent, GAObjectCompression::All>},
    {"save-encrypted", "", SaveEncrypted},
    {"write-back", "", WriteBack},
    {"retype", "TEXT", GRetype},
    {"add-image", "", GAddImage},
    {"add-bookmark", "TEXT", GAddBookmark},
    {"shuffle", "", Shuffle},
    {"title", "TEXT", SetTitle},
    {"sign", "FILE", Sign},
    {"verify", "", Verify},
    {"embed-fonts", "", EmbedFonts},
};

// A document without pages can still be saved.
GSharedObject<GOPage> FindFirstPage(GODocument& document) try {
    return document.GetPage(0);
} catch (const GOException&) {
    return nullptr;
}

}  // namespace

std::span<const GRoundTripStep> GGetRoundTripSteps() {
    return kSteps;
}

const GRoundTripStep* GFindRoundTripStep(std::string_view text) {
    const size_t equals = text.find('=');
    for (const GRoundTripStep& step : kSteps) {
        if (step.name == text.substr(0, equals) && step.argument.empty() == (equals == text.npos)) return &step;
    }
    return nullptr;
}

bool GRunRoundTripStep(GRoundTrip& trip, std::string_view text) {
    const GRoundTripStep* const step = GFindRoundTripStep(text);
    if (!step) return false;
    const GSharedObject<GOPage> shown = FindFirstPage(trip.document);
    step->run(trip, step->argument.empty() ? std::string_view() : text.substr(step->name.size() + 1));
    // The viewer shows the page again.
    if (shown) trip.document.GetPage(0)->GetBox(GOBox::Crop, true, GOPageSpace::Page);
    return true;
}
