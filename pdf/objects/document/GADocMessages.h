#pragma once

#include <cstdint>

#include "pdf/objects/document/GADoc.h"

struct GADocSaveParams;

// The signals that tell of documents, and what they carry.
enum GADocSignal : int32_t {
    // GADoc.
    GASignalWillUndo = 700,
    GASignalDidUndo = 701,
    GASignalWillRedo = 702,
    GASignalDidRedo = 703,
    // GADocWillSaveMessage.
    GASignalWillSave = 704,
    // GADoc. Sent when a document is about to save or close: let go what was derived from its objects.
    GASignalReleaseCaches = 705,
    // GADocDidSaveMessage.
    GASignalDidSave = 706,
    // GADoc.
    GASignalWillClose = 707,
    GASignalDidClose = 708,
    // GADocInsertPagesMessage.
    GASignalWillInsertPages = 712,
    GASignalDidInsertPages = 713,
    // The same. This library sends none from here to 722, nor 738 and 752: they are for hosts that edit a document.
    GASignalHostWillInsertPages = 714,
    GASignalHostDidInsertPages = 715,
    // GADocDeletePagesMessage.
    GASignalDidDeletePages = 716,
    GASignalWillDeletePages = 719,
    // GADocReplacePagesMessage.
    GASignalWillReplacePages = 717,
    GASignalDidReplacePages = 718,
    // GADoc.
    GASignalWillChangeDoc = 720,
    GASignalDidChangeDoc = 721,
    // GADocDidChangePagesMessage.
    GASignalDidChangePages = 722,
    // GPair<GADoc, long>: the document and the place of a page whose dictionary was changed.
    GASignalDidChangePage = 737,
    GASignalHostDidChangePage = 738,
    // GPair<GADoc, unsigned long>: the document and the identifier of an undo step that was dropped.
    GASignalUndoStepDropped = 743,
    // GAOCDidChangeMessage.
    GASignalLayersDidChange = 752,
};

struct GADocWillSaveMessage {
    GADoc doc;
    const GADocSaveParams* params = nullptr;
};

struct GADocDidSaveMessage {
    GADoc doc;
    int32_t flags = 0;
};

// Signals 712 to 715.
struct GADocInsertPagesMessage {
    GADoc doc;
    // The pages come after this one; -1 when they come first.
    int32_t afterPage = -1;
    GADoc source;
    int32_t firstSourcePage = 0;
    int32_t lastSourcePage = 0;
};

// Signals 716 and 719.
struct GADocDeletePagesMessage {
    GADoc doc;
    int32_t firstPage = 0;
    int32_t lastPage = 0;
};

// Signals 717 and 718.
struct GADocReplacePagesMessage {
    GADoc doc;
};

// Signal 722.
struct GADocDidChangePagesMessage {
    GADoc doc;
    int32_t firstPage = 0;
    int32_t lastPage = 0;
    int32_t changeKind = 0;
};

// Signal 752.
struct GAOCDidChangeMessage {
    GADoc doc;
};
