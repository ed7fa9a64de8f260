#include "tools/pagepreview/GPreviewJob.h"

#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>

#include "colour/spaces/GOColorSpaceResource.h"
#include "filters/jpeg/GDCTEncode.h"
#include "foundation/GGuards.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/pages/GOPage.h"
#include "pdf/objects/document/GADocImp.h"
#include "platform/GPlatformErrors.h"
#include "platform/files/GCopyStream.h"
#include "platform/files/GFileSystem.h"
#include "renderer/GprRenderedImage.h"
#include "renderer/GprRenderedImageByteStream.h"
#include "tools/pagepreview/GPreviewOutput.h"
#include "tools/pagepreview/GPreviewSession.h"
#include "visitors/GOVSelect.h"

namespace {

constexpr int32_t kThumbnailSide = 128;
constexpr int32_t kQuality = 100;  // the encoder goes no further than 95

struct Size {
    int32_t width, height;
};

// An empty box gains a little width where it is transformed.
bool IsUsable(const GRect& box) {
    constexpr double kSmallestSide = 0.001;
    return box.GetWidth() > kSmallestSide && box.GetHeight() > kSmallestSide &&
           std::isfinite(box.GetWidth() + box.GetHeight());
}

GRect BoxOf(const GOPage& page) {
    for (const GOBox kind : {GOBox::Crop, GOBox::Media}) {
        const GRect box = page.GetBox(kind, true, GOPageSpace::Page);
        if (IsUsable(box)) return box;
    }
    return {0, 0, 612, 792};
}

// The longer side of the picture is that of the thumbnail.
Size SizeOf(const GRect& box) {
    const double width = box.GetWidth(), height = box.GetHeight();
    if (height > width) return {std::max(1, GToInt32(width * kThumbnailSide / height)), kThumbnailSide};
    return {kThumbnailSide, std::max(1, GToInt32(height * kThumbnailSide / width))};
}

}  // namespace

void GPrintException(const GException& exception) {
    std::printf("    Exception: %s:\n", GToUTF8(exception.GetFullMessageText()).c_str());
}

int64_t GPreviewJob::GetInputSize() const {
    struct stat file {};
    if (!input.IsEmpty()) stat(input.GetSystemPath(), &file);
    // A file with holes can have any size.
    return std::min<int64_t>(file.st_size, INT64_MAX / 2);
}

bool GPreviewJob::Run() const {
    try {
        if (!GFileSystem::IsExistingFile(input)) {
            std::printf("file/folder does not exist: %s\n", GToUTF8(input.GetDisplayPath()).c_str());
            return false;
        }
    } catch (const GException& exception) {
        std::printf("%s", GToUTF8(exception.GetFullMessageText()).c_str());
        return false;
    }
    std::printf("Processing %s\n", GToUTF8(input.GetFileName()).c_str());
    try {
        GODocument document(input);
        const GSharedObject<GOPage> page = document.GetPage(0);
        try {
            GOProcessingScope documentScope(document);
            GOProcessingScope pageScope(*page);
            return WriteThumbnail(*page);
        } catch (const GException& exception) {
            std::printf("    Exception on page %d: %s:\n", 0, GToUTF8(exception.GetFullMessageText()).c_str());
        }
    } catch (const GException& exception) {
        GPrintException(exception);
    }
    return false;
}

bool GPreviewJob::WriteThumbnail(GOPage& page) const {
    // Nobody wants his document replaced by its picture.
    if (GFileSystem::IsExistingFile(output) && GFileSystem::IsSameFile(input, output)) {
        throw GSimpleException(kErrorDuplicateItem);
    }
    // The renderer paints what is selected, and forms as a whole. This also parses the page; annotations are never
    // painted.
    GOVSelectOperator selector(GOVSelectOperator::kSelectAll);
    for (const GOType type : {GOType::AppearanceContent, GOType::FormContent}) {
        selector.GetProcessingStrategy().RemoveWantedClasses(type);
    }
    std::optional<GReadingTime> reading(std::in_place);
    page.Accept(selector);

    const GRect box = BoxOf(page);
    const Size size = SizeOf(box);
    const GSharedObject<GOColorSpaceResource> space(GOObjectFactory::Get()->GetDeviceRGB());
    GprRenderedImage image(GSharedObject<GOPage>(&page), box, size.width, size.height, space,
                           std::make_unique<GORGBValue>(1.0, 1.0, 1.0), true, GprSpotChannels::ForOverprint);
    image.GetColorantMap();  // reads the forms
    reading.reset();
    GDCTEncode encoder(std::make_unique<GprRenderedImageOutputPreviewStream>(image), size.width, size.height,
                       space->GetComponentCount(), -1, kQuality);
    GBuffer picture;
    GMemoryOutStream stream(picture);
    GCopyStream(encoder, stream);
    // Some take a failure to read for damage, and go on. That would pass for the whole page.
    if (page.GetDocument().GetGADoc().GetImp()->HasReadFailed()) throw GSimpleException(kErrorFileRead);
    GWritePreview(output, picture);
    return !image.IsCutShort();
}
