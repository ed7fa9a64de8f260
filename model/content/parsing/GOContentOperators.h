#pragma once

#include "model/content/parsing/GOContentLexer.h"

class GOContentParser;

// What each operator of page content does, apart from those of text objects.
class GOContentOperators {
  public:
    using Operator = void (*)(GOContentParser& parser);

    // Null for what is no operator.
    static Operator Find(GOToken token);

  private:
    struct Table;

    static constexpr Table BuildTable();
    static constexpr void AddStateOperators(Table& table);
    static constexpr void AddColorOperators(Table& table);
    static constexpr void AddTextStateOperators(Table& table);
    static constexpr void AddPathOperators(Table& table);
    static constexpr void AddObjectOperators(Table& table);

    static void SetDash(GOContentParser& parser);
    static void SetTextRenderMode(GOContentParser& parser, int32_t mode);
    static void SetGlyphBox(GOContentParser& parser);

    template <bool fill>
    static void SetDeviceColor(GOContentParser& parser, class GOColorSpaceResource* space, int32_t componentCount);
    template <bool fill>
    static void SetColorSpace(GOContentParser& parser);
    template <bool fill>
    static void SetColorValue(GOContentParser& parser, bool markAsSet);
    template <bool fill>
    static void SetColorOrPattern(GOContentParser& parser);
};
