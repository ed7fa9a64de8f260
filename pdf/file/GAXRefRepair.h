#pragma once

#include <memory>

#include "pdf/objects/GAObjectID.h"

class GADocNativeImp;
class GAPDFFile;
class GAXRefOriginal;
class GInStream;

// What a scan of the whole file finds when its cross-reference can't be used: objects, sections, trailers, catalogs.
// The constructor scans; the document makes one when it first needs it and keeps it.
class GAXRefRepair {
  public:
    GAXRefRepair(GADocNativeImp& doc, GAPDFFile& file);
    ~GAXRefRepair();

    // A cross-reference with a trailer, made of the sections found where these can be read, else of the objects found.
    std::unique_ptr<GAXRefOriginal> BuildXRef();
    // The last object of type Catalog; false when there is none.
    bool GetLastCatalog(GAObjectID& id) const;
    // From where the scan found the object; null when it didn't.
    std::unique_ptr<GInStream> OpenObjectStream(const GAObjectID& id);
};
