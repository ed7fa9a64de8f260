#include "model/content/writing/GOContentOutput.h"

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
