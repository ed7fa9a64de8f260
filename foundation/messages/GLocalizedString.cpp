#include "foundation/messages/GLocalizedString.h"

#include "foundation/containers/GArray.h"
#include "foundation/messages/GStringTables.h"
#include "platform/files/GPathName.h"

void GLocalizedString::AddArgument(const GPathName& path) {
    AddArgument(path.GetPlatformPath());
}

void GLocalizedString::Append(const GLocalizedString& other) {
    if (other.IsEmpty()) return;
    if (IsEmpty()) {
        *this = GLocalizedString(other);
        return;
    }
    GLocalizedString both(GString("%1%2"));
    both.AddArgument(*this);
    both.AddArgument(other);
    *this = std::move(both);
}

bool GLocalizedString::Resolve(const GString& language, GString& out) const {
    out = text_;
    if (stringID_ != 0 && !GFindStringForLanguage(language, static_cast<uint32_t>(stringID_), out)) return false;
    if (arguments_.empty()) return true;
    std::vector<GString> texts(arguments_.size());
    GArray<const GString*> args;
    for (size_t i = 0; i < arguments_.size(); ++i) {
        if (!arguments_[i].Resolve(language, texts[i])) {
            out.Clear();
            return false;
        }
        args.Append(&texts[i]);
    }
    out.SubstituteArgs(args);
    return true;
}

void GLocalizedString::ResolveCurrent(GString& out) const {
    GString language;
    GGetCurrentLanguage(language);
    if (!Resolve(language, out)) Resolve("enUS", out);
}

GString GLocalizedString::ToString() const {
    GString text;
    ResolveCurrent(text);
    return text;
}
