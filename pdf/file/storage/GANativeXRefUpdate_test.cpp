#include "pdf/file/storage/GANativeXRefUpdate.h"

#include <gmock/gmock.h>

#include "foundation/memory/GBuffer.h"
#include "foundation/signals/GSignal.h"
#include "foundation/streams/GInStream.h"
#include "foundation/streams/GOutStream.h"

namespace {

struct Entry {
    int64_t number;
    uint16_t generation;
    bool inUse;
};

GANativeXRefUpdate MakeUpdate(std::initializer_list<Entry> entries) {
    auto original = std::make_unique<GAXRefOriginal>();
    for (const Entry& entry : entries)
        original->AddEntry(entry.number, {entry.generation, entry.number * 10, entry.inUse, false, false});
    return GANativeXRefUpdate(std::move(original));
}

void Write(GAXRef& xref, const GAObjectID& id, const std::string& text) {
    const std::unique_ptr<GOutStream> out = xref.OpenObjectOutStream(id);
    for (size_t i = 0; i < text.size(); i += 100) out->Write(text.substr(i, 100).c_str());
}

std::string Read(GInStream& input) {
    std::string text;
    for (GBuffer part; input.Read(part, 77) > 0;) text += part.GetView();
    return text;
}

std::string Read(GAXRef& xref, const GAObjectID& id) {
    bool fromFile = true;
    const std::unique_ptr<GInStream> input = xref.OpenObjectStream(id, fromFile);
    EXPECT_FALSE(fromFile);
    return Read(*input);
}

TEST(GANativeXRefUpdate, NumbersOfNewObjects) {
    GANativeXRefUpdate fresh = MakeUpdate({});
    EXPECT_EQ(fresh.ReserveObjectNumber().word, 1 | GAObjectID::kNew | GAObjectID::kChanged);
    EXPECT_EQ(fresh.ReserveObjectNumber(), (GAObjectID{2, 0}));

    GANativeXRefUpdate xref = MakeUpdate({{0, 65535, false}, {5, 2, false}, {7, 0, true}, {20, 0, true}});
    EXPECT_EQ(xref.ReserveObjectNumber(), (GAObjectID{5, 2}));
    xref.ReleaseObjectNumber({5, 2});
    EXPECT_EQ(xref.ReserveObjectNumber(), (GAObjectID{5, 2}));
    xref.ReleaseObjectNumber({7, 0});
    EXPECT_FALSE(xref.IsInUse({7, 0}));
    EXPECT_EQ(xref.ReserveObjectNumber(), (GAObjectID{7, 1}));
    xref.ReleaseObjectNumber({20, 0});
    EXPECT_EQ(xref.GetMaxObjectNumber(), 19u);
    EXPECT_EQ(xref.ReserveObjectNumber(), (GAObjectID{20, 0}));
}

TEST(GANativeXRefUpdate, KeepsTheTextsOfChangedObjects) {
    GANativeXRefUpdate xref = MakeUpdate({{3, 0, true}});
    const std::string first(600, 'a'), second(512, 'b');
    Write(xref, {3, 0}, first);
    EXPECT_TRUE(xref.IsChanged({3, 0}));
    EXPECT_EQ(xref.GetByteOffset({3, 0}), 30) << "its place in the file";
    bool fromFile;
    const std::unique_ptr<GInStream> reader = xref.OpenObjectStream({3, 0}, fromFile);
    {
        const std::unique_ptr<GOutStream> out = xref.OpenObjectOutStream({3, 0});
        out->Write(second.c_str());
        EXPECT_EQ(Read(xref, {3, 0}), first);
    }
    EXPECT_EQ(Read(xref, {3, 0}), second);
    EXPECT_EQ(Read(*reader), first) << "who began with the old text ends with it";
}

TEST(GANativeXRefUpdate, WritesOverPartsOfATextAcrossBlocks) {
    GANativeXRefUpdate xref = MakeUpdate({});
    const GAObjectID id = xref.ReserveObjectNumber();
    for (const size_t place : {size_t{0}, size_t{250}, size_t{4090}}) {
        Write(xref, id, std::string(place, ' ') + "/ContentsX 0000");
        const std::unique_ptr<GOutStream> patch = xref.OpenPatchStream(id, "Contents");
        ASSERT_TRUE(patch);
        EXPECT_EQ(patch->Write("Something else"), 14);
        EXPECT_EQ(patch->Write("beyond the end"), 0);
        EXPECT_EQ(Read(xref, id), std::string(place, ' ') + "/Something else");
    }
    EXPECT_FALSE(xref.OpenPatchStream(id, "Contents"));
}

// 30 MB are more than stays in memory, and low memory may come at any time.
TEST(GANativeXRefUpdate, TextsThatFillTheMemoryGoToAFile) {
    GANativeXRefUpdate xref = MakeUpdate({});
    std::vector<GAObjectID> ids;
    const auto makeText = [](size_t i) { return std::string(100000 + i, static_cast<char>('a' + i % 26)); };
    for (size_t i = 0; i < 300; ++i) {
        ids.push_back(xref.ReserveObjectNumber());
        Write(xref, ids[i], makeText(i));
        if (i % 100 == 50) GSignal<GEmptyMessage>::Get(kSignalLowMemory).Send({});
        // Its blocks are used again.
        if (i % 3 == 2) Write(xref, ids[i - 1], makeText(i - 1));
    }
    for (size_t i = 0; i < ids.size(); ++i) EXPECT_TRUE(Read(xref, ids[i]) == makeText(i)) << i;
}

}  // namespace
