#include "fonts/formats/cff/GFType1Text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/text/GHexText.h"

namespace {

using namespace std::literals;

constexpr std::string_view kSpace = " \t\r\n\f\0"sv;
constexpr std::string_view kEndsWord = " \t\r\n\f\0()<>[]{}/%"sv;

// The number with which a word begins, as FreeType takes it: else the two would see different fonts.
std::optional<double> ToNumber(std::string_view word) {
    if (word.starts_with('+')) word.remove_prefix(1);
    const char* end = word.data() + word.size();
    double value = 0;
    const auto [stop, error] = std::from_chars(word.data(), end, value);
    if (error != std::errc() || !std::isfinite(value)) return {};
    if (stop == end || *stop != '#' || value < 2 || value > 36) return value;
    int32_t whole = 0;
    std::from_chars(stop + 1, end, whole, static_cast<int>(value));
    return whole;
}

// Cuts PostScript into words. A comment, a string with its parentheses and a name with its slash are one word each.
class Words {
  public:
    explicit Words(std::string_view text) : rest_(text) {}

    std::string_view GetRest() const { return rest_; }
    // Empty at the end.
    std::string_view Next() {
        rest_.remove_prefix(std::min(rest_.find_first_not_of(kSpace), rest_.size()));
        const std::string_view word = rest_.substr(0, GetWordLength());
        rest_.remove_prefix(word.size());
        return word;
    }
    // The same, but a procedure is passed over as a whole.
    std::string_view NextOutsideProcedures() {
        const std::string_view word = Next();
        for (int32_t depth = word == "{"; depth > 0 && !rest_.empty();) {
            const std::string_view inner = Next();
            depth += (inner == "{") - (inner == "}");
        }
        return word;
    }

    // These look at what comes next and take nothing. A number may stand in brackets.
    void Read(GArray<double>& values, int32_t most) const {
        Words ahead = *this;
        const std::string_view first = ahead.Next();
        if (first != "[" && first != "{") return;
        values.RemoveAll();
        for (std::optional<double> value; values.GetCount() < most && (value = ToNumber(ahead.Next()));)
            values.Append(*value);
    }
    void Read(double& value) const {
        Words ahead = *this;
        const std::string_view first = ahead.Next();
        value = ToNumber(first == "[" || first == "{" ? ahead.Next() : first).value_or(value);
    }
    void Read(int32_t& value) const {
        double real = value;
        Read(real);
        value = GToInt32(real);
    }
    void Read(GMatrix& matrix) const {
        GArray<double> v;
        Read(v, 6);
        if (v.GetCount() == 6) matrix = {v[0], v[1], v[2], v[3], v[4], v[5]};
    }
    void Read(bool& value) const { value = Words(*this).Next() == "true"; }
    // A name or a string.
    void Read(std::string& text) const {
        const std::string_view word = Words(*this).Next();
        if (word.starts_with('/')) text = word.substr(1);
        if (word.starts_with('(') && word.ends_with(')')) text = word.substr(1, word.size() - 2);
    }

  private:
    size_t GetWordLength() const {
        if (rest_.empty()) return 0;
        if (rest_[0] == '%') return rest_.find_first_of("\r\n");
        if (rest_[0] == '(') return GetStringLength();
        return rest_[0] != '/' && kEndsWord.find(rest_[0]) != kEndsWord.npos ? 1 : rest_.find_first_of(kEndsWord, 1);
    }
    size_t GetStringLength() const {
        size_t at = 1;
        for (int32_t depth = 1; depth > 0 && at < rest_.size(); at += rest_[at] == '\\' ? 2 : 1)
            depth += (rest_[at] == '(') - (rest_[at] == ')');
        return at;
    }

    std::string_view rest_;
};

// The lengths of the arrays are those that the format allows.
void ReadHint(std::string_view key, const Words& words, GFType1Hints& hints) {
    if (key == "/BlueValues") words.Read(hints.blueValues, 14);
    if (key == "/OtherBlues") words.Read(hints.otherBlues, 10);
    if (key == "/FamilyBlues") words.Read(hints.familyBlues, 14);
    if (key == "/FamilyOtherBlues") words.Read(hints.familyOtherBlues, 10);
    if (key == "/StemSnapH") words.Read(hints.stemSnapH, 12);
    if (key == "/StemSnapV") words.Read(hints.stemSnapV, 12);
    if (key == "/BlueScale") words.Read(hints.blueScale);
    if (key == "/ExpansionFactor") words.Read(hints.expansionFactor);
    if (key == "/BlueShift") words.Read(hints.blueShift);
    if (key == "/BlueFuzz") words.Read(hints.blueFuzz);
    if (key == "/StdHW") words.Read(hints.stdHW);
    if (key == "/StdVW") words.Read(hints.stdVW);
    if (key == "/LanguageGroup") words.Read(hints.languageGroup);
    if (key == "/ForceBold") words.Read(hints.forceBold);
}

void ReadDictEntry(std::string_view key, const Words& words, GFCIDHeader::Dict& dict) {
    if (key == "/PaintType") words.Read(dict.paintType);
    if (key == "/RunInt") words.Read(dict.runInt);
    if (key == "/lenIV") words.Read(dict.lenIV);
    if (key == "/SubrMapOffset") words.Read(dict.subrMapOffset);
    if (key == "/SDBytes") words.Read(dict.sdBytes);
    if (key == "/SubrCount") words.Read(dict.subrCount);
    ReadHint(key, words, dict.hints);
}

void ReadFontEntry(std::string_view key, const Words& words, GFCIDHeader& header) {
    if (key == "/CIDFontName") words.Read(header.fontName);
    if (key == "/CIDFontVersion") words.Read(header.fontVersion);
    if (key == "/CIDFontType") words.Read(header.fontType);
    if (key == "/XUID") words.Read(header.xuid, 16);
    if (key == "/CIDMapOffset") words.Read(header.cidMapOffset);
    if (key == "/FDBytes") words.Read(header.fdBytes);
    if (key == "/GDBytes") words.Read(header.gdBytes);
    if (key == "/CIDCount") words.Read(header.cidCount);
    if (key == "/FDArray" && header.dicts.IsEmpty()) {
        words.Read(header.dictCount);
        header.dicts.SetCount(std::clamp(header.dictCount, 0, kMaxCIDFontDicts));
    }
}

}  // namespace

GFType1ClearText GFReadType1ClearText(std::string_view program) {
    constexpr size_t kSegmentHeader = 6;
    if (program.starts_with('\x80')) program.remove_prefix(std::min(kSegmentHeader, program.size()));
    GFType1ClearText text;
    Words words(program);
    for (std::string_view word; !(word = words.NextOutsideProcedures()).empty() && word != "eexec";) {
        if (word == "/FontMatrix") words.Read(text.matrix);
        if (word == "/StrokeWidth") words.Read(text.strokeWidth);
    }
    return text;
}

// As FreeType does, this tells the dictionaries apart by the comments that the format asks for.
GFCIDHeader GFReadCIDHeader(std::string_view program) {
    GFCIDHeader header;
    GMatrix fontMatrix;
    int32_t begun = 0;
    bool isInDict = false;
    Words words(program);
    for (std::string_view word; !(word = words.NextOutsideProcedures()).empty() && word != "StartData";) {
        if (word.starts_with("%ADOBeginFontDict") && !header.dicts.IsEmpty()) {
            ++begun;
            isInDict = true;
        }
        if (word.starts_with("%ADOEndFontDict")) isInDict = false;
        if (word.starts_with('(')) header.isHex = word == "(Hex)";
        if (!word.starts_with('/')) continue;

        GFCIDHeader::Dict* dict = begun > 0 && begun <= header.dicts.GetCount() ? &header.dicts[begun - 1] : nullptr;
        if (word == "/FontMatrix" && (dict || !isInDict)) words.Read(isInDict ? dict->matrix : fontMatrix);
        if (dict) ReadDictEntry(word, words, *dict);
        ReadFontEntry(word, words, header);
    }
    for (GFCIDHeader::Dict& dict : header.dicts) dict.matrix = dict.matrix * fontMatrix;
    // One space stands behind the keyword.
    if (!words.GetRest().empty()) header.data = words.GetRest().substr(1);
    return header;
}

GBuffer GFDecodeType1Hex(std::string_view text) {
    GBuffer bytes;
    int32_t high = -1;
    for (const char character : text) {
        const int32_t digit = GHexDigit(character);
        if (digit < 0) continue;
        if (high >= 0) bytes.AppendByte(static_cast<uint8_t>(high << 4 | digit));
        high = high >= 0 ? -1 : digit;
    }
    return bytes;
}

GBuffer GFDecryptCharString(std::string_view cipher, int32_t lenIV) {
    if (lenIV < 0) return GBuffer(cipher);
    GBuffer plain;
    plain.Reserve(static_cast<int32_t>(cipher.size()) - lenIV);
    uint16_t key = 4330;
    for (const uint8_t byte : cipher) {
        if (lenIV-- <= 0) plain.AppendByte(static_cast<uint8_t>(byte ^ key >> 8));
        key = static_cast<uint16_t>((byte + key) * 52845u + 22719u);
    }
    return plain;
}
