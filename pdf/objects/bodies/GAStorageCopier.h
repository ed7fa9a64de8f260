#pragma once

#include <unordered_set>
#include <vector>

#include "pdf/objects/document/GADoc.h"

// Carries a copy between inline and file storage (GAObject::ConvertStorage). Containers make their copy and hand their
// contents to CopyContents, which like GACloneStrategy costs no stack for long chains.
class GAStorageCopier {
  public:
    // A file's graph has an inline form only where every object is reached once: GAExWrongObjectType otherwise.
    void Visit(GAObjectImp& object);
    // source and copy are both arrays or both dictionaries.
    void CopyContents(const GAObject& source, const GAObject& copy, const GADoc& doc);

  private:
    struct Job {
        GAObject source;
        GAObject copy;
    };

    void Fill(const Job& job, const GADoc& doc);

    std::unordered_set<GAObject, GAObjectIdentityHash> visited_;
    std::vector<Job> jobs_;
    bool running_ = false;
};
