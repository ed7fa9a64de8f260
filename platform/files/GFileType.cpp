#include "platform/files/GFileType.h"

#include <iterator>
#include <vector>

#include "foundation/GMutex.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/memory/GBigEndian.h"
#include "foundation/messages/GStringTables.h"

namespace {

constexpr uint32_t kAnyCode = GFourCharacters("????");

struct Row {
    int32_t id;
    const char* extension;
    const char* creator;
    const char* type;
    int32_t index;
};

// The first row of an extension is the one that the extension finds.
constexpr Row kRows[] = {
    {7000, "pdf", "CARO", "PDF ", 1},     {7001, "cvp", "TxPr", "TpPp", 2},
    {7002, "mlp", "TxDp", "TdJp", 3},     {7003, "tbp", "????", "TEXT", 4},
    {7004, "tqa", "TxPr", "TpAl", 5},     {7005, "icc", "sync", "prof", 6},
    {7005, "icm", "sync", "prof", 7},     {7005, "pf", "KCMM", "prof", 8},
    {7006, "tmp", "????", "TEXT", 9},     {7010, "joboptions", "DSTL", "JOpt", 12},
    {7007, "txt", "????", "TEXT", 14},    {7008, "ps", "LMAN", "TEXT", 15},
    {7009, "qpo", "LMAN", "XQPO", 16},    {7011, "qpj", "XPR3", "XQPJ", 17},
    {7012, "pdfs", "LMAN", "TEXT", 18},   {7013, "prst", "LMAN", "TEXT", 19},
    {7014, "tvq", "TxVp", "VTPQ", 20},    {7015, "ppd", "ALD5", "TEXT", 21},
    {7016, "exe", "????", "APPL", 10},    {7017, "tpc", "TxPr", "TpPt", 13},
    {7018, "gds", "TxPr", "TpGt", 22},    {7019, "printsettings", "????", "????", 23},
    {7020, "tvf", "TxPr", "TpPm", 24},    {7022, "thf", "????", "????", 25},
    {7023, "xml", "????", "????", 26},    {7024, "xml", "XPR3", "XML ", 27},
    {7025, "xml", "XPR3", "XML ", 28},    {7026, "tqi", "TxPr", "TpOi", 29},
    {7027, "cvws", "TpPr", "TpWs", 30},   {7028, "pcc", "TxPq", "TxPc", 31},
    {7029, "tgc", "TxPr", "TpGc", 32},    {7228, "tql", "TxPr", "TpDl", 33},
    {7229, "tbs", "TxPr", "TpBs", 34},    {7230, "tcmm", "TxPr", "TpCm", 35},
    {7231, "csv", "????", "TEXT", 36},    {7232, "act", "8BIM", "8BCT", 37},
    {7233, "aco", "8BIM", "8BCO", 38},    {7234, "ase", "ART5", "ASE ", 39},
    {7235, "tcl", "TxPr", "TpCl", 40},    {7236, "tlc", "TxPr", "TpLc", 41},
    {7235, "tclbin", "TxPr", "TpLb", 43}, {7237, "tvs", "TxPr", "TpVs", 42},
    {7238, "tkc", "TxPr", "TpCC", 44},    {7239, "tkx", "TxPr", "TpSC", 45},
};

constexpr GDefaultString kNames[] = {
    {7000, "PDF Files"},
    {7001, "Correction Profile"},
    {7002, "Multiple Layout Profile"},
    {7003, "Table Profile"},
    {7004, "Action List"},
    {7005, "ICC Profile"},
    {7006, "Temporary File"},
    {7007, "Text Document"},
    {7008, "PostScript Document"},
    {7009, "QuarkXPress PDF Export Options"},
    {7010, "Adobe PDF Settings"},
    {7011, "QuarkXPress Print Styles"},
    {7012, "InDesign PDF Styles"},
    {7013, "InDesign Printer Styles"},
    {7014, "Variable Settings"},
    {7015, "PostScript Printer Definition"},
    {7016, "Executable Files"},
    {7017, "Process Template"},
    {7018, "General Settings"},
    {7019, "Adobe Print Settings"},
    {7020, "Fixup Profile"},
    {7022, "Help File"},
    {7023, "XML File"},
    {7024, "QuarkXPress PDF Output Style"},
    {7025, "QuarkXPress PS Output Style"},
    {7026, "Output Intent Profile"},
    {7027, "Workspace"},
    {7028, "Processing Configuration"},
    {7029, "Global Configuration"},
    {7200, "Undefined"},
    {7201, "Not Implemented"},
    {7202, "Empty"},
    {7203, "Portable Document Format (PDF)"},
    {7204, "PostScript"},
    {7205, "Extended PostScript"},
    {7206, "JPG"},
    {7207, "GIF"},
    {7208, "TIFF"},
    {7209, "Bitmap"},
    {7210, "CMap"},
    {7211, "MMType1"},
    {7212, "WinType1"},
    {7213, "PS Type1"},
    {7214, "OpenType CFF"},
    {7215, "TrueType"},
    {7216, "OpenType CFF TrueType"},
    {7217, "TrueType Collection"},
    {7218, "Type1 Mac SFNT"},
    {7219, "TrueType Mac"},
    {7220, "Mac Resource Fork"},
    {7221, "ICC Profile"},
    {7222, "FontMetrics"},
    {7228, "Document List"},
    {7229, "Batch Settings"},
    {7230, "Colour Management Settings"},
    {7231, "Comma Separated Values"},
    {7232, "Adobe Color Table"},
    {7233, "Adobe Photoshop Swatch"},
    {7234, "Adobe Swatch Exchange"},
    {7235, "Colour Library"},
    {7236, "Colour List"},
    {7237, "Verification Settings"},
    {7238, "Colour Configuration"},
    {7239, "Session Configuration"},
};

uint32_t CodeOf(const GBuffer& code) {
    return code.GetLength() == 4 ? GFourCharacters(code.GetData()) : kAnyCode;
}

bool Matches(uint32_t wanted, uint32_t code) {
    return wanted == kAnyCode || code == kAnyCode || wanted == code;
}

GBuffer KeyOf(GString extension) {
    extension.MakeLower();
    return extension.EncodeToBuffer(GUTF8Encoding::GetGlobal());
}

struct Registry {
    GMutex mutex;
    std::vector<std::unique_ptr<GFileType>> records;
    GHashMap<GBuffer, const GFileType*> byExtension;
    std::unique_ptr<GFileTypeImp> platform;

    const GFileType* Add(std::unique_ptr<GFileType> record) {
        const GBuffer key = KeyOf(record->GetExtension());
        if (!byExtension.Contains(key)) byExtension.Put(key, record.get());
        records.push_back(std::move(record));
        return records.back().get();
    }
};

Registry& GetRegistry() {
    static Registry* const registry = new Registry;
    return *registry;
}

// Under the registry's lock.
Registry& GetFilledRegistry() {
    Registry& registry = GetRegistry();
    if (!registry.records.empty()) return registry;
    for (const Row& row : kRows)
        registry.Add(std::make_unique<GFileType>(row.id, row.extension, GFourCharacters(row.creator),
                                                 GFourCharacters(row.type), row.index));
    return registry;
}

}  // namespace

GFileType::GFileType(int32_t id, const GString& extension, uint32_t creator, uint32_t type, int32_t index,
                     const GString& kind)
    : id_(id), index_(index), creator_(creator), type_(type), extension_(extension), kind_(kind) {}

const GFileType* GFileType::FindByIndex(int32_t index) {
    const GMutexLock lock(GetRegistry().mutex);
    for (const auto& record : GetFilledRegistry().records)
        if (record->index_ == index) return record.get();
    return nullptr;
}

const GFileType* GFileType::FindByExtension(const GString& extension) {
    const GMutexLock lock(GetRegistry().mutex);
    Registry& registry = GetFilledRegistry();
    if (const auto* known = registry.byExtension.Find(KeyOf(extension))) return *known;
    GString kind;
    if (registry.platform) registry.platform->GetKindForExtension(extension, kind);
    return registry.Add(std::make_unique<GFileType>(-1, extension, kAnyCode, kAnyCode, 0, kind));
}

const GFileType* GFileType::FindByCodes(const GBuffer& creator, const GBuffer& type, const GString& extension) {
    return FindByCodes(CodeOf(creator), CodeOf(type), extension);
}

const GFileType* GFileType::FindByCodes(uint32_t creator, uint32_t type, const GString& extension) {
    const GMutexLock lock(GetRegistry().mutex);
    Registry& registry = GetFilledRegistry();
    const auto hasExtension = [&](const GFileType& record) {
        return extension.IsEmpty() || record.extension_ == extension;
    };
    // Who knows nothing of the file gets the first kind that has codes.
    const bool isUnknown = creator == kAnyCode && type == kAnyCode && extension.IsEmpty();
    for (const auto& record : registry.records) {
        if (!isUnknown && record->creator_ == creator && record->type_ == type && hasExtension(*record))
            return record.get();
    }
    for (const auto& record : registry.records) {
        const bool hasCodes = record->creator_ != kAnyCode || record->type_ != kAnyCode;
        if (hasCodes && Matches(creator, record->creator_) && Matches(type, record->type_) && hasExtension(*record))
            return record.get();
    }
    GString kind;
    if (registry.platform) registry.platform->GetKindForCodes(creator, type, kind);
    return registry.Add(std::make_unique<GFileType>(-1, extension, creator, type, 0, kind));
}

const GFileType* GFileType::Register(std::unique_ptr<GFileType> record) {
    const GMutexLock lock(GetRegistry().mutex);
    return GetFilledRegistry().Add(std::move(record));
}

void GFileType::SetPlatformImp(std::unique_ptr<GFileTypeImp> imp) {
    const GMutexLock lock(GetRegistry().mutex);
    GetRegistry().platform = std::move(imp);
}

void GFileType::ClearRegistry() {
    const GMutexLock lock(GetRegistry().mutex);
    GetRegistry().byExtension.Clear();
    GetRegistry().records.clear();
}

void GFileTypeRegistry() {
    GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kNames, std::size(kNames));
}
