#include "report/texts/GrReportItemString.h"

#include <utility>

#include "report/store/GrReadStep.h"
#include "report/store/GrReader.h"
#include "report/store/GrStoredForm.h"
#include "report/texts/GrTextHelpers.h"

GrReportItemString::GrReportItemString(const GrReportItemString& other) : GrContextParserClient(other) {
    if (other.context_) SetContext(*other.context_);
    for (const auto& [name, group] : other.groups_) SetGroup(name, *group);
}

const GrValueGroup* GrReportItemString::FindGroup(GNameKey name) const {
    const auto* group = groups_.Find(name);
    return group ? group->get() : nullptr;
}

GString GrReportItemString::GetText() const {
    if (!context_) return {};
    Output output;
    struct Restorer {
        Output*& current;
        Output* before;
        ~Restorer() { current = before; }
    } restorer{output_, std::exchange(output_, &output)};
    // The callbacks change nothing but the output.
    GrParseContextString(context_->GetText(false), const_cast<GrReportItemString&>(*this));
    return output.text;
}

void GrReportItemString::OnVariable(GNameKey name, std::unique_ptr<GrValueGroup>) {
    const GrValueGroup* group = FindGroup(name);
    if (!group || !output_) return;
    if (!output_->variables.Contains(name)) group->ToText(output_->variables[name]);
    OnText(output_->variables[name]);
}

void GrReportItemString::OnText(const GString& text) {
    if (output_) GrAppendText(output_->text, text);
}

void GrReportItemString::ReadEntries(const GADict& dict) {
    context_ = std::make_unique<GrRecordContext>(dict.GetDict(GNameKey("Context")));
    const GADict groups = dict.GetDict(GNameKey("VariableGroups"));
    const GrReadStep step(groups);
    GADictIterator entries(groups);
    GNameKey name;
    for (GAObject group; step && entries.Next(name, group);) groups_.Put(name, GrReadValueGroup(group));
}

void GrReportItemString::WriteEntries(const GADict& dict) const {
    const GADoc doc = dict.GetDoc();
    dict.Put(GNameKey("Context"), context_ ? context_->WriteToPDF(doc) : GrRecordContext().WriteToPDF(doc));
    const GADict groups(doc, GAStorage::Direct);
    for (const auto& [name, group] : groups_) groups.Put(name, group->WriteToPDF(doc));
    dict.Put(GNameKey("VariableGroups"), groups);
}

void GrReportItemString::KeepIn(GrReportDatabase& database) {
    for (auto& [name, group] : groups_) group->KeepIn(database);
}

GAObject GrValueReportItemString::WriteToPDF(const GADoc& target) const {
    const GADict dict = GrCreateTypedDict(target, GrValueTypeName(GetType()), GAStorage::Indirect);
    string_.WriteEntries(dict);
    return dict;
}
