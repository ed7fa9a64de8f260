#include "foundation/text/GTokenizer.h"

#include "foundation/GGuards.h"
#include "foundation/text/GHexText.h"

namespace {

constexpr int32_t kBlockSize = 1024;

}  // namespace

GTokenizer::GTokenizer(std::unique_ptr<GInStream> source, const Keywords& keywords, const GArray<char>& delimiters)
    : source_(std::move(source)), keywords_(keywords) {
    for (char delimiter : delimiters) classes_[static_cast<uint8_t>(delimiter)] |= kIsDelimiter;
    for (const auto& [keyword, code] : keywords_) {
        if (!keyword.IsEmpty()) classes_[keyword[0]] |= kStartsKeyword;
    }
}

const GArray<char>& GTokenizer::GetWhiteSpace() {
    static const auto* whiteSpace = new GArray<char>{'\t', '\b', '\v', '\r', '\n', '\0', ' '};
    return *whiteSpace;
}

int32_t GTokenizer::NextToken() {
    text_.SetLength(0);
    if (position_ == buffer_.GetLength() && !Refill()) return token_ = kEnd;
    if (classes_[buffer_[position_]] & kIsDelimiter) {
        text_.AppendByte(buffer_[position_++]);
        token_ = kDelimiter;
    } else {
        ReadWord();
        token_ = ClassifyWord();
    }
    bytesDelivered_ += text_.GetLength();
    return token_;
}

bool GTokenizer::Refill() {
    position_ = 0;
    return source_->Read(buffer_, kBlockSize) > 0;
}

void GTokenizer::ReadWord() {
    do {
        int32_t start = position_;
        while (position_ < buffer_.GetLength() && !(classes_[buffer_[position_]] & kIsDelimiter)) ++position_;
        text_.AppendBytes(buffer_.GetData() + start, position_ - start);
    } while (position_ == buffer_.GetLength() && Refill());
}

int32_t GTokenizer::ClassifyWord() {
    uint8_t first = text_[0];
    if (classes_[first] & kStartsKeyword) {
        if (const int32_t* code = keywords_.Find(text_)) return *code;
    }
    return GIsDigit(first) || first == '+' || first == '-' || first == '.' ? ReadNumber() : kWord;
}

int32_t GTokenizer::ReadNumber() {
    isNegative_ = text_[0] == '-';
    integer_ = 0;
    fraction_ = 0;
    int32_t length = text_.GetLength();
    int32_t i = isNegative_ || text_[0] == '+';
    for (; i < length && GIsDigit(text_[i]); ++i) {
        bool fits = integer_ < INT64_MAX / 10;
        integer_ = fits ? 10 * integer_ + (text_[i] - '0') : INT64_MAX;
    }
    if (i == length) return kInteger;
    if (text_[i++] != '.') return kBadNumber;
    double unit = 1;
    for (; i < length && GIsDigit(text_[i]); ++i) {
        fraction_ = 10 * fraction_ + (text_[i] - '0');
        unit *= 10;
    }
    fraction_ = unit < 1e300 ? fraction_ / unit : 0;
    return i == length ? kReal : kBadNumber;
}

int32_t GTokenizer::GetInteger() const {
    return GToInt32(GetInteger64());
}
