#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GFastAllocatable.h"

// The numbers of one colour, without the colour space that gives them meaning.
//
// Every space has its own kind of value. GOColorNValue is the exchange format: functions, conversions and images make
// generic values, and a space turns one with the right number of components into its own kind when it adopts it.
class GOColorValue : public GFastAllocatable {
  public:
    enum Kind : int32_t { kRGB = 0, kCMYK = 1, kTint = 2, kLab = 3, kIndexed = 4, kGeneric = 5 };

    virtual ~GOColorValue() = default;

    virtual std::unique_ptr<GOColorValue> Clone() const = 0;
    virtual bool IsEqual(const GOColorValue& other) const = 0;
    // From a value of the same kind, or a generic one with at least as many components.
    virtual GOColorValue& Assign(const GOColorValue& other) = 0;
    virtual Kind GetKind() const = 0;
    virtual int32_t GetComponentCount() const = 0;
    // Appends the components; a generic value replaces the array's contents.
    virtual void GetComponents(GArray<double>& out) const = 0;
};

// What the kinds with a fixed number of components have in common.
template <int32_t count>
class GOFixedColorValue : public GOColorValue {
  public:
    bool IsEqual(const GOColorValue& other) const override;
    GOColorValue& Assign(const GOColorValue& other) override;
    int32_t GetComponentCount() const override { return count; }
    void GetComponents(GArray<double>& out) const override { out.AppendRange(components_, count); }

  protected:
    double components_[count] = {};
};

class GORGBValue : public GOFixedColorValue<3> {
  public:
    GORGBValue() = default;
    GORGBValue(double r, double g, double b) { SetRGB(r, g, b); }
    std::unique_ptr<GOColorValue> Clone() const override { return std::make_unique<GORGBValue>(*this); }
    Kind GetKind() const override { return kRGB; }

    virtual GORGBValue& SetRGB(double r, double g, double b);
    void GetRGB(double& r, double& g, double& b) const;
};

// Black unless told otherwise.
class GOCMYKValue : public GOFixedColorValue<4> {
  public:
    GOCMYKValue() { components_[3] = 1; }
    GOCMYKValue(double c, double m, double y, double k) { SetCMYK(c, m, y, k); }
    std::unique_ptr<GOColorValue> Clone() const override { return std::make_unique<GOCMYKValue>(*this); }
    Kind GetKind() const override { return kCMYK; }

    virtual GOCMYKValue& SetCMYK(double c, double m, double y, double k);
    virtual void GetCMYK(double& c, double& m, double& y, double& k) const;
};

// A gray level or a tint.
class GOTintValue : public GOFixedColorValue<1> {
  public:
    GOTintValue() = default;
    explicit GOTintValue(double tint) { SetTint(tint); }
    std::unique_ptr<GOColorValue> Clone() const override { return std::make_unique<GOTintValue>(*this); }
    Kind GetKind() const override { return kTint; }

    virtual GOTintValue& SetTint(double tint);
    double GetTint() const { return components_[0]; }
};

// Any number of components of any space.
class GOColorNValue : public GOColorValue {
  public:
    explicit GOColorNValue(int32_t count = 0) { components_.SetCount(count); }
    explicit GOColorNValue(const GArray<double>& components) : components_(components) {}
    std::unique_ptr<GOColorValue> Clone() const override { return std::make_unique<GOColorNValue>(*this); }
    bool IsEqual(const GOColorValue& other) const override;
    GOColorValue& Assign(const GOColorValue& other) override;
    Kind GetKind() const override { return kGeneric; }
    int32_t GetComponentCount() const override { return components_.GetCount(); }
    void GetComponents(GArray<double>& out) const override;

    virtual GOColorNValue& SetComponents(const GArray<double>& components);
    const GArray<double>& GetComponents() const { return components_; }

  private:
    GArray<double> components_;
};

extern template class GOFixedColorValue<1>;
extern template class GOFixedColorValue<3>;
extern template class GOFixedColorValue<4>;
