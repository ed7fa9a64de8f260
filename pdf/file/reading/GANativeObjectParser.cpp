#include "pdf/file/reading/GANativeObjectParser.h"

#include <vector>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GExceptionContext.h"
#include "foundation/messages/GLocalizedString.h"
#include "foundation/streams/GInStream.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GAArrayNativeImp.h"
#include "pdf/objects/bodies/GADictNativeImp.h"
#include "pdf/objects/bodies/GANativeIndirectReference.h"
#include "pdf/objects/bodies/GANativeScalars.h"
#include "pdf/objects/bodies/GANullNativeImp.h"
#include "pdf/objects/bodies/GAStreamNativeImp.h"

namespace {

constexpr int64_t kTokensPaidAtOnce = 16384;

[[noreturn]] void ThrowSyntaxError() {
    throw GASimpleException(kGAErrorParser);
}

GAObjectID MakeID(int64_t number, int64_t generation) {
    return {static_cast<uint32_t>(number) & GAObjectID::kNumberMask, static_cast<uint16_t>(generation)};
}

class MessageContext : public GExceptionContext {
  public:
    explicit MessageContext(GLocalizedString message) : message_(std::move(message)) {}
    GLocalizedString GetMessage() const override { return message_; }

  private:
    GLocalizedString message_;
};

}  // namespace

GASimpleException GAMakeParserError(int32_t context, std::initializer_list<int64_t> arguments) {
    GLocalizedString message(context);
    for (const int64_t argument : arguments) message.AddArgument(GString(argument));
    const GExceptionContextScope scope(std::make_unique<MessageContext>(message));
    return GASimpleException(kGAErrorParser);
}

// An array or dictionary whose end hasn't come yet.
struct GANativeObjectParser::Level {
    Value container;
    GAArrayNativeImp* array = nullptr;
    GADictNativeImp* dict = nullptr;
    // Of the entry whose value comes next; unset when a key or the end does.
    GNameKey key;

    explicit Level(GASyntaxToken begin) {
        if (begin == GASyntaxToken::BeginArray) {
            container = array = new GAArrayNativeImp;
        } else {
            container = dict = new GADictNativeImp;
        }
    }
    bool WantsKey() const { return dict && !key; }
    bool EndsWith(GASyntaxToken token) const {
        return token == (array ? GASyntaxToken::EndArray : GASyntaxToken::EndDict);
    }
    void Add(Value value) {
        if (array) return array->AppendParsed(std::move(value));
        dict->PutParsed(key, std::move(value));
        key = GNameKey();
    }
};

GSharedObject<GAObjectNativeImp> GANativeObjectParser::Parse() {
    Value value = ParseValue();
    if (value->GetType() == GAType::Dict && scanner_.TakeStreamKeyword()) value = ParseStream(value);
    if (!header_.IsDirect() && !value->AsReference()) value->SetIdWord(header_);
    return value;
}

GSharedObject<GAObjectNativeImp> GANativeObjectParser::ParseDirect() {
    Value value = ParseValue();
    if (!header_.IsDirect()) ThrowSyntaxError();
    return value;
}

GASyntaxToken GANativeObjectParser::Next() {
    if (!pending_) return scanner_.Next();
    const GASyntaxToken token = *pending_;
    pending_.reset();
    return token;
}

GANativeObjectParser::Value GANativeObjectParser::ParseValue() {
    std::vector<Level> levels;
    for (int64_t count = 1;; ++count) {
        // The values of a huge object are paid while they come, and for the memory that they take.
        if (count % kTokensPaidAtOnce == 0) GWorkBudget::SpendContentObjects(kTokensPaidAtOnce);
        const GASyntaxToken token = Next();
        Value value;
        if (!levels.empty() && levels.back().EndsWith(token) && !levels.back().key) {
            value = std::move(levels.back().container);
            levels.pop_back();
        } else if (!levels.empty() && levels.back().WantsKey()) {
            if (token == GASyntaxToken::Name) {
                levels.back().key = GNameKey(scanner_.GetBytes());
            } else if (token != GASyntaxToken::Error || !scanner_.SkipStrayWord()) {
                ThrowSyntaxError();
            }
            continue;
        } else if (token == GASyntaxToken::BeginArray || token == GASyntaxToken::BeginDict) {
            if (levels.size() == kMaxNestedObjects) ThrowSyntaxError();
            levels.emplace_back(token);
            continue;
        } else if (token == GASyntaxToken::Integer) {
            value = ParseInteger(levels.empty());
            if (!value) continue;
        } else {
            value = ParseSimple(token);
        }
        if (levels.empty()) {
            GWorkBudget::SpendOperations(count % kTokensPaidAtOnce);
            return value;
        }
        levels.back().Add(std::move(value));
    }
}

GANativeObjectParser::Value GANativeObjectParser::ParseInteger(bool mayBeHeader) {
    const int64_t number = scanner_.GetInteger();
    if (scanner_.IsAtDigit()) {
        const GASyntaxToken next = scanner_.Next();
        if (next == GASyntaxToken::Reference)
            return new GANativeIndirectReference(MakeID(number, scanner_.GetInteger()), fromFile_);
        if (next == GASyntaxToken::ObjectHeader) {
            if (!mayBeHeader) ThrowSyntaxError();
            if (header_.IsDirect()) header_ = MakeID(number, scanner_.GetInteger());
            wasEmpty_ = scanner_.TakeEndKeyword();
            if (wasEmpty_) ThrowSyntaxError();
            return {};
        }
        pending_ = next;
    }
    return new GANumberNativeImp(static_cast<double>(number));
}

GANativeObjectParser::Value GANativeObjectParser::ParseSimple(GASyntaxToken token) {
    switch (token) {
        case GASyntaxToken::Real:
            return new GANumberNativeImp(scanner_.GetReal());
        case GASyntaxToken::Name:
            return new GANameNativeImp(GNameKey(scanner_.GetBytes()));
        case GASyntaxToken::HexString:
            return new GAStringNativeImp(scanner_.GetBytes(), true);
        case GASyntaxToken::String:
            return new GAStringNativeImp(scanner_.GetBytes(), false);
        case GASyntaxToken::True:
        case GASyntaxToken::False:
            return new GABoolNativeImp(token == GASyntaxToken::True);
        case GASyntaxToken::Null:
            return GANullNativeImp::GetShared()->AsNative();
        default:
            ThrowSyntaxError();
    }
}

GANativeObjectParser::Value GANativeObjectParser::ParseStream(const Value& dict) {
    std::unique_ptr<GInStream> data = input_.Clone();
    if (!data) ThrowSyntaxError();
    const GADict handle(dict->AsDict());
    return new GAStreamNativeImp(
        handle, std::make_unique<GPartialInStream>(std::move(data), scanner_.GetPosition(), int64_t{-1}), fromFile_);
}
