#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>

#include "foundation/messages/GException.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GHexText.h"

// What the tests of all filters do with streams.

using GStreamPtr = std::unique_ptr<GInStream>;

inline GStreamPtr GStreamOf(std::string_view bytes) {
    return std::make_unique<GMemoryInStream>(GBuffer(bytes));
}

// Spaces between the digits are left out.
inline std::string GBytesOfHex(std::string digits) {
    std::erase_if(digits, [](char character) { return character == ' ' || character == '\n'; });
    GBuffer bytes;
    GHexDecodeText(digits.data(), static_cast<int32_t>(digits.size()), bytes);
    return std::string(bytes.GetView());
}

inline std::string GReadAll(GInStream& stream, int32_t step = 1 << 20) {
    std::string all;
    GBuffer part;
    while (stream.Read(part, step) > 0) {
        EXPECT_LE(part.GetLength(), step);
        all += part.GetView();
    }
    EXPECT_TRUE(part.IsEmpty());
    return all;
}

// The code of the exception that reading to the end throws, 0 for none.
inline int32_t GFailureOf(const std::function<GStreamPtr()>& make) {
    try {
        GReadAll(*make());
        return 0;
    } catch (const GSimpleException& exception) {
        return exception.GetCode();
    }
}

// Every filter delivers the same bytes whatever the size of the reads; a clone goes on where its original stands, and
// Reset goes back to the start. A filter that can't be cloned has a clone of null.
inline void GExpectSteady(const GStreamPtr& stream, std::string_view expected, bool canReset = true) {
    const int32_t half = static_cast<int32_t>(expected.size() / 2);
    GBuffer first;
    if (half > 0) {
        ASSERT_EQ(stream->Read(first, half), half);
    }
    const GStreamPtr clone = stream->Clone();
    EXPECT_EQ(std::string(first.GetView()) + GReadAll(*stream, 1), expected);
    EXPECT_EQ(stream->Read(first, 1), -1);
    if (clone) {
        EXPECT_EQ(GReadAll(*clone, 7), expected.substr(half));
    }
    if (canReset) {
        stream->Reset();
        EXPECT_EQ(GReadAll(*stream), expected);
    }
}
