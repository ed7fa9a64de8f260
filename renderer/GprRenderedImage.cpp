#include "renderer/GprRenderedImage.h"

#include <algorithm>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOColorInfoReport.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GException.h"
#include "model/content/elements/GOElement.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOFormContent.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/state/GOTransparencyState.h"
#include "model/document/pages/GOPage.h"
#include "model/resources/fonts/GOFontResource.h"
#include "model/resources/images/GOImage.h"
#include "renderer/GprDamage.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/inks/GprProfileCache.h"
#include "renderer/painting/GprObjectBlender.h"
#include "visitors/GOVGatherColorInfo.h"
#include "visitors/GOVisitGuard.h"

namespace {

constexpr int64_t kBandSamples = 0x1400000;

// Gathers the colours of a page, and whether any of them mix with what lies beneath.
class InkGatherer : public GOVGatherColorInfo {
  public:
    InkGatherer(GOColorInfoReport& report, GOSharedForms& forms) : GOVGatherColorInfo(report), forms_(forms) {
        GetProcessingStrategy().RemoveWantedClasses(GOType::FormContent);
    }

    // Each form is entered once. Of what is drawn again, only the colours that it may take from its place are new.
    void BeginForm(GOForm& form) override {
        GOVGatherColorInfo::BeginForm(form);
        if (!form.GetResource() || form.IsInsideItself() || GOForm::IsNestedTooDeeply()) return;
        if (form.GetParsedContent() || entered_.Add(form.GetResource())) {
            const GOSharedForms::Loan lent(forms_, form);
            lent->GetContent()->Accept(*this);
        } else if (std::exchange(lastColors_, form.GetColorState()) != form.GetColorState()) {
            GetProcessingStrategy().ProcessResourceOnce(form.GetColorState()->GetFillColor().GetColorSpace(), *this);
            GetProcessingStrategy().ProcessResourceOnce(form.GetColorState()->GetStrokeColor().GetColorSpace(), *this);
        }
    }

    void VisitImage(GOImage& image) override {
        GOVGatherColorInfo::VisitImage(image);
        blends = blends || image.GetSoftMask();
    }

    void VisitContentObject(GOContentObject& object) override {
        if (overprints || !object.IsKindOf(GOType::Element)) return;
        const auto& element = static_cast<GOElement&>(object);
        if (std::exchange(lastState_, element.GetTransparencyState()) == element.GetTransparencyState()) return;
        overprints = element.GetFillOverprint() || element.GetStrokeOverprint();
        blends = blends || overprints || Blends(element);
    }

    bool overprints = false;
    bool blends = false;  // by overprint too

  private:
    static bool Blends(const GOElement& element) {
        GArray<GBuffer> modes;
        element.GetBlendModes(modes);
        return element.GetFillAlpha() != 1 || element.GetStrokeAlpha() != 1 || element.GetSoftMask() ||
               GprBlendModeFromNames(modes) != GprBlendMode::Normal;
    }

    GOSharedForms& forms_;
    GVisitedSet<const GOXObjectResource*> entered_;
    const GOColorState* lastColors_ = nullptr;
    GSharedObject<GOTransparencyState> lastState_;  // neighbours share theirs
};

}  // namespace

GprRenderedImage::GprRenderedImage(const GSharedObject<GOPage>& page, const GRect& box, int32_t width, int32_t height,
                                   const GSharedObject<GOColorSpaceResource>& space,
                                   std::unique_ptr<GOColorValue> background, bool tolerateMissingGlyphs,
                                   GprSpotChannels spotChannels)
    : page_(page),
      matrix_(page->GetPageMatrix() * GprBoxToPixelMatrix(box, std::max(width, 1), std::max(height, 1))),
      rect_{0, 0, std::max(width, 1), std::max(height, 1)},
      space_(space),
      background_(std::move(background)),
      spotChannels_(spotChannels),
      profiles_(std::make_shared<GprProfileCache>()) {
    tools_.tolerateMissingGlyphs = tolerateMissingGlyphs;
    if (background_) return;
    if (GOColorSpaceResource* own = page->GetBlendColorSpace(); GprCanBlendIn(own))
        space_ = GSharedObject<GOColorSpaceResource>(own);
}

GprRenderedImage::~GprRenderedImage() = default;

const GSharedObject<GprColorantMap>& GprRenderedImage::GetColorantMap() {
    if (!colorants_) {
        GOColorInfoReport report(GOColorInfoReport::kSpaces);
        InkGatherer gatherer(report, tools_.forms);
        page_->Accept(gatherer);
        tools_.blends = gatherer.blends;
        const bool keepsSpots = spotChannels_ == GprSpotChannels::All || gatherer.overprints;
        colorants_ = keepsSpots ? GMakeShared<GprColorantMap>(report) : GMakeShared<GprColorantMap>();
    }
    return colorants_;
}

void GprRenderedImage::ReadSamples(int64_t first, int64_t end, std::vector<double>& out) {
    out.clear();
    while (first < end) {
        RenderBand(first);
        const int32_t count = CopyBandSamples(first, end, out);
        if (count == 0) return;  // beyond the picture
        first += count;
    }
}

// A band narrower than the picture holds a part of one row; all others hold whole rows.
int32_t GprRenderedImage::CopyBandSamples(int64_t first, int64_t end, std::vector<double>& out) const {
    if (first >= end || !BandHolds(first)) return 0;
    const size_t start =
        band_->IndexOf(static_cast<int32_t>(first % rect_.Width()), static_cast<int32_t>(first / rect_.Width()));
    const size_t count = std::min(static_cast<size_t>(end - first), band_->GetPixelCount() - start);
    band_->AppendSamples(start, start + count, out);
    return static_cast<int32_t>(count);
}

void GprRenderedImage::NoteSpentBudget() {
    const bool lacksElements = tools_.hasLeftOutForm || tools_.hasLeftOutMesh || tools_.hasLeftOutImage ||
                               GOProcessingContext::WasFormLeftOut();
    if (isCutShort_ || !(GWorkBudget::IsSpent() || lacksElements)) return;
    isCutShort_ = true;
    GprReport(GSimpleException(kErrorAborted));
}

bool GprRenderedImage::BandHolds(int64_t index) const {
    if (!band_) return false;
    const GprPixelRect& band = band_->GetRect();
    const int64_t first = int64_t{band.y0} * rect_.Width() + band.x0;
    return index >= first && index < first + static_cast<int64_t>(band_->GetPixelCount());
}

GprPixelRect GprRenderedImage::GetBandRect(int64_t index, int64_t channels) const {
    const int64_t x = index % rect_.Width(), y = index / rect_.Width(), perRow = rect_.Width() * channels;
    const auto narrow = [](int64_t value) { return static_cast<int32_t>(value); };
    if (perRow <= kBandSamples) {
        return {0, narrow(y), rect_.x1, narrow(std::min<int64_t>(y + kBandSamples / perRow, rect_.y1))};
    }
    return {narrow(x), narrow(y), narrow(std::min<int64_t>(x + kBandSamples / channels, rect_.x1)), narrow(y + 1)};
}

void GprRenderedImage::RenderBand(int64_t index) {
    if (index < 0 || index >= GetPixelCount() || BandHolds(index)) return;
    band_.reset();
    // Without any work left there is no picture; one that was begun is finished.
    if (!isCutShort_) GWorkBudget::SpendPixels(1);
    GprColorContext output;
    output.space = space_;
    output.isOutputSpace = true;
    output.isForScreen = !GprIsSubtractiveSpace(*space_);
    output.colorants = GetColorantMap();
    output.profiles = profiles_;
    const GprPixelRect area = GetBandRect(index, space_->GetComponentCount() + colorants_->GetSpotCount());

    GprColorContext page = output;
    page.knockout = page_->IsTransparencyGroup() && page_->GetKnockout();
    GOColorSpaceResource* own = background_ && tools_.blends ? page_->GetBlendColorSpace() : nullptr;
    if (GprCanBlendIn(own)) {
        page.space = GSharedObject<GOColorSpaceResource>(own);
        page.isOutputSpace = false;
    }

    tools_.nestedForms = 0;
    GprObjectBlender blender(matrix_, area, page, tools_);
    {
        // Damage of the content was told when the colours were gathered. It ends no picture.
        const GOProcessingScope scope(*page_);
        GOGuardVisit(blender, [&] { page_->GetContent()->Accept(blender); });
    }
    NoteSpentBudget();
    std::unique_ptr<GprRaster> painted = blender.TakeRaster();
    if (!painted) painted = std::make_unique<GprRaster>(area, page);
    if (!background_) {
        band_ = std::move(painted);
        return;
    }
    GArray<double> components;
    background_->GetComponents(components);
    const std::vector<double> color(components.begin(), components.end());
    const auto settings = GprPaintSettings::ForBackground();
    if (!output.CreateConverter(page.space, page.isOutputSpace, settings)) {
        // Nothing to convert, so the page needs no second raster.
        painted->PutOver(color);
        band_ = std::move(painted);
        return;
    }
    band_ = std::make_unique<GprRaster>(area, output, color);
    band_->CompositeRaster(*painted, settings, {}, GprBlendMode::Normal, {});
}
