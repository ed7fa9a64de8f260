#pragma once

#include <array>
#include <cstdint>

class GADict;
class GADoc;
class GAObject;
class GString;

// Adds and removes signature fields with their widgets. GOObjectImpFactory::GetDigitalSignatureSupport has the one for
// all documents. Both throw 1122100, before anything changes, when the document doesn't permit it.
class GODigitalSignatureSupportImp {
  public:
    virtual ~GODigitalSignatureSupportImp() = default;

    // The rectangle is left, bottom, right and top; an empty one makes the field invisible. The appearance becomes the
    // widget's AP, and needn't be set. Does nothing for a page that the document doesn't have.
    virtual void AddSignatureField(const GADoc& doc, const GString& partialName, int32_t pageIndex,
                                   const std::array<int32_t, 4>& rect, const GADict& appearance) = 0;
    // The last signature field of that name, if there is one. The form goes with its last field.
    virtual void RemoveSignatureField(const GADoc& doc, const GString& partialName) = 0;

    // False for anything but a dictionary whose T is that text.
    static bool IsFieldNamed(const GAObject& object, const GString& partialName);
};
