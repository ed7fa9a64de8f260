#include "platform/files/GPathName.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/messages/GException.h"
#include "platform/GPlatformErrors.h"

// The HFS notation "Data:a:b" begins with the name of a volume. This platform has one tree of folders, whose root is
// given a fixed name there; "/Volumes/NAME" stands for every other volume.
namespace {

constexpr std::string_view kRootVolume = "Boot";
constexpr std::string_view kVolumes = "/Volumes/";

std::string_view Bytes(const GString& text) {
    return text.GetBytes().GetView();
}

std::string Utf8(const GString& text) {
    if (text.IsEmpty() || text.GetEncoding() == GUTF8Encoding::GetGlobal()) return std::string(Bytes(text));
    return GToUTF8(text);
}

// Names in another encoding end at the first strange byte when they are converted, and would all be alike.
bool IsText(const GString& path) {
    GBuffer utf16;
    return GUTF8Encoding::GetGlobal()->ToUnicode(path.GetBytes(), utf16) == GEncoding::kExact;
}

GString Text(std::string_view utf8) {
    if (utf8.empty()) return {};
    return GString(utf8.data(), static_cast<int32_t>(utf8.size()), GUTF8Encoding::GetGlobal(), true);
}

std::vector<std::string> Split(std::string_view text, char separator) {
    std::vector<std::string> parts;
    size_t start = 0;
    for (size_t end; (end = text.find(separator, start)) != text.npos; start = end + 1)
        parts.emplace_back(text.substr(start, end - start));
    parts.emplace_back(text.substr(start));
    return parts;
}

std::string Join(const std::vector<std::string>& parts, char separator) {
    std::string text;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (i > 0) text += separator;
        text += parts[i];
    }
    return text;
}

std::string Replace(std::string text, std::string_view what, std::string_view with) {
    for (size_t at = 0; (at = text.find(what, at)) != text.npos; at += with.size()) text.replace(at, what.size(), with);
    return text;
}

bool IsNormal(std::string_view path) {
    if (path == "/" || path.empty()) return true;
    return path.front() != '.' && path.back() != '/' && path.find("/.") == path.npos;
}

std::string Normalize(std::string_view path) {
    if (IsNormal(path)) return std::string(path);
    std::vector<std::string_view> kept;
    size_t start = 0;
    while (start <= path.size()) {
        const size_t end = std::min(path.find('/', start), path.size());
        const std::string_view part = path.substr(start, end - start);
        const bool wouldMakeRoot = part.empty() && kept.empty() && start > 0;
        if (part == ".." && !kept.empty() && kept.back() != ".." && !kept.back().empty())
            kept.pop_back();
        else if (part != "." && !wouldMakeRoot)
            kept.push_back(part);
        start = end + 1;
    }
    if (kept.size() >= 2 && kept.back().empty() && !(kept.size() == 2 && kept.front().empty())) kept.pop_back();

    std::string text;
    for (const std::string_view part : kept) text.append(part).append("/");
    if (!text.empty()) text.pop_back();
    return text.empty() && path.front() == '/' ? "/" : text;
}

std::string_view FileName(std::string_view path) {
    return path.substr(path.rfind('/') + 1);
}

// Where the extension's dot stands; npos when the name has none, or only the one that hides it.
size_t FindDot(std::string_view name) {
    const size_t dot = name.rfind('.');
    return dot == 0 ? name.npos : dot;
}

// The root of the volume that an absolute path lies on: "/" or "/Volumes/NAME".
std::string_view VolumePart(std::string_view path) {
    if (path.size() <= kVolumes.size() || !path.starts_with(kVolumes)) return "/";
    return path.substr(0, path.find('/', kVolumes.size()));
}

std::string VolumeName(std::string_view root) {
    if (root == "/") return std::string(kRootVolume);
    return Replace(std::string(FileName(root)), ":", "/");
}

std::string VolumeRoot(std::string_view name) {
    if (name == kRootVolume) return "/";
    return std::string(kVolumes) + Replace(std::string(name), "/", ":");
}

std::string ToHFS(std::string_view path) {
    std::vector<std::string> parts = Split(path, '/');
    size_t first = 0;
    if (path.front() == '/') {
        const std::string_view root = VolumePart(path);
        if (root != "/") parts.erase(parts.begin() + 1, parts.begin() + 3);
        parts.front() = VolumeName(root);
        first = 1;
        if (parts.size() == 1) {
            parts.emplace_back();
            first = 2;
        }
    } else if (parts.size() > 1 || parts.front() == "..") {
        parts.insert(parts.begin(), std::string());
    }
    if (parts.back() == "..") parts.emplace_back();
    for (size_t i = first; i < parts.size(); ++i)
        parts[i] = parts[i] == ".." ? std::string() : Replace(std::move(parts[i]), ":", "/");
    return Join(parts, ':');
}

std::string FromHFS(std::string_view path) {
    std::vector<std::string> parts = Split(path, ':');
    std::string prefix;
    if (parts.size() > 1) {
        if (!parts.front().empty()) prefix = VolumeRoot(parts.front());
        parts.erase(parts.begin());
    }
    if (parts.back().empty()) parts.pop_back();
    for (std::string& part : parts) part = part.empty() ? ".." : Replace(std::move(part), "/", ":");
    if (!prefix.empty() && prefix.back() != '/') prefix += '/';
    return prefix + Join(parts, '/');
}

}  // namespace

GPathName::GPathName(const char* utf8) : text_(Text(Normalize(utf8))) {}

GPathName::GPathName(const GString& text) {
    SetPathString(text);
}

bool GPathName::IsRelative() const {
    return !Bytes(text_).starts_with('/');
}

const char* GPathName::GetSystemPath() const {
    return text_.GetBytes().GetCString();
}

GString GPathName::GetDisplayPath() const {
    GString text;
    PathToDisplay(text_, text);
    return text;
}

GString GPathName::GetHFSPath() const {
    GString text;
    ToHFSPath(text_, text);
    return text;
}

GString GPathName::GetURLPath() const {
    const std::string_view path = Bytes(text_);
    if (path.empty()) return Text("./");
    if (path == "..") return Text("../");
    return Text(Replace(std::string(path), ":", "\\/"));
}

GString GPathName::GetFileName() const {
    GString name;
    PathToDisplay(Text(FileName(Bytes(text_))), name);
    return name;
}

GString GPathName::GetBaseName() const {
    const std::string_view name = FileName(Bytes(text_));
    return Text(name.substr(0, FindDot(name)));
}

GString GPathName::GetExtension() const {
    const std::string_view name = FileName(Bytes(text_));
    const size_t dot = FindDot(name);
    return dot == name.npos ? GString() : Text(name.substr(dot + 1));
}

GPathName GPathName::GetParent() const {
    const std::string_view path = Bytes(text_);
    return GetPrefix(path.empty() || path.back() == '/' ? -1 : static_cast<int32_t>(path.rfind('/') + 1));
}

GPathName GPathName::GetPrefix(int32_t n) const {
    if (n == -1) return *this;
    GPathName prefix;
    if (n > 0) prefix.text_ = Text(Normalize(Bytes(text_).substr(0, std::max(n - 1, 1))));
    return prefix;
}

void GPathName::SetPathString(const GString& text) {
    text_ = Text(Normalize(Utf8(text)));
}

void GPathName::AssignPathString(const GString& text) {
    text_ = Text(Utf8(text));
}

void GPathName::SetDisplayPath(const GString& text) {
    GString path;
    DisplayToPath(text, path);
    SetPathString(path);
}

void GPathName::SetHFSPath(const GString& text) {
    GString path;
    FromHFSPath(text, path);
    SetPathString(path);
}

void GPathName::SetFromURL(const GString& text) {
    std::string path = Utf8(text);
    if (path.starts_with("http://") || path.starts_with("ftp://")) throw GSimpleException(kErrorURLAsPath);
    text_ = Text(Normalize(Replace(std::move(path), "\\/", ":")));
}

void GPathName::SetFileName(const GString& name) {
    GString component;
    DisplayToPath(name, component);
    const std::string_view path = Bytes(text_);
    const size_t slash = path.rfind('/');
    text_ = Text(slash == path.npos ? std::string_view() : path.substr(0, std::max<size_t>(slash, 1)));
    AppendComponent(component);
}

void GPathName::SetBaseName(const GString& base) {
    const std::string_view name = FileName(Bytes(text_));
    const size_t dot = FindDot(name);
    const std::string extension(dot == name.npos || dot + 1 == name.size() ? std::string_view() : name.substr(dot));
    SetFileName(Text(Utf8(base) + extension));
}

void GPathName::SetExtension(const GString& extension) {
    const std::string_view name = FileName(Bytes(text_));
    if (!name.empty()) SetFileName(Text(std::string(name.substr(0, FindDot(name))) + "." + Utf8(extension)));
}

void GPathName::AppendComponent(const GString& component) {
    const std::string added = Utf8(component);
    if (added.empty()) return;
    std::string path(Bytes(text_));
    if (!path.empty() && path.back() != '/') path += '/';
    text_ = Text(Normalize(path + added));
}

GPathName& GPathName::AppendRelative(const GPathName& relative) {
    if (!relative.IsRelative()) throw GSimpleException(kErrorPathNotRelative);
    AppendComponent(relative.text_);
    return *this;
}

GPathName GPathName::Combine(const GPathName& relative) const {
    GPathName path(*this);
    path.AppendRelative(relative);
    return path;
}

uint32_t GPathName::Hash() const {
    GString lower(text_);
    lower.MakeLower();
    return static_cast<uint32_t>(lower.Hash());
}

bool GPathName::operator==(const GPathName& other) const {
    if (Bytes(text_) == Bytes(other.text_)) return true;
    return text_.IsEqualNoCase(other.text_) && IsText(text_) && IsText(other.text_);
}

GString GPathName::NormalizePathString(const GString& text) {
    return GPathName(text).text_;
}

void GPathName::ToWindowsPath(const GString& in, GString& out) {
    std::string path = Utf8(in);
    std::replace(path.begin(), path.end(), '/', '\\');
    out = Text(path.empty() ? "." : path);
}

void GPathName::FromWindowsPath(const GString& in, GString& out) {
    std::string path = Utf8(in);
    if (path.starts_with(R"(\\?\)")) path.erase(0, path.starts_with(R"(\\?\UNC\)") ? 7 : 4);
    std::replace(path.begin(), path.end(), '\\', '/');
    out = Text(path);
}

void GPathName::ToHFSPath(const GString& in, GString& out) {
    out = in.IsEmpty() ? GString() : Text(ToHFS(Utf8(in)));
}

void GPathName::FromHFSPath(const GString& in, GString& out) {
    out = in.IsEmpty() ? GString() : Text(FromHFS(Utf8(in)));
}
