#include "model/content/parsing/GOContentParser.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/signals/GProgress.h"
#include "model/content/clips/GOClipPath.h"
#include "model/content/clips/GOTextClippingGroup.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "model/content/elements/GOMark.h"
#include "model/content/elements/GOUnknownObject.h"
#include "model/content/forms/GOForm.h"
#include "model/content/parsing/GOContentOperators.h"
#include "model/content/parsing/GOSimpleContentLexer.h"
#include "model/content/parsing/GOTextParser.h"
#include "model/content/paths/GOPath.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/document/errors/GOException.h"
#include "model/document/resources/GOPropertiesResource.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/objects/document/GAModifiedStateGuard.h"
#include "pdf/objects/values/GAValues.h"

// So often may the installed progress callback cancel a parse.
static constexpr int32_t kObjectsPerProgressStep = 1001;
// More saved states than any printer promises to hold.
static constexpr size_t kSavedStatesWithoutWarning = 28;

// What a parse changes around itself until it ends, in whatever way.
class GOContentParser::Session {
  public:
    explicit Session(GOContentParser& parser)
        : parser_(parser), scope_(*parser.content_), unmodified_(parser.resources_->GetDocument()) {
        parser_.content_->SuspendChangeTracking();
        parser_.content_->SetComplete(false);
    }
    ~Session() {
        GOContainer* owner = parser_.content_->GetOwner();
        if (owner && owner->GetClassMask().Intersects(GOType::Form)) {
            static_cast<GOForm*>(owner)->SetInheritedColors(parser_.inheritedColors_);
        }
        parser_.content_->ResumeChangeTracking();
    }

  private:
    GOContentParser& parser_;
    GOProcessingScope scope_;
    const GAModifiedStateGuard unmodified_;
};

GOContentParser::GOContentParser() : initialState_(*GOGraphicsState::GetDefault()) {}
GOContentParser::~GOContentParser() = default;

GOContentParser::Level::Level(const GOGraphicsState& initial) : state(initial) {}

void GOContentParser::Parse(const GArray<GAStream>& streams, GOResourceManager& resources, GOContent& content) try {
    resources_ = &resources;
    content_ = &content;
    streaming_ = content.IsKindOf(GOType::ProcessOnceContent);
    defaults_ = GODefaultColorSpaces(resources);
    const Session session(*this);

    if (GOContainer* owner = content.GetOwner()) owner->GetInitialGraphicsState(initialState_);
    levels_.emplace_back(initialState_);
    marks_.push_back({new GOMarkedContentState()});

    GOSimpleContentLexer lexer(streams);
    lexer_ = &lexer;
    struct KeepWarnings {
        GOContent& content;
        const GOContentLexer& lexer;
        ~KeepWarnings() {
            for (uint32_t code = 0; code < 8; ++code) {
                if (lexer.GetWarnings()[code]) content.AddWarning(code);
            }
        }
    } keepWarnings{content, lexer};
    GOSimpleTextParser text(*this, lexer);
    ReadTokens(text);
    if (failure_) std::rethrow_exception(failure_);
    content.SetComplete(!lexer.GetDamage() && !wasStateLost_);
    content.SetFailure(lexer.GetDamage());
} catch (const GException&) {
    content.SetFailure(std::current_exception());
    throw;
}

static bool BeginsText(GOToken token) {
    switch (token) {
        case GOToken::BT:
        case GOToken::TStar:
        case GOToken::Td:
        case GOToken::TD:
        case GOToken::Tj:
        case GOToken::TJ:
        case GOToken::Tm:
        case GOToken::Quote:
        case GOToken::DoubleQuote:
            return true;
        default:
            return false;
    }
}

// Some producers leave the BT out, and content may end without an ET. An array goes to the operands as a whole, in text
// objects too.
void GOContentParser::ReadTokens(GOTextParser& text) {
    for (GOToken token = lexer_->NextToken(); token != GOToken::End; token = lexer_->NextToken()) {
        try {
            if (!inText_ && BeginsText(token)) {
                inText_ = true;
                if (token != GOToken::BT) text.ResumeTextObject();
            }
            if (inText_ && token != GOToken::ArrayStart && text.HandleToken(token)) continue;
            HandleToken(token);
        } catch (const GAException&) {
            PassOver(std::current_exception());
        }
    }
    if (inText_) text.HandleToken(GOToken::ET);
}

void GOContentParser::PassOver(std::exception_ptr failure) {
    if (!failure_) failure_ = failure;
    operands_.Clear();
    pendingDict_ = {};
    if (++failures_ > kMaxFailedOperators) std::rethrow_exception(failure_);
}

void GOContentParser::HandleToken(GOToken token) {
    switch (token) {
        case GOToken::Integer:
            return PushNumber(lexer_->GetInteger());
        case GOToken::Real:
            return PushNumber(lexer_->GetReal());
        case GOToken::Name:
            return PushString(lexer_->GetName());
        case GOToken::String:
            return PushString(lexer_->GetString());
        case GOToken::ArrayStart:
            return ReadOperandArray();
        case GOToken::DictStart:
            pendingDict_ = GADict(resources_->GetDocument(), GAStorage::Inline);
            return ReadDictionary(pendingDict_);
        default:
            GWorkBudget::SpendOperations();
            if (const GOContentOperators::Operator execute = GOContentOperators::Find(token)) {
                execute(*this);
            } else {
                HandleUnknown();
            }
            operands_.EndOperator();
    }
}

void GOContentParser::ReadOperandArray() {
    operands_.PushArrayStart();
    for (;;) {
        switch (lexer_->NextToken()) {
            case GOToken::Integer:
                PushNumber(lexer_->GetInteger());
                break;
            case GOToken::Real:
                PushNumber(lexer_->GetReal());
                break;
            case GOToken::String:
                PushString(lexer_->GetString());
                break;
            case GOToken::ArrayEnd:
                return operands_.PushArrayEnd();
            default:
                throw GOSimpleException(kGOUnterminatedArray);
        }
    }
}

// A key without a value isn't entered.
void GOContentParser::ReadDictionary(const GADict& dict) {
    for (;;) {
        GOToken token = lexer_->NextToken();
        if (token == GOToken::DictEnd) return;
        if (token == GOToken::End) throw GOSimpleException(kGOBadInlineDictionary);
        const GNameKey key(lexer_->GetName());
        token = lexer_->NextToken();
        if (token == GOToken::DictEnd) return;
        if (token == GOToken::End) throw GOSimpleException(kGOBadInlineDictionary);
        if (const GAObject value = ReadValue(token); value.IsSet() && !value.IsNull()) dict.Put(key, value);
    }
}

void GOContentParser::ReadArray(const GAArray& array) {
    for (;;) {
        const GOToken token = lexer_->NextToken();
        if (token == GOToken::ArrayEnd) return;
        if (token == GOToken::End) throw GOSimpleException(kGOBadInlineArray);
        if (const GAObject value = ReadValue(token); value.IsSet()) array.Append(value);
    }
}

GAObject GOContentParser::ReadValue(GOToken token) {
    const GADoc doc = resources_->GetDocument();
    const GDepthGuard guard(nesting_, kMaxNestedObjects);
    switch (token) {
        case GOToken::Name:
            return GAName(doc, lexer_->GetName(), GAStorage::Inline);
        case GOToken::String: {
            const GAString string(doc, lexer_->GetString(), GAStorage::Inline);
            string.SetHex(lexer_->IsHexString());
            return string;
        }
        case GOToken::Integer:
            return GANumber(doc, lexer_->GetInteger(), GAStorage::Inline);
        case GOToken::Real:
            return GANumber(doc, lexer_->GetReal(), GAStorage::Inline);
        case GOToken::True:
        case GOToken::False:
            return GABool(doc, token == GOToken::True, GAStorage::Inline);
        case GOToken::Null:
            return GANull();
        case GOToken::ArrayStart: {
            if (!guard) throw GOSimpleException(kGOBadInlineArray);
            const GAArray array(doc, GAStorage::Inline);
            ReadArray(array);
            return array;
        }
        case GOToken::DictStart: {
            if (!guard) throw GOSimpleException(kGOBadInlineDictionary);
            const GADict dict(doc, GAStorage::Inline);
            ReadDictionary(dict);
            return dict;
        }
        default:
            return {};
    }
}

void GOContentParser::HandleUnknown() {
    content_->AddWarning(kUnknownOperator);
    if (compatibilityDepth_ == 0) throw GOSimpleException(kGOUnknownOperator);
    AddObject(std::make_unique<GOUnknownObject>());
}

// Content may save without end. Beyond what anybody nests, only the number is kept, and the state stays: what
// follows may be read wrongly, and must not be written back so.
void GOContentParser::Save() {
    if (levels_.size() > size_t(kMaxSavedStates)) {
        ++savedBeyondLimit_;
        return;
    }
    levels_.push_back(Level(levels_.back()));
    if (levels_.size() - 1 > kSavedStatesWithoutWarning) content_->AddWarning(kTooManySavedStates);
}

void GOContentParser::Restore() {
    if (savedBeyondLimit_ > 0) {
        --savedBeyondLimit_;
        wasStateLost_ = true;
        return;
    }
    levels_.pop_back();
    if (levels_.empty()) levels_.emplace_back(initialState_);
}

void GOContentParser::AddObject(std::unique_ptr<GOContentObject> object) {
    ApplyMarkedContent(*object);
    object->SetCompatibilityDepth(compatibilityDepth_);
    content_->Append(std::move(object));
    GWorkBudget::SpendContentObjects();
    if (++objectsSinceProgress_ < kObjectsPerProgressStep) return;
    objectsSinceProgress_ = 0;
    GProgressStep(0);
}

// Sequences that enclose an object are used. What encloses a used one is used already.
void GOContentParser::ApplyMarkedContent(GOContentObject& object) {
    object.SetMarkedContentState(marks_.back().state.Get());
    for (size_t i = marks_.size() - 1; i > 0 && !marks_[i].used; --i) marks_[i].used = true;
}

void GOContentParser::AddTextClip(GOClippingObject* clip) {
    clip->SetCompatibilityDepth(compatibilityDepth_);
    clip->SetParent(content_);
    GetGraphicsState().AddClip(*clip);
}

void GOContentParser::ReportColorUse(int32_t bits) {
    inheritedColors_ |= bits & ~levels_.back().colorFlags;
}

// The painted path takes the state from before its own clip.
void GOContentParser::EndPath(bool stroke, int32_t fillRule) {
    GOGraphicsState& state = GetGraphicsState();
    if (state.IsStroked() != stroke) state.SetStroke(stroke);
    if (state.GetFillRule() != fillRule) state.SetFillRule(fillRule);
    ReportColorUse((fillRule != kGONoWindingRule ? 1 : 0) | (stroke ? 2 : 0));

    GOPathBuilder::SubPaths subPaths = path_.Take();
    const int32_t clipRule = std::exchange(pendingClip_, kGONoWindingRule);
    if (subPaths.empty()) return;
    GWorkBudget::SpendContentObjects(static_cast<int64_t>(subPaths.size()));
    GSharedObject<GOClipPath> clip;
    if (clipRule != kGONoWindingRule) {
        clip = MakeClipPath(subPaths);
        clip->SetWindingRule(clipRule);
    }
    if (!clip || stroke || fillRule != kGONoWindingRule) AddPath(std::move(subPaths));
    if (!clip) return;
    clip->SetCompatibilityDepth(compatibilityDepth_);
    clip->SetParent(content_);
    state.AddClip(*clip);
}

GSharedObject<GOClipPath> GOContentParser::MakeClipPath(const GOPathBuilder::SubPaths& subPaths) {
    // Beside its copies of the subpaths, a clip brings a group and a state, which every walk remembers: 700 bytes.
    GWorkBudget::SpendContentObjects(static_cast<int64_t>(subPaths.size()) + 5);
    GSharedObject<GOClipPath> clip = new GOClipPath();
    const size_t count = GOCountWithoutTrailingMoves(subPaths);
    for (size_t i = 0; i < count; ++i) clip->AppendSubPath(std::make_unique<GOSubPath>(*subPaths[i]));
    clip->SetMatrixState(GetGraphicsState().GetMatrixState());
    ApplyMarkedContent(*clip);
    return clip;
}

// What has no length shows only where the pen is round; what is filled keeps it, since it may be a hairline.
void GOContentParser::AddPath(GOPathBuilder::SubPaths subPaths) {
    const GOGraphicsState& state = GetGraphicsState();
    constexpr int32_t kRoundCap = 1;
    if (state.IsFilled()) {
        subPaths.resize(GOCountWithoutTrailingMoves(subPaths));
    } else if (state.GetLineCap() != kRoundCap) {
        std::erase_if(subPaths, [](const std::unique_ptr<GOSubPath>& subPath) { return GOIsDegenerate(*subPath); });
    }
    if (subPaths.empty()) return;
    auto path = std::make_unique<GOPath>();
    path->SetGraphicsState(state);
    for (std::unique_ptr<GOSubPath>& subPath : subPaths) path->AppendSubPath(std::move(subPath));
    AddObject(std::move(path));
}

// The new state is a list that goes on from the outer one.
void GOContentParser::BeginMarkedContent(const GBuffer& tag) {
    GSharedObject<GOMarkedContentState> state = new GOMarkedContentState(*marks_.back().state);
    state->AppendItem(new GOMarkedContentProperty(tag));
    marks_.push_back({std::move(state)});
}

void GOContentParser::BeginMarkedContentWithProperties() {
    GSharedObject<GOMarkedContentState> state = new GOMarkedContentState(*marks_.back().state);
    if (pendingDict_.IsSet()) {
        state->AppendItem(new GOMarkedContentProperty(PopString(), std::exchange(pendingDict_, {})));
    } else {
        RequireOperands(0, 2);
        GOPropertiesResource* properties = FindProperties(PopString());
        state->AppendItem(new GOMarkedContentProperty(PopString(), properties));
    }
    marks_.push_back({std::move(state)});
}

// A sequence that enclosed nothing survives as a mark.
void GOContentParser::EndMarkedContent() {
    if (marks_.size() < 2) return;
    const MarkedContent ended = std::move(marks_.back());
    marks_.pop_back();
    if (ended.used) return;
    const GOMarkedContentProperty& item = *ended.state->GetInnermost();
    constexpr int32_t kind = GOMark::kEmptySequence;
    if (GOPropertiesResource* properties = item.GetPropertiesResource()) {
        AddObject(std::make_unique<GOMark>(item.GetTag(), properties, kind));
    } else if (item.HasProperties()) {
        AddObject(std::make_unique<GOMark>(item.GetTag(), item.GetProperties(), kind));
    } else {
        AddObject(std::make_unique<GOMark>(item.GetTag(), kind));
    }
}

void GOContentParser::AddMarkWithProperties() {
    if (pendingDict_.IsSet()) {
        AddObject(std::make_unique<GOMark>(PopString(), std::exchange(pendingDict_, {}), GOMark::kPoint));
        return;
    }
    RequireOperands(0, 2);
    GOPropertiesResource* properties = FindProperties(PopString());
    AddObject(std::make_unique<GOMark>(PopString(), properties, GOMark::kPoint));
}

GOPropertiesResource* GOContentParser::FindProperties(const GBuffer& name) {
    try {
        return resources_->GetProperties(name);
    } catch (const GAException&) {
        content_->AddWarning(kPropertiesNotFound);
        return nullptr;
    }
}
