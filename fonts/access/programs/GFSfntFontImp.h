#pragma once

#include "fonts/access/programs/GFSfntTables.h"
#include "foundation/containers/GArray.h"
#include "foundation/text/GString.h"

// A font whose file has tables about itself: they are asked first, and Base where they say nothing.
template <class Base>
class GFSfntFontImp : public Base {
  public:
    using Base::Base;

    void GetNames(GArray<GString>& names) override {
        Base::GetNames(names);
        GFAppendSfntNames(this->GetFace(), names);
    }
    bool GetVendorName(GString& vendor) const override { return GFGetSfntVendorName(this->GetFace(), vendor); }
    bool GetManufacturer(GString& name) const override { return GFGetSfntManufacturer(this->GetFace(), name); }
    bool GetDesigner(GString& designer) const override { return GFGetSfntDesigner(this->GetFace(), designer); }
    bool GetNotice(GString& notice) const override {
        return GFGetSfntNotice(this->GetFace(), notice) || Base::GetNotice(notice);
    }
    double GetItalicAngle() const override {
        double degrees = 0;
        return GFGetSfntItalicAngle(this->GetFace(), degrees) ? degrees : Base::GetItalicAngle();
    }
    bool IsSmallCap() const override {
        bool isSmallCap = false;
        return GFGetSfntSmallCap(this->GetFace(), isSmallCap) ? isSmallCap : Base::IsSmallCap();
    }
    bool IsScript() const override {
        bool isScript = false;
        return GFGetSfntScript(this->GetFace(), isScript) ? isScript : Base::IsScript();
    }
    bool IsSerif() const override {
        bool isSerif = false;
        return GFGetSfntSerif(this->GetFace(), isSerif) ? isSerif : Base::IsSerif();
    }
};
