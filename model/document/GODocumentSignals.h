#pragma once

#include <cstdint>

// What the object model tells of its documents.
enum GODocumentSignal : int32_t {
    // GString: what the lexer of a content has to complain of.
    GOSignalLexerMessage = 300,
    // GPair<GODocument*, long>: the document and a page index.
    GOSignalWillDeletePage = 301,
    GOSignalDidDeletePage = 302,
    GOSignalWillInsertPage = 303,
    GOSignalDidInsertPage = 304,
    // The same, around a change that the PDF layer reports.
    GOSignalPageWillChange = 305,
    GOSignalPageDidChange = 306,
    // GODocument*.
    GOSignalDocumentWillChange = 307,
    GOSignalDocumentDidChange = 308,
    // GOAnnotChangeMessage: around the change of an entry.
    GOSignalAnnotationWillChange = 312,
    GOSignalAnnotationDidChange = 313,
    // GSharedObject<GOPage>: the page object changes or goes away.
    GOSignalPageChanged = 314,
    // GPair<GODocument*, const GADocSaveParams*>: before anything is done for a save.
    GOSignalDocumentWillSave = 317,
    // GADoc: at the end of whatever may have moved pages, an undo too. Who sends it knows their places.
    GOSignalPagesMoved = 318,
};
