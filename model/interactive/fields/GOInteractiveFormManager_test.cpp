#include "model/interactive/fields/GOInteractiveFormManager.h"

#include <gtest/gtest.h>

#include "foundation/GLimits.h"
#include "foundation/geometry/GGeometry.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/interactive/GOAnnotKinds.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "model/interactive/signatures/GOSignatureField.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/files/TestFolder.h"

namespace {

using Field = GOInteractiveFormManager::Field;
using enum GOWidgetFilter;

class Form : public GTestDocument {
  public:
    Form(const std::string& fields, const std::string& objects)
        : GTestDocument("1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [" + fields +
                        "] >> >> endobj 2 0 obj << /Type /Pages /Kids [] /Count 0 >> endobj " + objects +
                        " trailer << /Root 1 0 R >>") {}

    const GADoc& GetDoc() { return (*this)->GetGADoc(); }
    GOInteractiveFormManager& GetManager() { return *GOObjectFactory::Get()->GetFormManager(GetDoc()); }
    GAArray GetFields() { return GOGetOrCreateAcroFormFields(GetDoc()); }
    Field At(int32_t index) { return GetManager().GetField(GetFields().GetDict(index)); }
    std::string List(const char* type, GOWidgetFilter filter = All) {
        std::string names;
        for (const Field& field : GetManager().FindFields(type, filter)) names += Text(field->GetFullName()) + " ";
        return names;
    }
};

const char* const kFamily = R"(
    10 0 obj << /FT /Sig /T (a) /Kids [11 0 R] >> endobj
    11 0 obj << /FT /Sig /T (b) /Parent 10 0 R /Kids [null 12 0 R] >> endobj
    12 0 obj << /FT /Sig /T (unlisted) /Parent 11 0 R /Subtype /Widget >> endobj
    13 0 obj << /FT /Tx /T (c) /Subtype /Widget >> endobj
    14 0 obj << /FT /Btn /T (d) >> endobj
    15 0 obj << /T (typeless) >> endobj
    16 0 obj << /FT /Sig >> endobj
)";

std::string GetName(const Field& field) {
    const GADict dict = field->GetDict();
    return dict.IsSet() ? Text(dict.GetString(GNameKey("T")).GetText()) : "none";
}

TEST(FormFields, AreThoseListedWithAType) {
    Form form("11 0 R null 16 0 R 10 0 R 13 0 R 14 0 R 15 0 R", kFamily);
    EXPECT_EQ(form.List("Sig"), "a.b a ");
    EXPECT_EQ(form.List("Sig", With), "a.b ");
    EXPECT_EQ(form.List("Sig", Without), "a ");
    EXPECT_EQ(form.List("Tx", With), "c ");
    EXPECT_EQ(form.At(0)->GetParent(), form.At(3));
    EXPECT_TRUE(form.At(0)->IsKindOf(GOType::SignatureField));
    EXPECT_TRUE(form.At(4)->IsKindOf(GOType::TextField));
    EXPECT_FALSE(form.At(5)->IsKindOf(GOType::TextField));
    EXPECT_FALSE(form.At(6));
    EXPECT_THROW(form.At(2), GAExWrongObjectType);
    const GADict unlisted = form.At(0)->GetDict().GetArray(GNameKey("Kids")).GetDict(1);
    EXPECT_FALSE(form.GetManager().GetField(unlisted));
    EXPECT_EQ(GOGetFieldKey(unlisted), form.At(0)->GetDict());
}

TEST(FormFields, InARingOrAnEndlessLineComeToAnEnd) {
    Form ring("10 0 R 11 0 R", R"(10 0 obj << /FT /Tx /T (a) /Parent 11 0 R /Kids [11 0 R] >> endobj
                                  11 0 obj << /FT /Tx /T (b) /Parent 10 0 R /Kids [10 0 R] >> endobj)");
    EXPECT_EQ(ring.List("Tx"), "b.a b ");
    ring.GetManager().RemoveField(ring.At(0)->GetDict());
    EXPECT_EQ(ring.GetFields().GetCount(), 0);

    std::string fields, objects;
    for (int32_t i = 10; i < 10 + 3 * kMaxFieldDepth; ++i) {
        fields += std::to_string(i) + " 0 R ";
        objects += std::to_string(i) + " 0 obj << /FT /Tx /T (a) /Parent " + std::to_string(i - 1) + " 0 R >> endobj ";
    }
    Form line(fields, objects);
    EXPECT_EQ(line.GetManager().FindFields("Tx", All).GetCount(), kMaxFieldDepth);
}

TEST(FormFields, KeepTheirDictionariesAcrossSavesUntilTheClose) {
    const GTestModel model;
    Field kept;
    {
        Form form("14 0 R 10 0 R 13 0 R", kFamily);
        const Field removed = form.At(0);
        kept = form.At(2);
        form->Save({});
        form->Save({});
        form.GetFields().Remove(0);
        EXPECT_EQ(GetName(kept), "c");

        GADocSaveParams failing;
        failing.target = GPathName("/dev/null/below.pdf");
        EXPECT_THROW(form->Save(failing), GException);
        EXPECT_EQ(GetName(kept), "c");
        form->Save({});
        EXPECT_EQ(kept, form.At(1));
        EXPECT_EQ(GetName(removed), "none");
    }
    EXPECT_EQ(GetName(kept), "none");
}

TEST(FormFields, GoWithTheirPageInASaveThatSucceeds) {
    Form form("10 0 R 11 0 R", R"(10 0 obj << /FT /Tx /T (a) /Subtype /Widget /P 12 0 R >> endobj
                                  11 0 obj << /FT /Tx /T (b) >> endobj
                                  12 0 obj << /Type /Page /Parent 2 0 R >> endobj)");
    const Field deleted = form.At(0), kept = form.At(1);
    GADocSaveParams failing;
    failing.target = GPathName("/dev/null/below.pdf");
    EXPECT_THROW(form->Save(failing), GException);
    EXPECT_EQ(GetName(deleted) + GetName(kept), "ab");
    form->Save({});
    EXPECT_EQ(GetName(deleted) + GetName(kept), "noneb");
}

TEST(FormFields, ComeAndGoWithTheirKids) {
    Form form("10 0 R 11 0 R 13 0 R", kFamily);
    GOSetSigFlags(form.GetDoc(), kGOAppendOnly);
    const Field made = form.GetManager().CreateSignatureField("e", form.At(1));
    EXPECT_EQ(form.List("Sig"), "a a.b a.b.e ");
    EXPECT_EQ(form.At(3), made);
    EXPECT_EQ(GOGetSigFlags(form.GetDoc()), 3);
    form.GetManager().RemoveField(form.At(1)->GetDict());
    EXPECT_EQ(form.GetFields().GetCount(), 2);
    EXPECT_FALSE(form.At(0)->GetDict().Has(GNameKey("Kids")));
}

TEST(FormFields, ClonedJoinTheFormOfTheTarget) {
    Form source("13 0 R", kFamily), target("", "");
    GOCloneStrategyDeepRes deep(target.GetDoc(), false);
    const Field copy = GOCloneOf(*source.At(0), deep);
    EXPECT_EQ(copy, target.At(0));
    EXPECT_EQ(target.List("Tx"), "c ");
    GOCloneStrategyShallow shallow;
    EXPECT_EQ(GOCloneOf(*source.At(0), shallow)->GetDict(), source.At(0)->GetDict());
    EXPECT_EQ(source.GetFields().GetCount(), 1);
}

TEST(FormFields, TakeWidgetsAsKidsOrIntoTheirOwnDictionary) {
    Form form("14 0 R 13 0 R", kFamily);
    EXPECT_EQ(GOAnnotWidget(form.At(1)->GetDict()).GetField(), form.At(1));
    GOAnnotWidget kid(form.GetDoc(), GRect{0, 0, 1, 1});
    EXPECT_FALSE(kid.GetField());
    EXPECT_THROW(kid.SetField(nullptr, false), GAExWrongObjectType);
    kid.SetField(form.At(0), false);
    EXPECT_EQ(kid.GetField(), form.At(0));
    EXPECT_EQ(kid.GetDict().Get(GNameKey("Parent")), form.At(0)->GetDict());
    EXPECT_EQ(form.List("Btn", With), "d ");

    GOAnnotWidget merged(form.GetDoc(), GRect{0, 0, 5, 6});
    const Field field = form.GetManager().CreateSignatureField("e", nullptr);
    merged.SetField(field, true);
    EXPECT_EQ(merged.GetDict(), field->GetDict());
    EXPECT_EQ(field->GetDict().GetArray(GNameKey("Rect")).GetRealAt(3), 6);
}

}  // namespace
