#include "pdf/file/GAObjectStream.h"

#include <algorithm>

#include "foundation/GMemoryInStream.h"
#include "pdf/file/GANativeComprObjStream.h"
#include "pdf/file/GANativeObjectParser.h"
#include "pdf/file/GAXRefScanner.h"
#include "pdf/objects/GAArrayNativeImp.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/GAValues.h"

GAObjectStream::GAObjectStream(const GAStream& stream) {
    static const GNameKey kN("N"), kFirst("First");
    const int32_t count = stream.GetDict().GetNumber(kN).GetInt();
    _first = std::max(stream.GetDict().GetNumber(kFirst).GetInt(), 0);
    stream.GetData(_data);

    GMemoryInStream list(_data);
    GAXRefScanner scanner(list);
    const auto next = [&] {
        for (GAXRefScanner::Word word = scanner.Next(); word != GAXRefScanner::Word::Integer; word = scanner.Next()) {
            if (word == GAXRefScanner::Word::End) throw GASimpleException(1000110);
        }
        return scanner.GetInteger();
    };
    for (int32_t i = 0; i < count; ++i) {
        const auto number = static_cast<uint32_t>(next()) & GAObjectID::kNumberMask;
        _members.push_back({number, static_cast<int32_t>(std::clamp<int64_t>(next(), -1, INT32_MAX)), i});
    }
    std::ranges::stable_sort(_members, {}, &Member::number);
}

GSharedObject<GAObjectNativeImp> GAObjectStream::Parse(uint32_t number) {
    const auto member = std::ranges::lower_bound(_members, number, {}, &Member::number);
    if (member == _members.end() || member->number != number) return {};
    const int64_t start = int64_t{_first} + member->offset;
    if (member->offset >= 0 && start < _data.GetLength()) {
        const GBuffer text = GBuffer::Borrow(_data.GetData() + start, static_cast<int32_t>(_data.GetLength() - start));
        GMemoryInStream input(text);
        try {
            return GANativeObjectParser(input).ParseDirect();
        } catch (const GASimpleException&) {
            // Tried in order below.
        }
    }
    return ParseInOrder(member->index);
}

GSharedObject<GAObjectNativeImp> GAObjectStream::ParseInOrder(int32_t index) {
    if (!_hasArray) {
        _hasArray = true;
        const int32_t start = std::min(_first, _data.GetLength());
        const GBuffer body = GBuffer::Borrow(_data.GetData() + start, _data.GetLength() - start);
        GMemoryInStream source(body);
        GANativeComprObjStream input(source);
        _array = GANativeObjectParser(input).ParseDirect();
    }
    auto* const array = _array ? static_cast<GAArrayNativeImp*>(_array->AsArray()) : nullptr;
    if (!array || index >= array->GetCount()) throw GASimpleException(1000110);
    return array->TakeParsed(index);
}
