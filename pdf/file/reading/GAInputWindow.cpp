#include "pdf/file/reading/GAInputWindow.h"

#include <algorithm>
#include <string>

#include "foundation/streams/GInStream.h"

bool GAInputWindow::ReadMore(int32_t needed) {
    constexpr int32_t kLargestRead = 65536;
    while (_end - _at < needed) {
        if (_inputEnded) return false;
        const std::string rest(_at, _end);
        const int32_t count = _input.Read(_read, _nextRead);
        _inputEnded = count <= 0;
        _inputRead += std::max(count, 0);
        _nextRead = std::min(_nextRead * 4, kLargestRead);

        const bool join = !rest.empty() || _inputEnded;
        if (join) {
            _joined.SetLength(0);
            _joined.AppendBytes(rest.data(), static_cast<int32_t>(rest.size()));
            if (!_inputEnded) _joined += _read;
        }
        const GBuffer& block = join ? _joined : _read;
        _at = block.GetBytes();
        _end = _at + block.GetLength();
    }
    return true;
}
