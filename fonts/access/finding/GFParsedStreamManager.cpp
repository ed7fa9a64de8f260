#include "fonts/access/finding/GFParsedStreamManager.h"

#include "fonts/formats/cmaps/GFCMapCID.h"
#include "fonts/formats/cmaps/GFCMapUnicode.h"

namespace {

// Published CMaps build on one or two others.
constexpr int32_t kLongestChain = 16;

// The CMap on which the found one builds is found the same way, unless that happened before.
template <class CMap>
bool FindChain(GFParsedStreamManager& manager, const GString& name, GNameKey kind, CMap& out, int32_t length) {
    if constexpr (std::is_same_v<CMap, GFCMapCID>) {
        if (GFCMapCID::FindBuiltIn(name, out)) return true;
    }
    if (!manager.Find(name, kind, out, true)) return false;
    std::string parentName;
    CMap parent;
    if (!out.GetUseCMapName(parentName) || out.GetUseCMap(parent)) return true;
    if (length == kLongestChain || !FindChain(manager, parentName.c_str(), kind, parent, length + 1)) return false;
    out.UseCMap(parent);
    return true;
}

bool IsPlain(const GString& name) {
    if (name.IsEmpty()) return true;
    if (!name.GetEncoding() || !name.GetEncoding()->KeepsPlainText()) return false;
    for (const char c : name.GetBytes().GetView()) {
        if (c < 32 || c > 126) return false;
    }
    return true;
}

}  // namespace

bool GFParsedStreamManager::Find(const GString&, GNameKey, GFParsedStream&, bool) {
    return false;
}

bool GFParsedStreamManager::FindMMFont(const GString& name, GFParsedStream& out) {
    return Find(name, GFKinds::Get().fontMMType1, out, false);
}

bool GFParsedStreamManager::FindCIDCMap(const GString& name, GFCMapCID& out) {
    return FindChain(*this, name, GFKinds::Get().cmapCID, out, 1);
}

bool GFParsedStreamManager::FindUnicodeCMap(const GString& name, GFCMapUnicode& out) {
    return FindChain(*this, name, GFKinds::Get().cmapUnicode, out, 1);
}

// All names that fonts really have are plain.
void GFNormalizeFontName(GString& name) {
    if (IsPlain(name)) {
        std::string kept;
        for (const char c : name.GetBytes().GetView()) {
            if (kIgnoredInFontNames.find(c) == kIgnoredInFontNames.npos)
                kept += c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
        }
        name = GString(kept.c_str());
        return;
    }
    name.MakeLower();
    for (const char* ignored : {" ", "-", "_", ","}) name.ReplaceAll(0, ignored, "");
}
