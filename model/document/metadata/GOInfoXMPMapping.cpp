#include "model/document/metadata/GOInfoXMPMapping.h"

#include <string>

#include "foundation/GLimits.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "model/document/errors/GOException.h"

static constexpr GOInfoXMPMapping kRows[] = {
    {"CreationDate", kGOXMPBasic, "CreateDate", GOXMPKind::Date},
    {"Subject", kGOXMPDublinCore, "description", GOXMPKind::Languages},
    {"Author", kGOXMPDublinCore, "creator", GOXMPKind::OrderedArray},
    {"Creator", kGOXMPBasic, "CreatorTool", GOXMPKind::Text},
    {"Keywords", kGOXMPDublinCore, "subject", GOXMPKind::UnorderedArray},
    {"Keywords", kGOXMPPDF, "Keywords", GOXMPKind::Text},
    {"Producer", kGOXMPPDF, "Producer", GOXMPKind::Text},
    {"ModDate", kGOXMPBasic, "ModifyDate", GOXMPKind::Date},
    {"Title", kGOXMPDublinCore, "title", GOXMPKind::Languages},
    {"Copyright", kGOXMPPDF, "Copyright", GOXMPKind::Text},
    {"MetadataDate", kGOXMPBasic, "MetadataDate", GOXMPKind::Date},
    {"GTS_PDFXVersion", kGOXMPPDFXID, "GTS_PDFXVersion", GOXMPKind::Text},
    {"PDFAVersion", kGOXMPPDFAID, "part", GOXMPKind::Text},
    {"PDFAConformance", kGOXMPPDFAID, "conformance", GOXMPKind::Text},
    {"GTS_PDFVTVersion", kGOXMPPDFVTID, "GTS_PDFVTVersion", GOXMPKind::Text},
    {"GTS_PDFVTModDate", kGOXMPPDFVTID, "GTS_PDFVTModDate", GOXMPKind::Date},
};

std::vector<const GOInfoXMPMapping*> GOInfoXMPMapping::Find(GNameKey key) {
    std::vector<const GOInfoXMPMapping*> rows;
    for (const GOInfoXMPMapping& row : kRows) {
        if (key.GetBuffer() == row.key) rows.push_back(&row);
    }
    return rows;
}

bool GOInfoXMPMapping::IsList(GNameKey key) {
    return key == GNameKey("Author") || key == GNameKey("Keywords");
}

static bool IsArray(GOXMPKind kind) {
    return kind == GOXMPKind::OrderedArray || kind == GOXMPKind::UnorderedArray;
}

GOXMPStatus GOInfoXMPMapping::ReadXMPList(const GOXMPMetadata& xmp, GArray<GString>& items) const {
    if (IsArray(kind)) {
        const GOXMPStatus status = xmp.GetOrderedArray(space.uri, property, items);
        return status == GOXMPStatus::WrongForm ? xmp.GetUnorderedArray(space.uri, property, items) : status;
    }
    items.RemoveAll();
    GString text;
    const GOXMPStatus status = ReadXMPValue(xmp, text);
    if (status != GOXMPStatus::Found) return status;
    kind == GOXMPKind::Text ? text.Split(",", items, false) : items.Append(text);
    return status;
}

void GOInfoXMPMapping::WriteXMPList(GOXMPMetadata& xmp, const GArray<GString>& items) const {
    GOXMPMetadata::RegisterNamespace(space.uri, space.prefix);
    if (kind == GOXMPKind::OrderedArray) {
        xmp.SetOrderedArray(space.uri, property, items);
    } else if (kind == GOXMPKind::UnorderedArray) {
        xmp.SetUnorderedArray(space.uri, property, items);
    } else {
        GString text;
        GString::Join(items, ",", text);
        WriteXMPValue(xmp, text);
    }
}

GOXMPStatus GOInfoXMPMapping::ReadXMPValue(const GOXMPMetadata& xmp, GString& text) const {
    if (kind == GOXMPKind::Date) return xmp.GetDate(space.uri, property, text);
    if (kind == GOXMPKind::Languages) return xmp.GetLocalizedText(space.uri, property, text);
    if (kind == GOXMPKind::Text) return xmp.GetProperty(space.uri, property, text);
    GArray<GString> items;
    const GOXMPStatus status = ReadXMPList(xmp, items);
    if (status == GOXMPStatus::Found) GString::Join(items, ",", text);
    return status;
}

void GOInfoXMPMapping::WriteXMPValue(GOXMPMetadata& xmp, const GString& text) const {
    GOXMPMetadata::RegisterNamespace(space.uri, space.prefix);
    if (kind == GOXMPKind::Date) return xmp.SetDate(space.uri, property, text);
    if (kind == GOXMPKind::Languages) return xmp.SetDefaultText(space.uri, property, text);
    if (kind == GOXMPKind::Text) return xmp.SetProperty(space.uri, property, text);
    GArray<GString> items;
    text.Split(",", items, false);
    WriteXMPList(xmp, items);
}

GOXMPStatus GOReadXMPValue(GNameKey key, const GOXMPMetadata& xmp, GString& text) {
    GOXMPStatus status = GOXMPStatus::Missing;
    for (const GOInfoXMPMapping* row : GOInfoXMPMapping::Find(key)) {
        if (status != GOXMPStatus::Found) status = row->ReadXMPValue(xmp, text);
    }
    return status;
}

void GOWriteXMPValue(GNameKey key, GOXMPMetadata& xmp, const GString& text) {
    for (const GOInfoXMPMapping* row : GOInfoXMPMapping::Find(key)) {
        GOInfoXMPMapping::IsList(key) ? row->WriteXMPList(xmp, GOSplitInfoList(text)) : row->WriteXMPValue(xmp, text);
    }
}

static void AppendTrimmed(GArray<GString>& items, const std::string& utf8) {
    GString item(GBuffer(utf8), GUTF8Encoding::GetGlobal(), true);
    item.TrimLeft();
    item.TrimRight();
    if (item.IsEmpty()) return;
    if (items.GetCount() == kMaxXMPItems) throw GOSimpleException(kGOXMPBadValue);
    items.Append(item);
}

GArray<GString> GOSplitInfoList(const GString& text) {
    GArray<GString> items;
    std::string item;
    bool isQuoted = false;
    bool followsQuote = false;
    for (const char c : GToUTF8(text)) {
        if (c == '"') {
            isQuoted = !isQuoted;
            if (followsQuote) item += c;
        } else if (isQuoted || (c != ',' && c != ';')) {
            item += c;
        } else {
            AppendTrimmed(items, std::exchange(item, {}));
        }
        followsQuote = c == '"' && !followsQuote;
    }
    AppendTrimmed(items, item);
    return items;
}

GString GOJoinInfoList(const GArray<GString>& items) {
    GArray<GString> quoted = items;
    for (GString& item : quoted) {
        if (GToUTF8(item).find_first_of(",;\"") == std::string::npos) continue;
        item.ReplaceAll(0, "\"", "\"\"");
        item = GString("\"") + item + GString("\"");
    }
    GString text;
    GString::Join(quoted, ",", text);
    return text;
}
