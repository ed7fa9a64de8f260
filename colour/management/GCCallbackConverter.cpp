#include "colour/management/GCCallbackConverter.h"

#include "colour/management/GCException.h"

namespace {

GCCallbackChangeColor* callback = nullptr;

class GCCallbackConverter : public GCConverter {
  public:
    explicit GCCallbackConverter(const GCConversionInfo& info) : info_(info) {}

    void Convert(const GArray<double>& input, const Functions&, GFunction*, GFunction*,
                 GArray<double>& output) override {
        if (!callback || callback->ChangeColor(info_, input, output) != 0) {
            throw GCSimpleException(kGCConversionFailed);
        }
    }

  private:
    GCConversionInfo info_;
};

}  // namespace

void GCSetColorCallback(GCCallbackChangeColor* newCallback) {
    callback = newCallback;
}

GCConverterRef GCCallbackConverterFactory::CreateConverter(const GCConversionInfo& info) {
    return GCConverterRef(new GCCallbackConverter(info));
}
