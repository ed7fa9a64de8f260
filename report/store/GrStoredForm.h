#pragma once

#include <cstdint>
#include <span>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"

// What writers and readers of stored forms have in common. What is put is a new direct object; what is read throws
// GAExWrongObjectType when it is missing or of another type.

// A dictionary with this name under "Type".
GADict GrCreateTypedDict(const GADoc& doc, const char* type, GAStorage storage = GAStorage::Direct);
GAArray GrCreateRect(const GADoc& doc, const GRect& rect);
void GrPutNumber(const GADict& dict, const char* key, double number);
void GrPutBool(const GADict& dict, const char* key, bool flag);
void GrPutName(const GADict& dict, const char* key, const char* name);
void GrPutText(const GADict& dict, const char* key, const GString& text);
void GrPutRect(const GADict& dict, const char* key, const GRect& rect);

// The name under "Type"; empty for what has none or is no dictionary.
const GBuffer& GrGetTypeName(const GAObject& stored);
int32_t GrReadInt(const GADict& dict, const char* key);
GRect GrReadRect(const GADict& dict, const char* key);
GString GrReadText(const GAObject& stored);

// The place of a name in a table; -1 when it isn't there.
int32_t GrFindName(std::span<const char* const> names, const GBuffer& name);
