#include "fonts/formats/cff/GFReportCFF.h"

#include <string>

#include "fonts/formats/cff/GFCFFFont.h"

namespace {

std::string GetKeyName(uint16_t code) {
    switch (code) {
        case GFCFFKey::kCharset:
            return "charset";
        case GFCFFKey::kEncoding:
            return "Encoding";
        case GFCFFKey::kCharStrings:
            return "CharStrings";
        case GFCFFKey::kPrivate:
            return "Private";
        case GFCFFKey::kSubrs:
            return "Subrs";
        case GFCFFKey::kFDArray:
            return "FDArray";
        case GFCFFKey::kFDSelect:
            return "FDSelect";
        default:
            return std::string("operator ") + (code > UINT8_MAX ? "12 " : "") + std::to_string(code & UINT8_MAX);
    }
}

// Puts the steps before path that lead from an object to the wanted one, if that lies no more than depth below it.
bool FindBelow(const GFCFFObject* object, const GFCFFObject* wanted, int32_t depth, std::string& path) {
    if (object == wanted) return true;
    if (depth == 0) return false;
    const auto* list = GFCFFCast<GFCFFDictIndex>(object);
    const auto* dict = GFCFFCast<GFCFFDict>(object);
    const int32_t count = list ? list->GetCount() : dict ? dict->GetCount() : 0;
    for (int32_t i = 0; i < count; ++i) {
        if (!FindBelow(list ? &list->GetDict(i) : dict->GetOperand(i), wanted, depth - 1, path)) continue;
        path = '/' + (list ? std::to_string(i) : GetKeyName(dict->GetOperator(i))) + path;
        return true;
    }
    return false;
}

// Empty when the object isn't in the font.
std::string GetPath(const GFCFFFont* font, const GFCFFObject* object) {
    constexpr int32_t kDeepest = 6;  // TopDicts/0/FDArray/0/Private/Subrs, and one to spare
    if (!font || !object) return {};
    if (object == &font->GetNames()) return "Names";
    if (object == &font->GetStrings()) return "Strings";
    if (object == &font->GetGlobalSubrs()) return "GlobalSubrs";
    // Near objects first: most messages are about glyphs, and an FDArray may be long.
    std::string path;
    for (int32_t depth = 0; depth <= kDeepest; ++depth) {
        if (FindBelow(&font->GetTopDicts(), object, depth, path)) return "TopDicts" + path;
    }
    return {};
}

GFMessage Prefix(const std::string& path, const GFMessage& message) {
    if (path.empty()) return message;
    GLocalizedString text(kGFCFFPathPrefix);
    text.AddArgument(GString(path.c_str()));
    text.AddArgument(message.text);
    return {text, message.code};
}

}  // namespace

void GFReportCFF::Error(const GFCFFDict& dict, uint16_t code, const GFMessage& message) {
    const std::string path = GetPath(font_, &dict);
    AddError(Prefix((path.empty() ? path : path + '/') + GetKeyName(code), message));
}

GFMessage GFReportCFF::Locate(const GFCFFObject* object, int32_t item, const GFMessage& message) const {
    const Place place = object ? Place{object, item} : place_;
    std::string path = GetPath(font_, place.object);
    if (!path.empty() && place.item != kNoItem) path += '/' + std::to_string(place.item);
    return Prefix(path, message);
}
