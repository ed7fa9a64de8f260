#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "foundation/memory/GBuffer.h"

class GAObject;
struct GMatrix;
struct GPoint;

// Appends the syntax of page content to a buffer. Operands end with a space, operators with a line feed.
class GOContentOutput {
  public:
    explicit GOContentOutput(GBuffer& out) : out_(out) {}

    int32_t GetLength() const { return out_.GetLength(); }
    bool EndsWith(std::string_view text) const { return out_.GetView().ends_with(text); }
    void RemoveLast(int32_t count) { out_.SetLength(out_.GetLength() - count); }

    void Write(const char* text) { out_.AppendCString(text); }
    void WriteBytes(const GBuffer& bytes) { out_ += bytes; }
    // Without the space.
    void WriteBareNumber(double number);
    void WriteNumber(double number);
    void WriteNumbers(std::initializer_list<double> numbers);
    void WritePoint(const GPoint& point);
    void WriteMatrix(const GMatrix& matrix);
    // With ten digits where five decimals lose some: every coordinate after it multiplies its error.
    void WriteTransformation(const GMatrix& matrix);
    // A resource's name comes escaped.
    void WriteResourceName(const GBuffer& escaped);
    void WriteName(const GBuffer& name);
    // With its parentheses, and no space.
    void WriteString(const GBuffer& bytes);
    // A value as it stands in the content itself.
    void WriteInlineObject(const GAObject& object);

  private:
    GBuffer& out_;
    GBuffer number_;
};
