#include "fonts/formats/cmaps/GFCMapParser.h"

#include "foundation/GGuards.h"
#include "foundation/streams/GInStream.h"
#include "foundation/text/GHexText.h"
#include "platform/files/GFileInStream.h"

enum GFCMapParser::Keyword : int32_t {
    kEndSection,
    kEndCMap,
    kRegistry,
    kOrdering,
    kSupplement,
    kCMapName,
    kCMapVersion,
    kCMapType,
    kWMode,
    kUseCMap,
    kCodespaceRange,
    kNotdefRange,
    kCIDRange,
    kNotdefChar,
    kCIDChar,
    kBFRange,
    kBFChar,
};

struct GFCMapParser::KeywordName {
    std::string_view name;
    Keyword keyword;
};

const GFCMapParser::KeywordName GFCMapParser::kKeywords[] = {
    {"endcmap", kEndCMap},
    {"/Registry", kRegistry},
    {"/Ordering", kOrdering},
    {"/Supplement", kSupplement},
    {"/CMapName", kCMapName},
    {"/CMapVersion", kCMapVersion},
    {"/CMapType", kCMapType},
    {"/WMode", kWMode},
    {"usecmap", kUseCMap},
    {"begincodespacerange", kCodespaceRange},
    {"beginnotdefrange", kNotdefRange},
    {"begincidrange", kCIDRange},
    {"beginnotdefchar", kNotdefChar},
    {"begincidchar", kCIDChar},
    {"beginbfrange", kBFRange},
    {"beginbfchar", kBFChar},
    {"endcodespacerange", kEndSection},
    {"endnotdefrange", kEndSection},
    {"endcidrange", kEndSection},
    {"endnotdefchar", kEndSection},
    {"endcidchar", kEndSection},
    {"endbfrange", kEndSection},
    {"endbfchar", kEndSection},
};

namespace {

constexpr int32_t kUnicodeCMapType = 2;
constexpr int32_t kBlockSize = 16 * 1024;
// A code may stand for a text of so many bytes, which is the longest thing in a CMap. One byte more is read, to tell
// what is longer.
constexpr int32_t kMaxTextBytes = 512;

bool IsSpace(int32_t byte) {
    return byte == ' ' || byte == '\n' || byte == '\r' || byte == '\t' || byte == '\f' || byte == 0;
}
bool EndsWord(int32_t byte) {
    return byte < 0 || IsSpace(byte) || byte == '(' || byte == '<' || byte == '/' || byte == '[' || byte == ']';
}

}  // namespace

std::unique_ptr<GFCMapImp> GFCMapParser::ParseFile(const GPathName& path) {
    GFileInStream file(path);
    return Parse(file);
}

std::unique_ptr<GFCMapImp> GFCMapParser::Parse(GInStream& stream) {
    *this = GFCMapParser();
    input_ = stream.Clone();
    if (!input_) return nullptr;
    input_->Reset();
    ScanToken();
    while (token_ != kEnd && !(token_ == kKeyword && keyword_ == kEndCMap)) ReadKeyword();

    std::unique_ptr<GFCMapImp> cmap = std::move(cidMap_);
    if (!cmap) cmap = std::move(unicodeMap_);
    if (!cmap) {
        // Only a name, and perhaps that of the CMap on which it builds.
        if (header_.name.empty()) return nullptr;
        if (header_.cmapType == kUnicodeCMapType) {
            cmap = std::make_unique<GFCMapUnicodeImp>();
        } else {
            cmap = std::make_unique<GFCMapCIDImp>();
        }
    }
    header_.source = std::move(input_);
    cmap->SetHeader(std::move(header_));
    return cmap;
}

int32_t GFCMapParser::ReadBlock() {
    position_ = 0;
    if (input_->Read(block_, kBlockSize) <= 0) {
        block_.SetLength(0);
        return -1;
    }
    return block_[position_++];
}

inline int32_t GFCMapParser::ReadByte() {
    return position_ < block_.GetLength() ? block_[position_++] : ReadBlock();
}

void GFCMapParser::ScanToken() {
    int32_t byte;
    do {
        byte = ReadByte();
    } while (IsSpace(byte));
    switch (byte) {
        case -1:
            token_ = kEnd;
            break;
        case '[':
            token_ = kArrayStart;
            break;
        case ']':
            token_ = kArrayEnd;
            break;
        case '<':
            token_ = ScanHexString();
            break;
        case '(':
            token_ = ScanString();
            break;
        default:
            token_ = ScanWord(byte);
    }
}

// Also "<<", which begins a dictionary, and a string that is broken off by the next thing.
GFCMapParser::Token GFCMapParser::ScanHexString() {
    text_.SetLength(0);
    int32_t high = -1;
    bool isHex = true;
    int32_t byte;
    while ((byte = ReadByte()) != '>') {
        if (IsSpace(byte)) continue;
        if (EndsWord(byte)) {
            bool beginsDictionary = byte == '<' && text_.IsEmpty();
            if (byte >= 0 && !beginsDictionary) --position_;
            break;
        }
        int32_t digit = GHexDigit(byte);
        isHex = isHex && digit >= 0 && text_.GetLength() <= kMaxTextBytes;
        if (!isHex) continue;
        if (high >= 0) text_.AppendByte(static_cast<uint8_t>(high << 4 | digit));
        high = high >= 0 ? -1 : digit;
    }
    if (high >= 0) text_.AppendByte(static_cast<uint8_t>(high << 4));
    return kHexString;
}

// Only the first word of a string counts.
GFCMapParser::Token GFCMapParser::ScanString() {
    text_.SetLength(0);
    for (int32_t byte; (byte = ReadByte()) >= 0 && byte != ')' && !IsSpace(byte);) {
        if (text_.GetLength() <= kMaxTextBytes) text_.AppendByte(static_cast<uint8_t>(byte));
    }
    return kString;
}

// Whoever needs the operand before a keyword finds it in text_ or number_ still.
GFCMapParser::Token GFCMapParser::ScanWord(int32_t first) {
    word_.SetLength(0);
    int32_t byte = first;
    do {
        if (word_.GetLength() < kMaxTextBytes) word_.AppendByte(static_cast<uint8_t>(byte));
        byte = ReadByte();
    } while (!EndsWord(byte));
    if (byte >= 0) --position_;

    if (GIsDigit(first)) {
        int64_t number = 0;
        for (int32_t i = 0; i < word_.GetLength() && GIsDigit(word_[i]); ++i) {
            number = GToInt32(number * 10 + (word_[i] - '0'));
        }
        number_ = static_cast<int32_t>(number);
        return kNumber;
    }
    for (const KeywordName& known : kKeywords) {
        if (known.name != word_.GetView()) continue;
        keyword_ = known.keyword;
        return kKeyword;
    }
    text_.Swap(word_);
    return kWord;
}

void GFCMapParser::ReadKeyword() {
    bool isKeyword = token_ == kKeyword;
    Keyword keyword = keyword_;
    if (isKeyword && keyword == kUseCMap && text_.GetLength() > 1) header_.useCMapName = text_.GetView().substr(1);
    ScanToken();
    if (!isKeyword) return;
    switch (keyword) {
        case kRegistry:
            return ReadWord(header_.registry);
        case kOrdering:
            return ReadWord(header_.ordering);
        case kSupplement:
            return ReadNumber(header_.supplement);
        case kCMapName:
            ReadWord(header_.name);
            if (header_.name.starts_with('/')) header_.name.erase(0, 1);
            return;
        case kCMapVersion:
            return ReadNumber(header_.cmapVersion);
        case kCMapType:
            return ReadNumber(header_.cmapType);
        case kWMode:
            return ReadNumber(header_.writingMode);
        case kCodespaceRange:
            return ReadCodespace();
        case kNotdefRange:
        case kCIDRange:
        case kNotdefChar:
        case kCIDChar:
            return ReadCIDs(keyword);
        case kBFRange:
        case kBFChar:
            return ReadUnicode(keyword == kBFRange);
        default:
            return;
    }
}

void GFCMapParser::ReadWord(std::string& out) {
    if (token_ != kWord && token_ != kString && token_ != kHexString) return;
    out = text_.GetView();
    ScanToken();
}

void GFCMapParser::ReadNumber(int32_t& out) {
    if (token_ != kNumber) return;
    out = number_;
    ScanToken();
}

bool GFCMapParser::IsAtString() const {
    if (token_ != kHexString && (token_ != kString || text_.IsEmpty())) return false;
    return text_.GetLength() <= kMaxTextBytes;
}

bool GFCMapParser::ReadCode(GCharCode& code) {
    if (!IsAtString()) return false;
    code.Assign(text_);
    ScanToken();
    return true;
}

void GFCMapParser::ReadCodespace() {
    while (IsInSection()) {
        GCharCode low, high;
        if (!ReadCode(low)) {
            ScanToken();
        } else if (ReadCode(high)) {
            header_.codespace.Add(GFMakeCodeKey(low), GFMakeCodeKey(high), true);
        }
    }
}

void GFCMapParser::ReadCIDs(Keyword section) {
    if (unicodeMap_) return;
    if (!cidMap_) cidMap_ = std::make_unique<GFCMapCIDImp>();
    bool isRanges = section == kCIDRange || section == kNotdefRange;
    bool isNotdef = section == kNotdefChar || section == kNotdefRange;
    while (IsInSection()) {
        GCharCode low, high;
        if (!ReadCode(low)) {
            ScanToken();
            continue;
        }
        if (!isRanges) {
            high = low;
        } else if (!ReadCode(high)) {
            continue;
        }
        if (token_ != kNumber) continue;
        if (isRanges) {
            isNotdef ? cidMap_->AddNotdefRange(low, high, number_) : cidMap_->AddCIDRange(low, high, number_);
        } else {
            isNotdef ? cidMap_->AddNotdefChar(low, number_) : cidMap_->AddCIDChar(low, number_);
        }
        ScanToken();
    }
}

void GFCMapParser::ReadUnicode(bool isRanges) {
    if (cidMap_) return;
    if (!unicodeMap_) unicodeMap_ = std::make_unique<GFCMapUnicodeImp>();
    while (IsInSection()) {
        GCharCode low, high;
        GBuffer text;
        if (!ReadCode(low)) {
            ScanToken();
        } else if (!isRanges) {
            if (ReadText(text)) unicodeMap_->AddMapping(low, text);
        } else if (ReadCode(high)) {
            if (ReadText(text)) {
                unicodeMap_->AddRange(low, high, text);
            } else if (token_ == kArrayStart) {
                ReadTexts(low);
            }
        }
    }
}

// An array has a text for each code of a range. The texts say how many there are.
void GFCMapParser::ReadTexts(GCharCode code) {
    ScanToken();
    for (GBuffer text; ReadText(text); code += 1) unicodeMap_->AddMapping(code, text);
}

// Some writers leave out the upper byte of Latin characters.
bool GFCMapParser::ReadText(GBuffer& text) {
    if (!IsAtString()) return false;
    text.SetLength(0);
    if (text_.GetLength() == 1) text.AppendByte(0);
    text += text_;
    ScanToken();
    return true;
}
