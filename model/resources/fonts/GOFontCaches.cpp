#include "model/resources/fonts/GOFontCaches.h"

#include <algorithm>

#include "model/document/errors/GOHandles.h"
#include "model/resources/fonts/GOFontResource.h"
#include "pdf/objects/document/GADocMessages.h"

GOFontResourceList::GOFontResourceList() {
    Subscribe(GASignalDidUndo);
    Subscribe(GASignalDidRedo);
}

GOFontResourceList::Fonts::iterator GOFontResourceList::Find(const GOResource& resource) {
    return std::find_if(fonts_.begin(), fonts_.end(),
                        [&](const GSharedObject<GOFontResource>& font) { return font.Get() == &resource; });
}

bool GOFontResourceList::ContainsFont(const GOResource& resource) const {
    return const_cast<GOFontResourceList*>(this)->Find(resource) != fonts_.end();
}

// A font that lets go may come back to this list: it has left it by then.
void GOFontResourceList::Drop(Fonts::iterator font) {
    const GSharedObject<GOFontResource> dropped = *font;
    fonts_.erase(font);
    dropped->ResetFont();
}

void GOFontResourceList::Touch(GOFontResource& font) {
    if (!fonts_.empty() && fonts_.front().Get() == &font) return;
    const auto place = Find(font);
    if (place != fonts_.end()) {
        std::rotate(fonts_.begin(), place, place + 1);
        return;
    }
    fonts_.insert(fonts_.begin(), &font);
    if (fonts_.size() > kMaxLoaded) Drop(fonts_.end() - 1);
}

void GOFontResourceList::Remove(const GOResource& resource) {
    if (const auto font = Find(resource); font != fonts_.end()) Drop(font);
}

void GOFontResourceList::RemoveDocument(const GADoc& doc) {
    const Fonts fonts = fonts_;
    for (const GSharedObject<GOFontResource>& font : fonts) {
        if (GOIsDeadOrOf(font->GetPDFObject(), doc)) Remove(*font);
    }
}

// Held by the cache alone, or empty because the stream held nothing of use.
static bool IsIdle(const GFParsedStream& program) {
    return program.GetUseCount() <= 1;
}

const GFParsedStream* GOFontProgramCache::Find(const GAObject& object) {
    const auto entry = entries_.find(object);
    if (entry == entries_.end()) return nullptr;
    entry->second.lastUse = ++uses_;
    return &entry->second.program;
}

void GOFontProgramCache::Insert(const GAObject& object, const GFParsedStream& program, const GFParsedStream& original) {
    DropOldestIdle();
    entries_.insert_or_assign(object, Entry{program, original, ++uses_});
}

GAObject GOFontProgramCache::FindCopyOf(const GFParsedStream& original, const GADoc& doc) const {
    for (const auto& [object, entry] : entries_) {
        if (!original.IsEmpty() && entry.original.IsSame(original) && object.GetDoc() == doc) return object;
    }
    return {};
}

void GOFontProgramCache::DropOldestIdle() {
    std::vector<std::pair<int64_t, GAObject>> idle;
    for (const auto& [object, entry] : entries_) {
        if (IsIdle(entry.program)) idle.emplace_back(entry.lastUse, object);
    }
    if (idle.size() <= kMaxIdle) return;
    const auto kept = idle.end() - kMaxIdle;
    std::nth_element(idle.begin(), kept, idle.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (auto oldest = idle.begin(); oldest != kept; ++oldest) entries_.erase(oldest->second);
}

bool GOFontProgramCache::PurgeIdle(const GADoc& doc) {
    return std::erase_if(entries_, [&](const auto& entry) {
               return IsIdle(entry.second.program) && GOIsDeadOrOf(entry.first, doc);
           }) > 0;
}

bool GOFontProgramCache::RemoveDocument(const GADoc& doc) {
    return std::erase_if(entries_, [&](const auto& entry) { return GOIsDeadOrOf(entry.first, doc); }) > 0;
}
