#pragma once

#include <cstdint>
#include <new>
#include <type_traits>
#include <utility>

#include "foundation/memory/GAllocator.h"

// The smallest table size not below n.
int32_t GHashCapacity(int32_t n);

// The hash of a map's key: a number is its own, a pointer's is its address, any other type brings Hash(). Specialise it
// for types that can't.
template <class K>
struct GHashOf {
    static uint32_t Get(const K& key) {
        if constexpr (std::is_integral_v<K> || std::is_enum_v<K>) {
            return static_cast<uint32_t>(key);
        } else if constexpr (std::is_pointer_v<K>) {
            auto address = reinterpret_cast<uintptr_t>(key);
            return static_cast<uint32_t>(address ^ address >> 32);
        } else {
            return static_cast<uint32_t>(key.Hash());
        }
    }
};
template <class A, class B>
struct GHashOf<std::pair<A, B>> {
    static uint32_t Get(const std::pair<A, B>& key) { return GHashOf<A>::Get(key.first) ^ GHashOf<B>::Get(key.second); }
};

// A hash table with open addressing in one block of the pool.
//
// Each slot knows how many keys have it as their home (hash modulo capacity). A lookup probes from the home slot until
// it has met that many keys of the same home, so a miss ends early, and removing a key frees its slot and moves
// nothing: entries may be removed while somebody walks the map. The walk goes by slots and survives insertions too,
// though growth changes the order; references to entries don't survive growth.
template <class K, class V>
class GHashMap {
  public:
    struct Entry {
        K key;
        V value;
    };
    template <class M, class E>
    class Walk;

    // The table itself is allocated by the first insertion.
    GHashMap() = default;
    explicit GHashMap(int32_t capacity) { Init(capacity); }
    GHashMap(const GHashMap& other) : GHashMap() { *this = other; }
    GHashMap(GHashMap&& other) noexcept { Swap(other); }
    GHashMap& operator=(const GHashMap& other);
    GHashMap& operator=(GHashMap&& other) noexcept {
        GHashMap taken(std::move(other));
        Swap(taken);
        return *this;
    }
    ~GHashMap() { FreeSlots(); }
    void Swap(GHashMap& other) noexcept {
        std::swap(slots_, other.slots_);
        std::swap(capacity_, other.capacity_);
        std::swap(count_, other.count_);
        std::swap(reciprocal_, other.reciprocal_);
    }
    // Empties the map and gives it room for a table of GHashCapacity(n) slots.
    void Init(int32_t n);

    int32_t GetCount() const { return count_; }
    bool IsEmpty() const { return count_ == 0; }
    int32_t GetCapacity() const { return capacity_; }

    // The value of a key, or null. It stays where it is until the map grows.
    V* Find(const K& key) {
        Slot* slot = Locate(key);
        return slot ? &slot->entry.value : nullptr;
    }
    const V* Find(const K& key) const { return const_cast<GHashMap*>(this)->Find(key); }
    bool Contains(const K& key) const { return Find(key) != nullptr; }
    // The home slot of a key that is present, with slot = where it lies; otherwise -1.
    int32_t Find(const K& key, int32_t& slot) const {
        Slot* found = Locate(key);
        if (!found) return -1;
        slot = static_cast<int32_t>(found - slots_);
        return static_cast<int32_t>(found->home);
    }
    // The same, but for an absent key the complement of its home slot, with slot = where it would go.
    int32_t FindInsertSlot(const K& key, int32_t& slot);

    void Put(const K& key, const V& value) { PutValue(key, V(value)); }
    void Put(const K& key, V&& value) { PutValue(key, std::move(value)); }
    // The value of a key, made empty or zero when there was none.
    V& operator[](const K& key);
    // Whether the key was there.
    bool Remove(const K& key);
    // Keeps the table.
    void RemoveAll();
    void Clear() { RemoveAll(); }

    // for (auto& [key, value] : map), in the order of the slots.
    auto begin() { return Walk<GHashMap, Entry>(*this, 0); }
    auto end() { return Walk<GHashMap, Entry>(*this, -1); }
    auto begin() const { return Walk<const GHashMap, const Entry>(*this, 0); }
    auto end() const { return Walk<const GHashMap, const Entry>(*this, -1); }

  private:
    static constexpr uint32_t kOccupied = 0x80000000;
    static constexpr int32_t kSmallest = 7;

    struct Slot {
        union {
            Entry entry;
        };
        uint32_t home;   // of the key in this slot
        uint32_t flags;  // kOccupied, and the number of keys whose home is this slot

        Slot() : home(0), flags(0) {}
        ~Slot() {}
        bool IsOccupied() const { return flags & kOccupied; }
        uint32_t GetHomeCount() const { return flags & ~kOccupied; }
    };

    // hash % capacity_ without a division (D. Lemire's method).
    int32_t GetHome(const K& key) const {
        uint64_t fraction = reciprocal_ * GHashOf<K>::Get(key);
        return static_cast<int32_t>(static_cast<unsigned __int128>(fraction) * static_cast<uint32_t>(capacity_) >> 64);
    }
    void SetCapacity(int32_t capacity) {
        capacity_ = capacity;
        reciprocal_ = UINT64_MAX / static_cast<uint32_t>(capacity) + 1;
    }
    int32_t GetNext(int32_t slot) const { return slot + 1 == capacity_ ? 0 : slot + 1; }
    // Most keys lie in their home slot, which is looked at without a loop.
    Slot* Locate(const K& key) const {
        if (count_ == 0) return nullptr;
        uint32_t home = static_cast<uint32_t>(GetHome(key));
        Slot* slot = &slots_[home];
        if (slot->IsOccupied() && slot->home == home && slot->entry.key == key) return slot;
        return LocateBeyond(key, home);
    }
    Slot* LocateBeyond(const K& key, uint32_t home) const;
    void AllocateSlots();
    void FreeSlots();
    void PutValue(const K& key, V&& value);
    int32_t Occupy(int32_t home, int32_t slot, K&& key, V&& value);
    void Grow();

    Slot* slots_ = nullptr;
    uint64_t reciprocal_ = UINT64_MAX / kSmallest + 1;
    int32_t capacity_ = kSmallest;
    int32_t count_ = 0;
};

template <class K, class V>
template <class M, class E>
class GHashMap<K, V>::Walk {
  public:
    Walk(M& map, int32_t slot) : map_(&map), slot_(slot) { SkipFree(); }
    E& operator*() const { return map_->slots_[slot_].entry; }
    E* operator->() const { return &**this; }
    Walk& operator++() {
        ++slot_;
        SkipFree();
        return *this;
    }
    bool operator==(const Walk& other) const { return slot_ == other.slot_; }

  private:
    void SkipFree() {
        if (slot_ < 0) return;
        if (map_->slots_) {
            while (slot_ < map_->capacity_ && !map_->slots_[slot_].IsOccupied()) ++slot_;
        }
        if (!map_->slots_ || slot_ >= map_->capacity_) slot_ = -1;
    }

    M* map_;
    int32_t slot_;
};

template <class K, class V>
void GHashMap<K, V>::Init(int32_t n) {
    FreeSlots();
    SetCapacity(GHashCapacity(n));
}

template <class K, class V>
void GHashMap<K, V>::AllocateSlots() {
    slots_ = static_cast<Slot*>(GAllocator::GetGlobal().Allocate(GBlockSize(capacity_, sizeof(Slot))));
    for (int32_t i = 0; i < capacity_; ++i) new (&slots_[i]) Slot();
}

template <class K, class V>
void GHashMap<K, V>::FreeSlots() {
    RemoveAll();
    if (slots_) GAllocator::GetGlobal().Free(slots_, capacity_ * sizeof(Slot));
    slots_ = nullptr;
}

template <class K, class V>
void GHashMap<K, V>::RemoveAll() {
    if (count_ == 0) return;
    // The destructor of an entry may come back to this map, which is empty then.
    GHashMap removed(std::move(*this));
    SetCapacity(removed.capacity_);
    for (int32_t i = 0; i < removed.capacity_; ++i) {
        if (removed.slots_[i].IsOccupied()) removed.slots_[i].entry.~Entry();
        removed.slots_[i].flags = 0;
    }
    removed.count_ = 0;
    if (!slots_) Swap(removed);
}

template <class K, class V>
GHashMap<K, V>& GHashMap<K, V>::operator=(const GHashMap& other) {
    if (this == &other) return *this;
    FreeSlots();
    SetCapacity(other.capacity_);
    if (!other.slots_) return *this;
    AllocateSlots();
    for (int32_t i = 0; i < capacity_; ++i) {
        const Slot& from = other.slots_[i];
        if (from.IsOccupied()) {
            new (&slots_[i].entry) Entry(from.entry);
            ++count_;
        }
        slots_[i].home = from.home;
        slots_[i].flags = from.flags;
    }
    return *this;
}

template <class K, class V>
auto GHashMap<K, V>::LocateBeyond(const K& key, uint32_t home) const -> Slot* {
    uint32_t left = slots_[home].GetHomeCount();
    if (slots_[home].IsOccupied() && slots_[home].home == home) --left;
    for (int32_t i = static_cast<int32_t>(home); left > 0;) {
        i = GetNext(i);
        Slot& slot = slots_[i];
        if (!slot.IsOccupied() || slot.home != home) continue;
        if (slot.entry.key == key) return &slot;
        --left;
    }
    return nullptr;
}

template <class K, class V>
int32_t GHashMap<K, V>::FindInsertSlot(const K& key, int32_t& slot) {
    if (!slots_) AllocateSlots();
    int32_t home = GetHome(key);
    uint32_t left = slots_[home].GetHomeCount();
    int32_t vacant = -1;
    for (int32_t i = home; left > 0 || vacant < 0; i = GetNext(i)) {
        const Slot& candidate = slots_[i];
        if (!candidate.IsOccupied()) {
            if (vacant < 0) vacant = i;
        } else if (left > 0 && candidate.home == static_cast<uint32_t>(home)) {
            if (candidate.entry.key == key) {
                slot = i;
                return home;
            }
            --left;
        }
    }
    slot = vacant;
    return ~home;
}

template <class K, class V>
int32_t GHashMap<K, V>::Occupy(int32_t home, int32_t slot, K&& key, V&& value) {
    new (&slots_[slot].entry) Entry{std::move(key), std::move(value)};
    slots_[slot].home = static_cast<uint32_t>(home);
    slots_[slot].flags |= kOccupied;
    ++slots_[home].flags;
    ++count_;
    return slot;
}

template <class K, class V>
void GHashMap<K, V>::PutValue(const K& key, V&& value) {
    int32_t slot;
    int32_t home = FindInsertSlot(key, slot);
    if (home >= 0) {
        // The old value goes last: its destructor may come back to this map.
        [[maybe_unused]] V old = std::exchange(slots_[slot].entry.value, std::move(value));
        return;
    }
    Occupy(~home, slot, K(key), std::move(value));
    if (count_ >= int64_t{capacity_} * 3 / 4) Grow();
}

template <class K, class V>
V& GHashMap<K, V>::operator[](const K& key) {
    int32_t slot;
    int32_t home = FindInsertSlot(key, slot);
    if (home < 0) {
        Occupy(~home, slot, K(key), V());
        if (count_ >= int64_t{capacity_} * 3 / 4) {
            // The key given may lie in the old table.
            K moved(slots_[slot].entry.key);
            Grow();
            Find(moved, slot);
        }
    }
    return slots_[slot].entry.value;
}

template <class K, class V>
void GHashMap<K, V>::Grow() {
    GHashMap grown(GHashCapacity(capacity_ < INT32_MAX / 2 ? 2 * capacity_ : INT32_MAX));
    grown.AllocateSlots();
    for (int32_t i = 0; i < capacity_; ++i) {
        if (!slots_[i].IsOccupied()) continue;
        Entry& entry = slots_[i].entry;
        // All keys differ, so the first free slot is the one.
        int32_t home = grown.GetHome(entry.key);
        int32_t slot = home;
        while (grown.slots_[slot].IsOccupied()) slot = grown.GetNext(slot);
        grown.Occupy(home, slot, std::move(entry.key), std::move(entry.value));
    }
    Swap(grown);
}

template <class K, class V>
bool GHashMap<K, V>::Remove(const K& key) {
    int32_t slot;
    int32_t home = Find(key, slot);
    if (home < 0) return false;
    // The entry goes last: its destructor may come back to this map.
    [[maybe_unused]] Entry removed(std::move(slots_[slot].entry));
    slots_[slot].entry.~Entry();
    slots_[slot].flags &= ~kOccupied;
    --slots_[home].flags;
    --count_;
    return true;
}
