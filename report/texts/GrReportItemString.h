#pragma once

#include <memory>

#include "foundation/containers/GHashMap.h"
#include "foundation/text/GNameKey.h"
#include "report/texts/GrRecordContext.h"
#include "report/values/GrValue.h"
#include "report/values/GrValueGroup.h"

// A report text with its values: a context, whose message is the template, and a group for each variable.
class GrReportItemString : public GrContextParserClient, public GFastAllocatable {
  public:
    GrReportItemString() = default;
    GrReportItemString(const GrReportItemString& other);
    GrReportItemString& operator=(const GrReportItemString&) = delete;

    // Both keep a copy. The getters answer null for what was never set.
    void SetContext(const GrRecordContext& context) { context_ = context.Clone(); }
    void SetGroup(GNameKey name, const GrValueGroup& group) { groups_.Put(name, group.Clone()); }
    GrRecordContext* GetContext() const { return context_.get(); }
    const GrValueGroup* FindGroup(GNameKey name) const;

    // In the current language. A variable without a group is left out.
    GString GetText() const;

    void ReadEntries(const GADict& dict);
    void WriteEntries(const GADict& dict) const;
    void KeepIn(GrReportDatabase& database);

    // These add to the text that GetText is making.
    void OnVariable(GNameKey name, std::unique_ptr<GrValueGroup> group) override;
    void OnText(const GString& text) override;

  private:
    struct Output {
        GString text;
        // A template may name a variable many times, and the variable's value may be such a template.
        GHashMap<GNameKey, GString> variables;
    };

    std::unique_ptr<GrRecordContext> context_;
    GHashMap<GNameKey, std::unique_ptr<GrValueGroup>> groups_;
    mutable Output* output_ = nullptr;
};

// Any two are equal.
class GrValueReportItemString : public GrValueOf<GrValueReportItemString, kGrValueReportItemString> {
  public:
    GrValueReportItemString() = default;
    explicit GrValueReportItemString(const GrReportItemString& string) : string_(string) {}
    const GrReportItemString& GetItemString() const { return string_; }

    void Accept(GrValueVisitor& visitor) const override { visitor.VisitReportItemString(*this); }
    void ReadFromPDF(const GAObject& stored) override { string_.ReadEntries(stored.ToDict()); }
    GAObject WriteToPDF(const GADoc& target) const override;
    uint32_t Hash() const override { return 0; }
    bool IsEqual(const GrValueReportItemString&) const { return true; }
    void KeepIn(GrReportDatabase& database) override { string_.KeepIn(database); }

  private:
    GrReportItemString string_;
};
