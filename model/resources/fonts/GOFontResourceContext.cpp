#include "model/resources/fonts/GOFontResourceContext.h"

#include "foundation/GGuards.h"
#include "foundation/messages/GLocalizedString.h"
#include "model/document/errors/GOException.h"
#include "model/resources/fonts/GOFontResource.h"

namespace {

class GOExceptionContextGOFontResource : public GExceptionContext {
  public:
    explicit GOExceptionContextGOFontResource(GOFontResource& font) : font_(font) {}

    // Reading the name may fail in its turn, and that failure ask for this message.
    GLocalizedString GetMessage() const override {
        const GDepthGuard guard(depth_, 1);
        if (!guard) return GLocalizedString(kGOMissingFontName);
        GString name;
        font_.GetName(name, true);
        return GLocalizedString(name);
    }

  private:
    GOFontResource& font_;
    mutable int32_t depth_ = 0;
};

}  // namespace

GOPushFontResourceContext::GOPushFontResourceContext(GOFontResource& font)
    : scope_(std::make_unique<GOExceptionContextGOFontResource>(font)) {}
