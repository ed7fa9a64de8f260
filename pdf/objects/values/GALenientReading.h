#pragma once

#include <cstdint>

class GAArray;
class GADict;
class GADoc;
class GAObject;
class GNameKey;
template <class T>
class GArray;

// For readers to whom a value of another type is as good as none: files write anything anywhere.

bool GAIsName(const GAObject& value, const char* name);
// Not set for what is no dictionary.
GADict GAAsDict(const GAObject& value);
// The entry as a dictionary. Not set for what is none, and when dict isn't set: so a way of several steps needs one
// test.
GADict GAFindDict(const GADict& dict, const GNameKey& key);
GADict GAFindDict(const GADict& dict, const char* key);
bool GAAsBool(const GAObject& value, bool otherwise);
int32_t GAAsInt(const GAObject& value, int32_t otherwise);
double GAAsReal(const GAObject& value, double otherwise);

// A dictionary, or that of a stream. GAExWrongObjectType for anything else.
GADict GAGetDictOf(const GAObject& value);

GAArray GAMakeNumbers(const GADoc& doc, const GArray<double>& numbers);
