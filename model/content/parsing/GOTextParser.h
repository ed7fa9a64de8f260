#pragma once

#include <cstdint>
#include <memory>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "model/content/parsing/GOContentLexer.h"

class GOClipText;
class GOContentParser;
class GOText;
class GOTextBase;
class GOTextClippingGroup;

// Handles what stands between BT and ET.
class GOTextParser {
  public:
    virtual ~GOTextParser() = default;

    // False when the content parser must handle the token, too.
    virtual bool HandleToken(GOToken token) = 0;
    // Where the next glyph would stand.
    virtual const GMatrix& GetTextMatrix() = 0;
    // Finishes the text that is being gathered. Also called at the end of the content, for content without an ET.
    virtual void FlushText() = 0;
    // For text without a BT before it: as in other viewers, it goes on from the last line.
    virtual void ResumeTextObject() = 0;
};

// Gathers consecutive strings into one text, until an operator ends it.
//
// The position after a text is known only by walking its glyphs, which may mean loading a font. It is left until the
// next text needs it: `endOf_` then names the text to walk. A content that is handed on while it is parsed loses each
// text at once, so there it is computed before the text is appended.
class GOSimpleTextParser : public GOTextParser {
  public:
    GOSimpleTextParser(GOContentParser& parser, GOContentLexer& lexer);
    ~GOSimpleTextParser() override;

    bool HandleToken(GOToken token) override;
    const GMatrix& GetTextMatrix() override;
    void FlushText() override;
    void ResumeTextObject() override;

  private:
    void BeginTextObject();
    void EndTextObject();
    void MoveLine();
    void NextLine();
    void SetMatrix();
    void SetLineMatrix(const GMatrix& matrix);

    void ShowString();
    void ShowStringWithSpacing();
    void ShowArray();
    void AddRun(const GBuffer& bytes);

    // The clipping copy of the text, which belongs to the group of this text object.
    GOClipText& AddClipText(const GOText& text);
    void AddText();

    GOContentParser& parser_;
    GOContentLexer& lexer_;
    std::unique_ptr<GOText> text_;
    GSharedObject<GOTextClippingGroup> clips_;
    GMatrix textMatrix_;
    GMatrix lineMatrix_;
    const GOTextBase* endOf_ = nullptr;
    double pendingAdjustment_ = 0;  // numbers of arrays that no string has followed yet
    GPoint lastMove_;
    int32_t textObjectID_ = 0;
};
