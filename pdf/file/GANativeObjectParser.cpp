#include "pdf/file/GANativeObjectParser.h"

#include <vector>

#include "foundation/GGuards.h"
#include "foundation/GInStream.h"
#include "pdf/objects/GAArrayNativeImp.h"
#include "pdf/objects/GADictNativeImp.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/GANativeIndirectReference.h"
#include "pdf/objects/GANativeScalars.h"
#include "pdf/objects/GANullNativeImp.h"
#include "pdf/objects/GAStreamNativeImp.h"

namespace {

constexpr int32_t kMaxHexStringLength = 65535;

[[noreturn]] void ThrowSyntaxError() {
    throw GASimpleException(1000110);
}

GAObjectID MakeID(int64_t number, int64_t generation) {
    return {static_cast<uint32_t>(number) & GAObjectID::kNumberMask, static_cast<uint16_t>(generation)};
}

}  // namespace

// An array or dictionary whose end hasn't come yet.
struct GANativeObjectParser::Level {
    Value container;
    GAArrayNativeImp* array = nullptr;
    GADictNativeImp* dict = nullptr;
    // Of the entry whose value comes next; unset when a key or the end does.
    GNameKey key;

    explicit Level(GAToken begin) {
        if (begin == GAToken::BeginArray) {
            container = array = new GAArrayNativeImp;
        } else {
            container = dict = new GADictNativeImp;
        }
    }
    bool WantsKey() const { return dict && !key; }
    bool EndsWith(GAToken token) const { return token == (array ? GAToken::EndArray : GAToken::EndDict); }
    void Add(Value value) {
        if (array) return array->AppendParsed(std::move(value));
        dict->PutParsed(key, std::move(value));
        key = GNameKey();
    }
};

GSharedObject<GAObjectNativeImp> GANativeObjectParser::Parse() {
    Value value = ParseValue();
    if (value->GetType() == GAType::Dict && _scanner.TakeStreamKeyword()) value = ParseStream(value);
    if (!_header.IsDirect() && !value->AsReference()) value->SetIdWord(_header);
    return value;
}

GSharedObject<GAObjectNativeImp> GANativeObjectParser::ParseDirect() {
    Value value = ParseValue();
    if (!_header.IsDirect()) ThrowSyntaxError();
    return value;
}

GAToken GANativeObjectParser::Next() {
    if (!_pending) return _scanner.Next();
    const GAToken token = *_pending;
    _pending.reset();
    return token;
}

GANativeObjectParser::Value GANativeObjectParser::ParseValue() {
    std::vector<Level> levels;
    for (int64_t count = 1;; ++count) {
        const GAToken token = Next();
        Value value;
        if (!levels.empty() && levels.back().EndsWith(token) && !levels.back().key) {
            value = std::move(levels.back().container);
            levels.pop_back();
        } else if (!levels.empty() && levels.back().WantsKey()) {
            if (token == GAToken::Name) {
                levels.back().key = GNameKey(_scanner.GetBytes());
            } else if (token != GAToken::Error || !_scanner.SkipStrayWord()) {
                ThrowSyntaxError();
            }
            continue;
        } else if (token == GAToken::BeginArray || token == GAToken::BeginDict) {
            if (levels.size() == kMaxNestedObjects) ThrowSyntaxError();
            levels.emplace_back(token);
            continue;
        } else if (token == GAToken::Integer) {
            value = ParseInteger(levels.empty());
            if (!value) continue;
        } else {
            value = ParseSimple(token);
        }
        if (levels.empty()) {
            GWorkBudget::SpendOperations(count);
            return value;
        }
        levels.back().Add(std::move(value));
    }
}

GANativeObjectParser::Value GANativeObjectParser::ParseInteger(bool mayBeHeader) {
    const int64_t number = _scanner.GetInteger();
    if (_scanner.IsAtDigit()) {
        const GAToken next = _scanner.Next();
        if (next == GAToken::Reference) return new GANativeIndirectReference(MakeID(number, _scanner.GetInteger()));
        if (next == GAToken::ObjectHeader) {
            if (!mayBeHeader) ThrowSyntaxError();
            if (_header.IsDirect()) _header = MakeID(number, _scanner.GetInteger());
            return {};
        }
        _pending = next;
    }
    return new GANumberNativeImp(static_cast<double>(number));
}

GANativeObjectParser::Value GANativeObjectParser::ParseSimple(GAToken token) {
    switch (token) {
        case GAToken::Real:
            return new GANumberNativeImp(_scanner.GetReal());
        case GAToken::Name:
            return new GANameNativeImp(GNameKey(_scanner.GetBytes()));
        case GAToken::HexString:
            if (_scanner.GetBytes().GetLength() > kMaxHexStringLength) ThrowSyntaxError();
            return new GAStringNativeImp(_scanner.GetBytes(), true);
        case GAToken::String:
            return new GAStringNativeImp(_scanner.GetBytes(), false);
        case GAToken::True:
        case GAToken::False:
            return new GABoolNativeImp(token == GAToken::True);
        case GAToken::Null:
            return GANullNativeImp::GetShared()->AsNative();
        default:
            ThrowSyntaxError();
    }
}

GANativeObjectParser::Value GANativeObjectParser::ParseStream(const Value& dict) {
    std::unique_ptr<GInStream> data = _input.Clone();
    if (!data) ThrowSyntaxError();
    const GADict handle(dict->AsDict());
    return new GAStreamNativeImp(
        handle, std::make_unique<GPartialInStream>(std::move(data), _scanner.GetPosition(), int64_t{-1}));
}
