#include "pdf/objects/document/GADoc.h"

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/text/GDateTime.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAString.h"
#include "pdf/objects/walks/GAVisitor.h"

namespace {

// Made when somebody first asks for it.
struct Scratch {
    GADoc doc;
    int32_t starts = 0;
};

Scratch& GetScratch() {
    static Scratch& scratch = *new Scratch;
    return scratch;
}

void PutDate(const GADoc& doc, const char* key, const GDateTime& date) {
    GBuffer text;
    date.FormatPDF(text);
    doc.GetOrCreateInfo().Put(GNameKey(key), GAString(doc, text, GAStorage::Direct));
}

}  // namespace

GADoc::GADoc(const GPathName& path) : GADoc(GADocFactory::Get()->OpenDocument(path, GBuffer(), true)) {}
GADoc::GADoc(GADocImp& imp) : object_(imp.AsObject()) {}

GADocImp& GADoc::RequireImp() const {
    if (!IsSet()) throw GAExLowLevelNative(kGAErrorNoDocument);
    return *GetImp();
}

void GADoc::AcquireDefault() {
    ++GetScratch().starts;
}

void GADoc::ReleaseDefault() {
    Scratch& scratch = GetScratch();
    if (--scratch.starts > 0 || !scratch.doc.IsSet()) return;
    scratch.doc.Close();
    scratch.doc.Reset();
}

GADoc GADoc::GetDefault() {
    Scratch& scratch = GetScratch();
    if (!scratch.doc.IsSet() && scratch.starts > 0) scratch.doc.LoadOrCreate();
    return scratch.doc;
}

void GADoc::LoadOrCreate() {
    if (IsSet()) return RequireImp().Load();
    *this = GADocFactory::Get()->NewDocument();
    GDateTime now(true);
    if (GDateTime unused; !ReadCreationDate(unused)) SetCreationDate(now);
}

void GADoc::Close() const {
    RequireImp().Close();
}

void GADoc::Save(const GADocSaveParams& params) {
    // Where there is no information and none can be made, or something else in its place, it stays so.
    const bool canHaveDate = HasInfo() ? GetInfo().GetType() == GAType::Dict : RequireImp().IsWritable();
    if (!keepModDate_ && canHaveDate) {
        // Recorded, it would cost what can be redone, for nothing if the save fails.
        const GAUndoSuspender suspender(*this);
        PutDate(*this, "ModDate", GDateTime(true));
    }
    RequireImp().Save(params);
    keepModDate_ = false;
}

const GPathName& GADoc::GetPathName() const {
    return RequireImp().GetPathName();
}
const GFileType* GADoc::GetPathAttributes() const {
    return RequireImp().GetPathAttributes();
}
bool GADoc::SetPathAttributes(const GFileType& type) const {
    return RequireImp().SetPathAttributes(type);
}
GAPDFFile* GADoc::GetFile() const {
    return RequireImp().GetFile();
}
GAObjectFactory* GADoc::GetObjectFactory() const {
    return RequireImp().GetObjectFactory();
}
GAObjectFactory& GADoc::RequireObjectFactory() const {
    GAObjectFactory* const factory = GetObjectFactory();
    if (!factory) throw GAExLowLevelNative(kGAErrorNoDocument);
    return *factory;
}
GAUndoManager& GADoc::GetUndoManager() const {
    return RequireImp().GetUndoManager();
}

int32_t GADoc::GetPermissions() const {
    return RequireImp().GetPermissions();
}
void GADoc::GetVersion(int32_t& major, int32_t& minor) const {
    RequireImp().GetVersion(major, minor);
}
GADict GADoc::GetCatalog() const {
    return RequireImp().GetCatalog();
}
GAObject GADoc::GetInfo() const {
    return RequireImp().GetInfo();
}
bool GADoc::HasInfo() const {
    return RequireImp().HasInfo();
}
GADict GADoc::GetOrCreateInfo() const {
    return RequireImp().GetOrCreateInfo();
}
void GADoc::GetID(GBuffer& first, GBuffer& second) const {
    RequireImp().GetID(first, second);
}

void GADoc::PushModifiedState() const {
    RequireImp().PushModifiedState();
}
void GADoc::PopModifiedState() const {
    RequireImp().PopModifiedState();
}

bool GADoc::ReadCreationDate(GDateTime& out) const {
    if (!HasInfo()) return false;
    GAObject date = GetInfo().ToDict().Get(GNameKey("CreationDate"));
    if (date.GetType() != GAType::String) return false;
    out.ParsePDF(date.ToString().PeekBytes());
    return true;
}

void GADoc::SetCreationDate(const GDateTime& date) const {
    PutDate(*this, "CreationDate", date);
}

void GADoc::SetModDate(const GDateTime& date) {
    PutDate(*this, "ModDate", date);
    keepModDate_ = true;
}

void GADoc::GetRevisions(GArray<int64_t>& ends) const {
    try {
        RequireImp().GetRevisions(ends);
    } catch (GAException&) {
        ends.RemoveAll();
    }
}

int64_t GADoc::GetObjectOffset(const GAObject& object) const {
    if (!object.IsIndirect()) return 0;
    return RequireImp().GetObjectOffset(object.GetObjectNumber(), object.GetGeneration());
}

void GADoc::Flatten(GATokenStack& tokens) const {
    tokens.push_back({GAToken::Kind::Enter, GetCatalog()});
    if (HasInfo()) tokens.push_back({GAToken::Kind::Enter, GetInfo()});
}
