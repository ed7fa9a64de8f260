#pragma once

#include "fonts/formats/cff/GFCFFDict.h"
#include "fonts/formats/cff/GFCFFIndex.h"
#include "foundation/memory/GNonCopyable.h"

// A CFF font in memory: the four INDEXes with which its file begins, empty at first. All else hangs below the Top
// DICTs. What the getters return is lent.
class GFCFFFont : GNonCopyable {
  public:
    void SetVersion(uint8_t major, uint8_t minor) {
        major_ = major;
        minor_ = minor;
    }
    uint8_t GetMajorVersion() const { return major_; }
    uint8_t GetMinorVersion() const { return minor_; }

    GFCFFIndex& GetNames() const { return *names_; }
    GFCFFDictIndex& GetTopDicts() const { return *topDicts_; }
    GFCFFIndex& GetStrings() const { return *strings_; }
    GFCFFIndex& GetGlobalSubrs() const { return *globalSubrs_; }

    // What is written behind everything else; may be null.
    GFCFFObject* GetTrailingData() const { return trailingData_.Get(); }
    void SetTrailingData(GSharedObject<GFCFFObject> data) { trailingData_ = std::move(data); }

  private:
    uint8_t major_ = 1;
    uint8_t minor_ = 0;
    GSharedObject<GFCFFIndex> names_ = GMakeShared<GFCFFIndex>();
    GSharedObject<GFCFFDictIndex> topDicts_ = GMakeShared<GFCFFDictIndex>();
    GSharedObject<GFCFFIndex> strings_ = GMakeShared<GFCFFIndex>();
    GSharedObject<GFCFFIndex> globalSubrs_ = GMakeShared<GFCFFIndex>();
    GSharedObject<GFCFFObject> trailingData_;
};
