#pragma once

#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAStream.h"

class GOContent;
class GOResourceManager;

// A new stream with the content, and with the entries of the old stream's dictionary but for its name and resources.
// The resources come from the manager, which has to stand over a dictionary that nobody else uses, or over none.
GAStream GOWriteContentStream(GOContent& content, GOResourceManager& resources, const GADict& oldDict, bool compress);
