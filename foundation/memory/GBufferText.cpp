#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"

// The helpers that treat a buffer as text of bytes or of 16-bit units.

void GBufferSplit(const GBuffer& text, const GArray<char>& separators, GArray<GBuffer>& parts, bool keepEmpty) {
    parts.RemoveAll();
    int32_t start = 0;
    for (int32_t i = 0; i <= text.GetLength(); ++i) {
        if (i < text.GetLength() && !separators.Contains(static_cast<char>(text[i]))) continue;
        if (keepEmpty || i > start) parts.Append(text.Substring(start, i - start));
        start = i + 1;
    }
}

void GBufferJoin(const GArray<GBuffer>& parts, const GBuffer& separator, GBuffer& out) {
    GBuffer joined;
    for (const GBuffer& part : parts) {
        if (&part != parts.begin()) joined += separator;
        joined += part;
    }
    out.Swap(joined);
}

void GBufferTrimTrailingZeros(GBuffer& buffer, bool wide) {
    int32_t unit = wide ? 2 : 1;
    int32_t length = buffer.GetLength() / unit * unit;
    while (length > 0 && buffer[length - 1] == 0 && buffer[length - unit] == 0) length -= unit;
    buffer.SetLength(length);
}

void GStringSwapBytes(GBuffer& buffer) {
    char* data = buffer.GetWritableData();
    for (int32_t i = 0; i + 1 < buffer.GetLength(); i += 2) std::swap(data[i], data[i + 1]);
}

static bool lineEndHasCR = true;
static bool lineEndHasLF = false;

void GSetLineEndMode(bool writeCR, bool writeLF) {
    lineEndHasCR = writeCR;
    lineEndHasLF = writeLF;
}

namespace {

// Reads and writes units of one or two bytes in the machine's order.
template <class Unit>
class UnitReader {
  public:
    explicit UnitReader(const GBuffer& text)
        : text_(text), count_(text.GetLength() / static_cast<int32_t>(sizeof(Unit))) {}
    int32_t GetCount() const { return count_; }
    // 0 beyond the end.
    Unit operator[](int32_t index) const {
        Unit unit = 0;
        if (index < count_) std::memcpy(&unit, text_.GetData() + index * sizeof(Unit), sizeof(Unit));
        return unit;
    }

  private:
    const GBuffer& text_;
    int32_t count_;
};

template <class Unit>
void AppendUnit(GBuffer& out, Unit unit) {
    if constexpr (sizeof(Unit) == 1) {
        out.AppendByte(unit);
    } else {
        out.AppendUnit16(unit);
    }
}

template <class Unit>
void AppendLineEnd(GBuffer& out) {
    if (lineEndHasCR) AppendUnit<Unit>(out, '\r');
    if (lineEndHasLF) AppendUnit<Unit>(out, '\n');
}

template <class Unit>
void ConvertLineEnds(GBuffer& text) {
    UnitReader<Unit> units(text);
    GBuffer converted;
    converted.Reserve(text.GetLength());
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        if (units[i] == '\r') {
            AppendLineEnd<Unit>(converted);
        } else if (units[i] != '\n') {
            AppendUnit<Unit>(converted, units[i]);
        } else if (i == 0 || units[i - 1] != '\r') {
            AppendLineEnd<Unit>(converted);
        }
    }
    text.Swap(converted);
}

}  // namespace

void GConvertLineEnds(GBuffer& text) {
    ConvertLineEnds<uint8_t>(text);
}

void GConvertLineEnds16(GBuffer& text) {
    ConvertLineEnds<uint16_t>(text);
}

void GUnescapeText16(GBuffer& text) {
    UnitReader<uint16_t> units(text);
    GBuffer plain;
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        uint16_t next = GIsBackslashByte(units[i]) ? units[i + 1] : 0;
        if (next == '"' || next == '\'' || next == '\\') {
            plain.AppendUnit16(next);
        } else if (next == 'n') {
            AppendLineEnd<uint16_t>(plain);
        } else if (next == 't') {
            plain.AppendUnit16('\t');
        } else {
            plain.AppendUnit16(units[i]);
            if (next == 0) continue;
            plain.AppendUnit16(next);
        }
        ++i;
    }
    text.Swap(plain);
}

void GEscapeText16(GBuffer& text) {
    UnitReader<uint16_t> units(text);
    GBuffer escaped;
    for (int32_t i = 0; i < units.GetCount(); ++i) {
        uint16_t unit = units[i];
        if (unit == '\r' || unit == '\n') {
            uint16_t other = unit == '\r' ? '\n' : '\r';
            if (units[i + 1] == other) ++i;
            unit = 'n';
        } else if (unit == '\t') {
            unit = 't';
        } else if (unit != '"' && unit != '\\') {
            escaped.AppendUnit16(unit);
            continue;
        }
        escaped.AppendUnit16('\\');
        escaped.AppendUnit16(unit);
    }
    text.Swap(escaped);
}
