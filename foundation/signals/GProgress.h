#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "foundation/GMutex.h"
#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"

// How far long operations have come. An operation opens a step with the fraction of the enclosing step that it covers;
// steps nest to any depth, on each thread apart. Opening a step is also where a job can be cancelled.

// Told the progress as a number up to its range, and only when that has grown.
class GProgressCallback {
  public:
    explicit GProgressCallback(int32_t range) : range_(range) {}
    virtual ~GProgressCallback() = default;
    virtual void Report(int32_t value) = 0;

  private:
    friend class GProgressCenter;
    friend class GDefaultProgressCenter;
    int32_t lastReported_ = -1;
    int32_t range_;
};

class GProgressCenter : GNonCopyable {
  public:
    virtual ~GProgressCenter() = default;

    // Throws GAbortException when an abort was requested.
    virtual void Begin(double weight) = 0;
    virtual void End() = 0;
    virtual void CheckAbort() = 0;
    virtual void SetCallback(std::unique_ptr<GProgressCallback> callback) { callback_ = std::move(callback); }
    // Lets the next report through whatever its value.
    virtual void ResetCallback() {
        if (callback_) callback_->lastReported_ = -1;
    }

    // Null before the foundation has started.
    static GProgressCenter* GetGlobal();
    static void SetGlobal(std::unique_ptr<GProgressCenter> center);

  protected:
    std::unique_ptr<GProgressCallback> callback_;
};

class GDefaultProgressCenter : public GProgressCenter {
  public:
    void Begin(double weight) override;
    void End() override;
    void CheckAbort() override;

    void RequestAbort() { abortRequested_ = true; }
    // The fraction done of the calling thread's work; 1 outside all steps.
    double GetProgress();

  private:
    struct Level {
        double weight;  // the part of the enclosing level that this one covers
        double done;
    };
    using Stack = GArray<Level>;

    GMutex mutex_;
    GHashMap<uint32_t, Stack> stacks_;  // by thread
    std::atomic<bool> abortRequested_ = false;
};

// Without a progress centre these do nothing.
void GProgressBegin(double weight);
void GProgressEnd();

// A step for as long as this object lives.
class GProgressStep : GNonCopyable {
  public:
    explicit GProgressStep(double weight) { GProgressBegin(weight); }
    ~GProgressStep() { GProgressEnd(); }
};
