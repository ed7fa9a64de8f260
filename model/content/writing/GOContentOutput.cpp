#include "model/content/writing/GOContentOutput.h"

#include <charconv>
#include <cmath>
#include <iterator>

#include "foundation/geometry/GMatrix.h"
#include "foundation/text/GNumberText.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"
#include "pdf/objects/walks/GAVisitor.h"

void GOContentOutput::WriteBareNumber(double number) {
    GFormatPDFReal(number, number_, false);
    out_ += number_;
}

void GOContentOutput::WriteNumber(double number) {
    GFormatPDFReal(number, number_, true);
    out_ += number_;
}

void GOContentOutput::WriteNumbers(std::initializer_list<double> numbers) {
    for (double number : numbers) WriteNumber(number);
}

void GOContentOutput::WritePoint(const GPoint& point) {
    WriteNumbers({point.x, point.y});
}

void GOContentOutput::WriteMatrix(const GMatrix& m) {
    WriteNumbers({m.a, m.b, m.c, m.d, m.e, m.f});
}

void GOContentOutput::WriteTransformation(const GMatrix& m) {
    constexpr int32_t kDigits = 10;
    constexpr double kNoise = 1e-12, kWhole = 1e5;
    for (const double number : {m.a, m.b, m.c, m.d, m.e, m.f}) {
        const double size = std::fabs(number);
        if (!(size > kNoise && size < kWhole)) {
            WriteNumber(number);
            continue;
        }
        char text[40];
        const int32_t decimals = kDigits - 1 - int32_t(std::floor(std::log10(size)));
        const char* end = std::to_chars(text, std::end(text), number, std::chars_format::fixed, decimals).ptr;
        while (end[-1] == '0') --end;
        if (end[-1] == '.') --end;
        out_.AppendBytes(text, int32_t(end - text));
        out_.AppendByte(' ');
    }
}

void GOContentOutput::WriteResourceName(const GBuffer& escaped) {
    out_.AppendByte('/');
    out_ += escaped;
    out_.AppendByte(' ');
}

void GOContentOutput::WriteName(const GBuffer& name) {
    GBuffer escaped;
    GAName::Escape(name, escaped);
    WriteResourceName(escaped);
}

void GOContentOutput::WriteString(const GBuffer& bytes) {
    out_.AppendByte('(');
    for (const char c : bytes.GetView()) {
        const auto byte = static_cast<uint8_t>(c);
        if (byte < 32) {
            const char octal[] = {'\\', '0', char('0' + (byte >> 3)), char('0' + (byte & 7))};
            out_.AppendBytes(octal, sizeof(octal));
            continue;
        }
        if (byte == '(' || byte == ')' || byte == '\\') out_.AppendByte('\\');
        out_.AppendByte(byte);
    }
    out_.AppendByte(')');
}

void GOContentOutput::WriteInlineObject(const GAObject& object) {
    GAInlineGenerator generator(out_);
    GADeepProcessingStrategy everything;
    object.Accept(generator, everything);
}
