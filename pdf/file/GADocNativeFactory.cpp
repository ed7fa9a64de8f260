#include "pdf/file/GADocNativeFactory.h"

#include <algorithm>

#include "foundation/messages/GExceptionContext.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/objects/GAException.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/GSpecialFolder.h"

GADocNativeFactory::~GADocNativeFactory() {
    PurgeUnusedDocuments();
}

GADoc GADocNativeFactory::NewDocument() {
    PurgeUnusedDocuments();
    GADoc doc(*new GADocNativeImp);
    doc.GetImp()->Load();
    documents_.push_back(doc);
    return doc;
}

GADoc GADocNativeFactory::OpenDocument(const GPathName& path, const GBuffer& password, bool writable) {
    if (!GFileSystem::IsExistingFile(path)) {
        GExceptionContextScope context(path);
        throw GAExLowLevelNative(kGAErrorCannotOpenDocument);
    }
    PurgeUnusedDocuments();
    GADoc doc(*new GADocNativeImp(path, password, writable));
    doc.GetImp()->Load();
    documents_.push_back(doc);
    return doc;
}

void GADocNativeFactory::GetTempFolder(GPathName& out) {
    out = GSpecialFolder(kFolderTemporary);
}

void GADocNativeFactory::PurgeUnusedDocuments() {
    auto isUnused = [](const GADoc& doc) { return doc.GetObject().GetImp()->GetRefCount() == 1; };
    // Searched anew each time: closing sends signals, whose receivers may open documents.
    for (;;) {
        auto found = std::find_if(documents_.begin(), documents_.end(), isUnused);
        if (found == documents_.end()) return;
        GADoc doc = std::move(*found);
        documents_.erase(found);
        doc.GetObject().GetImp()->AsNative()->DetachFromDoc();
    }
}
