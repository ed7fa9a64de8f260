#include "pdf/objects/values/GAValues.h"

#include <gmock/gmock.h>

#include <cmath>

#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/text/GString.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/walks/GAHashingStrategy.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"
#include "pdf/objects/walks/GAVisitor.h"

namespace {

struct Storage {
    operator GAStorage() const { return storage; }

    GAStorage storage;
};

void PrintTo(Storage storage, std::ostream* out) {
    *out << (storage == GAStorage::Inline ? "Inline" : "Direct");
}

class GAValuesTest : public testing::TestWithParam<Storage> {
  protected:
    GANumber Number(double value) { return GANumber(*doc_, value, GetParam()); }
    GAArray Array(std::initializer_list<double> values) {
        GAArray array(*doc_, GetParam());
        for (double value : values) array.Append(Number(value));
        return array;
    }
    static std::string Print(const GAObject& object) {
        GBuffer out;
        GAInlineGenerator generator(out);
        GADeepProcessingStrategy everything;
        object.Accept(generator, everything);
        return std::string(out.GetView());
    }

    GTestDoc doc_{"1 0 obj << /Type /Catalog >> endobj trailer << /Root 1 0 R >>"};
};

// Both kinds of storage answer alike.
INSTANTIATE_TEST_SUITE_P(, GAValuesTest, testing::Values(Storage{GAStorage::Direct}, Storage{GAStorage::Inline}),
                         testing::PrintToStringParamName());

TEST_P(GAValuesTest, ArraysFillGapsWithNulls) {
    GAArray array = Array({1});
    array.Insert(3, Number(2));
    array.Put(5, Number(3));
    array.Put(0, Number(4));
    array.Insert(1, Number(5));
    array.Remove(9);
    EXPECT_EQ(Print(array), "[ 4\n5\nnull\nnull\n2\nnull\n3\n]\n");
    EXPECT_TRUE(array.Get(-1).IsNull());
    EXPECT_TRUE(array.Get(7).IsNull());
}

TEST_P(GAValuesTest, RemoveObjectGoesByIdentity) {
    GAArray array = Array({1, 2});
    array.RemoveObject(Number(1));
    EXPECT_EQ(array.GetCount(), 2);
    array.RemoveObject(array.Get(0));
    EXPECT_EQ(Print(array), "[ 2\n]\n");
}

TEST_P(GAValuesTest, TypedGettersRefuseOtherTypes) {
    GNameKey key("Key"), missing("Missing");
    GADict dict(*doc_, GetParam());
    dict.Put(key, Number(1));
    EXPECT_EQ(dict.GetNumber(key).GetInt(), 1);
    EXPECT_THROW(dict.GetDict(key), GAExWrongObjectType);
    EXPECT_THROW(dict.GetDict(missing), GAExWrongObjectType);
    EXPECT_THROW(Array({}).GetNumber(0), GAExWrongObjectType);
    EXPECT_THROW(GAObject().ToDict(), GAExWrongObjectType);
}

TEST_P(GAValuesTest, IteratorsSurviveChanges) {
    GAArray array = Array({0, 1, 2, 3});
    GAArrayIterator elements(array);
    std::vector<int> seen;
    for (GAObject element; elements.Next(element);) {
        seen.push_back(element.ToNumber().GetInt());
        if (seen.back() == 1) array.Remove(elements.GetIndex());
    }
    EXPECT_THAT(seen, testing::ElementsAre(0, 1, 2, 3));
    EXPECT_EQ(elements.GetIndex(), -1);

    GADict dict(*doc_, GetParam());
    for (const char* key : {"A", "B", "C", "D"}) dict.Put(GNameKey(key), Number(1));
    GADictIterator entries(dict);
    int count = 0;
    for (GNameKey key; entries.NextKey(key); ++count) dict.Remove(key);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(dict.GetCount(), 0);
    EXPECT_FALSE(entries.NextKey(*std::make_unique<GNameKey>()));
}

TEST_P(GAValuesTest, Rectangles) {
    GAArray array = Array({612, 1e9, -1e9, 0, 7, 8});
    GRect rect;
    array.GetRect(rect);
    EXPECT_EQ(rect, (GRect{-HUGE_VAL, 0, 612, HUGE_VAL}));
    array.SetRect(rect);
    EXPECT_EQ(Print(array), "[ -1000000000\n0\n612\n1000000000\n]\n");
    EXPECT_THROW(Array({1, 2, 3}).GetRect(rect), GAExWrongObjectType);

    GMatrix matrix{1, 2, 3, 4, 5, 6}, read;
    array.SetMatrix(matrix);
    array.GetMatrix(read);
    EXPECT_EQ(read, matrix);
}

TEST_P(GAValuesTest, Numbers) {
    struct {
        double value;
        int32_t asInt;
        int64_t asInt64;
        bool isInteger;
    } cases[] = {{2.9, 2, 2, false},
                 {-2.9, -2, -2, false},
                 {-0.0, 0, 0, true},
                 {INT32_MAX, INT32_MAX, INT32_MAX, true},
                 {3e10 + 0.5, INT32_MIN, 30000000000, false},
                 {NAN, INT32_MIN, INT64_MIN, false},
                 {HUGE_VAL, INT32_MIN, INT64_MIN, false}};
    for (auto& c : cases) {
        GANumber number = Number(c.value);
        EXPECT_EQ(number.GetInt(), c.asInt) << c.value;
        EXPECT_EQ(number.GetInt64(), c.asInt64) << c.value;
        if (std::isfinite(c.value)) {
            EXPECT_EQ(number.IsInteger(), c.isInteger) << c.value;
        }
    }
}

TEST_P(GAValuesTest, TextOfStrings) {
    struct {
        GBuffer bytes;
        const char16_t* text;
    } cases[] = {{GBuffer("\xFE\xFF\0A", 4), u"A"},
                 {GBuffer("\xA0"), u"\u20AC"},
                 {GBuffer("plain"), u"plain"},
                 {GBuffer("\0A\0B", 4), u"AB"},
                 {GBuffer("\xEF\xBB\xBFGr\xC3\xBC\xC3\x9F"), u"Gr\u00FC\u00DF"},
                 {GBuffer("abc\x9F"), u"abc@"}};
    const auto makeText = [](std::u16string_view text) {
        return GString(text.data(), 2 * text.size(), GUnicodeEncoding::GetGlobal(), false);
    };
    for (auto& c : cases) {
        EXPECT_TRUE(GAString(*doc_, c.bytes, GetParam()).GetText() == makeText(c.text)) << c.bytes.GetCString();
    }
    // Their first letters would be taken for the mark of another encoding.
    for (const char16_t* const text : {u"\u00EF\u00BB\u00BFa", u"\u00FE\u00FFab", u"\u00FF\u00FEab"}) {
        EXPECT_TRUE(GAString(*doc_, makeText(text), GetParam()).GetText() == makeText(text));
    }
}

TEST_P(GAValuesTest, SyntaxOfPageContent) {
    GADict dict(*doc_, GetParam());
    dict.Put(GNameKey("A B"), GAName(*doc_, GBuffer("x#\xE9"), GetParam()));
    EXPECT_EQ(Print(dict), "<< /A#20B /x#23#e9\n>>\n");
    GAString string(*doc_, GBuffer("a(b)\\c\r"), GetParam());
    EXPECT_EQ(Print(string), "(a\\(b\\)\\\\c\\r)\n");
    string.SetHex(true);
    EXPECT_EQ(Print(string), "<612862295c630d>");
    EXPECT_EQ(Print(GABool(*doc_, true, GetParam())), "true\n");
}

// Stored caches and merges depend on these values.
TEST_P(GAValuesTest, Hashes) {
    GACachingHashingStrategy shallow(0), deep(3);
    EXPECT_EQ(shallow.Hash(Array({1, 2, 3})), -591170707);
    EXPECT_EQ(deep.Hash(Array({})), 0);
    EXPECT_EQ(deep.Hash(Array({0})), 1234598863);
    EXPECT_EQ(deep.Hash(Number(-0.0)), 0);
    GAString string(*doc_, GBuffer("ab"), GetParam());
    int32_t plain = string.Hash(deep);
    string.SetHex(true);
    EXPECT_EQ(string.Hash(deep), plain ^ 862425349);
}

TEST_P(GAValuesTest, StorageConverts) {
    GAStorage other = GetParam() == GAStorage::Inline ? GAStorage::Direct : GAStorage::Inline;
    GAArray array = Array({1});
    array.Append(Array({2}));
    GAObject copy = array;
    copy.ConvertStorage(other, *doc_);
    EXPECT_EQ(copy.GetStorage(), other);
    EXPECT_EQ(copy.ToArray().Get(1).GetStorage(), other);
    EXPECT_TRUE(copy.IsEquivalent(array));
}

TEST(GAImageDataSizeTest, PadsRowsAndSaturates) {
    struct {
        int32_t size[2];
        int32_t components, bits;
        int64_t bytes;
    } cases[] = {
        {{10, 2}, 3, 8, 60}, {{3, 1}, 1, 1, 1}, {{0, 0}, 1, 1, 1}, {{INT32_MAX, INT32_MAX}, INT32_MAX, 16, INT64_MAX}};
    for (auto& c : cases) EXPECT_EQ(GAImageDataSize(c.size, c.components, c.bits), c.bytes);
}

}  // namespace
