#pragma once

#include <cstdio>
#include <initializer_list>
#include <string>

#include "colour/spaces/GOColor.h"
#include "foundation/memory/GBuffer.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "pdf/objects/values/GAValues.h"

// A document with one object to look at, number 5, and whatever other objects that one needs.
class GTestObject {
  public:
    explicit GTestObject(const std::string& object, const std::string& more = "")
        : document_(
              "1 0 obj << /Type /Catalog /Pages 2 0 R /Test 5 0 R >> endobj\n"
              "2 0 obj << /Type /Pages /Kids [] /Count 0 >> endobj\n5 0 obj " +
              object + " endobj\n" + more + "\ntrailer << /Root 1 0 R >>\n") {}

    GAObject Get() { return document_->GetGADoc().GetCatalog().Get(GNameKey("Test")); }
    GOColorSpaceResource* GetSpace() { return GOObjectFactory::Get()->GetColorSpace(Get()); }
    GOFunction* GetFunction() { return GOObjectFactory::Get()->GetFunction(Get()); }
    GODocument& GetDocument() { return *document_; }

  private:
    GTestDocument document_;
};

inline std::string GPrintNumbers(const GArray<double>& numbers) {
    std::string text;
    for (double number : numbers) {
        char digits[32];
        std::snprintf(digits, sizeof digits, "%s%.4g", text.empty() ? "" : " ", std::abs(number) < 5e-6 ? 0 : number);
        text += digits;
    }
    return text;
}

inline std::unique_ptr<GOColorValue> GMakeValue(const GArray<double>& components) {
    return std::make_unique<GOColorNValue>(components);
}

// Family and components; "none" for a colour that isn't there.
inline std::string GPrintColor(const GOColor* color) {
    if (!color) return "none";
    GBuffer family;
    color->GetColorSpace()->GetFamilyName(family);
    std::string text(family.GetView());
    if (!color->GetValue()) return text;
    GArray<double> components;
    color->GetValue()->GetComponents(components);
    return text + " " + GPrintNumbers(components);
}
