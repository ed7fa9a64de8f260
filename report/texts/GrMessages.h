#pragma once

#include <cstdint>

// The messages of report texts. Their texts come from string-table files; without one they are empty.
enum GrMessage : int32_t {
    kGrMessageOccurrences = 5201000,             // %1: how often
    kGrMessageOccurrencesInInstances = 5201001,  // %1: how often, %2: the instances' numbers
    kGrMessageOccurrencesInInstance = 5201002,
    kGrMessageTrue = 5201014,
    kGrMessageFalse = 5201015,
    kGrMessageColorSpace = 5201030,
    kGrMessageComparators = 5201059,  // plus the operator's code
    kGrMessageArea = 5201080,         // %1: the number, %2: the unit
};

// The language that every message is stored in.
inline constexpr const char* kGrEnglish = "enUS";
