#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "colour/spaces/GOColorSpaceResource.h"
#include "colour/spaces/functions/GOFunction.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/catalog/GOBookmark.h"
#include "model/document/catalog/GODPartTree.h"
#include "model/document/metadata/GOXMPMetadata.h"
#include "model/interactive/fields/GOInteractiveFormManager.h"
#include "model/resources/fonts/GOFontCaches.h"
#include "model/resources/fonts/GOFontResource.h"

// What the members of the object factory share. Only they include it.

// Tables are keyed by the identity of PDF objects and hold a reference to each, so that an object can't go, and another
// take its place, while it is a key.
struct GOObjectFactory::Tables {
    template <class T>
    using Table = std::unordered_map<GAObject, GSharedObject<T>, GAObjectIdentityHash>;

    Table<GOResource> resources;
    // No longer known here, but somebody keeps them: the next change of their document concerns them too.
    std::vector<GSharedObject<GOResource>> keptByOthers;
    Table<GOSoftMaskDict> softMasks;
    Table<GOFunction> functions;
    Table<GOBookmark> bookmarks;
    Table<GODPartNode> documentParts;
    // By document. Unlike the others they outlive saves.
    Table<GOInteractiveFormManager> formManagers;
    std::unordered_map<GAObject, std::unique_ptr<GOXMPMetadata>, GAObjectIdentityHash> packets;
    // Parts that wait for those above or below them.
    int32_t documentPartDepth = 0;
    // What is being made just now.
    std::unordered_set<GAObject, GAObjectIdentityHash> unfinished;
    GSharedObject<GOColorSpaceResource> deviceCMYK, deviceGray, deviceRGB;
    GOFontResourceList loadedFonts;
    GOFontProgramCache fontPrograms;
    GOFontProgramCache cmaps;
    bool purging = false;
    // Above 0 while a table is being changed.
    int32_t changes = 0;
};

struct GOObjectFactory::Change {
    explicit Change(Tables& tables) : count(tables.changes) { ++count; }
    ~Change() { --count; }
    int32_t& count;
};

// False for an object that is asked for while it is being made: it contains itself.
struct GOObjectFactory::Making : Change {
    Making(Tables& all, const GAObject& made)
        : Change(all), tables(all), object(made), isFirst(all.unfinished.insert(made).second) {}
    ~Making() {
        if (isFirst) tables.unfinished.erase(object);
    }
    explicit operator bool() const { return isFirst; }

    Tables& tables;
    const GAObject object;
    const bool isFirst;
};
