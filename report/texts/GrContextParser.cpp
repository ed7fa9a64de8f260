#include "report/texts/GrContextParser.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GString.h"
#include "report/values/GrValueGroup.h"

namespace {

bool IsNameUnit(char16_t unit) {
    return (unit >= '0' && unit <= '9') || (unit >= 'A' && unit <= 'Z') || (unit >= 'a' && unit <= 'z') || unit == '_';
}

class Parser {
  public:
    Parser(const GString& text, GrContextParserClient& client) : client_(client) {
        const GBuffer bytes = text.EncodeToBuffer(GUnicodeEncoding::GetGlobal());
        units_.resize(size_t(bytes.GetLength()) / sizeof(char16_t));
        if (!units_.empty()) std::memcpy(units_.data(), bytes.GetData(), units_.size() * sizeof(char16_t));
    }

    void Parse() {
        while (!IsAtEnd()) {
            const char16_t unit = units_[at_++];
            if (unit != '%' || Take('%')) {
                literal_.AppendUnit16(unit);
            } else {
                EndLiteral();
                ParseVariable();
            }
        }
        EndLiteral();
    }

  private:
    bool IsAtEnd() const { return at_ >= units_.size(); }

    bool Take(char16_t unit) {
        if (IsAtEnd() || units_[at_] != unit) return false;
        ++at_;
        return true;
    }

    void EndLiteral() {
        if (literal_.IsEmpty()) return;
        client_.OnText(GString(literal_, GUnicodeEncoding::GetGlobal(), false));
        literal_ = GBuffer();
    }

    void ParseVariable() {
        std::unique_ptr<GrValueGroup> group = std::make_unique<GrGroupOne>();
        while (Take('[')) group = ParseSelector();
        GBuffer name;
        while (!IsAtEnd() && IsNameUnit(units_[at_])) name.AppendByte(uint8_t(units_[at_++]));
        Take('%');
        if (!name.IsEmpty()) client_.OnVariable(GNameKey(name), std::move(group));
    }

    // A dot is taken for the first of three.
    std::unique_ptr<GrValueGroup> ParseSelector() {
        bool isRange = false;
        while (!IsAtEnd() && !Take(']')) {
            const bool isDot = units_[at_] == '.';
            isRange = isRange || isDot;
            at_ += isDot ? 3 : 1;
        }
        if (isRange) return std::make_unique<GrGroupRange>();
        return std::make_unique<GrGroupAll>();
    }

    GrContextParserClient& client_;
    std::u16string units_;
    size_t at_ = 0;
    GBuffer literal_;
};

}  // namespace

void GrParseContextString(const GString& text, GrContextParserClient& client) {
    Parser(text, client).Parse();
}
