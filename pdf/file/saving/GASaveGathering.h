#pragma once

#include <utility>
#include <vector>

#include "foundation/containers/GHashMap.h"
#include "foundation/text/GNameKey.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAObject.h"

class GANativeObjectFactory;
class GAProcessingStrategy;
class GASaveTable;

// The entries of a trailer that is to be written.
using GATrailerEntries = std::vector<std::pair<GNameKey, GAObject>>;
// The null object when there is none.
GAObject GAGetTrailerEntry(const GATrailerEntries& trailer, GNameKey key);
// What is known of the objects' contents when equal ones are to be merged.
using GAObjectHashes = GHashMap<GAObjectID, GAHashAccumulator>;

// Enters every object that the trailer leads to by the strategy into the table, and decides which go into object
// streams. hashes may be null. Throws GASimpleException 1000110 for containers that are nested too deep to be read
// again.
//
// Some readers look for pages and the catalog without opening object streams, and for the document information too; and
// a stream's length and the encryption must be known before the stream that may hold them is read. These always stand
// alone.
void GAGatherObjects(GANativeObjectFactory& factory, const GATrailerEntries& trailer, GAProcessingStrategy& strategy,
                     GAObjectCompression compression, GASaveTable& table, GAObjectHashes* hashes);
