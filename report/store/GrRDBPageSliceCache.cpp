#include "report/store/GrRDBPageSliceCache.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "model/document/GODocument.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/pages/GOPage.h"
#include "model/document/pages/GOPageTree.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "report/logging/GrCurrentScope.h"
#include "report/store/GrRDBSliceDoc.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReportDatabase.h"

GrRDBPageSliceCache::GrRDBPageSliceCache(GrRDBSliceDoc& owner) : owner_(owner) {
    for (const int32_t id : {+GOSignalPagesMoved, +GASignalDidUndo, +GASignalDidRedo, +GASignalReleaseCaches})
        GReceiver<GADoc>::Subscribe(id);
    GReceiver<GSharedObject<GOPage>>::Subscribe(GOSignalPageChanged);
    GReceiver<GODocument*>::Subscribe(GOSignalDocumentWillChange);
}

GrRDBPageSliceCache::~GrRDBPageSliceCache() = default;

GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::FindBase(int32_t pageIndex) const {
    return owner_.GetBase() ? owner_.GetBase()->FindPageSlice(pageIndex) : nullptr;
}

GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::Get(int32_t pageIndex) {
    Trim(pageIndex);
    return pageIndex >= 0 && entries_.contains(pageIndex) ? GetLoaded(pageIndex) : nullptr;
}

// A stored copy learns only now that its page has moved.
GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::GetLoaded(int32_t pageIndex) {
    GrRDBPageSliceEntry& entry = entries_.at(pageIndex);
    GSharedObject<GrRDBSlicePage> slice = entry.slice;
    if (!slice) {
        slice = Load(entry.storedPosition);
        entry.storedRevision = slice->GetRevision();
        if (pageIndex >= 0) slice->SetPageIndex(pageIndex);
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

GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::Create(GOPage& page, int32_t pageIndex) {
    const auto slice = GMakeShared<GrRDBSlicePage>(page, owner_);
    slice->SetBase(FindBase(pageIndex));
    entries_[pageIndex].slice = slice;
    loaded_.insert(pageIndex);
    return slice;
}

int32_t GrRDBPageSliceCache::FindIndex(const GOPage& page) const {
    if (page.GetIndex() >= 0) return page.GetIndex();
    const auto first = entries_.begin(), end = entries_.lower_bound(0);
    const auto found = std::find_if(first, end, [&](const auto& e) { return e.second.page == page.GetPageDict(); });
    if (found != end) return found->first;
    return first == end ? -1 : first->first - 1;
}

void GrRDBPageSliceCache::EndWalk(GOPage& page) {
    if (entries_.contains(FindIndex(page))) GetOrCreate(page)->EndWalk();
}

// This runs for every value that is logged.
GSharedObject<GrRDBSlicePage> GrRDBPageSliceCache::GetOrCreate(GOPage& page) {
    const int32_t index = FindIndex(page);
    const auto found = entries_.find(index);
    const bool isKnown = found != entries_.end();
    if (isKnown && found->second.slice && found->second.slice->GetPage() == &page) return found->second.slice;
    constexpr int32_t kHeldByDocumentAndSlice = 2;
    ReleasePages([](GrRDBSlicePage& slice) {
        return slice.GetRefCount() == 1 && slice.GetPage()->GetRefCount() <= kHeldByDocumentAndSlice;
    });
    Trim(index);
    const GSharedObject<GrRDBSlicePage> slice = isKnown ? GetLoaded(index) : Create(page, index);
    slice->UpdatePage(&page);
    entries_.at(index).page = page.GetPageDict();
    return slice;
}

std::vector<int32_t> GrRDBPageSliceCache::GetPageIndices() {
    std::vector<int32_t> indices;
    for (auto entry = entries_.lower_bound(0); entry != entries_.end(); ++entry) indices.push_back(entry->first);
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

// All are stored before the first is copied: storing one may change what others share.
GAObject GrRDBPageSliceCache::WriteToPDF(const GADoc& target) {
    const std::vector<int32_t> indices = GetPageIndices();
    for (int32_t index : indices) {
        const GrRDBPageSliceEntry& entry = entries_.at(index);
        if (entry.isDoubtful || (!entry.slice && entry.storedPageIndex != index)) Get(index);
        Store(index);
    }
    GrCopies& copies = owner_.GetReportDatabase().GetCopies();
    const GAArray array(target, GAStorage::Indirect);
    for (int32_t index : indices) array.Append(copies.CopyInto(target, stored_.Get(entries_.at(index).storedPosition)));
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
        if (index < 0) continue;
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
    MoveEntries([&](int32_t index, GrRDBPageSliceEntry& entry) {
        if (!different.contains(index)) return index;
        entry.page.Reset();
        return -1;
    });
}

void GrRDBPageSliceCache::Bind() {
    for (auto& [index, entry] : entries_) entry.isDoubtful = true;
    FindPages();
}

void GrRDBPageSliceCache::Rebind() {
    for (auto& [index, entry] : entries_) {
        const bool showsEdits = entry.slice && entry.slice->ShowsEdits();
        if (std::exchange(entry.showsEdits, false) || showsEdits) entry.isDoubtful = true;
    }
    FindPages();
}

static GADict GetPageTree(const GADoc& doc) {
    return doc.GetCatalog().GetDict(GNameKey("Pages"));
}

// The page in the document or in its file, which know it by one number. Not set for a new one.
static GADict FindTwin(const GADict& page, const GADoc& other) {
    if (!page.IsSet() || !page.IsIndirect()) return {};
    return GAAsDict(other.GetImp()->GetObject(page.GetObjectNumber()));
}

// Does nothing while the document has the tree of its file, or when that can't be read: closing must not fail.
void GrRDBPageSliceCache::AskFile(const std::function<void(const GADoc&, GOPagePlaces&)>& ask) {
    const GADocImp& document = *owner_.GetDocument().GetImp();
    if (entries_.empty() || !document.IsModified()) return;
    try {
        const GADoc saved = document.OpenAsSaved();
        GOPagePlaces places(GetPageTree(saved));
        ask(saved, places);
    } catch (const GException&) {
    }
}

void GrRDBPageSliceCache::FindPages() {
    for (auto& [index, entry] : entries_) entry.page.Reset();
    AskFile([&](const GADoc&, GOPagePlaces& places) {
        for (auto& [index, entry] : entries_) entry.page = FindTwin(places.Get(index), owner_.GetDocument());
    });
    FollowPageTree();
}

void GrRDBPageSliceCache::Unbind() {
    if (!owner_.GetDocument().IsSet()) return;
    try {
        ReleasePages([](GrRDBSlicePage&) { return true; });
    } catch (const GException&) {
        // They are let go all the same.
    }
    AskFile([&](const GADoc& saved, GOPagePlaces& places) {
        MoveEntries([&](int32_t index, GrRDBPageSliceEntry& entry) {
            const GADict page = FindTwin(entry.page, saved);
            if (!page.IsSet()) return -1;
            return places.Get(index) == page ? index : places.Find(page);
        });
    });
    MoveEntries([](int32_t index, GrRDBPageSliceEntry& entry) {
        entry.page.Reset();
        entry.isDoubtful = false;
        return index;
    });
    streamHashes_.clear();
}

// Of two entries that want one place, the earlier one gets it.
void GrRDBPageSliceCache::MoveEntries(const Move& move) {
    const auto hasPage = [](const GrRDBPageSliceEntry& entry) { return entry.page.IsSet() && !entry.page.IsDead(); };
    std::vector<int32_t> places;
    bool isChanged = false;
    for (auto& [index, entry] : entries_) {
        const int32_t place = places.emplace_back(move(index, entry));
        isChanged |= place >= 0 || index >= 0 ? place != index : !hasPage(entry);
    }
    if (!isChanged) return;

    Entries before = std::exchange(entries_, {});
    std::vector<GrRDBPageSliceEntry> removed;
    loaded_.clear();
    int32_t lowest = std::min(before.begin()->first, 0);
    for (int32_t to : places) {
        auto moved = before.extract(before.begin());
        GrRDBPageSliceEntry& entry = moved.mapped();
        if (to >= 0 && !entries_.contains(to)) {
            if (entry.slice) entry.slice->SetPageIndex(to);
            moved.key() = to;
        } else if (!hasPage(entry)) {
            removed.push_back(std::move(entry));
            continue;
        } else if (moved.key() >= 0) {
            moved.key() = --lowest;
        }
        if (entry.slice) loaded_.insert(moved.key());
        entries_.insert(entries_.end(), std::move(moved));
    }
    for (GrRDBPageSliceEntry& entry : removed) Remove(entry);
}

// Those who hold the slice would hold its page beyond the document's end.
void GrRDBPageSliceCache::Remove(GrRDBPageSliceEntry& entry) {
    if (entry.storedPosition >= 0) stored_.Put(entry.storedPosition, GANull());
    if (entry.slice && entry.slice->GetRefCount() > 1) entry.slice->UpdatePage(nullptr);
}

void GrRDBPageSliceCache::InsertPages(int32_t first, int32_t last) {
    const int64_t count = std::max<int64_t>(int64_t{last} - first + 1, 0);
    MoveEntries([=](int32_t index, GrRDBPageSliceEntry&) { return index >= first ? GToInt32(index + count) : index; });
}

void GrRDBPageSliceCache::DeletePages(int32_t first, int32_t last) {
    const int64_t count = std::max<int64_t>(int64_t{last} - first + 1, 0);
    MoveEntries([=](int32_t index, GrRDBPageSliceEntry&) {
        if (index >= first && index <= last) return -1;
        return index > last ? GToInt32(index - count) : index;
    });
}

// Mending a tree that has one page at several places gives the later ones copies, and leaves them where they are. In a
// tree that can't be read nothing moves.
void GrRDBPageSliceCache::FollowPageTree() {
    if (entries_.empty()) return;
    try {
        GOPagePlaces places(GetPageTree(owner_.GetDocument()));
        MoveEntries([&](int32_t index, GrRDBPageSliceEntry& entry) {
            const GADict here = places.Get(index);
            if (entry.page.IsSet() && !entry.page.IsDead()) {
                if (here == entry.page) return index;
                const int32_t place = places.Find(entry.page);
                const auto there = entries_.find(place);
                if (place < 0 || there == entries_.end() || there->second.page != entry.page) return place;
            }
            entry.page = here;
            return here.IsSet() ? index : -1;
        });
    } catch (const GAException&) {
    }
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
    if (!doc.IsSet() || doc != owner_.GetDocument()) return;
    id == GASignalReleaseCaches ? streamHashes_.clear() : FollowPageTree();
}
