#pragma once

#include <exception>

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GInStream.h"

// Ends a stream where it is damaged, for decoders that need all of their data before they deliver anything. They throw
// the failure when what they made of the part before it has been read.
class GPartBeforeDamage : public GInStream {
  public:
    explicit GPartBeforeDamage(GInStream& source) : source_(source) {}

    std::unique_ptr<GInStream> Clone() override { return nullptr; }
    int32_t Read(GBuffer& out, int32_t max) override try {
        return source_.Read(out, max);
    } catch (const GSimpleException&) {
        failure_ = std::current_exception();
        out.SetLength(0);
        return -1;
    }
    void Reset() override { source_.Reset(); }

    // Null for a stream without damage, as far as it was read.
    const std::exception_ptr& GetFailure() const { return failure_; }

  private:
    GInStream& source_;
    std::exception_ptr failure_;
};
