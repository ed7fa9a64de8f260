#pragma once

#include <span>
#include <string_view>

#include "platform/files/GPathName.h"

class GODocument;

// What a user of the library does to a document, step by step and through public operations only.

struct GRoundTrip {
    // The file that the document is a copy of.
    GPathName input;
    GODocument& document;
};

struct GRoundTripStep {
    std::string_view name;
    // What stands behind "name=", as the usage shows it; empty for a step without an argument.
    std::string_view argument;
    // A failure is a GException.
    void (*run)(GRoundTrip& trip, std::string_view argument);
};

std::span<const GRoundTripStep> GGetRoundTripSteps();

// The step that "name" or "name=argument" asks for; null when there is none.
const GRoundTripStep* GFindRoundTripStep(std::string_view text);

// Carries that step out, holding the first page meanwhile as a viewer would. False when there is no such step.
bool GRunRoundTripStep(GRoundTrip& trip, std::string_view text);
