#pragma once

#include <cstdint>

class GAArray;
class GADict;
class GADoc;
class GAObject;
template <class T>
class GArray;

// For readers to whom a value of another type is as good as none: files write anything anywhere.

bool GAIsName(const GAObject& value, const char* name);
// Not set for what is no dictionary.
GADict GAAsDict(const GAObject& value);
int32_t GAAsInt(const GAObject& value, int32_t otherwise);
double GAAsReal(const GAObject& value, double otherwise);

// A dictionary, or that of a stream. GAExWrongObjectType for anything else.
GADict GAGetDictOf(const GAObject& value);

GAArray GAMakeNumbers(const GADoc& doc, const GArray<double>& numbers);
