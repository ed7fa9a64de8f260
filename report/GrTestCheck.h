#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/messages/GStringTables.h"
#include "model/content/paths/GOPath.h"
#include "model/content/text/GOText.h"
#include "model/document/GODocument.h"
#include "model/interactive/GOAnnotation.h"
#include "model/resources/fonts/GOFontResource.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAValues.h"
#include "report/logging/GrCurrentScope.h"
#include "report/records/GrObjectID.h"
#include "report/records/GrRecord.h"
#include "report/store/GrRDBSliceDoc.h"
#include "report/store/GrReportDatabase.h"
#include "report/values/GrCompoundValues.h"
#include "report/values/GrResourceValues.h"
#include "report/values/GrSimpleValues.h"
#include "visitors/GOVisitorBase.h"

// A check for tests: it finds every thin line, with its width and colour space, and every text, with its font.
class GrTestCheck : public GOVisitorBase {
  public:
    static constexpr int32_t kMessage = 9'000'001;
    static constexpr double kThin = 0.5;

    explicit GrTestCheck(int32_t actionID = 7) : actionID_(actionID) {
        GSetString("enUS", kMessage, "%[]Name% of %[...]Size% in %[]Space%");
        GetProcessingStrategy().AddWantedClasses(GOType::PageAndFormContents);
        GetProcessingStrategy().AddWantedClasses(GOType::AppearanceContent);
        EnableLogging(true);
        SetContextStringID(kMessage);
    }

    int32_t GetActionID() const override { return actionID_; }
    int64_t GetFindingCount() const { return count_; }

    void CheckPage(GrReportDatabase& database, GOPage& page) {
        const GrCurrentScope scope(database);
        BeginCheck();
        page.Accept(*this);
    }

    GrRDBSliceDoc& CheckDocument(GrReportDatabase& database, GODocument& document) {
        for (int32_t i = 0; i < document.GetPageCount(); ++i) CheckPage(database, *document.GetPage(i));
        return database.GetSliceDoc(document.GetGADoc());
    }

    void VisitPath(GOPath& path) override {
        if (path.IsStroked() && path.GetLineWidth() < kThin) Log("Line", path.GetLineWidth(), path.GetStrokeColor());
    }

    void VisitText(GOText& text) override {
        GString font;
        if (text.GetFont()) text.GetFont()->GetName(font, true);
        Log(font, text.GetFontSize(), text.GetFillColor());
    }

  private:
    // Sizes are rounded to less than a file keeps.
    void Log(const GString& name, double size, const GOColor& color) {
        if (!IsLogging()) return;
        ++count_;
        auto length = std::make_unique<GrValueNumber>(std::round(size * 1000) / 1000);
        LogVariable(name_, std::make_unique<GrValueString>(name));
        LogVariable(size_, std::make_unique<GrValueWithUnit>(std::move(length)));
        LogVariable(space_, std::make_unique<GrValueColorSpace>(color.GetColorSpace()));
    }

    void LogVariable(GNameKey name, std::unique_ptr<GrValue> value) {
        LogInstance();
        if (WantsVariable(name)) LogValue(name, std::move(value));
    }

    const GNameKey name_{"Name"}, size_{"Size"}, space_{"Space"};
    const int32_t actionID_;
    int64_t count_ = 0;
};

// A PDF value as one line, with references resolved, keys sorted and numbers as a file has them. Of a stream it shows
// the length and a hash.
inline std::string GrPrint(const GAObject& object, int32_t depth = 0) {
    constexpr int32_t kDeepest = 14;
    if (depth > kDeepest) return "...";
    std::vector<std::string> parts;
    const auto join = [&] {
        std::string all;
        for (const std::string& part : parts) all += (all.empty() ? "" : " ") + part;
        return all;
    };
    GBuffer data;
    switch (object.GetType()) {
        case GAType::Bool:
            return object.ToBool().Get() ? "true" : "false";
        case GAType::Number:
            data.SetReal(object.ToNumber().GetReal());
            return data.GetCString();
        case GAType::Name:
            return "/" + std::string(object.ToName().GetName().GetView());
        case GAType::String:
            return "(" + std::string(object.ToString().PeekBytes().GetView()) + ")";
        case GAType::Stream:
            object.ToStream().GetData(data);
            return "stream" + std::to_string(data.GetLength()) + ":" + std::to_string(data.Hash());
        case GAType::Array:
            for (int32_t i = 0; i < object.ToArray().GetCount(); ++i) {
                parts.push_back(GrPrint(object.ToArray().Get(i), depth + 1));
            }
            return "[" + join() + "]";
        case GAType::Dict: {
            GADictIterator entries(object.ToDict());
            GNameKey key;
            for (GAObject value; entries.Next(key, value);) {
                if (value.IsNull()) continue;
                parts.push_back("/" + std::string(key.GetBuffer().GetView()) + " " + GrPrint(value, depth + 1));
            }
            std::ranges::sort(parts);
            return "<<" + join() + ">>";
        }
        default:
            return "null";
    }
}

inline std::string GrToUTF8(const GString& text) {
    return std::string(text.EncodeToBuffer(GUTF8Encoding::GetGlobal()).GetView());
}

// Null when the slice has no record of that type.
inline GrRecord* GrFindRecord(GrRecordCollection& records, GrRecordType::Code type = GrRecordType::kCheck) {
    for (const auto& record : records.GetRecords()) {
        if (record->GetConfiguration().GetRecordType() == type) return record.get();
    }
    return nullptr;
}

// The instances in the records of that type on all pages.
inline int64_t GrCountFindings(GrRDBSliceDoc& slice, GrRecordType::Code type = GrRecordType::kCheck) {
    int64_t count = 0;
    for (int32_t index : slice.GetPageSlices().GetPageIndices()) {
        const GSharedObject<GrRDBSlicePage> page = slice.FindPageSlice(index);
        page->Finish();
        const GrRecord* record = GrFindRecord(page->GetRecords(), type);
        if (!record) continue;
        for (const GrRecord::LoggedValue& logged : record->GetValues(GrGetInstancesName()))
            count += std::ssize(logged.ids);
    }
    return count;
}

// A document of pages in groups of ten; content(i) is what page i paints.
template <class Content>
std::string GrMakePagesText(int32_t count, Content&& content, const std::string& trailer = "") {
    constexpr int32_t kGroup = 10;
    const auto reference = [](int32_t number) { return std::to_string(number) + " 0 R "; };
    std::string text, groups;
    for (int32_t first = 0; first < count; first += kGroup) {
        const int32_t group = 3 + 3 * first, size = std::min(kGroup, count - first);
        std::string kids;
        for (int32_t i = first; i < first + size; ++i) {
            const int32_t page = 4 + 3 * i;
            kids += reference(page);
            text += std::to_string(page) + " 0 obj << /Type /Page /MediaBox [0 0 100 100] /Parent " + reference(group) +
                    "/Contents " + reference(page + 1) + ">> endobj\n" + std::to_string(page + 1) +
                    " 0 obj << /Length @ >> stream\n" + content(i) + "\nendstream endobj\n";
        }
        groups += reference(group);
        text += std::to_string(group) + " 0 obj << /Type /Pages /Parent 2 0 R /Count " + std::to_string(size) +
                " /Kids [" + kids + "] >> endobj\n";
    }
    return text + "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n2 0 obj << /Type /Pages /Count " +
           std::to_string(count) + " /Kids [" + groups + "] >> endobj\ntrailer << /Root 1 0 R " + trailer + " >>\n";
}

// A document of one blank page that carries a report under "Report" in its catalog.
class GrTestTarget {
  public:
    GrTestTarget() {
        GADoc doc;
        doc.LoadOrCreate();
        document_ = std::make_unique<GODocument>(doc, true);
        doc.Close();
        document_->EnsureCatalogStructure();
        document_->InsertNewPage(0, {0, 0, 10, 10});
    }

    const GADoc& GetDoc() const { return document_->GetGADoc(); }

    GAObject Write(GrRDBSliceDoc& slice) {
        const GAObject stored = slice.WriteToPDF(GetDoc());
        GetDoc().GetCatalog().Put(GNameKey("Report"), stored);
        return stored;
    }

    void Save(const GPathName& path, uint32_t flags = 0) {
        GADocSaveParams params;
        params.target = path;
        params.flags = flags;
        GADoc(GetDoc()).Save(params);
    }

  private:
    std::unique_ptr<GODocument> document_;
};

// Takes the report in that file into the database, and closes the file.
inline GrRDBSliceDoc& GrReadReportFile(GrReportDatabase& database, const GPathName& path) {
    const GODocument file(path);
    return database.ReadSliceDoc(file.GetGADoc().GetCatalog().GetDict(GNameKey("Report")));
}
