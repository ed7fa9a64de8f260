#pragma once

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <utility>

#include "foundation/containers/GArray.h"
#include "foundation/signals/GSubject.h"
#include "foundation/text/GString.h"
#include "model/document/metadata/GOXMP.h"
#include "pdf/objects/document/GADoc.h"

class GDateTime;
class GOXMPMetadataImp;
struct _Xmp;

// What the getters of properties answer.
enum class GOXMPStatus : int32_t { Found = 0, Missing = 1, WrongForm = 2 };

// What the observers of a packet are told.
enum GOXMPAspect : int32_t { kGOXMPReplaced = 10, kGOXMPWillSerialize = 11, kGOXMPWritten = 12 };

// One XMP packet. A property is named by the URI of its namespace (see GOXMP.h) and its name without a prefix.
//
// Text that doesn't parse, or is beyond the limits for XMP, gives an empty packet that isn't IsParsed. Such a one takes
// values like any other, but is never written into a document: it would wipe out what it couldn't read.
class GOXMPMetadata : public GSubject {
  public:
    struct PacketDeleter {
        void operator()(_Xmp* packet) const;
    };
    using Packet = std::unique_ptr<_Xmp, PacketDeleter>;

    GOXMPMetadata();
    explicit GOXMPMetadata(const GString& text);
    ~GOXMPMetadata() override;

    // The text's bytes count, whatever its encoding. Null when they don't parse; blank ones are an empty packet.
    static Packet ParsePacket(const GString& text);
    void SetPacket(const GString& text);
    bool IsParsed() const { return isParsed_; }
    // With its wrapper, in UTF-8. Throws 1119505.
    void Serialize(GBuffer& bytes);

    // False when the document has no packet, or one that can't be decoded; the latter isn't IsParsed.
    virtual bool ReadFromDocument(const GADoc& doc);
    // Throws 1119500 unless IsParsed.
    void WriteToDocument(const GADoc& doc);
    // The one that it was last read from or written to.
    const GADoc& GetDocument() const { return doc_; }

    // For the whole process. False when the namespace goes by another prefix than the suggested one.
    static bool RegisterNamespace(const GString& uri, const GString& suggestedPrefix);

    // These replace the property, whatever form it had. They throw 1119503 for a namespace that isn't registered,
    // 1119504 for a value that XML can't hold and otherwise 1119500, and then change nothing. Control characters become
    // spaces.
    void SetPropertyUTF8(const GString& space, const GString& name, const GBuffer& value);
    void SetProperty(const GString& space, const GString& name, const GString& value);
    // Answer the number of items. Without any, the property goes.
    int32_t SetOrderedArray(const GString& space, const GString& name, const GArray<GString>& items);
    int32_t SetUnorderedArray(const GString& space, const GString& name, const GArray<GString>& items);
    // The text becomes the only one, for the language x-default.
    void SetLocalizedText(const GString& space, const GString& name, const GString& text);
    // The same, but other languages keep theirs.
    void SetDefaultText(const GString& space, const GString& name, const GString& text);
    // A date as PDF writes it; empty for now. Throws 1119004 for what is none.
    void SetDate(const GString& space, const GString& name, const GString& date);
    // False when the toolkit refuses the name.
    bool DeleteProperty(const GString& space, const GString& name);

    GOXMPStatus GetPropertyUTF8(const GString& space, const GString& name, GBuffer& value) const;
    GOXMPStatus GetProperty(const GString& space, const GString& name, GString& value) const;
    GOXMPStatus GetOrderedArray(const GString& space, const GString& name, GArray<GString>& items) const;
    GOXMPStatus GetUnorderedArray(const GString& space, const GString& name, GArray<GString>& items) const;
    // The first one, whatever its language; that is x-default where there is one.
    GOXMPStatus GetLocalizedText(const GString& space, const GString& name, GString& text) const;
    // As PDF writes it.
    GOXMPStatus GetDate(const GString& space, const GString& name, GString& date) const;

    // Whether the property was set or deleted, or came with SetPacket, since ForgetChanges or the last reading.
    bool WasChanged(const GString& space, const GString& name) const;
    void ForgetChanges();

  private:
    struct Path;

    void Replace(Packet packet, bool isChange);
    void Clear(const Path& path);
    int32_t SetArray(const Path& path, const GArray<GString>& items, uint32_t form);
    GOXMPStatus GetArray(const Path& path, GArray<GString>& items, bool isOrdered) const;

    const std::unique_ptr<GOXMPMetadataImp> imp_;
    Packet packet_;
    bool isParsed_ = true;
    GADoc doc_;
    bool isAllChanged_ = false;
    std::set<std::pair<std::string, std::string>> changed_;
};

// Reads a date as PDF writes it. Stricter than GDateTime::ParsePDF, which makes something of "3/4/2003" too.
bool GOParseInfoDate(const GString& text, GDateTime& date);
