#include "pdf/file/repair/GARawObjectReader.h"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/GLimits.h"
#include "foundation/streams/GInStream.h"
#include "pdf/file/reading/GAFileWindow.h"

namespace {

constexpr std::string_view kKeys[] = {"Length", "Linearized", "Prev", "Root", "Type", "XRefStm"};
static_assert(std::size(kKeys) == GARawObjectReader::kKeyCount);

// From a position of the window on. Only the object scanner reads it, and that neither clones nor resets.
class WindowInStream : public GInStream {
  public:
    WindowInStream(GAFileWindow& window, int64_t position) : window_(window), position_(position) {}
    std::unique_ptr<GInStream> Clone() override { return nullptr; }
    int32_t Read(GBuffer& out, int32_t max) override {
        window_.Copy(position_, out, max);
        position_ += out.GetLength();
        return out.IsEmpty() ? -1 : out.GetLength();
    }
    void Reset() override {}

  private:
    GAFileWindow& window_;
    int64_t position_;
};

// The tokens of one value, of which a dictionary's keys are looked at when they are its own.
class Body {
  public:
    explicit Body(GARawObjectReader::Object& object) : object_(object) {}

    // False when no object goes on like that.
    bool Take(GASyntaxToken token, GAObjectScanner& scanner) {
        const GASyntaxToken last = std::exchange(last_, token);
        if (token == GASyntaxToken::Reference && last == GASyntaxToken::Integer) {
            // It began with the integer, which was taken for a value.
            if (value_) value_->kind = token;
            return true;
        }
        if (!ends_.empty() && token == ends_.back() && (token == GASyntaxToken::EndArray || wantsKey_)) {
            ends_.pop_back();
        } else if (wantsKey_) {
            return TakeKey(token, scanner);
        } else if (token == GASyntaxToken::BeginArray || token == GASyntaxToken::BeginDict) {
            if (ends_.size() == kMaxNestedObjects) return false;
            if (ends_.empty()) object_.hasDict = token == GASyntaxToken::BeginDict;
            if (ends_.size() == 1 && value_) value_->kind = token;
            ends_.push_back(token == GASyntaxToken::BeginArray ? GASyntaxToken::EndArray : GASyntaxToken::EndDict);
        } else if (!TakeScalar(token, scanner)) {
            return false;
        }
        wantsKey_ = !ends_.empty() && ends_.back() == GASyntaxToken::EndDict;
        return true;
    }
    bool IsComplete() const { return ends_.empty(); }
    bool MayBeReference() const { return last_ == GASyntaxToken::Integer; }

  private:
    bool TakeKey(GASyntaxToken token, GAObjectScanner& scanner) {
        if (token != GASyntaxToken::Name) return token == GASyntaxToken::Error && scanner.SkipStrayWord();
        wantsKey_ = false;
        value_ = nullptr;
        const auto key = std::ranges::find(kKeys, scanner.GetBytes().GetView());
        if (ends_.size() == 1 && key != std::end(kKeys)) value_ = &object_.values[key - std::begin(kKeys)];
        return true;
    }

    bool TakeScalar(GASyntaxToken token, GAObjectScanner& scanner) {
        switch (token) {
            case GASyntaxToken::Integer:
            case GASyntaxToken::Name:
                if (value_ && ends_.size() == 1)
                    *value_ = {token, scanner.GetInteger(), std::string(scanner.GetBytes().GetView())};
                return true;
            case GASyntaxToken::Real:
            case GASyntaxToken::String:
            case GASyntaxToken::HexString:
            case GASyntaxToken::True:
            case GASyntaxToken::False:
            case GASyntaxToken::Null:
                if (value_ && ends_.size() == 1) value_->kind = token;
                return true;
            default:
                return false;
        }
    }

    GARawObjectReader::Object& object_;
    // What closes the containers that are open.
    std::vector<GASyntaxToken> ends_;
    bool wantsKey_ = false;
    GARawObjectReader::Value* value_ = nullptr;
    GASyntaxToken last_ = GASyntaxToken::Error;
};

}  // namespace

GARawObjectReader::Object GARawObjectReader::ReadObjectAt(int64_t position) {
    WindowInStream input(window_, position);
    GAObjectScanner scanner(input);
    Object object;
    object.state = ReadBody(scanner, position, object);
    const bool isStream = object.state == State::Complete && object.hasDict && scanner.TakeStreamKeyword();
    object.end = position + scanner.GetPosition();
    if (object.state != State::Complete) return object;
    if (isStream) {
        const Value& length = object.values[kLength];
        // Where the data ends isn't known yet. The scan passes over it.
        if (length.kind == GASyntaxToken::Reference) return object;
        object.state = ReadStreamEnd(object.end, length);
    }
    if (object.state == State::Complete && !TakeAfterSpace(object.end, "endobj")) object.state = State::NoEnd;
    return object;
}

GARawObjectReader::State GARawObjectReader::ReadBody(GAObjectScanner& scanner, int64_t start, Object& object) const {
    // A keyword that the file's end cuts in two is no longer than this.
    constexpr int64_t kLongestRest = 4;
    Body body(object);
    do {
        const GASyntaxToken token = scanner.Next();
        if (token == GASyntaxToken::EndOfInput) return State::Cut;
        if (token == GASyntaxToken::Error && start + scanner.GetPosition() >= window_.GetFileSize() - kLongestRest)
            return State::Cut;
        if (!body.Take(token, scanner)) return State::Unreadable;
    } while (!body.IsComplete());
    if (body.MayBeReference() && scanner.IsAtDigit()) scanner.Next();
    return State::Complete;
}

// A length that leads out of the file or back is as wrong as one that leads to something else.
GARawObjectReader::State GARawObjectReader::ReadStreamEnd(int64_t& position, const Value& length) const {
    if (length.kind != GASyntaxToken::Integer) return State::Unreadable;
    if (length.integer < 0 || length.integer > window_.GetFileSize() - position) return State::NoEnd;
    int64_t end = position + length.integer;
    if (!TakeAfterSpace(end, "endstream")) return State::NoEnd;
    position = end;
    return State::Complete;
}

bool GARawObjectReader::TakeAfterSpace(int64_t& position, const char* word) const {
    window_.SkipSpace(position);
    return window_.Take(position, word);
}
