#include "pdf/objects/walks/GAVisitor.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GNumberText.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"

void GAVisitor::VisitObject(const GAObject&) {}
void GAVisitor::VisitNull(const GANull& null) {
    VisitObject(null);
}
void GAVisitor::VisitBool(const GABool& value) {
    VisitObject(value);
}
void GAVisitor::VisitNumber(const GANumber& number) {
    VisitObject(number);
}
void GAVisitor::VisitName(const GAName& name) {
    VisitObject(name);
}
void GAVisitor::VisitString(const GAString& string) {
    VisitObject(string);
}
void GAVisitor::VisitArray(const GAArray& array) {
    VisitObject(array);
}
void GAVisitor::VisitDict(const GADict& dict) {
    VisitObject(dict);
}
void GAVisitor::VisitStream(const GAStream& stream) {
    VisitObject(stream);
}
void GAVisitor::VisitDoc(const GADoc& doc) {
    VisitObject(doc.GetObject());
}
void GAVisitor::VisitKey(GNameKey) {}
void GAVisitor::VisitIndex(int32_t) {}
void GAVisitor::VisitArrayEnd(const GAArray&) {}
void GAVisitor::VisitDictEnd(const GADict&) {}
void GAVisitor::VisitStreamEnd(const GAStream&) {}

namespace {

// A scalar or the begin of a container.
void VisitValue(GAVisitor& visitor, const GAObject& object) {
    switch (object.GetType()) {
        case GAType::Null:
            return visitor.VisitNull(object.ToNull());
        case GAType::Bool:
            return visitor.VisitBool(object.ToBool());
        case GAType::Number:
            return visitor.VisitNumber(object.ToNumber());
        case GAType::Name:
            return visitor.VisitName(object.ToName());
        case GAType::String:
            return visitor.VisitString(object.ToString());
        case GAType::Array:
            return visitor.VisitArray(object.ToArray());
        case GAType::Dict:
            return visitor.VisitDict(object.ToDict());
        case GAType::Stream:
            return visitor.VisitStream(object.ToStream());
        case GAType::Doc:
        case GAType::Reference:
            return;
    }
}

void TakeStep(const GAToken& token, GATokenStack& tokens, GAVisitor& visitor, GAProcessingStrategy& strategy) {
    const GAObject& object = token.object;
    switch (token.kind) {
        case GAToken::Kind::Value:
        case GAToken::Kind::ArrayBegin:
        case GAToken::Kind::DictBegin:
        case GAToken::Kind::StreamBegin:
            strategy.MarkVisited(object);
            return VisitValue(visitor, object);
        case GAToken::Kind::ArrayEnd:
            return visitor.VisitArrayEnd(object.ToArray());
        case GAToken::Kind::DictEnd:
            return visitor.VisitDictEnd(object.ToDict());
        case GAToken::Kind::StreamEnd:
            return visitor.VisitStreamEnd(object.ToStream());
        case GAToken::Kind::Enter:
            if (strategy.IsVisited(object) || !strategy.ShouldProcess(object)) return;
            break;
        case GAToken::Kind::Entry:
            if (strategy.IsVisited(object) || !strategy.ShouldProcessEntry(token.key, object)) return;
            visitor.VisitKey(token.key);
            break;
        case GAToken::Kind::Element:
            if (strategy.IsVisited(object) || !strategy.ShouldProcess(object)) return;
            visitor.VisitIndex(token.index);
            break;
    }
    object.GetImp()->Flatten(tokens);
}

}  // namespace

void GAObject::Accept(GAVisitor& visitor, GAProcessingStrategy& strategy) const {
    GATokenStack tokens;
    RequireImp().Flatten(tokens);
    while (!tokens.empty()) {
        GAToken token = std::move(tokens.back());
        tokens.pop_back();
        TakeStep(token, tokens, visitor, strategy);
    }
}

void GAInlineGenerator::VisitNull(const GANull&) {
    out_.AppendCString("null\n");
}
void GAInlineGenerator::VisitBool(const GABool& value) {
    out_.AppendCString(value.Get() ? "true\n" : "false\n");
}

void GAInlineGenerator::VisitNumber(const GANumber& number) {
    GBuffer text;
    GFormatPDFReal(number.GetReal(), text, false);
    out_ += text;
    out_.AppendByte('\n');
}

void GAInlineGenerator::VisitName(const GAName& name) {
    GBuffer text;
    GAName::Escape(name.GetName(), text);
    out_.AppendByte('/');
    out_ += text;
    out_.AppendByte('\n');
}

void GAInlineGenerator::VisitString(const GAString& string) {
    if (string.IsHex()) {
        out_.AppendByte('<');
        for (char byte : string.PeekBytes().GetView()) {
            out_.AppendByte("0123456789abcdef"[static_cast<uint8_t>(byte) >> 4]);
            out_.AppendByte("0123456789abcdef"[byte & 15]);
        }
        return out_.AppendByte('>');
    }
    out_.AppendByte('(');
    for (char byte : string.PeekBytes().GetView()) {
        // Readers turn a bare CR into a line feed.
        if (byte == '(' || byte == ')' || byte == '\\' || byte == '\r') out_.AppendByte('\\');
        out_.AppendByte(byte == '\r' ? 'r' : byte);
    }
    out_.AppendCString(")\n");
}

void GAInlineGenerator::VisitKey(GNameKey key) {
    GBuffer text;
    GAName::Escape(key.GetBuffer(), text);
    out_.AppendByte('/');
    out_ += text;
    out_.AppendByte(' ');
}

void GAInlineGenerator::VisitArray(const GAArray&) {
    out_.AppendCString("[ ");
}
void GAInlineGenerator::VisitArrayEnd(const GAArray&) {
    out_.AppendCString("]\n");
}
void GAInlineGenerator::VisitDict(const GADict&) {
    out_.AppendCString("<< ");
}
void GAInlineGenerator::VisitDictEnd(const GADict&) {
    out_.AppendCString(">>\n");
}
void GAInlineGenerator::VisitStream(const GAStream&) {}
