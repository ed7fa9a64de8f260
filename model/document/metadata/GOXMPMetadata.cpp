#include "model/document/metadata/GOXMPMetadata.h"

#include <exempi/xmp.h>
#include <exempi/xmperrors.h>

#include <algorithm>
#include <cstdio>
#include <vector>

#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/text/GDateTime.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/metadata/GOXMPMetadataImp.h"
#include "model/document/metadata/GOXMPScan.h"

// Every call of the toolkit sets its error anew. False without an error only says that something is missing.

struct GOXMPMetadata::Path {
    Path(const GString& uri, const GString& property) : space(GToUTF8(uri)), name(GToUTF8(property)) {}

    std::string space;
    std::string name;
};

namespace {

constexpr uint32_t kPadding = 75;
constexpr const char* kDefaultLanguage = "x-default";

// A text that the toolkit fills.
class GOXMPString {
  public:
    operator XmpStringPtr() const { return string_.get(); }
    GBuffer GetBytes() const {
        return {xmp_string_cstr(string_.get()), static_cast<int32_t>(xmp_string_len(string_.get()))};
    }
    GString GetText() const { return GString(GetBytes(), GUTF8Encoding::GetGlobal(), true); }

  private:
    const std::unique_ptr<_XmpString, decltype(&xmp_string_free)> string_{xmp_string_new(), xmp_string_free};
};

void ThrowOnError() {
    const int error = xmp_get_error();
    if (error == 0) return;
    throw GOSimpleException(error == XMPErr_BadSchema  ? kGOXMPUnknownSchema
                            : error == XMPErr_BadValue ? kGOXMPBadValue
                                                       : kGOXMPFailed);
}

GOXMPStatus GetStatus(bool isFound) {
    if (isFound) return GOXMPStatus::Found;
    return xmp_get_error() == XMPErr_BadXPath ? GOXMPStatus::WrongForm : GOXMPStatus::Missing;
}

std::string GetItemOfLanguage(const std::string& name, const char* language) {
    return name + "[?xml:lang='" + language + "']";
}

GOXMPMetadata::Packet MakeEmptyPacket() {
    GOXMPInitialize();
    GOXMPMetadata::Packet packet(xmp_new_empty());
    if (!packet) throw GMemoryException();
    return packet;
}

// Tries the value on a packet of its own, so that the real one changes only when all is well. The toolkit takes U+FFFE
// and U+FFFF, and would write a packet that nobody can parse.
std::string MakeValue(const std::string& space, const std::string& name, std::string value) {
    std::ranges::replace(value, '\0', ' ');
    if (value.find("\xEF\xBF\xBE") != value.npos || value.find("\xEF\xBF\xBF") != value.npos) {
        throw GOSimpleException(kGOXMPBadValue);
    }
    const GOXMPMetadata::Packet trial = MakeEmptyPacket();
    xmp_set_property(trial.get(), space.c_str(), name.c_str(), "", 0);
    if (xmp_get_error() == XMPErr_BadSchema) ThrowOnError();
    xmp_set_property(trial.get(), kGOXMPBasic.uri, "Label", value.c_str(), 0);
    ThrowOnError();
    return value;
}

// The toolkit's own way drops the "Z" of universal time, and at midnight the time too.
GBuffer FormatDate(const GDateTime& date) {
    int32_t day = date.GetDay(), month = date.GetMonth(), year = date.GetYear();
    int32_t hour = date.GetHour(), minute = date.GetMinute(), second = date.GetSecond();
    const int32_t relation = date.GetZoneRelation(), hours = date.GetZoneHours(), minutes = date.GetZoneMinutes();
    GDateTime::ShiftFields(day, month, year, hour, minute, second, relation, hours, minutes);
    char zone[32] = "Z";
    if (hours > 0 || minutes > 0)
        std::snprintf(zone, sizeof zone, "%c%02d:%02d", relation < 0 ? '-' : '+', hours, minutes);
    char text[112];
    std::snprintf(text, sizeof text, "%04d-%02d-%02dT%02d:%02d:%02d%s", year, month, day, hour, minute, second, zone);
    return text;
}

}  // namespace

bool GOParseInfoDate(const GString& text, GDateTime& date) {
    const std::string whole = GToUTF8(text);
    const std::string_view fields = std::string_view(whole).substr(whole.starts_with("D:") ? 2 : 0);
    const size_t digits = std::min(fields.find_first_not_of("0123456789"), fields.size());
    // What goes on behind less than a whole day is some other way to write dates, such as "2003-03-04".
    const bool isPlausible = digits >= 8 || (digits >= 4 && (digits == fields.size() || fields[digits] == 'Z'));
    GDateTime parsed;
    if (!isPlausible || parsed.ParsePDF(GBuffer(fields)) == GDateTime::kNoDate) return false;
    if (parsed.GetZoneHours() > 23 || parsed.GetZoneMinutes() > 59) return false;
    date = parsed;
    return true;
}

void GOXMPMetadata::PacketDeleter::operator()(_Xmp* packet) const {
    xmp_free(packet);
}

GOXMPMetadata::GOXMPMetadata() : imp_(GOObjectImpFactory::Get().CreateXMPMetadataImp()), packet_(MakeEmptyPacket()) {}

GOXMPMetadata::GOXMPMetadata(const GString& text) : GOXMPMetadata() {
    SetPacket(text);
}

GOXMPMetadata::~GOXMPMetadata() = default;

static GOXMPMetadata::Packet Parse(std::string_view bytes) {
    using namespace std::string_view_literals;
    if (bytes.find_first_not_of("\0\t\n\f\r "sv) == bytes.npos) return MakeEmptyPacket();
    const std::optional<std::string> prepared = GOPrepareXMP(bytes);
    if (!prepared) return nullptr;
    GOXMPInitialize();
    return GOXMPMetadata::Packet(xmp_new(prepared->data(), prepared->size()));
}

GOXMPMetadata::Packet GOXMPMetadata::ParsePacket(const GString& text) {
    return Parse(text.GetBytes().GetView());
}

void GOXMPMetadata::SetPacket(const GString& text) {
    Replace(ParsePacket(text), true);
}

void GOXMPMetadata::Replace(Packet packet, bool isChange) {
    isParsed_ = packet != nullptr;
    packet_ = packet ? std::move(packet) : MakeEmptyPacket();
    changed_.clear();
    isAllChanged_ = isChange;
    Notify(kGOXMPReplaced);
}

void GOXMPMetadata::Serialize(GBuffer& bytes) {
    Notify(kGOXMPWillSerialize);
    const GOXMPString text;
    if (!xmp_serialize(packet_.get(), text, 0, kPadding)) throw GOSimpleException(kGOXMPNotSerialized);
    bytes = GBuffer(GORemoveXMPFillers(text.GetBytes().GetView()));
}

bool GOXMPMetadata::ReadFromDocument(const GADoc& doc) {
    doc_ = doc;
    bool isRead = false;
    Packet packet;
    try {
        GBuffer bytes;
        isRead = imp_->Read(doc, bytes);
        packet = Parse(bytes.GetView());
    } catch (const GException&) {
        // It counts as not parsed.
    }
    Replace(std::move(packet), false);
    return isRead;
}

void GOXMPMetadata::WriteToDocument(const GADoc& doc) {
    if (!isParsed_) throw GOSimpleException(kGOXMPFailed);
    doc_ = doc;
    GBuffer bytes;
    Serialize(bytes);
    imp_->Write(doc, bytes);
    Notify(kGOXMPWritten);
}

bool GOXMPMetadata::RegisterNamespace(const GString& uri, const GString& suggestedPrefix) {
    GOXMPInitialize();
    const bool isTaken = xmp_register_namespace(GToUTF8(uri).c_str(), GToUTF8(suggestedPrefix).c_str(), nullptr);
    if (const int error = xmp_get_error()) {
        throw GOSimpleException(error == XMPErr_BadValue ? kGOXMPBadValue : kGOXMPFailed);
    }
    return isTaken;
}

void GOXMPMetadata::Clear(const Path& path) {
    xmp_delete_property(packet_.get(), path.space.c_str(), path.name.c_str());
    ThrowOnError();
    changed_.emplace(path.space, path.name);
}

void GOXMPMetadata::SetPropertyUTF8(const GString& space, const GString& name, const GBuffer& value) {
    const Path path(space, name);
    const std::string text = MakeValue(path.space, path.name, std::string(value.GetView()));
    Clear(path);
    xmp_set_property(packet_.get(), path.space.c_str(), path.name.c_str(), text.c_str(), 0);
    ThrowOnError();
}

void GOXMPMetadata::SetProperty(const GString& space, const GString& name, const GString& value) {
    SetPropertyUTF8(space, name, GBuffer(GToUTF8(value)));
}

int32_t GOXMPMetadata::SetArray(const Path& path, const GArray<GString>& items, uint32_t form) {
    std::vector<std::string> texts;
    for (const GString& item : items) texts.push_back(MakeValue(path.space, path.name, GToUTF8(item)));
    Clear(path);
    for (const std::string& text : texts) {
        xmp_append_array_item(packet_.get(), path.space.c_str(), path.name.c_str(), form, text.c_str(), 0);
        ThrowOnError();
    }
    return items.GetCount();
}

int32_t GOXMPMetadata::SetOrderedArray(const GString& space, const GString& name, const GArray<GString>& items) {
    return SetArray({space, name}, items, XMP_PROP_VALUE_IS_ARRAY | XMP_PROP_ARRAY_IS_ORDERED);
}

int32_t GOXMPMetadata::SetUnorderedArray(const GString& space, const GString& name, const GArray<GString>& items) {
    return SetArray({space, name}, items, XMP_PROP_VALUE_IS_ARRAY);
}

void GOXMPMetadata::SetLocalizedText(const GString& space, const GString& name, const GString& text) {
    const Path path(space, name);
    const std::string value = MakeValue(path.space, path.name, GToUTF8(text));
    Clear(path);
    xmp_set_localized_text(packet_.get(), path.space.c_str(), path.name.c_str(), "", kDefaultLanguage, value.c_str(),
                           0);
    ThrowOnError();
}

// Where there is a default already, the toolkit's own way would change every language that has the same text with it.
void GOXMPMetadata::SetDefaultText(const GString& space, const GString& name, const GString& text) {
    const Path path(space, name);
    const std::string value = MakeValue(path.space, path.name, GToUTF8(text));
    const char* const uri = path.space.c_str();
    uint32_t form = 0;
    const bool hasLanguages =
        xmp_get_property(packet_.get(), uri, path.name.c_str(), nullptr, &form) && XMP_IS_ARRAY_ALTTEXT(form);
    if (!hasLanguages) return SetLocalizedText(space, name, text);

    const std::string item = GetItemOfLanguage(path.name, kDefaultLanguage);
    if (xmp_has_property(packet_.get(), uri, item.c_str())) {
        xmp_set_property(packet_.get(), uri, item.c_str(), value.c_str(), 0);
    } else {
        xmp_set_localized_text(packet_.get(), uri, path.name.c_str(), "", kDefaultLanguage, value.c_str(), 0);
        ThrowOnError();
        // Next to a default alone, the toolkit would give the default the filler's text.
        if (xmp_has_property(packet_.get(), uri, (path.name + "[2]").c_str())) {
            xmp_set_localized_text(packet_.get(), uri, path.name.c_str(), "", kGOXMPFillerLanguage, "", 0);
        }
    }
    ThrowOnError();
    changed_.emplace(path.space, path.name);
}

void GOXMPMetadata::SetDate(const GString& space, const GString& name, const GString& date) {
    GDateTime moment(true);
    if (!date.IsEmpty() && !GOParseInfoDate(date, moment)) throw GOSimpleException(kGOInvalidInfoString);
    SetPropertyUTF8(space, name, FormatDate(moment));
}

bool GOXMPMetadata::DeleteProperty(const GString& space, const GString& name) {
    try {
        Clear({space, name});
        return true;
    } catch (const GOSimpleException&) {
        return false;
    }
}

GOXMPStatus GOXMPMetadata::GetPropertyUTF8(const GString& space, const GString& name, GBuffer& value) const {
    const Path path(space, name);
    const GOXMPString text;
    uint32_t form = 0;
    const GOXMPStatus status =
        GetStatus(xmp_get_property(packet_.get(), path.space.c_str(), path.name.c_str(), text, &form));
    value = text.GetBytes();
    return status == GOXMPStatus::Found && !XMP_IS_PROP_SIMPLE(form) ? GOXMPStatus::WrongForm : status;
}

GOXMPStatus GOXMPMetadata::GetProperty(const GString& space, const GString& name, GString& value) const {
    GBuffer bytes;
    const GOXMPStatus status = GetPropertyUTF8(space, name, bytes);
    value.AssignBuffer(bytes, GUTF8Encoding::GetGlobal(), true);
    return status;
}

GOXMPStatus GOXMPMetadata::GetArray(const Path& path, GArray<GString>& items, bool isOrdered) const {
    items.RemoveAll();
    const char* const space = path.space.c_str();
    const char* const name = path.name.c_str();
    uint32_t form = 0;
    if (!xmp_get_property(packet_.get(), space, name, nullptr, &form)) return GetStatus(false);
    if (!XMP_IS_PROP_ARRAY(form) || XMP_IS_ARRAY_ORDERED(form) != isOrdered) return GOXMPStatus::WrongForm;
    for (const GOXMPString item; xmp_get_array_item(packet_.get(), space, name, items.GetCount() + 1, item, nullptr);) {
        items.Append(item.GetText());
    }
    const std::string filler = GetItemOfLanguage(path.name, kGOXMPFillerLanguage);
    if (XMP_IS_ARRAY_ALTTEXT(form) && xmp_has_property(packet_.get(), space, filler.c_str())) items.RemoveLast();
    return items.IsEmpty() ? GOXMPStatus::Missing : GOXMPStatus::Found;
}

GOXMPStatus GOXMPMetadata::GetOrderedArray(const GString& space, const GString& name, GArray<GString>& items) const {
    return GetArray({space, name}, items, true);
}

GOXMPStatus GOXMPMetadata::GetUnorderedArray(const GString& space, const GString& name, GArray<GString>& items) const {
    return GetArray({space, name}, items, false);
}

GOXMPStatus GOXMPMetadata::GetLocalizedText(const GString& space, const GString& name, GString& text) const {
    return GetProperty(space, name + GString("[1]"), text);
}

GOXMPStatus GOXMPMetadata::GetDate(const GString& space, const GString& name, GString& date) const {
    GBuffer stored;
    const GOXMPStatus status = GetPropertyUTF8(space, name, stored);
    if (stored.IsEmpty()) return status == GOXMPStatus::WrongForm ? status : GOXMPStatus::Missing;
    date.Clear();
    const Path path(space, name);
    XmpDateTime fields{};
    const bool isDate = xmp_get_property_date(packet_.get(), path.space.c_str(), path.name.c_str(), &fields, nullptr);
    // A time alone has the year 0, and a year alone the month and day 0.
    if (!isDate || fields.year < 1 || fields.year > 9999) return GOXMPStatus::Missing;
    GBuffer text;
    GDateTime(std::max(fields.day, 1), std::max(fields.month, 1), fields.year, fields.hour, fields.minute,
              fields.second, fields.tzSign < 0 ? -1 : 1, fields.tzHour, fields.tzMinute)
        .FormatPDF(text);
    date = text.GetCString();
    return GOXMPStatus::Found;
}

bool GOXMPMetadata::WasChanged(const GString& space, const GString& name) const {
    const Path path(space, name);
    if (changed_.contains({path.space, path.name})) return true;
    return isAllChanged_ && xmp_has_property(packet_.get(), path.space.c_str(), path.name.c_str());
}

void GOXMPMetadata::ForgetChanges() {
    changed_.clear();
    isAllChanged_ = false;
}
