#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/messages/GException.h"
#include "model/content/parsing/GOContentLexer.h"
#include "model/content/parsing/GOOperandStack.h"
#include "model/content/parsing/GOPathBuilder.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/document/resources/GODefaultColorSpaces.h"
#include "pdf/objects/values/GADict.h"

class GAArray;
class GAStream;
class GOClipPath;
class GOColorSpaceResource;
class GOContent;
class GOContentObject;
class GOImageInterface;
class GOInlineImage;
class GOMarkedContentState;
class GOResourceManager;
class GOClippingObject;
class GOTextParser;

// Reads content streams into a content, one object for each thing painted, with the state in force where it stands.
//
// An operator that can't be carried out is passed over with its operands. The first such failure is thrown when all is
// read; the content is there all the same, but never counts as complete. Between BT and ET a text parser works on the
// same operands and states.
class GOContentParser {
  public:
    GOContentParser();
    ~GOContentParser();
    GOContentParser(const GOContentParser&) = delete;
    GOContentParser& operator=(const GOContentParser&) = delete;

    // Once for each parser. The streams read as one, with a space between them.
    void Parse(const GArray<GAStream>& streams, GOResourceManager& resources, GOContent& content);

    GOContent& GetContent() { return *content_; }
    GOGraphicsState& GetGraphicsState() { return levels_.back().state; }
    // Objects of a streaming content are gone once they are added.
    bool IsStreamingTarget() const { return streaming_; }
    bool IsTextClipping() const { return levels_.back().textClipping; }

    void RequireOperands(int32_t numbers, int32_t strings) const { operands_.Require(numbers, strings); }
    double PopNumber() { return operands_.PopNumber(); }
    GBuffer PopString() { return operands_.PopString(); }
    bool HasArrayOnTop() const { return operands_.GetTopKind() == GOOperandStack::Kind::ArrayEnd; }
    void PopArray(GOOperandArray& array) { operands_.PopArray(array); }
    void PushNumber(double number) { operands_.PushNumber(number); }
    void PushString(const GBuffer& string) { operands_.PushString(string); }

    void AddObject(std::unique_ptr<GOContentObject> object);
    void ApplyMarkedContent(GOContentObject& object);
    void AddTextClip(GOClippingObject* clip);
    // Bits: 1 for a fill, 2 for a stroke. What the content paints with a colour that it didn't set, it takes from where
    // it is drawn.
    void ReportColorUse(int32_t bits);

  private:
    friend class GOContentOperators;

    // What q saves.
    struct Level {
        explicit Level(const GOGraphicsState& initial);

        GOGraphicsState state;
        bool textClipping = false;
        bool fillIsPattern = false;
        bool strokeIsPattern = false;
        int32_t colorFlags = 0;  // the colours that were set, as for ReportColorUse
        GSharedObject<GOColorSpaceResource> fillPatternBase;
        GSharedObject<GOColorSpaceResource> strokePatternBase;
    };
    struct MarkedContent {
        GSharedObject<GOMarkedContentState> state;
        bool used = false;
    };
    class Session;

    void ReadTokens(GOTextParser& text);
    void HandleToken(GOToken token);
    void ReadOperandArray();
    void ReadDictionary(const GADict& dict);
    void ReadArray(const GAArray& array);
    // Not set for a token that is no value.
    GAObject ReadValue(GOToken token);
    void HandleUnknown();
    void PassOver(std::exception_ptr failure);

    void Save();
    void Restore();

    void EndPath(bool stroke, int32_t fillRule);
    GSharedObject<GOClipPath> MakeClipPath(const GOPathBuilder::SubPaths& subPaths);
    void AddPath(GOPathBuilder::SubPaths subPaths);

    void AddElement(const GBuffer& name);
    void AddShading(const GBuffer& name);
    void ReadInlineImage();
    void ReadImageDictionary(GOInlineImage& image);
    void ReadImageData(GOInlineImage& image);
    void AddColors(GOImageInterface& image);
    void SkipImageStart(const GOInlineImage& image);

    void BeginMarkedContent(const GBuffer& tag);
    void BeginMarkedContentWithProperties();
    void EndMarkedContent();
    void AddMarkWithProperties();
    // Null, with a warning, when the resources have none of that name.
    class GOPropertiesResource* FindProperties(const GBuffer& name);

    GOContentLexer* lexer_ = nullptr;
    GOResourceManager* resources_ = nullptr;
    GOContent* content_ = nullptr;
    GODefaultColorSpaces defaults_;
    bool streaming_ = false;
    bool inText_ = false;
    int32_t compatibilityDepth_ = 0;
    int32_t objectsSinceProgress_ = 0;
    int32_t inheritedColors_ = 0;
    int32_t nesting_ = 0;
    int64_t imageTrials_ = 0;
    std::exception_ptr failure_;
    int32_t failures_ = 0;

    GOOperandStack operands_;
    GADict pendingDict_;
    GOGraphicsState initialState_;
    std::vector<Level> levels_;
    int32_t savedBeyondLimit_ = 0;
    bool wasStateLost_ = false;
    std::vector<MarkedContent> marks_;

    GOPathBuilder path_;
    int32_t pendingClip_ = 0;
};

// For owners that keep what they parse into: it is theirs from the start, since a pattern may paint with itself. After
// a cancel or without memory they have none, and parse again when they are asked again.
template <class Content, class Parse>
void GOParseToKeep(std::unique_ptr<Content>& content, Parse&& parse) {
    try {
        parse(*content);
    } catch (const GAbortException&) {
        content.reset();
        throw;
    } catch (const GMemoryException&) {
        content.reset();
        throw;
    }
}
