#include "fonts/formats/cff/GFCFFToCFF.h"

#include "fonts/formats/cff/GFCFFFont.h"
#include "fonts/formats/cff/GFCFFNumbers.h"
#include "fonts/formats/cff/GFCFFPredefined.h"
#include "fonts/formats/cff/GFReportCFF.h"
#include "foundation/GGuards.h"
#include "foundation/streams/GMemoryInStream.h"

namespace {

constexpr uint8_t kHeaderSize = 4;

// A form of integers for the offsets in DICTs.
struct Width {
    uint8_t bytes;
    int64_t largest;
    uint8_t inHeader;  // what the header calls the size of absolute offsets
};
constexpr Width kWidths[] = {{1, 107, 1}, {3, INT16_MAX, 2}, {5, INT32_MAX, 4}};

// The operators that lead to objects, in the order in which those are written.
constexpr uint16_t kPasses[] = {GFCFFKey::kEncoding, GFCFFKey::kCharset, GFCFFKey::kFDSelect, GFCFFKey::kCharStrings,
                                GFCFFKey::kFDArray,  GFCFFKey::kPrivate, GFCFFKey::kSubrs};

bool IsPredefined(uint16_t code, const GFCFFObject* operand) {
    const int32_t count = code == GFCFFKey::kEncoding  ? kGFCFFPredefinedEncodings
                          : code == GFCFFKey::kCharset ? kGFCFFPredefinedCharsets
                                                       : 0;
    int32_t id = 0;
    return GFCFFGetInteger(operand, id) && id >= 0 && id < count;
}

// One write of one font.
class Writer {
  public:
    Writer(const GFCFFFont& font, GFReport* report, GBuffer& out) : font_(font), report_(report, &font), out_(out) {}

    bool Write();

  private:
    void Collect(const GFCFFObject* object);
    void CollectDict(const GFCFFDict& dict);
    int64_t ComputeSize(uint8_t width) const;
    const Width* ChooseWidth();
    bool WriteOperands(uint16_t code);
    void WriteObject(const GFCFFObject* object);
    bool ApplyFixup(const GFCFFOffsetFixup& fixup);

    const GFCFFFont& font_;
    GFReportCFF report_;
    GBuffer& out_;
    uint8_t width_ = 0;
    GVisitedSet<const GFCFFObject*> collected_;
    GArray<const GFCFFObject*> objects_;  // all that take room of their own
    GArray<const GFCFFDict*> dicts_;      // each before those it leads to
    GArray<GFCFFOffsetFixup> fixups_;
    GHashMap<const GFCFFObject*, int32_t> positions_;
};

bool Writer::Write() {
    const GFCFFObject* const first[] = {&font_.GetNames(), &font_.GetTopDicts(), &font_.GetStrings(),
                                        &font_.GetGlobalSubrs()};
    for (const GFCFFObject* object : first) Collect(object);
    Collect(font_.GetTrailingData());
    const Width* width = ChooseWidth();
    if (!width) return report_.Fail(nullptr, kGFCFFTooLarge);
    width_ = width->bytes;

    for (const uint8_t byte : {font_.GetMajorVersion(), font_.GetMinorVersion(), kHeaderSize, width->inHeader})
        out_.AppendByte(byte);
    for (const GFCFFObject* object : first) WriteObject(object);
    for (const uint16_t code : kPasses) {
        if (!WriteOperands(code)) return false;
    }
    WriteObject(font_.GetTrailingData());
    for (const GFCFFOffsetFixup& fixup : fixups_) {
        if (!ApplyFixup(fixup)) return false;
    }
    return true;
}

void Writer::Collect(const GFCFFObject* object) {
    if (!object || !collected_.Add(object)) return;
    objects_.Append(object);
    if (const auto* dict = GFCFFCast<GFCFFDict>(object)) CollectDict(*dict);
    if (const auto* list = GFCFFCast<GFCFFDictIndex>(object)) {
        for (int32_t i = 0; i < list->GetCount(); ++i) CollectDict(list->GetDict(i));
    }
}

void Writer::CollectDict(const GFCFFDict& dict) {
    dicts_.Append(&dict);
    for (int32_t i = 0; i < dict.GetCount(); ++i) {
        if (dict.GetOperandKind(i) != GFCFFOperandKind::Inline) Collect(dict.GetOperand(i));
    }
}

int64_t Writer::ComputeSize(uint8_t width) const {
    int64_t size = kHeaderSize;
    for (const GFCFFObject* object : objects_) size += object->GetSize(width);
    return size;
}

// The narrowest that reaches the end of the font when it is written with it; makes room for that.
const Width* Writer::ChooseWidth() {
    for (const Width& width : kWidths) {
        const int64_t size = ComputeSize(width.bytes);
        if (size > width.largest) continue;
        out_.Reserve(static_cast<int32_t>(size));
        return &width;
    }
    return nullptr;
}

bool Writer::WriteOperands(uint16_t code) {
    for (const GFCFFDict* dict : dicts_) {
        const int32_t i = dict->FindOperator(code);
        const GFCFFObject* operand = i >= 0 ? dict->GetOperand(i) : nullptr;
        if (!operand) continue;
        if (dict->GetOperandKind(i) != GFCFFOperandKind::Inline) {
            WriteObject(operand);
        } else if (!IsPredefined(code, operand)) {
            return report_.Fail(operand, kGFCFFObjectNotWritten);
        }
    }
    return true;
}

void Writer::WriteObject(const GFCFFObject* object) {
    if (!object || positions_.Contains(object)) return;
    positions_.Put(object, out_.GetLength());
    object->Write(width_, out_, fixups_);
}

bool Writer::ApplyFixup(const GFCFFOffsetFixup& fixup) {
    const int32_t start = 0;
    const int32_t* base = fixup.base ? positions_.Find(fixup.base) : &start;
    const int32_t* target = positions_.Find(fixup.target);
    if (!base || !target) return report_.Fail(base ? fixup.target : fixup.base, kGFCFFObjectNotWritten);
    uint8_t* place = reinterpret_cast<uint8_t*>(out_.GetWritableData()) + fixup.position;
    if (fixup.hasLength) {
        if (!GFCFFEncodeFixedInteger(place, fixup.target->GetSize(width_), width_))
            return report_.Fail(fixup.target, kGFCFFLengthNotWritten);
        place += width_;
    }
    // Readers take offsets for unsigned.
    if (*target >= *base && GFCFFEncodeFixedInteger(place, *target - *base, width_)) return true;
    return report_.Fail(fixup.target, kGFCFFOffsetNotWritten);
}

}  // namespace

bool GFCFFToCFF::Write(std::unique_ptr<GBuffer>& out, GFReport* report) const {
    auto bytes = std::make_unique<GBuffer>();
    if (!Writer(font_, report, *bytes).Write()) return false;
    out = std::move(bytes);
    return true;
}

bool GFCFFToCFF::CreateStream(std::unique_ptr<GInStream>& out, GFReport* report) const {
    std::unique_ptr<GBuffer> bytes;
    if (!Write(bytes, report)) return false;
    out = std::make_unique<GMemoryInStream>(std::move(*bytes));
    return true;
}
