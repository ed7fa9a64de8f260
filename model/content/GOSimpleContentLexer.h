#pragma once

#include "model/content/GOContentLexer.h"

// The lexer of PDF content. It never fails: what is no token becomes GOToken::Unknown, and every call takes at least
// one character until the data ends.
class GOSimpleContentLexer final : public GOContentLexer {
  public:
    explicit GOSimpleContentLexer(const GArray<GAStream>& streams);

    GOToken NextToken() override;
    int32_t GetInteger() const override;
    double GetReal() const override { return negative_ ? -magnitude_ : magnitude_; }
    const GBuffer& GetName() const override { return name_; }
    const GBuffer& GetString() const override { return string_; }
    bool IsHexString() const override { return hex_; }
    std::bitset<8> GetWarnings() const override { return warnings_; }

  private:
    GOToken ReadNumber(uint8_t first);
    GOToken ReadOperator(uint8_t first);
    GOToken ReadName();
    GOToken ReadString();
    GOToken ReadHexString();
    void ReadEscape();

    double magnitude_ = 0;
    bool negative_ = false;
    bool hex_ = false;
    GBuffer name_;
    GBuffer string_;
    std::bitset<8> warnings_;
};

void GOContentLexerRegisterMessages();
inline void GOContentLexerTerminate() {}
