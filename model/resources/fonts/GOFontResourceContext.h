#pragma once

#include "foundation/messages/GExceptionContext.h"

class GOFontResource;

// Puts the font's name before the messages of exceptions that are made while it lives.
class GOPushFontResourceContext {
  public:
    explicit GOPushFontResourceContext(GOFontResource& font);

  private:
    GExceptionContextScope scope_;
};
