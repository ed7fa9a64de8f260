#pragma once

#include <cstddef>
#include <exception>
#include <memory>
#include <vector>

#include "foundation/streams/GInStream.h"
#include "foundation/streams/GStreamSource.h"

// Several streams read one after the other as one. A damaged part ends it: its good bytes, then its failure.
class GInStreamConnector : public GInStream {
  public:
    explicit GInStreamConnector(std::vector<GStreamSource> parts) : parts_(std::move(parts)) {}

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    std::vector<GStreamSource> parts_;
    size_t current_ = 0;
    std::exception_ptr failure_;
};
