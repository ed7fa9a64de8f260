// How libFuzzer changes the bytes of a PDF: in ways that leave most of them readable.

#include <algorithm>
#include <cstdint>

#include "tools/aids/fuzz/GDamage.h"
#include "tools/aids/fuzz/GPdfPieces.h"

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

namespace {

using Random = std::mt19937;

// libFuzzer's own changes, which know the dictionary and what the program has compared.
void Mutate(std::string& bytes) {
    const size_t size = bytes.size();
    bytes.resize(size + 64);
    bytes.resize(LLVMFuzzerMutate(reinterpret_cast<uint8_t*>(bytes.data()), size, bytes.size()));
}

// A place in front of a word.
size_t PickGap(const std::string& text, Random& random) {
    return std::min(text.find_first_of(" \n/", random() % (text.size() + 1)), text.size());
}

// Up to a dozen words, or an entry of a dictionary.
std::string PickWords(const std::string& text, Random& random) {
    const size_t start = PickGap(text, random);
    size_t end = start;
    for (auto words = 1 + random() % 12; words > 0 && end < text.size(); --words) {
        end = std::min(text.find_first_of(" \n/>", end + 1), text.size());
    }
    return text.substr(start, end - start) + " ";
}

void ChangeText(std::string& text, Random& random) {
    std::string word;
    switch (random() % 8) {
        case 0:
            Mutate(word);
            text.insert(PickGap(text, random), word);
            break;
        case 1:
            word = PickWords(text, random);
            for (auto count = 1 << random() % 6; count > 0; --count) text.insert(PickGap(text, random), word);
            break;
        case 2:
            Mutate(text);
            break;
        default:
            GDamageOnce(text, random);
    }
}

bool IsText(const std::string& data) {
    const std::string_view head = std::string_view(data).substr(0, 64);
    return std::ranges::all_of(head, [](char c) { return c >= '\t'; });
}

// Fonts and pictures are full of offsets, and say most at their beginning.
void ChangeBinary(std::string& data, Random& random) {
    if (random() % 4 == 0) return Mutate(data);
    const size_t size = std::min<size_t>(data.size(), size_t{32} << random() % 12);
    LLVMFuzzerMutate(reinterpret_cast<uint8_t*>(data.data()), size, size);
}

std::string& PickPiece(GPdfPieces& pieces, Random& random) {
    if (random() % 40 == 0) return pieces.trailer;
    // The page tree is the same everywhere; most is to be found in streams and long dictionaries.
    GPdfPieces::Object* object = nullptr;
    for (int tries = 0; tries < 3 && (!object || (!object->isStream && object->text.size() < 80)); ++tries) {
        object = &pieces.objects[random() % pieces.objects.size()];
    }
    return object->isStream && random() % 3 != 0 ? object->data : object->text;
}

std::string ToString(const uint8_t* data, size_t size) {
    return {reinterpret_cast<const char*>(data), size};
}

size_t Deliver(const std::string& bytes, uint8_t* out, size_t maxSize) {
    return bytes.copy(reinterpret_cast<char*>(out), maxSize);
}

}  // namespace

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
    Random random(seed);
    std::string bytes = ToString(data, size);
    GPdfPieces pieces(bytes);
    // Some changes are left to hit the cross-reference and what repairs it.
    if (pieces.objects.empty() || random() % 12 == 0) {
        ChangeText(bytes, random);
        return Deliver(bytes, data, maxSize);
    }
    std::string& piece = PickPiece(pieces, random);
    IsText(piece) ? ChangeText(piece, random) : ChangeBinary(piece, random);
    return Deliver(pieces.Join(), data, maxSize);
}

// The first file gets words, an entry or a whole object of the second.
extern "C" size_t LLVMFuzzerCustomCrossOver(const uint8_t* first, size_t firstSize, const uint8_t* second,
                                            size_t secondSize, uint8_t* out, size_t maxSize, unsigned seed) {
    Random random(seed);
    GPdfPieces pieces(ToString(first, firstSize)), others(ToString(second, secondSize));
    if (pieces.objects.empty() || others.objects.empty()) return 0;
    if (random() % 3 == 0) {
        GPdfPieces::Object& object = pieces.objects[random() % pieces.objects.size()];
        const GPdfPieces::Object& other = others.objects[random() % others.objects.size()];
        object = {object.before, object.number, other.text, other.isStream, other.data};
    } else {
        std::string& piece = PickPiece(pieces, random);
        piece.insert(PickGap(piece, random), PickWords(PickPiece(others, random), random));
    }
    return Deliver(pieces.Join(), out, maxSize);
}
