#pragma once

#include "model/content/parsing/GOContentLexer.h"

// The lexer of PDF content. It never fails: what is no token becomes GOToken::Unknown, and every call takes at least
// one character until the data ends.
class GOSimpleContentLexer final : public GOContentLexer {
  public:
    explicit GOSimpleContentLexer(const GArray<GAStream>& streams) : GOContentLexer(streams) {}

    GOToken NextToken() override;
    int32_t GetInteger() const override { return static_cast<int32_t>(negative_ ? -magnitude_ : magnitude_); }
    double GetReal() const override { return negative_ ? -magnitude_ : magnitude_; }
    const GBuffer& GetName() const override { return name_; }
    const GBuffer& GetString() const override { return string_; }
    bool IsHexString() const override { return hex_; }
    std::bitset<8> GetWarnings() const override { return warnings_; }

  private:
    void SkipComment();
    GOToken ReadNumber();
    void ReadFraction();
    GOToken ReadKeyword();
    GOToken ReadAngle();
    GOToken ReadName();
    void ReadNameEscape();
    GOToken ReadString();
    void ReadStringEscape();
    GOToken ReadHexString();
    GOToken SkipUnknown();
    void ReportUnterminatedString();

    double magnitude_ = 0;
    bool negative_ = false;
    bool hex_ = false;
    GBuffer name_;
    GBuffer string_;
    std::bitset<8> warnings_;
};

void GOContentLexerRegisterMessages();
inline void GOContentLexerTerminate() {}
