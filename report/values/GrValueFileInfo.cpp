#include "report/values/GrValueFileInfo.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrStoredForm.h"

namespace {

struct TextField {
    const char* key;
    GString GrFileInfo::*text;
};

constexpr TextField kTextFields[] = {{"CreationDate", &GrFileInfo::creationDate},
                                     {"ModDate", &GrFileInfo::modificationDate},
                                     {"Producer", &GrFileInfo::producer},
                                     {"Creator", &GrFileInfo::creator},
                                     {"Author", &GrFileInfo::author},
                                     {"Title", &GrFileInfo::title},
                                     {"Subject", &GrFileInfo::subject},
                                     {"Keywords", &GrFileInfo::keywords}};

std::array<uint32_t, 12> GetNumbers(const GrFileInfo& info) {
    return {uint32_t(info.trapped), uint32_t(info.pageCount), uint32_t(info.majorVersion), uint32_t(info.minorVersion),
            info.wasRepaired,       info.isLinearized,        uint32_t(info.thumbnails),   info.readsLeftToRight,
            info.hasJobTicket,      info.encryption,          uint32_t(info.permissions),  info.trapping};
}

GString ReadText(const GADict& dict, const char* key) {
    const GAObject value = dict.Get(GNameKey(key));
    return value.GetType() == GAType::String ? GrReadText(value) : GString();
}

GBuffer ReadBytes(const GAObject& value) {
    const GrReadStep step(value);
    return value.GetType() == GAType::String ? value.ToString().GetBytes() : GBuffer();
}

// Wide enough for the signed and the unsigned entries.
int64_t ReadInteger(const GADict& dict, const char* key, int64_t otherwise) {
    const double number = GAAsReal(dict.Get(GNameKey(key)), double(otherwise));
    return number == std::trunc(number) && number >= INT32_MIN && number <= UINT32_MAX ? int64_t(number) : otherwise;
}

bool ReadFlag(const GADict& dict, const char* key) {
    return GAAsBool(dict.Get(GNameKey(key)), false);
}

GrFileInfo::Trapped ReadTrapped(const GAObject& name) {
    if (GAIsName(name, "True")) return GrFileInfo::kTrapped;
    return GAIsName(name, "False") ? GrFileInfo::kNotTrapped : GrFileInfo::kTrappedUnknown;
}

const char* GetTrappedName(GrFileInfo::Trapped state) {
    if (state == GrFileInfo::kTrapped) return "True";
    return state == GrFileInfo::kNotTrapped ? "False" : "Unknown";
}

GrFileInfo::Thumbnails ReadThumbnails(const GBuffer& text) {
    if (text == "true") return GrFileInfo::kHasThumbnails;
    return text == "false" ? GrFileInfo::kNoThumbnails : GrFileInfo::kLatentThumbnails;
}

const char* GetThumbnailsText(GrFileInfo::Thumbnails state) {
    if (state == GrFileInfo::kHasThumbnails) return "true";
    return state == GrFileInfo::kNoThumbnails ? "false" : "latent";
}

}  // namespace

void GrValueFileInfo::ReadFromPDF(const GAObject& stored) {
    const GADict dict = stored.ToDict();
    info_ = {};
    if (const GAObject ids = dict.Get(GNameKey("UniqueID")); ids.GetType() == GAType::Array) {
        const GrReadStep step(ids);
        info_.firstID = ReadBytes(ids.ToArray().Get(0));
        info_.secondID = ReadBytes(ids.ToArray().Get(1));
    }
    info_.path = ReadText(dict, "DIPath");
    info_.relativePath = ReadText(dict, "RelativeDIPath");
    for (const TextField& field : kTextFields) info_.*field.text = ReadText(dict, field.key);
    info_.trapped = ReadTrapped(dict.Get(GNameKey("Trapped")));
    info_.pageCount = int32_t(ReadInteger(dict, "NumberOfPages", 0));
    info_.majorVersion = int32_t(ReadInteger(dict, "Major", -1));
    info_.minorVersion = int32_t(ReadInteger(dict, "Minor", -1));
    info_.wasRepaired = ReadFlag(dict, "WasRepairedOnOpen");
    info_.isLinearized = ReadFlag(dict, "IsLinearized");
    info_.thumbnails = ReadThumbnails(ReadBytes(dict.Get(GNameKey("HasThumbnails"))));
    info_.readsLeftToRight = ReadFlag(dict, "LeftToRightReading");
    info_.hasJobTicket = ReadFlag(dict, "HasJobTicket");
    info_.encryption = uint32_t(ReadInteger(dict, "Encryption", 0));
    info_.permissions = int32_t(ReadInteger(dict, "Permissions", 0));
    info_.trapping = uint32_t(ReadInteger(dict, "PrinergyTrapped", 0));
}

GAObject GrValueFileInfo::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()), GAStorage::Indirect);
    GrPutNumber(dict, "NumberOfPages", info_.pageCount);
    GrPutNumber(dict, "Major", info_.majorVersion);
    GrPutNumber(dict, "Minor", info_.minorVersion);
    const GAArray ids(target, GAStorage::Direct);
    ids.Append(GAString(target, info_.firstID, GAStorage::Direct));
    ids.Append(GAString(target, info_.secondID, GAStorage::Direct));
    dict.Put(GNameKey("UniqueID"), ids);
    GrPutText(dict, "DIPath", info_.path);
    for (const TextField& field : kTextFields) {
        if (!(info_.*field.text).IsEmpty()) GrPutText(dict, field.key, info_.*field.text);
    }
    GrPutName(dict, "Trapped", GetTrappedName(info_.trapped));
    if (!info_.relativePath.IsEmpty()) GrPutText(dict, "RelativeDIPath", info_.relativePath);
    GrPutBool(dict, "WasRepairedOnOpen", info_.wasRepaired);
    GrPutBool(dict, "IsLinearized", info_.isLinearized);
    GrPutText(dict, "HasThumbnails", GetThumbnailsText(info_.thumbnails));
    GrPutBool(dict, "LeftToRightReading", info_.readsLeftToRight);
    GrPutBool(dict, "HasJobTicket", info_.hasJobTicket);
    GrPutNumber(dict, "Encryption", info_.encryption);
    GrPutNumber(dict, "Permissions", info_.permissions);
    GrPutNumber(dict, "PrinergyTrapped", info_.trapping);
    return dict;
}

uint32_t GrValueFileInfo::Hash() const {
    auto hash = uint32_t(info_.firstID.Hash() ^ info_.secondID.Hash() ^ info_.path.Hash());
    for (const TextField& field : kTextFields) hash ^= uint32_t((info_.*field.text).Hash());
    for (uint32_t number : GetNumbers(info_)) hash ^= number;
    return hash;
}

bool GrValueFileInfo::IsEqual(const GrValueFileInfo& other) const {
    const GrFileInfo &a = info_, &b = other.info_;
    return a.firstID == b.firstID && a.secondID == b.secondID && a.path == b.path && GetNumbers(a) == GetNumbers(b) &&
           std::ranges::all_of(kTextFields, [&](const TextField& field) { return a.*field.text == b.*field.text; });
}
