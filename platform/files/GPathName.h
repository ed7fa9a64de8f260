#pragma once

#include <cstdint>

#include "foundation/text/GString.h"

// The name of a file or folder: one normalised POSIX path ("a/./b/../c/" is kept as "a/c").
//
// A file system knows names as bytes, in no particular encoding. The text is therefore UTF-8 that is never recomposed,
// and every component operation cuts between bytes: whatever name came in, also a decomposed or broken one, is the name
// that the system is asked for. Equality ignores letter case and serves for keys and look-ups; whether two paths lead
// to the same file is a question for GFileSystem::IsSameFile.
class GPathName {
  public:
    GPathName() = default;
    GPathName(const char* utf8);
    GPathName(const GString& text);

    bool IsEmpty() const { return text_.IsEmpty(); }
    bool IsRelative() const;

    const GString& GetPathString() const { return text_; }
    const GString& GetPlatformPath() const { return text_; }
    // The bytes that the operating system gets, ended by a zero; valid until the path changes.
    const char* GetSystemPath() const;
    GString GetDisplayPath() const;
    GString GetHFSPath() const;
    GString GetURLPath() const;

    GString GetFileName() const;
    GString GetBaseName() const;
    GString GetExtension() const;
    GPathName GetParent() const;
    // The path up to byte n: -1 gives all of it, 1 the root, from 2 on the separator before n is left out.
    GPathName GetPrefix(int32_t n) const;

    void Clear() { text_.Clear(); }
    void SetPathString(const GString& text);
    // Stores the text as it is, without normalising it.
    void AssignPathString(const GString& text);
    void SetDisplayPath(const GString& text);
    void SetHFSPath(const GString& text);
    // Reads the notation of GetURLPath, where a colon is written "\/". Throws 40090 for web addresses.
    void SetFromURL(const GString& text);

    void SetFileName(const GString& name);
    void SetBaseName(const GString& base);
    void SetExtension(const GString& extension);
    void AppendComponent(const GString& component);
    // Both throw 40066 when the other path is absolute.
    GPathName& AppendRelative(const GPathName& relative);
    GPathName Combine(const GPathName& relative) const;

    uint32_t Hash() const;
    bool operator==(const GPathName& other) const;

    static GString NormalizePathString(const GString& text);
    static void PathToDisplay(const GString& in, GString& out) { out = in; }
    static void DisplayToPath(const GString& in, GString& out) { out = in; }
    static void ComponentToDisplayName(const GString& in, GString& out) { out = in; }
    static void DisplayNameToComponent(const GString& in, GString& out) { out = in; }
    static void ToWindowsPath(const GString& in, GString& out);
    static void FromWindowsPath(const GString& in, GString& out);
    static void ToHFSPath(const GString& in, GString& out);
    static void FromHFSPath(const GString& in, GString& out);

  private:
    GString text_;
};
