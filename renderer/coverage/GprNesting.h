#pragma once

#include <vector>

#include "renderer/coverage/GprRasterizer.h"

// The scan converter adds up the signed areas that subpaths take of a pixel, and applies the even-odd rule to the sum.
// Where a hole runs the same way as the shape around it and both cross one pixel, as in every thin frame, it gets their
// sum for their difference. The rule doesn't care which way a subpath runs, so each can be turned against the one
// around it.
//
// Answers the outline so turned, or nothing where it is right already or has too many subpaths to compare.
std::vector<GprPathStorage::Vertex> GprTurnHoles(const std::vector<GprPathStorage::Vertex>& outline);

// For the same reason two parts of one shape that touch and run opposite ways leave a cut between them under the
// nonzero rule. Parts that don't overlap can be turned so that all run one way.
//
// Answers the outline so turned, or nothing as above. Parts that overlap by less than a hair only touch.
std::vector<GprPathStorage::Vertex> GprTurnParts(const std::vector<GprPathStorage::Vertex>& outline, double hair);
