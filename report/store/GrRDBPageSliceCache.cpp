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
    if (entry.slice) return entry.slice;
    const GSharedObject<GrRDBSlicePage> slice = Load(entry.storedPosition);
    entry.storedRevision = slice->GetRevision();
    slice->SetPageIndex(pageIndex);
    slice->SetBase(FindBase(pageIndex));
    loaded_.insert(pageIndex);
    return entry.slice = slice;
}

GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::Create(GOPage& page) {
    const auto slice = GMakeShared<GrRDBSlicePage>(page, owner_);
    slice->SetBase(FindBase(page.GetIndex()));
    entries_[page.GetIndex()].slice = slice;
    loaded_.insert(page.GetIndex());
    return slice;
}

// This runs for every value that is logged.
GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::GetOrCreate(GOPage& page) {
    const int32_t index = page.GetIndex();
    const auto found = entries_.find(index);
    const bool exists = found != entries_.end();
    if (exists && found->second.slice && found->second.slice->GetPage() == &page) return found->second.slice;

    // Pages can also be inserted without a signal.
    if (exists ? found->second.page != page.GetPageDict() : knownPages_.contains(page.GetPageDict())) FollowPageTree();
    constexpr int32_t kHeldByDocumentAndSlice = 2;
    ReleasePages([](GrRDBSlicePage& slice) {
        return slice.GetRefCount() == 1 && slice.GetPage()->GetRefCount() <= kHeldByDocumentAndSlice;
    });
    Trim(index);
    const GSharedObject<GrRDBSlicePage> slice = entries_.contains(index) ? GetLoaded(index) : Create(page);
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

    const GADoc& doc = owner_.GetReportDatabase().GetDocument();
    if (!stored_.IsSet()) stored_ = GAArray(doc, GAStorage::Indirect);
    const int32_t position = entry.storedPosition >= 0 ? entry.storedPosition : stored_.GetCount();
    stored_.Put(position, entry.slice->WriteToPDF(doc));
    entry.storedPosition = position;
    entry.storedPageIndex = pageIndex;
    entry.storedRevision = entry.slice->GetRevision();
}

void GrRDBPageSliceCache::Unload(int32_t pageIndex) {
    Store(pageIndex);
    entries_.at(pageIndex).slice.Reset();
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
        if (const GrRDBPageSliceEntry& entry = entries_.at(index); !entry.slice && entry.storedPageIndex != index) {
            Get(index);
        }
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
    MoveEntries([&](int32_t index, GrRDBPageSliceEntry&) {
        return different.contains(index) ? std::nullopt : std::optional(index);
    });
}

// Without a document, or in a tree that can't be read, the entries have no pages.
void GrRDBPageSliceCache::Bind() {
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
    for (auto& [index, entry] : entries_) entry.page.Reset();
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
    for (const GrRDBPageSliceEntry& entry : removed) {
        if (entry.storedPosition >= 0) positions.push_back(entry.storedPosition);
    }
    RemoveStored(std::move(positions));
    // Those who hold such a slice would hold its page beyond the document's end.
    for (const GrRDBPageSliceEntry& entry : removed) {
        if (entry.slice && entry.slice->GetRefCount() > 1) entry.slice->UpdatePage(nullptr);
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
    Bind();
}

void GrRDBPageSliceCache::DeletePages(int32_t first, int32_t last) {
    const int64_t count = std::max<int64_t>(int64_t{last} - first + 1, 0);
    MoveEntries([=](int32_t index, GrRDBPageSliceEntry&) -> std::optional<int32_t> {
        if (index >= first && index <= last) return std::nullopt;
        return index > last ? GToInt32(index - count) : index;
    });
    Bind();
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
                return index;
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

void GrRDBPageSliceCache::OnMessage(int32_t, const GPair<GODocument*, long>& message) {
    if (IsOurs(message.first->GetGADoc())) FollowPageTree();
}

void GrRDBPageSliceCache::OnMessage(int32_t, const GSharedObject<GOPage>& page) {
    ReleasePages([&](GrRDBSlicePage& slice) { return page == slice.GetPage(); });
}

void GrRDBPageSliceCache::OnMessage(int32_t, GODocument* const& document) {
    ReleasePages([&](GrRDBSlicePage& slice) {
        return slice.GetPage()->GetPageDict().IsDead() || &slice.GetPage()->GetDocument() == document;
    });
}

void GrRDBPageSliceCache::OnMessage(int32_t, const GADoc& doc) {
    if (!IsOurs(doc)) return;
    FollowPageTree();
    streamHashes_.clear();
}
