#pragma once

#include <vector>

#include "model/resources/fonts/GOFontResource.h"

class GOPage;

// The fonts in the resources of a page, whether its content uses them or not, each once: also those of its forms,
// patterns, soft masks and Type 3 fonts, and of all appearances of its annotations. No content is read. What is no
// usable font is left out.
std::vector<GSharedObject<GOFontResource>> GOGetFontsOfPage(GOPage& page);
