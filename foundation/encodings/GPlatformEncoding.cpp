#include "foundation/encodings/GPlatformEncoding.h"

#include <iconv.h>

#include <cerrno>
#include <utility>

#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"

// The names hold the numbers that the encodings have on a Mac.
namespace {

class SystemEncoding : public GPlatformEncoding {
  public:
    static GPlatformEncoding* Get() {
        static auto* encoding = KeepForEver(new SystemEncoding);
        return encoding;
    }

    SystemEncoding() : GPlatformEncoding("MacPlatformEncoding_TextEncoding134217984") {}
    int32_t ToUnicode(const GBuffer& in, GBuffer& out) override {
        return GUTF8Encoding::GetGlobal()->ToUnicode(in, out);
    }
    int32_t FromUnicode(const GBuffer& utf16, GBuffer& out) override {
        out.SetLength(0);
        GUTF8Encoding::Encode(utf16, out);
        return kExact;
    }
};

// Appends what can be converted up to the first fault and returns how many bytes of the input that took.
int32_t ConvertWithSystem(const char* to, const char* from, const GBuffer& in, GBuffer& out) {
    iconv_t converter = iconv_open(to, from);
    if (converter == reinterpret_cast<iconv_t>(-1)) return 0;
    char* source = const_cast<char*>(in.GetData());
    size_t left = static_cast<size_t>(in.GetLength());
    char chunk[1024];
    size_t result;
    do {
        char* target = chunk;
        size_t room = sizeof chunk;
        result = iconv(converter, &source, &left, &target, &room);
        out.AppendBytes(chunk, static_cast<int32_t>(target - chunk));
    } while (result == static_cast<size_t>(-1) && errno == E2BIG);
    iconv_close(converter);
    return in.GetLength() - static_cast<int32_t>(left);
}

class ShiftJISEncoding : public GPlatformEncoding {
  public:
    static GPlatformEncoding* Get() {
        static auto* encoding = KeepForEver(new ShiftJISEncoding);
        return encoding;
    }

    ShiftJISEncoding() : GPlatformEncoding("MacPlatformEncoding_TextEncoding1") {}
    int32_t ToUnicode(const GBuffer& in, GBuffer& out) override {
        out.SetLength(0);
        if (ConvertWithSystem("UTF-16LE", "CP932", in, out) == in.GetLength()) return kExact;
        out.SetLength(0);
        return kFailed;
    }
    int32_t FromUnicode(const GBuffer& utf16, GBuffer& out) override {
        out.SetLength(0);
        int32_t converted = ConvertWithSystem("CP932", "UTF-16LE", utf16, out);
        if (converted == utf16.GetLength()) return kExact;
        return converted > 0 ? kSubstituted : kFailed;
    }
};

}  // namespace

// Both keep plain text as it is.
GPlatformEncoding::GPlatformEncoding(const char* name) : GCustomEncoding(true), name_(GBuffer::Borrow(name)) {}

GPlatformEncoding* GPlatformEncoding::GetSystem() {
    return GPlatformEncodingFactory::GetGlobal()->GetSystemEncoding();
}

GPlatformEncoding* GPlatformEncoding::GetShiftJIS() {
    return GPlatformEncodingFactory::GetGlobal()->GetShiftJIS();
}

// A code may come without the zero bytes before it that its character has here.
bool GPlatformEncoding::GlyphNameOfCode(const GCharCode& code, GBuffer& name) {
    name.SetLength(0);
    uint32_t value = code.GetValue();
    int32_t width = value >> 24 ? 4 : value >> 16 ? 3 : value >> 8 ? 2 : 1;
    for (int32_t length = 4; length >= width && !code.IsEmpty(); --length) {
        GCharCode padded(value, length);
        GBuffer utf16;
        int32_t status = ToUnicode(GBuffer::Borrow(padded.GetBytes(), length), utf16);
        if (status != kExact || utf16.GetLength() != 2) continue;
        GCharCode unit;
        unit.AssignSwapped(utf16);
        return GUnicodeEncoding::GetGlobal()->GlyphNameOfCode(unit, name);
    }
    return false;
}

void GPlatformEncoding::CodeOfGlyphName(const GBuffer& name, GCharCode& code) {
    code.Clear();
    uint16_t unit = GUnicodeEncoding::FindUnicode(name);
    GBuffer bytes;
    if (unit && FromUnicode(GBuffer::Borrow(&unit, 2), bytes) == kExact) code.Assign(bytes);
}

// Plain, so that texts can still be converted while the process ends.
static GPlatformEncodingFactory* installedFactory = nullptr;

GPlatformEncodingFactory* GPlatformEncodingFactory::GetGlobal() {
    static auto* const own = new PMacPlatformEncodingFactory;
    return installedFactory ? installedFactory : own;
}

void GPlatformEncodingFactory::SetGlobal(std::unique_ptr<GPlatformEncodingFactory> factory) {
    delete std::exchange(installedFactory, factory.release());
}

GPlatformEncoding* PMacPlatformEncodingFactory::GetSystemEncoding() {
    return SystemEncoding::Get();
}

GPlatformEncoding* PMacPlatformEncodingFactory::GetShiftJIS() {
    return ShiftJISEncoding::Get();
}
