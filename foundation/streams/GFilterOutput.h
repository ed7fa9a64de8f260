#pragma once

#include <algorithm>
#include <exception>

#include "foundation/GGuards.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"

// Appends count undefined bytes to out and returns them. The storage grows with the data: what a caller asks for may
// come from a number in a hostile file, so it is never reserved as a whole.
inline uint8_t* GExtend(GBuffer& out, int32_t count) {
    const int64_t length = out.GetLength();
    const int64_t needed = length + count;
    if (needed > INT32_MAX - 2) throw GMemoryException();
    if (needed > out.GetCapacity()) {
        out.Reserve(static_cast<int32_t>(std::min<int64_t>(std::max(needed, 2 * length), INT32_MAX - 2)));
    }
    out.SetLength(static_cast<int32_t>(needed));
    return reinterpret_cast<uint8_t*>(out.GetWritableData()) + length;
}

// Room at the end of a buffer for a filter to write into. next is where the filter stands. What lies behind that when
// it stops, by an exception too, was never written and is dropped: it may be what memory held before.
class GRoomToWrite {
  public:
    GRoomToWrite(GBuffer& out, int32_t size, uint8_t*& next) : out_(out), next_(next) { next = GExtend(out, size); }
    ~GRoomToWrite() { out_.SetLength(static_cast<int32_t>(next_ - out_.GetBytes())); }
    GRoomToWrite(const GRoomToWrite&) = delete;
    GRoomToWrite& operator=(const GRoomToWrite&) = delete;

  private:
    GBuffer& out_;
    uint8_t*& next_;
};

// The outer half of a filter's Read, for filters that produce more at a time than the caller may want. It keeps the
// surplus for the next Read, and also a failure that comes when the same Read has already produced something: the good
// bytes go out first, so that the top of a damaged image is seen, and every Read after that throws the failure.
// That is why a short Read is not yet the end; see GInStream.
class GFilterOutput {
  public:
    // produce appends something to out, or returns false when there is nothing more.
    template <class Produce>
    int32_t Read(GBuffer& out, int32_t max, Produce produce) {
        out.SetLength(0);
        if (max <= 0) return -1;
        DeliverSurplus(out, max);
        if (out.IsEmpty() && failure_) std::rethrow_exception(failure_);
        if (!failure_) {
            try {
                while (out.GetLength() < max && produce(out)) {
                }
            } catch (const GSimpleException&) {
                failure_ = std::current_exception();
                if (out.IsEmpty()) throw;
            } catch (...) {
                // No damage, so nobody is to go on with a part. What this Read had is lost with it.
                failure_ = std::current_exception();
                throw;
            }
        }
        KeepSurplus(out, max);
        return out.IsEmpty() ? -1 : out.GetLength();
    }

    bool HasSurplus() const { return position_ < surplus_.GetLength(); }

  private:
    void DeliverSurplus(GBuffer& out, int32_t max) {
        const int32_t count = std::min(max, surplus_.GetLength() - position_);
        if (count <= 0) return;
        out.AssignBytes(surplus_.GetData() + position_, count);
        position_ += count;
    }

    void KeepSurplus(GBuffer& out, int32_t max) {
        if (out.GetLength() <= max) return;
        surplus_.AssignBytes(out.GetData() + max, out.GetLength() - max);
        position_ = 0;
        out.SetLength(max);
    }

    GBuffer surplus_;
    int32_t position_ = 0;
    std::exception_ptr failure_;
};

// The same for decoders, whose data can unpack to any size: the GWorkBudget hears of all that they produce. Those that
// need it whole before they deliver anything count for themselves.
class GDecoderOutput : public GFilterOutput {
  public:
    template <class Produce>
    int32_t Read(GBuffer& out, int32_t max, Produce produce) {
        return GFilterOutput::Read(out, max, [max, &produce](GBuffer& bytes) {
            const int32_t before = bytes.GetLength(), enough = before + std::min(max - before, kStep);
            bool isMore = true;
            try {
                while (isMore && bytes.GetLength() < enough) isMore = produce(bytes);
            } catch (const GSimpleException&) {
                // Damaged data can be read again and again.
                GWorkBudget::SpendDecodedBytes(bytes.GetLength() - before);
                throw;
            }
            GWorkBudget::SpendDecodedBytes(bytes.GetLength() - before);
            return isMore;
        });
    }

  private:
    static constexpr int32_t kStep = 65536;
};
