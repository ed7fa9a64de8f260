#include "pdf/file/GAXRefRepair.h"

#include "foundation/GInStream.h"
#include "pdf/file/GAXRefOriginal.h"
#include "pdf/objects/GAException.h"

GAXRefRepair::GAXRefRepair(GADocNativeImp&, GAPDFFile&) {}

GAXRefRepair::~GAXRefRepair() = default;

std::unique_ptr<GAXRefOriginal> GAXRefRepair::BuildXRef() {
    throw GASimpleException(1000114);
}

bool GAXRefRepair::GetLastCatalog(GAObjectID&) const {
    return false;
}

std::unique_ptr<GInStream> GAXRefRepair::OpenObjectStream(const GAObjectID&) {
    return nullptr;
}
