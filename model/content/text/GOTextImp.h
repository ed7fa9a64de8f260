#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GFastAllocatable.h"

// What a text shows: its strings as bytes in showing order (the runs), where the first glyph stands, and the spacing
// adjustments before, between and after the runs, in thousandths of text space as TJ gives them. There is always one
// more adjustment than runs.
class GOTextImp : public GFastAllocatable {
  public:
    virtual ~GOTextImp() = default;
    virtual std::unique_ptr<GOTextImp> Clone() const = 0;

    // The first run also sets the text matrix.
    virtual void AppendRun(const GBuffer& bytes, const GMatrix& matrix) = 0;
    // Without an adjustment the bytes join the last run.
    virtual void AppendRunWithAdjustment(const GBuffer& bytes, double adjustment) = 0;
    virtual void InsertRun(int32_t index, const GBuffer& bytes, double adjustment) = 0;
    virtual void RemoveRun(int32_t index) = 0;
    virtual int32_t GetRunCount() const = 0;
    // Empty past the end.
    virtual const GBuffer& GetRun(int32_t index) const = 0;
    // These add empty runs until there is one at the index.
    virtual void SetRun(int32_t index, const GBuffer& bytes) = 0;
    virtual GBuffer& GetRunRef(int32_t index) = 0;

    // Entry i stands before run i; past the end there is 0.
    virtual double GetAdjustment(int32_t index) const = 0;
    virtual void SetAdjustment(int32_t index, double adjustment) = 0;
    // Adds to the one after the last run.
    virtual void AddAdjustment(double adjustment) = 0;

    virtual const GMatrix& GetTextMatrix() const = 0;
    virtual void SetTextMatrix(const GMatrix& matrix) = 0;

    // What new texts begin as. Start-up installs one; installing none deletes it.
    static void SetDefault(std::unique_ptr<GOTextImp> imp);
    static std::unique_ptr<GOTextImp> CloneDefault();
};

class GOSimpleTextImp : public GOTextImp {
  public:
    GOSimpleTextImp() { adjustments_.Append(0.0); }

    std::unique_ptr<GOTextImp> Clone() const override;
    void AppendRun(const GBuffer& bytes, const GMatrix& matrix) override;
    void AppendRunWithAdjustment(const GBuffer& bytes, double adjustment) override;
    void InsertRun(int32_t index, const GBuffer& bytes, double adjustment) override;
    void RemoveRun(int32_t index) override;
    int32_t GetRunCount() const override { return runs_.GetCount(); }
    const GBuffer& GetRun(int32_t index) const override;
    void SetRun(int32_t index, const GBuffer& bytes) override { GetRunRef(index) = bytes; }
    GBuffer& GetRunRef(int32_t index) override;
    double GetAdjustment(int32_t index) const override;
    void SetAdjustment(int32_t index, double adjustment) override;
    void AddAdjustment(double adjustment) override { adjustments_.GetLast() += adjustment; }
    const GMatrix& GetTextMatrix() const override { return matrix_; }
    void SetTextMatrix(const GMatrix& matrix) override { matrix_ = matrix; }

  private:
    GArray<GBuffer> runs_;
    GArray<double> adjustments_;
    GMatrix matrix_;
};
