#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GFastAllocatable.h"
#include "foundation/text/GString.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GADict.h"
#include "report/texts/GrContextParser.h"
#include "report/values/GrValueGroup.h"

class GrConfigurationPool;

// The variable under which every object is listed that a check logs anything for.
GNameKey GrGetInstancesName();

// What a check says of its findings: a message, which further messages may frame, or else texts by language. The
// English text tells which variables the check logs, and how the values of each are summed up.
//
//     << /Type /Context /StringID 77 /enUS (%Font% is too small) /deDE (...) /ExtensionID << ... >> /ExtensionID1 ...
//     >>
//
// The context of a pool keeps this dictionary in its database's document, with whatever languages it came with. One
// without a pool is written anew each time.
class GrRecordContext : public GFastAllocatable, public GrContextParserClient {
  public:
    using Variables = GHashMap<GNameKey, std::unique_ptr<GrValueGroup>>;
    static constexpr int32_t kNoString = -1;

    explicit GrRecordContext(GrConfigurationPool* pool = nullptr) : pool_(pool) {}
    GrRecordContext(const GrRecordContext& other, GrConfigurationPool* pool);
    // Throws GAExWrongObjectType without a "StringID".
    explicit GrRecordContext(const GADict& stored, GrConfigurationPool* pool = nullptr);
    // The copy belongs to no pool.
    std::unique_ptr<GrRecordContext> Clone() const { return std::make_unique<GrRecordContext>(*this, nullptr); }

    int32_t GetStringID() const { return stringID_; }
    // Virtual so that programs that only walk documents aren't linked with it.
    virtual void SetStringID(int32_t id);
    // Messages with a "%Context%" in them; the first is the outermost frame.
    const GArray<int32_t>& GetExtensionIDs() const { return extensionIDs_; }
    void SetExtensionIDs(const GArray<int32_t>& ids);
    // For where the string tables have no text.
    void SetExplicitText(const GBuffer& language, const GString& text);

    // In English, or in the current language as far as there is a text in it. Empty when there is none at all.
    GString GetText(bool enUS) const;

    // Each with an empty group of its kind; "Instances" is always among them. Found on first use, and then for good.
    const Variables& GetVariables();
    const GArray<GNameKey>& GetVariableNames();
    bool UsesVariable(GNameKey name) { return GetVariables().Contains(name); }

    bool Equals(const GrRecordContext& other) const;
    virtual GADict WriteToPDF(const GADoc& target);

    void OnVariable(GNameKey name, std::unique_ptr<GrValueGroup> group) override;
    void OnText(const GString&) override {}

  private:
    const GString* FindExplicitText(const GBuffer& language) const;
    GString GetStoredText(const GBuffer& language) const;
    GString GetOwnText(const GString& language) const;
    void ApplyExtensions(GString& text, bool enUS) const;

    void ReadExtensionIDs(const GADict& dict);
    void ReadTexts(const GADict& dict);
    GADict CreateDict(const GADoc& doc) const;
    void WriteEntries(const GADict& dict) const;
    void WriteTexts(const GADict& dict) const;
    void UpdateStoredDict();

    GrConfigurationPool* pool_;
    int32_t stringID_ = kNoString;
    GArray<int32_t> extensionIDs_;
    std::vector<std::pair<GBuffer, GString>> explicitTexts_;  // by language
    GADict stored_;
    Variables variables_;
    GArray<GNameKey> variableNames_;
};
