#include <algorithm>
#include <string>

#include "EncryptionLayer/GCrypt.h"
#include "EncryptionLayer/GOpenSSL.h"
#include "EncryptionLayer/GPKCS12Identity.h"
#include "EncryptionLayer/GPKCS7.h"
#include "foundation/messages/GStringTables.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GDateTime.h"
#include "foundation/text/GHexText.h"
#include "model/document/GODocument.h"
#include "model/document/GONativeDocumentImp.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/interactive/fields/GOAcroForm.h"
#include "model/interactive/fields/GOInteractiveFormManager.h"
#include "model/interactive/signatures/GONativeDigitalSignatureSupportImp.h"
#include "model/interactive/signatures/GOSignatureRequest.h"
#include "model/interactive/signatures/GOSignedBytes.h"
#include "pdf/file/storage/GAPDFFile.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// The signing save, from the request to the patch; GONativeDigitalSignatureSupportImp.h says how it works.

namespace {

using Support = GONativeDigitalSignatureSupportImp;
using Field = GSharedObject<GOInteractiveFormField>;

constexpr double kWidestOffset = 281474976710655;
// Signatures with elliptic curves differ in length by a few bytes.
constexpr int32_t kSignatureMargin = 64;
// What a value's text takes besides its Contents and its Name, and more.
constexpr int32_t kValueMargin = 600;

GBuffer Sign(GInStream& content, const GX509Certificate& certificate, const GPrivateKey& key) {
    GBuffer der = GPKCS7::Sign(content, "SHA-256", key, certificate, {}).GetDER();
    if (der.IsEmpty()) throw GCryptException(kCryptUnsupportedPrivateKey, GTakeOpenSSLError());
    return der;
}

[[noreturn]] void ThrowNoRoom(const char* key) {
    throw GCryptException(kCryptEncodingError, GBuffer("no room for ") + GBuffer(key));
}

Field RequireField(const GADoc& doc, const GString& name) {
    if (Field field = GONativeDocumentImp::FindSignatureField(doc, name)) return field;
    GString text = GGetString(kGOSignatureFieldMissing);
    text.Substitute1(name);
    throw GCustomException(kGOSignatureFieldMissing, text);
}

// The text of a value dictionary as it stands in the file. The signer's name may hold anything, placeholders too, so
// literal strings are blanked out.
class ValueText {
  public:
    ValueText(GAPDFFile& file, const GADict& value) : offset_(value.GetDoc().GetObjectOffset(value)) {
        const auto lengthOf = [&](const char* key) { return value.GetString(GNameKey(key)).PeekBytes().GetLength(); };
        GBuffer window;
        file.NewPartialInStream(offset_)->Read(window, 2 * lengthOf("Contents") + 4 * lengthOf("Name") + kValueMargin);
        text_ = window.GetView();
        BlankStrings();
        text_.resize(std::min(text_.find("endobj"), text_.size()));
    }

    struct Span {
        int64_t start;
        int32_t length;
    };

    // The key's value with its brackets.
    Span Find(const char* key, char open, char close) const {
        const std::string name = std::string("/") + key;
        const size_t found = text_.find(name);
        const size_t start = found == text_.npos ? found : text_.find_first_not_of(" \r\n", found + name.size());
        const size_t end = text_.find(close, start);
        if (end == text_.npos || text_[start] != open) ThrowNoRoom(key);
        return {offset_ + static_cast<int64_t>(start), static_cast<int32_t>(end - start + 1)};
    }

  private:
    void BlankStrings() {
        int32_t depth = 0;
        bool isEscaped = false;
        for (char& c : text_) {
            if (depth == 0 && c != '(') continue;
            if (!isEscaped) depth += (c == '(') - (c == ')');
            isEscaped = !isEscaped && c == '\\';
            c = '_';
        }
    }

    const int64_t offset_;
    std::string text_;
};

void WriteAt(GAPDFFile& file, int64_t position, const GBuffer& bytes) {
    file.Seek(position);
    if (file.Write(bytes) != bytes.GetLength()) throw GSimpleException(kErrorFileWrite);
}

void FillPlaceholders(GAPDFFile& file, const GADict& value, const GX509Certificate& certificate,
                      const GPrivateKey& key) {
    const ValueText text(file, value);
    const ValueText::Span contents = text.Find("Contents", '<', '>');
    const ValueText::Span ranges = text.Find("ByteRange", '[', ']');
    const GOSignedBytes bytes{contents.start, contents.start + contents.length, file.GetSize()};

    std::string numbers = "[0 " + std::to_string(bytes.gapStart) + " " + std::to_string(bytes.gapEnd) + " " +
                          std::to_string(bytes.end - bytes.gapEnd) + "]";
    if (std::ssize(numbers) > ranges.length) ThrowNoRoom("ByteRange");
    numbers.resize(ranges.length, ' ');
    WriteAt(file, ranges.start, GBuffer(numbers));

    GBuffer digits;
    GHexEncodeText(Sign(*bytes.NewInStream(file), certificate, key), digits);
    if (digits.GetLength() + 2 > contents.length) ThrowNoRoom("Contents");
    WriteAt(file, contents.start + 1, digits);
}

// What signing changes in a document, to be taken back when it fails.
class StateBeforeSigning {
  public:
    StateBeforeSigning(const GADoc& doc, const Field& field)
        : doc_(doc),
          field_(field),
          dict_(field->GetDict()),
          value_(dict_.Get(GNameKey("V"))),
          hadFlags_(GOGetAcroForm(doc).Has(GNameKey("SigFlags"))),
          flags_(GOGetSigFlags(doc)) {}

    // When the save went through, the old value is gone with the old file, and the field stays without any.
    void Restore() const {
        const GADict dict = field_->GetDict();
        if (!dict.IsSet()) return;
        const GNameKey key("V");
        dict.Remove(key);
        if (dict == dict_ && !value_.IsNull()) dict.Put(key, value_);
        hadFlags_ ? GOSetSigFlags(doc_, flags_) : GOGetAcroForm(doc_).Remove(GNameKey("SigFlags"));
    }

  private:
    const GADoc& doc_;
    const Field field_;
    const GADict dict_;
    const GAObject value_;
    const bool hadFlags_;
    const int32_t flags_;
};

GPKCS12Identity LoadIdentity(const GOSignatureRequest& request) {
    GPathName file;
    GSecretBuffer password;
    request.GetCredentials(file, password);
    return GPKCS12Identity::Load(file, password.GetBytes());
}

void SaveSigned(GADoc& doc, const GADocSaveParams& params, const Field& field, const GPKCS12Identity& identity) {
    const int32_t room = Support::MeasureSignature(identity.GetCertificate(), identity.GetPrivateKey());
    const GString name = field->GetFullName();
    const StateBeforeSigning before(doc, field);
    try {
        Support::WriteSignatureValue(*field, identity.GetCertificate(), room);
        GOSetSigFlags(doc, GOGetSigFlags(doc) | kGOAppendOnly);
        const Support::DigSigPatcher patcher(doc, name, identity.GetCertificate(), identity.GetPrivateKey());
        doc.Save(params);
        patcher.Check();
    } catch (...) {
        before.Restore();
        throw;
    }
}

}  // namespace

int32_t Support::MeasureSignature(const GX509Certificate& certificate, const GPrivateKey& key) {
    GMemoryInStream trial(GBuffer("trial"));
    return std::max(Sign(trial, certificate, key).GetLength() + kSignatureMargin, kLeastSignatureRoom);
}

void Support::WriteSignatureValue(GOInteractiveFormField& field, const GX509Certificate& certificate, int32_t room) {
    const GADict dict = field.GetDict().ToDict();
    const GADoc doc = dict.GetDoc();
    const GNameKey valueKey("V");
    if (const GADict old = GAAsDict(dict.Get(valueKey)); old.IsSet()) {
        GOSendSignatureMessage(GOSignalWillClearSignature, dict, old);
        dict.Remove(valueKey);
        GOSendSignatureMessage(GOSignalDidClearSignature, dict, old);
    }
    GOSendSignatureMessage(GOSignalWillSign, dict);

    const GAString contents(doc, GBuffer(std::string(room, '\0')), GAStorage::Direct);
    contents.SetHex(true);
    GBuffer now;
    GDateTime(true).FormatPDF(now);
    const GADict value(doc, GAStorage::Indirect);
    value.Put(GNameKey("ByteRange"), GAMakeNumbers(doc, {0, kWidestOffset, kWidestOffset, kWidestOffset}));
    value.Put(GNameKey("Contents"), contents);
    value.Put(GNameKey("Name"), GAString(doc, certificate.GetSubject().GetCommonName(), GAStorage::Direct));
    value.Put(GNameKey("Type"), GAName(doc, GNameKey("Sig"), GAStorage::Direct));
    value.Put(GNameKey("SubFilter"), GAName(doc, GNameKey("adbe.pkcs7.detached"), GAStorage::Direct));
    value.Put(GNameKey("Filter"), GAName(doc, GNameKey("Adobe.PPKLite"), GAStorage::Direct));
    value.Put(GNameKey("M"), GAString(doc, now, GAStorage::Direct));
    dict.Put(valueKey, value);
}

void Support::PatchSignature(const GX509Certificate& certificate, GOInteractiveFormField& field,
                             const GPrivateKey& key) {
    const GADict value = field.GetDict().ToDict().GetDict(GNameKey("V"));
    GAPDFFile* const file = value.GetDoc().GetFile();
    if (!file || value.GetDoc().GetObjectOffset(value) <= 0) ThrowNoRoom("Contents");
    try {
        FillPlaceholders(*file, value, certificate, key);
    } catch (...) {
        file->FinishWriting();
        throw;
    }
    file->FinishWriting();
    field.ReloadValue();
}

Support::DigSigPatcher::DigSigPatcher(const GADoc& doc, const GString& fieldName, const GX509Certificate& certificate,
                                      const GPrivateKey& key)
    : doc_(doc), fieldName_(fieldName), certificate_(certificate), key_(key) {
    Subscribe(GASignalDidSave);
}

// The registry of caches subscribed earlier, so the fields have their new dictionaries by now.
void Support::DigSigPatcher::OnDidSave(const GADocDidSaveMessage& message) {
    if (message.doc != doc_) return;
    Unsubscribe(GASignalDidSave);
    try {
        PatchSignature(certificate_, *RequireField(doc_, fieldName_), key_);
    } catch (const GException&) {
        failure_ = std::current_exception();
    }
}

Field GONativeDocumentImp::FindSignatureField(const GADoc& doc, const GString& name) {
    const GArray<Field> fields = GOObjectFactory::Get()->GetFormManager(doc)->FindFields("Sig", GOWidgetFilter::With);
    for (int32_t i = fields.GetCount() - 1; i >= 0; --i) {
        if (fields[i]->GetFullName() == name) return fields[i];
    }
    return nullptr;
}

Field GONativeDocumentImp::FindSignatureField(GODocument& document, const GString& name) {
    return FindSignatureField(document.GetGADoc(), name);
}

void GONativeDocumentImp::SaveAndSign(const GADocSaveParams& params, const GOSignatureRequest& request) {
    GADoc& doc = document_.GetGADoc();
    Field field;
    bool hasIdentity = false;
    try {
        field = RequireField(doc, request.GetFieldName());
        const GPKCS12Identity identity = LoadIdentity(request);
        hasIdentity = true;
        SaveSigned(doc, params, field, identity);
    } catch (const GAbortException&) {
        throw;
    } catch (const GException& failure) {
        request.ReportError(failure.GetFullMessageText());
        if (hasIdentity && field->GetDict().IsSet()) GOSendSignatureMessage(GOSignalSigningFailed, field->GetDict());
        // A document whose saved file couldn't be read again has nothing left to save.
        if (!doc.GetObjectFactory()) throw;
        doc.Save(params);
        if (!request.HasListener()) throw;
        return;
    }
    const GADict dict = field->GetDict();
    GOSendSignatureMessage(GOSignalDidSign, dict, dict.Get(GNameKey("V")));
}
