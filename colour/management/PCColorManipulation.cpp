#include "colour/management/PCColorManipulation.h"

#include "colour/management/GCCallbackConverter.h"
#include "colour/management/engines/GBCMConverterFactory.h"

void PCColorManipulation::GetEngineTypes(GArray<GCEngineType>& out) const {
    out = {GCEngineType::None, GCEngineType::Callback, GCEngineType::LittleCMS, GCEngineType::ColorSync};
}

void PCColorManipulation::SelectConverterFactory(GCEngineType engine) {
    if (GCGetConverterFactory() && GCGetConverterFactory()->GetEngineType() == engine) return;
    GArray<GCEngineType> offered;
    GetEngineTypes(offered);
    if (!offered.Contains(engine)) {
        GCSetConverterFactory(std::make_unique<GCUnavailableConverterFactory>(engine));
    } else if (engine == GCEngineType::None) {
        GCSetConverterFactory(std::make_unique<GCDefaultConverterFactory>());
    } else if (engine == GCEngineType::Callback) {
        GCSetConverterFactory(std::make_unique<GCCallbackConverterFactory>());
    } else {
        GCSetConverterFactory(std::make_unique<GBCMConverterFactory>(engine));
    }
}
