#pragma once

#include "model/content/text/GOTextIterator.h"

class GOType0FontResource;

// Fonts with codes of one or more bytes. In vertical writing the glyphs go along y, each hung by its position vector.
class GOCompositeTextIteratorImp : public GOTextIteratorImp {
  public:
    explicit GOCompositeTextIteratorImp(const GOTextBase& text);

    bool Next() override;
    void GetCharCode(GCharCode& code) const override { code = code_; }
    bool HasDecodeError() const override { return decodeError_; }
    int32_t GetCodeOffset() const override { return position_; }

  protected:
    void BeginRun() override;

  private:
    void MovePastGlyph();
    void LoadMetrics();

    GOType0FontResource& GetFont() const;

    const bool vertical_;
    int32_t position_ = 0;
    GCharCode code_;
    int32_t cid_ = 0;
    double displacement_ = 0;  // of a vertical glyph, in text space
    bool decodeError_ = false;
};
