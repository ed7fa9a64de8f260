#pragma once

#include <string_view>

struct GRoundTrip;

// Changes of what a document shows. EDITING.md explains them.

// Gives the first text of the first page other words.
void GRetype(GRoundTrip& trip, std::string_view utf8);
// Puts an image over the lower left corner of the first page.
void GAddImage(GRoundTrip& trip, std::string_view);
// One that leads to the last page.
void GAddBookmark(GRoundTrip& trip, std::string_view title);
