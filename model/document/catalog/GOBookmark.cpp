#include "model/document/catalog/GOBookmark.h"

#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactoryTables.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/catalog/GOBookmarkImp.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

GOBookmark* GOObjectFactory::GetBookmark(const GAObject& object) {
    if (object.GetType() != GAType::Dict) return nullptr;
    if (auto found = tables_->bookmarks.find(object); found != tables_->bookmarks.end()) return found->second.Get();
    const GSharedObject<GOBookmark> bookmark = new GOBookmark(object.ToDict());
    RegisterBookmark(*bookmark);
    return bookmark.Get();
}

void GOObjectFactory::RegisterBookmark(GOBookmark& bookmark) {
    Change change(*tables_);
    tables_->bookmarks[bookmark.GetDict()] = &bookmark;
}

GOBookmark::GOBookmark(const GADict& dict) : dict_(dict) {}
GOBookmark::~GOBookmark() = default;

// A strategy that shares PDF objects gives a second bookmark over the same item, and the first stays the one that the
// factory lends.
GOClone GOBookmark::Clone(GOCloneStrategy& strategy) const {
    GAObject dict = dict_;
    strategy.ClonePDFObject(dict);
    const auto copy = GMakeShared<GOBookmark>(dict.ToDict());
    if (dict != dict_) GOObjectFactory::Get()->RegisterBookmark(*copy);
    return copy;
}

void GOBookmark::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitObject(*this); });
}

GOBookmark* GOBookmark::GetLink(GNameKey key) const {
    return GOObjectFactory::Get()->GetBookmark(dict_.Get(key));
}

GOBookmark* GOBookmark::GetParent() const {
    return GetLink(GNameKey("Parent"));
}
GOBookmark* GOBookmark::GetPrev() const {
    return GetLink(GNameKey("Prev"));
}
GOBookmark* GOBookmark::GetNext() const {
    return GetLink(GNameKey("Next"));
}
GOBookmark* GOBookmark::GetFirst() const {
    return GetLink(GNameKey("First"));
}
GOBookmark* GOBookmark::GetLast() const {
    return GetLink(GNameKey("Last"));
}

int32_t GOBookmark::GetCount() const {
    const GNameKey count("Count");
    return dict_.Has(count) ? dict_.GetNumber(count).GetInt() : 0;
}

GOBookmarkImp& GOBookmark::GetImp() {
    if (!imp_) imp_ = GOObjectImpFactory::Get().CreateBookmarkImp(*this);
    return *imp_;
}

void GOBookmark::AppendChild(GOBookmark& bookmark) {
    GetImp().AppendChild(bookmark);
}
void GOBookmark::InsertBefore(GOBookmark& bookmark) {
    GetImp().InsertBefore(bookmark);
}
void GOBookmark::InsertAfter(GOBookmark& bookmark) {
    GetImp().InsertAfter(bookmark);
}
void GOBookmark::RemoveNext() {
    GetImp().RemoveNext();
}
void GOBookmark::RemovePrev() {
    GetImp().RemovePrev();
}
void GOBookmark::RemoveFirstChild() {
    GetImp().RemoveFirstChild();
}
void GOBookmark::RemoveLastChild() {
    GetImp().RemoveLastChild();
}
void GOBookmark::SetOpen(bool open) {
    GetImp().SetOpen(open);
}
void GOBookmark::SetFlags(int32_t flags) {
    GetImp().SetFlags(flags);
}
void GOBookmark::SetColor(const GORGBValue& color) {
    GetImp().SetColor(color);
}
