#include "model/document/pages/GOPageLabel.h"

#include "foundation/GGuards.h"
#include "pdf/objects/values/GAValues.h"

// By style, from Decimal on.
static const char* const styleNames[] = {"D", "R", "r", "A", "a"};

struct Keys {
    GNameKey type{"Type"}, style{"S"}, prefix{"P"}, start{"St"};
};

static const Keys& GetKeys() {
    static const Keys keys;
    return keys;
}

bool GOPageLabel::Continues(const GOPageLabel& previous) const {
    return start_ == int64_t(previous.start_) + 1 && style_ == previous.style_ && prefix_ == previous.prefix_;
}

GADict GOPageLabel::ToDict(const GADoc& doc) const {
    const GADict dict(doc, GAStorage::Indirect);
    dict.Put(GetKeys().type, GAName(doc, GNameKey("PageLabel"), GAStorage::Direct));
    if (style_ != GOPageLabelStyle::None) {
        const GNameKey style(styleNames[int32_t(style_) - 1]);
        dict.Put(GetKeys().style, GAName(doc, style, GAStorage::Direct));
    }
    if (!prefix_.IsEmpty()) dict.Put(GetKeys().prefix, GAString(doc, prefix_, GAStorage::Direct));
    if (start_ != 1) dict.Put(GetKeys().start, GANumber(doc, start_, GAStorage::Direct));
    return dict;
}

void GOPageLabel::FromDict(const GADict& dict, int32_t pageOffset) {
    *this = GOPageLabel();
    if (const GAObject style = dict.Get(GetKeys().style); style.GetType() == GAType::Name) {
        for (int32_t i = 0; i < int32_t(std::size(styleNames)); ++i) {
            if (style.ToName().EqualsText(styleNames[i])) style_ = GOPageLabelStyle(i + 1);
        }
    }
    if (const GAObject prefix = dict.Get(GetKeys().prefix); prefix.GetType() == GAType::String) {
        prefix_ = prefix.ToString().GetText();
    }
    if (const GAObject start = dict.Get(GetKeys().start); start.GetType() == GAType::Number) {
        start_ = start.ToNumber().GetInt();
    }
    start_ = GToInt32(int64_t(start_) + pageOffset);
}
