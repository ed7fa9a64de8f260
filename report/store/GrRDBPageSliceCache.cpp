#include "report/store/GrRDBPageSliceCache.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "model/document/GODocument.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/pages/GOPage.h"
#include "model/document/pages/GOPageTree.h"
#include "pdf/objects/GAException.h"
#include "report/logging/GrCurrentScope.h"
#include "report/store/GrRDBSliceDoc.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReportDatabase.h"

GrRDBPageSliceCache::GrRDBPageSliceCache(GrRDBSliceDoc& owner) : owner_(owner) {
    GReceiver<GADocDeletePagesMessage>::Subscribe(GASignalDidDeletePages);
    for (int32_t id : {GASignalWillInsertPages, GASignalDidInsertPages}) {
        GReceiver<GADocInsertPagesMessage>::Subscribe(id);
    }
    for (int32_t id : {GOSignalWillDeletePage, GOSignalDidDeletePage, GOSignalWillInsertPage, GOSignalDidInsertPage}) {
        GReceiver<GPair<GODocument*, long>>::Subscribe(id);
    }
    GReceiver<GSharedObject<GOPage>>::Subscribe(GOSignalPageChanged);
    GReceiver<GODocument*>::Subscribe(GOSignalDocumentWillChange);
    for (int32_t id : {GASignalDidUndo, GASignalDidRedo, GASignalReleaseCaches}) GReceiver<GADoc>::Subscribe(id);
}

GrRDBPageSliceCache::~GrRDBPageSliceCache() = default;

GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::FindBase(int32_t pageIndex) const {
    return owner_.GetBase() ? owner_.GetBase()->FindPageSlice(pageIndex) : nullptr;
}

GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::Get(int32_t pageIndex) {
    Trim(pageIndex);
    return entries_.contains(pageIndex) ? GetLoaded(pageIndex) : nullptr;
}

// A stored copy learns only now that its page has moved.
GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::GetLoaded(int32_t pageIndex) {
    GrRDBPageSliceEntry& entry = entries_.at(pageIndex);
    GSharedObject<GrRDBSlicePage> slice = entry.slice;
    if (!slice) {
        slice = Load(entry.storedPosition);
        entry.storedRevision = slice->GetRevision();
        slice->SetPageIndex(pageIndex);
        slice->SetBase(FindBase(pageIndex));
        loaded_.insert(pageIndex);
        entry.slice = slice;
    }
    if (std::exchange(entry.isDoubtful, false) && entry.page.IsSet()) {
        GODocument document(owner_.GetDocument(), false);
        slice->CompareWith(*GMakeShared<GOPage>(document, entry.page, pageIndex));
    }
    return slice;
}

GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::Create(GOPage& page) {
    const auto slice = GMakeShared<GrRDBSlicePage>(page, owner_);
    slice->SetBase(FindBase(page.GetIndex()));
    entries_[page.GetIndex()].slice = slice;
    loaded_.insert(page.GetIndex());
    return slice;
}

// Pages can also be inserted without a signal.
bool GrRDBPageSliceCache::Has(GOPage& page) {
    const GADict& dict = page.GetPageDict();
    const auto found = entries_.find(page.GetIndex());
    if (found != entries_.end() ? found->second.page != dict : knownPages_.contains(dict)) FollowPageTree();
    if (setAside_.contains(dict)) BringBack([&](const GADict& other) { return other == dict ? page.GetIndex() : -1; });
    return entries_.contains(page.GetIndex());
}

void GrRDBPageSliceCache::EndWalk(GOPage& page, bool isParsed) {
    if (Has(page)) GetOrCreate(page)->EndWalk(isParsed);
}

// This runs for every value that is logged.
GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::GetOrCreate(GOPage& page) {
    const int32_t index = page.GetIndex();
    const auto found = entries_.find(index);
    if (found != entries_.end() && found->second.slice && found->second.slice->GetPage() == &page) {
        return found->second.slice;
    }
    const bool isKnown = Has(page);
    constexpr int32_t kHeldByDocumentAndSlice = 2;
    ReleasePages([](GrRDBSlicePage& slice) {
        return slice.GetRefCount() == 1 && slice.GetPage()->GetRefCount() <= kHeldByDocumentAndSlice;
    });
    Trim(index);
    const GSharedObject<GrRDBSlicePage> slice = isKnown ? GetLoaded(index) : Create(page);
    slice->UpdatePage(&page);
    if (index >= 0) knownPages_.insert(entries_.at(index).page = page.GetPageDict());
    return slice;
}

std::vector<int32_t> GrRDBPageSliceCache::GetPageIndices() {
    FollowPageTree();
    std::vector<int32_t> indices;
    for (const auto& [index, entry] : entries_) indices.push_back(index);
    return indices;
}

// A failure with one page keeps no other from being released.
void GrRDBPageSliceCache::ReleasePages(const std::function<bool(GrRDBSlicePage&)>& shallRelease) {
    std::exception_ptr failure;
    for (int32_t index : loaded_) {
        GrRDBSlicePage& slice = *entries_.at(index).slice;
        try {
            if (slice.GetPage() && shallRelease(slice)) slice.UpdatePage(nullptr);
        } catch (const GException&) {
            failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
}

GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::Load(int32_t storedPosition) {
    struct Unchanged {
        GrReportDatabase& database;
        ~Unchanged() { database.PopChanged(); }
    };
    GrReportDatabase& database = owner_.GetReportDatabase();
    database.PushChanged();
    const Unchanged unchanged{database};
    const GrCurrentScope scope(database);
    return GMakeShared<GrRDBSlicePage>(stored_.IsSet() ? stored_.Get(storedPosition) : GAObject(), owner_);
}

void GrRDBPageSliceCache::Store(int32_t pageIndex) {
    if (!loaded_.contains(pageIndex)) return;
    GrRDBPageSliceEntry& entry = entries_.at(pageIndex);
    entry.slice->Finish();
    if (entry.storedPosition >= 0 && entry.storedRevision == entry.slice->GetRevision()) return;

    const int32_t position = entry.storedPosition >= 0 ? entry.storedPosition : GetStored().GetCount();
    GetStored().Put(position, entry.slice->WriteToPDF(stored_.GetDoc()));
    entry.storedPosition = position;
    entry.storedPageIndex = pageIndex;
    entry.storedRevision = entry.slice->GetRevision();
}

GAArray& GrRDBPageSliceCache::GetStored() {
    if (!stored_.IsSet()) stored_ = GAArray(owner_.GetReportDatabase().GetDocument(), GAStorage::Indirect);
    return stored_;
}

void GrRDBPageSliceCache::Unload(int32_t pageIndex) {
    Store(pageIndex);
    GrRDBPageSliceEntry& entry = entries_.at(pageIndex);
    entry.showsEdits |= entry.slice->ShowsEdits();
    entry.slice.Reset();
    loaded_.erase(pageIndex);
}

void GrRDBPageSliceCache::Trim(int32_t pageIndex) {
    if (entries_.size() + !entries_.contains(pageIndex) <= kMaxLoaded) return;
    for (int32_t index : std::vector(loaded_.begin(), loaded_.end())) {
        if (index != pageIndex && entries_.at(index).slice->GetRefCount() == 1) Unload(index);
    }
}

GAObject GrRDBPageSliceCache::WriteToPDF(const GADoc& target) {
    for (int32_t index : GetPageIndices()) {
        const GrRDBPageSliceEntry& entry = entries_.at(index);
        if (entry.isDoubtful || (!entry.slice && entry.storedPageIndex != index)) Get(index);
        Store(index);
    }
    if (stored_.IsSet() && stored_.GetDoc() == target) return stored_;
    GrCopies& copies = owner_.GetReportDatabase().GetCopies();
    const GAArray array(target, GAStorage::Indirect);
    for (const auto& [index, entry] : entries_)
        array.Append(copies.CopyInto(target, stored_.Get(entry.storedPosition)));
    return array;
}

// Each slice is read and stored anew, so that damage shows at once and nothing but the report is copied.
void GrRDBPageSliceCache::ReadFromPDF(const GAArray& stored) {
    const GrReadStep step(stored);
    for (int32_t i = 0; i < stored.GetCount(); ++i) {
        const GAObject element = stored.Get(i);
        if (element.IsNull()) continue;
        GSharedObject<GrRDBSlicePage> slice = GMakeShared<GrRDBSlicePage>(element, owner_);
        const int32_t index = slice->GetPageIndex();
        GrRDBPageSliceEntry& entry = entries_[index];
        entry.slice = std::move(slice);
        entry.storedRevision = -1;
        loaded_.insert(index);
        Unload(index);
    }
}

void GrRDBPageSliceCache::Relink() {
    std::set<int32_t> different;
    for (int32_t index : loaded_) {
        if (!entries_.at(index).slice->SetBase(FindBase(index))) different.insert(index);
    }
    MoveEntries([&](int32_t index, GrRDBPageSliceEntry& entry) -> std::optional<int32_t> {
        if (!different.contains(index)) return index;
        entry.page.Reset();
        return std::nullopt;
    });
}

void GrRDBPageSliceCache::Bind() {
    for (auto& [index, entry] : entries_) entry.isDoubtful = true;
    FindPages();
    RememberPlaces();
}

void GrRDBPageSliceCache::Rebind() {
    for (auto& [index, entry] : entries_) {
        const bool showsEdits = entry.slice && entry.slice->ShowsEdits();
        if (std::exchange(entry.showsEdits, false) || showsEdits) entry.isDoubtful = true;
    }
    setAside_.clear();
    FindPages();
    RememberPlaces();
}

void GrRDBPageSliceCache::RememberPlaces() {
    savedPlaces_.clear();
    try {
        GOPageWalk pages(owner_.GetDocument().GetCatalog().GetDict(GNameKey("Pages")));
        int32_t place = 0;
        for (GADict page = pages.Next(); page.IsSet(); page = pages.Next()) savedPlaces_.emplace(page, place++);
    } catch (const GAException&) {
    }
    // Where the tree's counts are wrong.
    for (const auto& [index, entry] : entries_) {
        if (entry.page.IsSet()) savedPlaces_[entry.page] = index;
    }
}

// Without a document, or in a tree that can't be read, the entries have no pages.
void GrRDBPageSliceCache::FindPages() {
    knownPages_.clear();
    for (auto& [index, entry] : entries_) entry.page.Reset();
    if (!owner_.GetDocument().IsSet()) return;
    try {
        GOPagePlaces places(owner_.GetDocument().GetCatalog().GetDict(GNameKey("Pages")));
        for (auto& [index, entry] : entries_) knownPages_.insert(entry.page = places.Get(index));
    } catch (const GAException&) {
    }
}

void GrRDBPageSliceCache::Unbind() {
    FollowPageTree();
    ReleasePages([](GrRDBSlicePage&) { return true; });
    const auto findSaved = [this](const GADict& page) {
        const auto saved = savedPlaces_.find(page);
        return saved == savedPlaces_.end() ? -1 : saved->second;
    };
    MoveEntries([&](int32_t index, GrRDBPageSliceEntry& entry) -> std::optional<int32_t> {
        if (!entry.page.IsSet()) return index;
        if (const int32_t place = findSaved(entry.page); place >= 0) return place;
        entry.page.Reset();
        return std::nullopt;
    });
    BringBack(findSaved);
    for (auto& [index, entry] : entries_) {
        entry.page.Reset();
        entry.isDoubtful = false;
    }
    setAside_.clear();
    savedPlaces_.clear();
    knownPages_.clear();
    streamHashes_.clear();
}

// Of two entries that want one place, the earlier one gets it.
void GrRDBPageSliceCache::MoveEntries(const Move& move) {
    std::vector<std::optional<int32_t>> places;
    for (auto& [index, entry] : entries_) places.push_back(move(index, entry));

    Entries before = std::exchange(entries_, {});
    std::vector<GrRDBPageSliceEntry> removed;
    loaded_.clear();
    knownPages_.clear();
    auto place = places.begin();
    for (auto& [index, entry] : before) {
        const std::optional<int32_t> to = *place++;
        if (!to || entries_.contains(*to)) {
            removed.push_back(std::move(entry));
            continue;
        }
        if (entry.slice) {
            entry.slice->SetPageIndex(*to);
            loaded_.insert(*to);
        }
        knownPages_.insert(entry.page);
        entries_.emplace_hint(entries_.end(), *to, std::move(entry));
    }

    std::vector<int32_t> positions;
    for (GrRDBPageSliceEntry& entry : removed) {
        if (entry.page.IsSet() && !entry.page.IsDead()) SetAside(entry);
        if (entry.storedPosition >= 0) positions.push_back(entry.storedPosition);
    }
    RemoveStored(std::move(positions));
    // Those who hold such a slice would hold its page beyond the document's end.
    for (const GrRDBPageSliceEntry& entry : removed) {
        if (entry.slice && entry.slice->GetRefCount() > 1) entry.slice->UpdatePage(nullptr);
    }
}

// Those who hold the slice keep one that the database knows no more.
void GrRDBPageSliceCache::SetAside(GrRDBPageSliceEntry& entry) {
    GrRDBPageSliceEntry kept = entry;
    const GSharedObject<GrRDBSlicePage> slice = std::exchange(kept.slice, nullptr);
    const GAObject stored = slice ? slice->WriteToPDF(GetStored().GetDoc()) : stored_.Get(entry.storedPosition);
    if (slice) {
        kept.showsEdits |= slice->ShowsEdits();
        kept.storedPageIndex = slice->GetPageIndex();
    }
    setAside_.insert_or_assign(entry.page, std::pair(kept, stored));
}

void GrRDBPageSliceCache::BringBack(const FindPlace& findPlace) {
    for (auto gone = setAside_.begin(); gone != setAside_.end();) {
        const int32_t place = findPlace(gone->first);
        if (place < 0 || entries_.contains(place)) {
            ++gone;
            continue;
        }
        auto& [entry, stored] = gone->second;
        entry.storedPosition = GetStored().GetCount();
        stored_.Append(stored);
        knownPages_.insert(entry.page);
        entries_.emplace(place, entry);
        gone = setAside_.erase(gone);
    }
}

void GrRDBPageSliceCache::RemoveStored(std::vector<int32_t> positions) {
    std::ranges::sort(positions);
    for (auto position = positions.rbegin(); position != positions.rend(); ++position) stored_.Remove(*position);
    for (auto& [index, entry] : entries_) {
        entry.storedPosition -= int32_t(std::ranges::lower_bound(positions, entry.storedPosition) - positions.begin());
    }
}

void GrRDBPageSliceCache::InsertPages(int32_t first, int32_t last) {
    const int64_t count = std::max<int64_t>(int64_t{last} - first + 1, 0);
    MoveEntries([=](int32_t index, GrRDBPageSliceEntry&) { return index >= first ? GToInt32(index + count) : index; });
    FindPages();
}

void GrRDBPageSliceCache::DeletePages(int32_t first, int32_t last) {
    const int64_t count = std::max<int64_t>(int64_t{last} - first + 1, 0);
    MoveEntries([=](int32_t index, GrRDBPageSliceEntry&) -> std::optional<int32_t> {
        if (index >= first && index <= last) return std::nullopt;
        return index > last ? GToInt32(index - count) : index;
    });
    FindPages();
}

// A broken tree may have one dictionary at several places. Mending it gives the later ones copies, and leaves them
// where they are. In a tree that can't be read nothing moves.
void GrRDBPageSliceCache::FollowPageTree() {
    if (entries_.empty() || !owner_.GetDocument().IsSet()) return;
    try {
        GOPagePlaces places(owner_.GetDocument().GetCatalog().GetDict(GNameKey("Pages")));
        std::unordered_set<GAObject, GAObjectIdentityHash> met;
        int32_t distance = 0;
        MoveEntries([&](int32_t index, GrRDBPageSliceEntry& entry) -> std::optional<int32_t> {
            if (!entry.page.IsSet() || entry.page.IsDead() || !met.insert(entry.page).second) {
                entry.page = places.Get(index);
                return entry.page.IsSet() ? std::optional(index) : std::nullopt;
            }
            const int32_t place = places.Find(entry.page);
            if (place < 0) return std::nullopt;
            // Pages move in runs, so those behind one that has moved need no second look.
            if (place - index != distance && places.Get(index) == entry.page) return index;
            distance = place - index;
            return place;
        });
    } catch (const GAException&) {
    }
}

bool GrRDBPageSliceCache::IsOurs(const GADoc& doc) const {
    return doc.IsSet() && doc == owner_.GetDocument();
}

void GrRDBPageSliceCache::OnMessage(int32_t, const GADocDeletePagesMessage& message) {
    if (IsOurs(message.doc)) DeletePages(message.firstPage, message.lastPage);
}

void GrRDBPageSliceCache::OnMessage(int32_t, const GADocInsertPagesMessage& message) {
    if (IsOurs(message.doc)) FollowPageTree();
}

void GrRDBPageSliceCache::OnMessage(int32_t id, const GPair<GODocument*, long>& message) {
    GODocument& document = *message.first;
    if (!IsOurs(document.GetGADoc())) return;
    FollowPageTree();
    if (id != GOSignalDidInsertPage || setAside_.empty()) return;
    const int32_t place = document.ToPDFIndex(GToInt32(message.second));
    const GSharedObject<GOPage> inserted = document.LoadPage(place);
    BringBack([&](const GADict& page) { return inserted && inserted->GetPageDict() == page ? place : -1; });
}

void GrRDBPageSliceCache::OnMessage(int32_t, const GSharedObject<GOPage>& page) {
    ReleasePages([&](GrRDBSlicePage& slice) { return page == slice.GetPage(); });
}

void GrRDBPageSliceCache::OnMessage(int32_t, GODocument* const& document) {
    ReleasePages([&](GrRDBSlicePage& slice) {
        return slice.GetPage()->GetPageDict().IsDead() || &slice.GetPage()->GetDocument() == document;
    });
}

void GrRDBPageSliceCache::OnMessage(int32_t id, const GADoc& doc) {
    if (!IsOurs(doc)) return;
    FollowPageTree();
    if (id != GASignalReleaseCaches && !setAside_.empty()) {
        GOPagePlaces places(doc.GetCatalog().GetDict(GNameKey("Pages")));
        BringBack([&](const GADict& page) { return places.Find(page); });
    }
    streamHashes_.clear();
}
