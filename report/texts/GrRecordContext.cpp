#include "report/texts/GrRecordContext.h"

#include <algorithm>

#include "foundation/messages/GStringTables.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReader.h"
#include "report/store/GrReportDatabase.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrMessages.h"
#include "report/texts/GrTextHelpers.h"
#include "report/values/GrSimpleValues.h"

GNameKey GrGetInstancesName() {
    static const GNameKey name("Instances");
    return name;
}

static GNameKey GetExtensionKey(int32_t index) {
    return GNameKey(GBuffer("ExtensionID") + (index > 0 ? GBuffer(index) : GBuffer()));
}

GrRecordContext::GrRecordContext(const GrRecordContext& other, GrConfigurationPool* pool)
    : pool_(pool),
      stringID_(other.stringID_),
      extensionIDs_(other.extensionIDs_),
      explicitTexts_(other.explicitTexts_) {}

GrRecordContext::GrRecordContext(const GADict& stored, GrConfigurationPool* pool)
    : pool_(pool), stringID_(GrReadInt(stored, "StringID")) {
    const GrReadStep step(stored);
    ReadExtensionIDs(stored);
    ReadTexts(stored);
    if (pool_) stored_ = pool_->GetDatabase().GetCopies().Keep(stored);
}

void GrRecordContext::ReadExtensionIDs(const GADict& dict) {
    for (int32_t i = 0;; ++i) {
        const GAObject stored = dict.Get(GetExtensionKey(i));
        if (stored.GetType() != GAType::Dict) return;
        if (i == kMaxReportNesting) throw GAExWrongObjectType();
        const std::unique_ptr<GrValue> value = GrReadValue(stored);
        if (const auto* message = GrValueStringID::From(value.get())) extensionIDs_.Append(message->GetStringID());
    }
}

void GrRecordContext::ReadTexts(const GADict& dict) {
    for (const GString& language : GGetAvailableLanguages()) {
        const GBuffer id = GrGetLanguageID(language);
        const GAObject text = dict.Get(GNameKey(id));
        if (text.GetType() == GAType::String) explicitTexts_.emplace_back(id, GrReadText(text));
    }
}

void GrRecordContext::SetStringID(int32_t id) {
    if (id == stringID_) return;
    stringID_ = id;
    UpdateStoredDict();
}

void GrRecordContext::SetExtensionIDs(const GArray<int32_t>& ids) {
    extensionIDs_ = ids;
    UpdateStoredDict();
}

void GrRecordContext::SetExplicitText(const GBuffer& language, const GString& text) {
    std::erase_if(explicitTexts_, [&](const auto& entry) { return entry.first == language; });
    explicitTexts_.emplace_back(GBuffer(language.GetView()), text);
    UpdateStoredDict();
}

const GString* GrRecordContext::FindExplicitText(const GBuffer& language) const {
    const auto found = std::ranges::find_if(explicitTexts_, [&](const auto& entry) { return entry.first == language; });
    return found == explicitTexts_.end() ? nullptr : &found->second;
}

GString GrRecordContext::GetStoredText(const GBuffer& language) const {
    if (const GString* text = FindExplicitText(language)) return *text;
    if (!explicitTexts_.empty() || !stored_.IsSet() || !stored_.Has(GNameKey(language))) return {};
    return stored_.GetString(GNameKey(language)).GetText();
}

GString GrRecordContext::GetOwnText(const GString& language) const {
    GString text;
    if (stringID_ != kNoString && GFindStringForLanguage(language, uint32_t(stringID_), text)) return text;
    text = GetStoredText(GrGetLanguageID(language));
    return text.IsEmpty() && language != kGrEnglish ? GetOwnText(kGrEnglish) : text;
}

void GrRecordContext::ApplyExtensions(GString& text, bool enUS) const {
    const GString place = "%Context%";
    GString frame;
    for (int32_t id : extensionIDs_) {
        const GString inner = enUS ? GGetStringForLanguage(kGrEnglish, uint32_t(id)) : GGetString(uint32_t(id));
        if (frame.IsEmpty()) {
            frame = inner;
        } else {
            frame.ReplaceAll(0, place, inner);
        }
    }
    if (frame.IsEmpty()) return;
    frame.ReplaceAll(0, place, text);
    text = frame;
}

GString GrRecordContext::GetText(bool enUS) const {
    GString text = GetOwnText(enUS ? kGrEnglish : GrGetCurrentLanguage());
    ApplyExtensions(text, enUS);
    return text;
}

const GrRecordContext::Variables& GrRecordContext::GetVariables() {
    if (variables_.IsEmpty()) {
        GrParseContextString(GetText(true), *this);
        OnVariable(GrGetInstancesName(), std::make_unique<GrGroupInstances>());
    }
    return variables_;
}

const GArray<GNameKey>& GrRecordContext::GetVariableNames() {
    GetVariables();
    return variableNames_;
}

void GrRecordContext::OnVariable(GNameKey name, std::unique_ptr<GrValueGroup> group) {
    if (variables_.Contains(name)) return;
    variables_.Put(name, std::move(group));
    variableNames_.Append(name);
}

// A context that was read has the texts of its message as explicit ones, and that of the check which wrote it has none.
// The two are equal as long as the message still says the same.
bool GrRecordContext::Equals(const GrRecordContext& other) const {
    if (stringID_ != other.stringID_ || extensionIDs_ != other.extensionIDs_) return false;
    if (explicitTexts_.empty() != other.explicitTexts_.empty() && stringID_ > 0) {
        const GString* stored = (explicitTexts_.empty() ? other : *this).FindExplicitText(kGrEnglish);
        return stored && *stored == GGetStringForLanguage(kGrEnglish, uint32_t(stringID_));
    }
    return std::ranges::is_permutation(explicitTexts_, other.explicitTexts_);
}

GADict GrRecordContext::WriteToPDF(const GADoc& target) {
    if (!pool_) return CreateDict(target);
    GrReportDatabase& database = pool_->GetDatabase();
    if (!stored_.IsSet()) stored_ = CreateDict(database.GetDocument());
    const GADict written = database.GetCopies().CopyInto(target, stored_).ToDict();
    pool_->RememberContext(written, *this);
    return written;
}

GADict GrRecordContext::CreateDict(const GADoc& doc) const {
    const GADict dict = GrCreateTypedDict(doc, "Context", GAStorage::Indirect);
    WriteEntries(dict);
    return dict;
}

void GrRecordContext::WriteEntries(const GADict& dict) const {
    GrPutNumber(dict, "StringID", stringID_);
    WriteTexts(dict);
    for (int32_t i = 0; i < extensionIDs_.GetCount(); ++i) {
        dict.Put(GetExtensionKey(i), GrValueStringID(extensionIDs_[i]).WriteToPDF(dict.GetDoc()));
    }
}

// Texts that were read are all there is of a message that no table has.
void GrRecordContext::WriteTexts(const GADict& dict) const {
    const auto put = [&](const GBuffer& language, const GString& text) {
        dict.Put(GNameKey(language), GAString(dict.GetDoc(), text, GAStorage::Direct));
    };
    GString message;
    const bool isKnown = stringID_ > 0 && GFindString(uint32_t(stringID_), message);
    if (!isKnown && (stringID_ <= 0 || !explicitTexts_.empty())) {
        for (const auto& [language, text] : explicitTexts_) put(language, text);
        return;
    }
    const GBuffer language = GrGetLanguageID(GrGetCurrentLanguage());
    put(language, message);
    if (language != kGrEnglish) put(kGrEnglish, GGetStringForLanguage(kGrEnglish, uint32_t(stringID_)));
}

void GrRecordContext::UpdateStoredDict() {
    if (!stored_.IsSet()) return;
    stored_.Clear();
    GrPutName(stored_, "Type", "Context");
    WriteEntries(stored_);
    pool_->GetDatabase().GetCopies().ForgetClones();
}
