#include "pdf/objects/bodies/GANativeScalars.h"

#include <charconv>
#include <cmath>

#include "foundation/GLimits.h"
#include "foundation/streams/GOutStream.h"
#include "foundation/text/GHexText.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/bodies/GAStorageCopier.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/document/GAStandardSecurityHandler.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"
#include "pdf/objects/walks/GAHashingStrategy.h"

namespace {

// Simple values hash without asking the strategy.
uint32_t HashSimple(GAObjectImp& value) {
    struct Unused : GAHashingStrategy {
        Unused() : GAHashingStrategy(0) {}
        int32_t Hash(const GAObject&) override { return 0; }
    } unused;
    return static_cast<uint32_t>(value.Hash(unused));
}

// The fewest digits that read as the same number, without an exponent.
GBuffer FormatExactly(double value) {
    char text[400];
    const char* const end = std::to_chars(text, std::end(text), value, std::chars_format::fixed).ptr;
    return GBuffer(text, static_cast<int32_t>(end - text));
}

template <class Make>
GAObject CloneSimple(GAObjectNativeImp& value, GACloneStrategy& strategy, const GADoc& target, Make make) {
    const GAObject source(&value);
    GAObject clone;
    if (strategy.FindCloneIn(target, source, clone)) return clone;
    clone = make(target.RequireObjectFactory(), value.GetStorage());
    if (value.IsIndirect()) strategy.AddClone(source, clone);
    return clone;
}

}  // namespace

GAObject GABoolNativeImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    return CloneSimple(*this, strategy, target, [this](auto& factory, auto s) { return factory.NewBool(value_, s); });
}

GAObject GABoolNativeImp::Copy(GAStorageCopier& copier, const GADoc& doc) {
    copier.Visit(*this);
    return doc.RequireObjectFactory().NewInlineBool(value_);
}

bool GABoolNativeImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentBool(GABool(this), other);
}

int32_t GABoolNativeImp::Hash(GAHashingStrategy& strategy) {
    return GABool(this).Hash(strategy);
}

void GABoolNativeImp::Flatten(GATokenStack& tokens) {
    GABool(this).Flatten(tokens);
}

void GABoolNativeImp::HashUpdate(GAHashAccumulator& accumulator) {
    accumulator.hash ^= HashSimple(*this);
}

int64_t GABoolNativeImp::WriteTo(GOutStream& out, GASaveTable*, const GAStandardSecurityHandler*) {
    return out.Write(value_ ? " true" : " false");
}

bool GANumberNativeImp::IsInteger() const {
    // As near as a sum of decimals comes to one.
    return std::fabs(value_ - std::trunc(value_)) <= 1e-10;
}

GAObject GANumberNativeImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    return CloneSimple(*this, strategy, target, [this](auto& factory, auto storage) {
        const GANumber clone = factory.NewNumber(value_, storage);
        static_cast<GANumberNativeImp*>(clone.GetImp()->AsNumber())->keepsDigits_ = keepsDigits_;
        return clone;
    });
}

GAObject GANumberNativeImp::Copy(GAStorageCopier& copier, const GADoc& doc) {
    copier.Visit(*this);
    return doc.RequireObjectFactory().NewInlineNumber(value_);
}

bool GANumberNativeImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentNumber(GANumber(this), other);
}

int32_t GANumberNativeImp::Hash(GAHashingStrategy& strategy) {
    return GANumber(this).Hash(strategy);
}

void GANumberNativeImp::Flatten(GATokenStack& tokens) {
    GANumber(this).Flatten(tokens);
}

void GANumberNativeImp::HashUpdate(GAHashAccumulator& accumulator) {
    accumulator.hash ^= HashSimple(*this);
}

int64_t GANumberNativeImp::WriteTo(GOutStream& out, GASaveTable*, const GAStandardSecurityHandler*) {
    GBuffer text(IsIndirect() ? "\r" : " ");
    // PDF has no text for infinity and for what isn't a number.
    if (!std::isfinite(value_)) {
        text += "0";
    } else if (std::fabs(value_) >= 0x1p63) {
        // Without a point, readers would take it for an integer, which can't be so large.
        text += FormatExactly(value_) + ".0";
    } else if (keepsDigits_ && value_ != std::trunc(value_)) {
        text += FormatExactly(value_);
    } else {
        text += IsInteger() ? GBuffer(static_cast<int64_t>(value_)) : GBuffer(value_);
    }
    return out.Write(text);
}

GAObject GANameNativeImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    return CloneSimple(*this, strategy, target, [this](auto& factory, auto s) { return factory.NewName(key_, s); });
}

GAObject GANameNativeImp::Copy(GAStorageCopier& copier, const GADoc& doc) {
    copier.Visit(*this);
    return doc.RequireObjectFactory().NewInlineName(key_);
}

bool GANameNativeImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentName(GAName(this), other);
}

int32_t GANameNativeImp::Hash(GAHashingStrategy& strategy) {
    return GAName(this).Hash(strategy);
}

void GANameNativeImp::Flatten(GATokenStack& tokens) {
    GAName(this).Flatten(tokens);
}

void GANameNativeImp::HashUpdate(GAHashAccumulator& accumulator) {
    accumulator.hash ^= HashSimple(*this);
}

int64_t GANameNativeImp::WriteTo(GOutStream& out, GASaveTable*, const GAStandardSecurityHandler*) {
    GBuffer name;
    GAName::Escape(key_.GetBuffer(), name);
    return out.Write(" /") + out.Write(name);
}

void GAStringNativeImp::SetHex(bool hex) {
    hex_ = hex;
    MarkDirty();
}

GAObject GAStringNativeImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    return CloneSimple(*this, strategy, target, [this](auto& factory, auto storage) {
        GAString clone = factory.NewString(bytes_, storage);
        clone.GetImp()->AsString()->SetHex(hex_);
        return clone;
    });
}

GAObject GAStringNativeImp::Copy(GAStorageCopier& copier, const GADoc& doc) {
    copier.Visit(*this);
    GAString copy = doc.RequireObjectFactory().NewInlineString(bytes_);
    copy.GetImp()->AsString()->SetHex(hex_);
    return copy;
}

bool GAStringNativeImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentString(GAString(this), other);
}

int32_t GAStringNativeImp::Hash(GAHashingStrategy& strategy) {
    return GAString(this).Hash(strategy);
}

void GAStringNativeImp::Flatten(GATokenStack& tokens) {
    GAString(this).Flatten(tokens);
}

void GAStringNativeImp::Decrypt(const GAStandardSecurityHandler& handler) {
    handler.DecryptString(bytes_, static_cast<int32_t>(GetID().GetNumber()), GetID().generation);
}

void GAStringNativeImp::HashUpdate(GAHashAccumulator& accumulator) {
    accumulator.hash ^= HashSimple(*this);
}

int64_t GAStringNativeImp::WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) {
    GBuffer bytes = bytes_;
    // A string in no indirect object belongs to the trailer, which is never encrypted.
    if (const GAObjectID id = GASaveTable::GetNewID(numbers, GetID()); encryption && id.GetNumber() != 0)
        encryption->EncryptString(bytes, static_cast<int32_t>(id.GetNumber()), id.generation);
    const bool isHex = hex_ && bytes.GetLength() <= kMaxHexStringLength;
    GBuffer text(isHex ? " <" : " (");
    if (isHex) {
        GHexEncodeText(bytes, text);
    } else {
        for (const char c : bytes.GetView()) {
            if (c == '(' || c == ')' || c == '\\' || c == '\r') text.AppendByte('\\');
            text.AppendByte(static_cast<uint8_t>(c == '\r' ? 'r' : c));
        }
    }
    text.AppendByte(isHex ? '>' : ')');
    return out.Write(text);
}
