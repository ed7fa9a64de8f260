#include "report/values/GrSimpleValues.h"

#include <algorithm>
#include <cmath>

#include "foundation/messages/GStringTables.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrMessages.h"
#include "report/texts/GrTextHelpers.h"
#include "visitors/GHashRect.h"

GAObject GrValueEmpty::WriteToPDF(const GADoc&) const {
    return GANull();
}

void GrValueNumber::ReadFromPDF(const GAObject& stored) {
    number_ = stored.ToNumber().GetReal();
}

GAObject GrValueNumber::WriteToPDF(const GADoc& target) const {
    return GANumber(target, number_, GAStorage::Direct);
}

uint32_t GrValueNumber::Hash() const {
    return GHashDouble(number_);
}

bool GrValueNumber::IsLess(const GrValueNumber& other) const {
    return number_ < other.number_ || (std::isnan(other.number_) && !std::isnan(number_));
}

void GrValueString::ReadFromPDF(const GAObject& stored) {
    text_ = stored.ToString().GetText();
}

GAObject GrValueString::WriteToPDF(const GADoc& target) const {
    return GAString(target, text_, GAStorage::Direct);
}

GrValueStringID::GrValueStringID(int32_t id) : id_(id), englishText_(GGetStringForLanguage(kGrEnglish, uint32_t(id))) {
    const GBuffer language = GrGetLanguageID(GrGetCurrentLanguage());
    if (language == kGrEnglish) return;
    localText_ = GGetString(uint32_t(id));
    localLanguage_ = language;
}

GString GrValueStringID::GetText() const {
    const GString language = GrGetCurrentLanguage();
    GString text;
    if (GFindStringForLanguage(language, uint32_t(id_), text)) return GGetString(uint32_t(id_));
    if (localLanguage_ == GrGetLanguageID(language)) return localText_;
    return GFindStringForLanguage(kGrEnglish, uint32_t(id_), text) ? text : englishText_;
}

void GrValueStringID::ReadFromPDF(const GAObject& stored) {
    const GADict dict = stored.ToDict();
    id_ = GrReadInt(dict, "StringID");
    englishText_ = GrReadText(dict.Get(GNameKey(kGrEnglish)));
    const GBuffer language = GrGetLanguageID(GrGetCurrentLanguage());
    const bool hasLocalText = language != kGrEnglish && dict.Has(GNameKey(language));
    localText_ = hasLocalText ? GrReadText(dict.Get(GNameKey(language))) : GString();
    localLanguage_ = hasLocalText ? language : GBuffer();
}

GAObject GrValueStringID::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()));
    GrPutNumber(dict, "StringID", id_);
    GrPutText(dict, kGrEnglish, englishText_);
    if (!localLanguage_.IsEmpty()) dict.Put(GNameKey(localLanguage_), GAString(target, localText_, GAStorage::Direct));
    return dict;
}

void GrValueBool::ReadFromPDF(const GAObject& stored) {
    flag_ = stored.ToBool().Get();
}

GAObject GrValueBool::WriteToPDF(const GADoc& target) const {
    return GABool(target, flag_, GAStorage::Direct);
}

void GrValueBuffer::ReadFromPDF(const GAObject& stored) {
    bytes_ = stored.ToName().GetName();
}

GAObject GrValueBuffer::WriteToPDF(const GADoc& target) const {
    return GAName(target, bytes_, GAStorage::Direct);
}

static constexpr const char* kOperators[] = {
    "Unknown", "<", "<=", "=", "!=", ">=", ">", "!<", "!>", "almost equal", "almost equal or equal to"};

GString GrValueComparator::GetText() const {
    return code_ == kUnknown ? GString() : GGetString(uint32_t(kGrMessageComparators + code_));
}

void GrValueComparator::ReadFromPDF(const GAObject& stored) {
    code_ = std::max(GrFindName(kOperators, stored.ToDict().GetName(GNameKey("Comparator")).GetName()), 0);
}

GAObject GrValueComparator::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()));
    GrPutName(dict, "Comparator", kOperators[code_]);
    return dict;
}
