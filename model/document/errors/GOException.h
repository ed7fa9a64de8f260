#pragma once

#include "pdf/objects/GAException.h"

// Failures of the object model. Nearly all are GOSimpleException; the messages stand with the codes' table.
class GOException : public GAException {
  public:
    using GAException::GAException;
};

class GOSimpleException : public GOException {
  public:
    using GOException::GOException;
};

// The codes that the object model throws or tests by name.
enum GOErrorCode : int32_t {
    kGOUnterminatedString = 1100100,
    kGOWrongOperandCount = 1110000,
    kGOBadInlineArray = 1110001,
    kGOBadInlineDictionary = 1110002,
    kGOBadInlineImage = 1110003,
    kGOUnterminatedArray = 1110004,
    kGOUnknownOperator = 1110005,
    kGOUnexpectedToken = 1110006,
    kGONoFontSet = 1110007,
    kGOExtGStateMissing = 1111000,
    kGOColorSpaceMissing = 1111001,
    kGOXObjectMissing = 1111002,
    kGOFontMissing = 1111003,
    kGOPropertiesMissing = 1111004,
    kGOShadingMissing = 1111005,
    kGOPatternMissing = 1111006,
    kGOExtGStateNotCreated = 1111007,
    kGOUnknownResourceType = 1111008,
    kGOInvalidExtGState = 1113000,
    kGONoFont = 1114001,
    kGONoEncoding = 1114002,
    kGOFontNotUnembedded = 1114005,
    kGOMissingFontName = 1114020,
    kGONoFormBBox = 1115000,
    kGONoStructParent = 1115004,
    kGONoLastModified = 1115005,
    kGOImageWithoutSize = 1116000,
    kGOImageWithoutColorSpace = 1116001,
    kGOPageNotAcquired = 1119000,
    kGOPageNotInserted = 1119001,
    kGOPageNotRemoved = 1119003,
    kGOInvalidInfoString = 1119004,
    kGOXMPFailed = 1119500,
    kGOXMPNotStarted = 1119501,
    kGOXMPNotStopped = 1119502,
    kGOXMPUnknownSchema = 1119503,
    kGOXMPBadValue = 1119504,
    kGOXMPNotSerialized = 1119505,
    kGOBlendSpaceNotSet = 1121000,
    kGOContentNotGenerated = 1121015,
    kGOModifyingForbidden = 1122100,
    kGOAnnotatingForbidden = 1122101,
    kGOCorruptPageSignature = 1122200,
    kGOLayerConfigMissing = 1122300,
    kGOTextNot = 1130540,
    kGOTextOr = 1130541,
    kGOTextAnd = 1130542,
    kGOSignatureFieldMissing = 1130600,
};
