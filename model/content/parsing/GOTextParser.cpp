#include "model/content/parsing/GOTextParser.h"

#include <utility>

#include "model/content/clips/GOClipText.h"
#include "model/content/clips/GOTextClippingGroup.h"
#include "model/content/elements/GOContent.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/content/text/GOText.h"
#include "model/content/text/GOTextIterator.h"
#include "model/document/errors/GOException.h"

namespace {

GMatrix GetMatrixAfter(const GOTextBase& text) {
    GOTextIterator glyph(text);
    while (glyph.Next()) continue;
    return glyph.GetTextMatrix();
}

}  // namespace

GOSimpleTextParser::GOSimpleTextParser(GOContentParser& parser, GOContentLexer& lexer)
    : parser_(parser), lexer_(lexer) {}

GOSimpleTextParser::~GOSimpleTextParser() = default;

bool GOSimpleTextParser::HandleToken(GOToken token) {
    switch (token) {
        case GOToken::String:
            parser_.PushString(lexer_.GetString());
            return true;
        case GOToken::Real:
            parser_.PushNumber(lexer_.GetReal());
            return true;
        case GOToken::Integer:
            parser_.PushNumber(lexer_.GetInteger());
            return true;
        case GOToken::Tj:
            ShowString();
            return true;
        case GOToken::TJ:
            ShowArray();
            return true;
        case GOToken::BT:
            BeginTextObject();
            return true;
        case GOToken::ET:
            EndTextObject();
            return false;
        case GOToken::Td:
            MoveLine();
            return true;
        case GOToken::TD:
            parser_.RequireOperands(2, 0);
            FlushText();
            MoveLine();
            parser_.GetGraphicsState().SetLeading(-lastMove_.y);
            return true;
        case GOToken::Tm:
            SetMatrix();
            return true;
        case GOToken::TStar:
            NextLine();
            return true;
        case GOToken::Quote:
            NextLine();
            ShowString();
            return true;
        case GOToken::DoubleQuote:
            ShowStringWithSpacing();
            return true;
        default:
            FlushText();
            return false;
    }
}

// Content may begin a text object without having ended the last one.
void GOSimpleTextParser::BeginTextObject() {
    EndTextObject();
    textObjectID_ = parser_.GetContent().NextID();
    SetLineMatrix(GMatrix());
}

void GOSimpleTextParser::ResumeTextObject() {
    textObjectID_ = parser_.GetContent().NextID();
}

void GOSimpleTextParser::EndTextObject() {
    FlushText();
    endOf_ = nullptr;
    const GSharedObject<GOTextClippingGroup> clips = std::exchange(clips_, nullptr);
    if (!clips) return;
    parser_.AddTextClip(clips->GetCount() == 1 ? clips->GetAt(0) : clips.Get());
}

void GOSimpleTextParser::SetLineMatrix(const GMatrix& matrix) {
    lineMatrix_ = matrix;
    textMatrix_ = matrix;
    endOf_ = nullptr;
    pendingAdjustment_ = 0;
}

void GOSimpleTextParser::MoveLine() {
    parser_.RequireOperands(2, 0);
    FlushText();
    lastMove_.y = parser_.PopNumber();
    lastMove_.x = parser_.PopNumber();
    SetLineMatrix(GMatrix{1, 0, 0, 1, lastMove_.x, lastMove_.y} * lineMatrix_);
}

void GOSimpleTextParser::NextLine() {
    FlushText();
    SetLineMatrix(GMatrix{1, 0, 0, 1, 0, -parser_.GetGraphicsState().GetLeading()} * lineMatrix_);
}

void GOSimpleTextParser::SetMatrix() {
    parser_.RequireOperands(6, 0);
    FlushText();
    GMatrix matrix;
    for (double* number : {&matrix.f, &matrix.e, &matrix.d, &matrix.c, &matrix.b, &matrix.a}) {
        *number = parser_.PopNumber();
    }
    SetLineMatrix(matrix);
}

void GOSimpleTextParser::ShowString() {
    parser_.RequireOperands(0, 1);
    AddRun(parser_.PopString());
}

void GOSimpleTextParser::ShowStringWithSpacing() {
    parser_.RequireOperands(2, 1);
    FlushText();
    const GBuffer string = parser_.PopString();
    GOGraphicsState& state = parser_.GetGraphicsState();
    state.SetCharSpacing(parser_.PopNumber());
    state.SetWordSpacing(parser_.PopNumber());
    NextLine();
    AddRun(string);
}

// A string without brackets is shown all the same.
void GOSimpleTextParser::ShowArray() {
    if (!parser_.GetGraphicsState().GetFont()) throw GOSimpleException(kGONoFontSet);
    if (!parser_.HasArrayOnTop()) return ShowString();
    GOOperandArray array;
    parser_.PopArray(array);
    for (auto element = array.elements.rbegin(); element != array.elements.rend(); ++element) {
        if (element->isString) {
            AddRun(element->string);
        } else {
            pendingAdjustment_ += element->number;
        }
    }
}

void GOSimpleTextParser::AddRun(const GBuffer& bytes) {
    if (!text_) {
        text_ = std::make_unique<GOText>();
        text_->SetTextMatrix(GetTextMatrix());
    }
    if (pendingAdjustment_ != 0) text_->AddAdjustment(std::exchange(pendingAdjustment_, 0));
    text_->GetRunRef(text_->GetRunCount()) = bytes;

    const GOGraphicsState& state = parser_.GetGraphicsState();
    parser_.ReportColorUse((state.IsTextFilled() ? 1 : 0) | (state.IsTextStroked() ? 2 : 0));
}

const GMatrix& GOSimpleTextParser::GetTextMatrix() {
    if (endOf_) textMatrix_ = GetMatrixAfter(*std::exchange(endOf_, nullptr));
    return textMatrix_;
}

// An adjustment that no string has followed yet belongs to this text: the next one may have another size.
void GOSimpleTextParser::FlushText() {
    if (!text_ && pendingAdjustment_ == 0) return;
    const bool hasRuns = text_ != nullptr;
    if (!hasRuns) {
        text_ = std::make_unique<GOText>();
        text_->SetTextMatrix(GetTextMatrix());
    }
    if (pendingAdjustment_ != 0) text_->AddAdjustment(std::exchange(pendingAdjustment_, 0));
    text_->SetGraphicsState(parser_.GetGraphicsState());
    if (hasRuns) {
        AddText();
    } else {
        textMatrix_ = GetMatrixAfter(*text_);
    }
    text_.reset();
}

void GOSimpleTextParser::AddText() {
    const GOGraphicsState& state = parser_.GetGraphicsState();
    const bool clips = parser_.IsTextClipping();
    const bool painted = !clips || state.IsTextFilled() || state.IsTextStroked();
    if (parser_.IsStreamingTarget()) {
        textMatrix_ = GetMatrixAfter(*text_);
    } else {
        endOf_ = text_.get();
    }
    if (clips) {
        const GOClipText& clip = AddClipText(*text_);
        if (endOf_) endOf_ = &clip;
    }
    if (!painted) return;
    text_->SetTextObjectID(textObjectID_);
    parser_.AddObject(std::move(text_));
}

GOClipText& GOSimpleTextParser::AddClipText(const GOText& text) {
    auto clip = GMakeShared<GOClipText>(text);
    clip->SetMatrixState(parser_.GetGraphicsState().GetMatrixState());
    parser_.ApplyMarkedContent(*clip);
    if (!clips_) clips_ = GMakeShared<GOTextClippingGroup>();
    clips_->Append(clip.Get());
    return *clip;
}
