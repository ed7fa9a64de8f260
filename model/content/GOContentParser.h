#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/GArray.h"
#include "foundation/GBuffer.h"
#include "foundation/GRefCount.h"
#include "model/content/GOGraphicsState.h"
#include "pdf/objects/GADict.h"

class GAArray;
class GAStream;
class GOColorSpaceResource;
class GOContent;
class GOContentLexer;
class GOContentObject;
class GOMarkedContentState;
class GOPath;
class GOResourceManager;
class GOSimpleTextParser;
class GOSubPath;
class GOTextClippingGroup;

// An operand array, last element first.
struct GOOperandArray {
    struct Element {
        bool isString;
        double number;
        GBuffer string;
    };
    std::vector<Element> elements;
};

// Reads content streams into a content, one object for each thing painted, with the state in force where it stands.
//
// Operands stay on their stack until an operator takes them from the top: what an operator leaves, a later one may
// take. The first operator that can't be carried out ends the parse; the objects before it stay in the content.
class GOContentParser {
  public:
    GOContentParser();
    virtual ~GOContentParser();
    GOContentParser(const GOContentParser&) = delete;
    GOContentParser& operator=(const GOContentParser&) = delete;

    // Once for each parser. The streams read as one, with a space between them.
    void Parse(const GArray<GAStream>& streams, GOResourceManager& resources, GOContent& content);

    // For the text parser, which takes over between BT and ET.
    GOContent& GetContent() { return *content_; }
    GOGraphicsState& GetGraphicsState() { return levels_.back().state; }
    bool IsStreamingTarget() const { return streaming_; }
    bool IsTextClipping() const { return levels_.back().textClipping; }
    // These throw 1110000 when there are fewer.
    void RequireOperands(int32_t numbers, int32_t strings) const;
    double PopNumber();
    GBuffer PopString();
    void PopArray(GOOperandArray& array);
    void PushNumber(double number);
    void PushString(const GBuffer& string);
    void AddObject(std::unique_ptr<GOContentObject> object);
    void ApplyMarkedContent(GOContentObject& object);
    void AddTextClip(GOTextClippingGroup* group);
    // Bit 0 for a fill, bit 1 for a stroke: remembered when the content didn't set that colour itself.
    void ReportColorUse(int32_t bits);

  private:
    enum class OperandKind : uint8_t { Number, String, ArrayStart, ArrayEnd };

    // What q saves and Q restores. Saving a state that didn't change since it was saved only counts.
    struct Level {
        GOGraphicsState state;
        bool textClipping = false;
        bool fillIsPattern = false;
        bool strokeIsPattern = false;
        int32_t colorFlags = 0;
        GSharedObject<GOColorSpaceResource> fillPatternBase;
        GSharedObject<GOColorSpaceResource> strokePatternBase;
    };
    struct MarkedContent {
        GSharedObject<GOMarkedContentState> state;
        bool used;
    };

    std::vector<Level> levels_;
    GOContent* content_ = nullptr;
    bool streaming_ = false;
};
