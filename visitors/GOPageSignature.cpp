#include "visitors/GOPageSignature.h"

#include <cmath>

#include "foundation/GGuards.h"
#include "foundation/geometry/GMatrix.h"
#include "model/content/elements/GOElement.h"
#include "model/document/errors/GOException.h"
#include "model/document/pages/GOPage.h"

namespace {

constexpr int32_t kNumberSize = 4;
constexpr int32_t kNumbersPerRecord = 6;

void AppendNumber(GBuffer& bytes, int32_t number) {
    for (int shift = 0; shift < 32; shift += 8) bytes.AppendByte(uint8_t(uint32_t(number) >> shift));
}

int32_t ReadNumber(const GBuffer& bytes, int32_t index) {
    uint32_t number = 0;
    for (int32_t i = 0; i < kNumberSize; ++i) {
        number |= uint32_t(uint8_t(bytes.GetData()[index * kNumberSize + i])) << (i * 8);
    }
    return int32_t(number);
}

int32_t ComputeChecksum(const GBuffer& numbers) {
    return numbers.Hash();
}

int32_t ToThousandths(double value) {
    return GToInt32(std::round(value * 1000));
}

}  // namespace

GOPageSignature::GOPageSignature(const GBuffer& bytes, int32_t version) {
    constexpr int32_t kHeaderNumbers = 2;
    const int32_t count = bytes.GetLength() / kNumberSize - kHeaderNumbers;
    const bool isWhole = count >= 0 && count % kNumbersPerRecord == 0 && bytes.GetLength() % kNumberSize == 0;
    if (version != kVersion || !isWhole) throw GOSimpleException(kGOCorruptPageSignature);
    const GBuffer numbers = GBuffer::Borrow(bytes.GetData() + kNumberSize, bytes.GetLength() - kNumberSize);
    if (ComputeChecksum(numbers) != ReadNumber(bytes, 0)) throw GOSimpleException(kGOCorruptPageSignature);

    pageIndex_ = ReadNumber(bytes, 1);
    records_.reserve(size_t(count / kNumbersPerRecord));
    for (int32_t i = kHeaderNumbers; i < kHeaderNumbers + count; i += kNumbersPerRecord) {
        records_.push_back({ReadNumber(bytes, i), ReadNumber(bytes, i + 1), ReadNumber(bytes, i + 2),
                            ReadNumber(bytes, i + 3), ReadNumber(bytes, i + 4), ReadNumber(bytes, i + 5)});
    }
}

void GOPageSignature::Serialize(GBuffer& bytes, int32_t& version) const {
    GBuffer numbers;
    AppendNumber(numbers, pageIndex_);
    for (const Record& record : records_) {
        for (int32_t number : {record.kind, record.left, record.bottom, record.right, record.top, record.dataHash}) {
            AppendNumber(numbers, number);
        }
    }
    bytes = GBuffer();
    AppendNumber(bytes, ComputeChecksum(numbers));
    bytes += numbers;
    version = kVersion;
}

void GOPageSignature::AddRecord(GOContentObject& object, int32_t kind, const GRect& bounds, int32_t dataHash) {
    objects_[&object] = GetCount();
    records_.push_back({kind, ToThousandths(bounds.x0), ToThousandths(bounds.y0), ToThousandths(bounds.x1),
                        ToThousandths(bounds.y1), dataHash});
}

int32_t GOPageSignature::FindObject(const GOContentObject* object) const {
    const auto found = objects_.find(object);
    return found == objects_.end() ? -1 : found->second;
}

GOVPageSignatureGenerator::GOVPageSignatureGenerator(GOPageSignature& signature, GOStreamHashes* streams)
    : signature_(signature), hasher_(streams) {
    GetFailureLogging().SetFailureWarningLevel(GrWarningLevel::kIgnore);
    GetProcessingStrategy().AddWantedClasses(GOType::PageAndFormContents);
}

void GOVPageSignatureGenerator::BeginPage(GOPage& page) {
    signature_.SetPageIndex(page.GetIndex());
}

// The most particular of the kinds that content has.
static int32_t GetKind(const GOContentObject& object) {
    for (GOType kind : {GOType::Path, GOType::Text, GOType::Form, GOType::Image, GOType::InlineImage, GOType::Shading,
                        GOType::XObject, GOType::Mark, GOType::InlinePS}) {
        if (object.IsKindOf(kind)) return int32_t(kind);
    }
    return int32_t(GOType::ContentObject);
}

// What can't be measured has no place, and is told by its data alone.
void GOVPageSignatureGenerator::VisitContentObject(GOContentObject& object) {
    GRect bounds;
    if (object.IsKindOf(GOType::Element)) {
        constexpr int32_t kPageSpace = 1;
        try {
            static_cast<GOElement&>(object).GetBounds(bounds, kPageSpace);
        } catch (const GException&) {
            bounds = GRect();
        }
    }
    signature_.AddRecord(object, GetKind(object), bounds, hasher_.Hash(object));
}
