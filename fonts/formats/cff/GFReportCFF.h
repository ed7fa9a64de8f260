#pragma once

#include "fonts/access/GFReport.h"
#include "fonts/formats/cff/GFCFFErrors.h"

class GFCFFDict;
class GFCFFFont;
class GFCFFObject;

// Says before each message where in a CFF font it belongs: "TopDicts/0/CharStrings/36: corrupt char string". A message
// about an object that isn't in the font goes on as it is, and so does all that comes through AddError and AddWarning.
class GFReportCFF : public GFReportAdapter {
  public:
    static constexpr int32_t kNoItem = -1;

    // Both are borrowed and may be null.
    explicit GFReportCFF(GFReport* target = nullptr, const GFCFFFont* font = nullptr)
        : GFReportAdapter(target), font_(font) {}
    void SetFont(const GFCFFFont* font) { font_ = font; }

    // Without an object, the message is about that of the innermost GFReportCFFScope.
    void Error(const GFMessage& message) { Error(nullptr, message); }
    void Error(const GFCFFObject* object, const GFMessage& message) { Error(object, kNoItem, message); }
    void Error(const GFCFFObject* object, int32_t item, const GFMessage& message) {
        AddError(Locate(object, item, message));
    }
    // About one operator of a DICT, whether it is there or not.
    void Error(const GFCFFDict& dict, uint16_t code, const GFMessage& message);
    void Warning(const GFMessage& message) { Warning(nullptr, message); }
    void Warning(const GFCFFObject* object, const GFMessage& message) { Warning(object, kNoItem, message); }
    void Warning(const GFCFFObject* object, int32_t item, const GFMessage& message) {
        AddWarning(Locate(object, item, message));
    }
    // An error, and false for the caller to return.
    bool Fail(const GFCFFObject* object, const GFMessage& message) {
        Error(object, message);
        return false;
    }

  private:
    friend class GFReportCFFScope;

    struct Place {
        const GFCFFObject* object = nullptr;
        int32_t item = kNoItem;
    };

    GFMessage Locate(const GFCFFObject* object, int32_t item, const GFMessage& message) const;

    const GFCFFFont* font_;
    Place place_;
};

// Names the object, and the item of it, that is being worked on, for as long as it lives.
class GFReportCFFScope : GNonCopyable {
  public:
    GFReportCFFScope(GFReportCFF& report, const GFCFFObject* object, int32_t item)
        : report_(report), outer_(report.place_) {
        report.place_ = {object, item};
    }
    ~GFReportCFFScope() { report_.place_ = outer_; }

  private:
    GFReportCFF& report_;
    GFReportCFF::Place outer_;
};

// For messages with one argument.
inline void GFCFFReportError(GFReportCFF& report, const GFCFFObject* object, int32_t code, const GString& argument) {
    report.Error(object, {code, {argument}});
}
inline void GFCFFReportWarning(GFReportCFF& report, const GFCFFObject* object, int32_t code, const GString& argument) {
    report.Warning(object, {code, {argument}});
}
