#pragma once

#include "utility/hash_string.h"

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace TUtils {

// A map from exact texts to values, whose slots are the order in which the installer writes its answers file.
// So the places, moves and growth below are fixed.
//
// Every key lies less than `neighbourhood` slots behind its home slot, which its hash names.
template <class V>
class StringHashMap
{
  public:
    struct Slot {
        std::optional<std::string> key; // none in an empty slot
        std::uint32_t hash = 0;
        V value{};
    };

    explicit StringHashMap(unsigned expectedCount = 10, float maximumLoad = 0.8F, float minimumLoad = 0.25F)
        : expectedCount_(expectedCount), wantedLoad_(maximumLoad), maximumLoad_(std::min(maximumLoad, 0.85F)),
          minimumLoad_(std::min(0.4F * maximumLoad, minimumLoad))
    {
        reset();
    }

    unsigned count() const { return count_; }
    unsigned capacity() const { return static_cast<unsigned>(slots_.size()); }
    // To walk over everything: skip the slots without a key.
    std::span<const Slot> slots() const { return slots_; }
    V& value(unsigned slot) { return slots_[slot].value; }
    const V& value(unsigned slot) const { return slots_[slot].value; }

    // The key's slot, or the capacity when it is absent.
    unsigned find(std::string_view key) const { return find(key, hashString(key)); }
    // Null when the key is absent.
    V* get(std::string_view key)
    {
        const unsigned slot = find(key);
        return slot < capacity() ? &slots_[slot].value : nullptr;
    }
    const V* get(std::string_view key) const { return const_cast<StringHashMap*>(this)->get(key); }
    // The key's slot. A key that is there already keeps its value.
    unsigned insert(std::string_view key, V value = V());
    // Empties the map and gives it its first size again.
    void reset();
    void rehash(unsigned capacity); // a power of two above the count

  private:
    unsigned wrap(unsigned slot) const { return slot & (capacity() - 1); }
    float load() const { return static_cast<float>(count_) / static_cast<float>(capacity()); }
    unsigned find(std::string_view key, std::uint32_t hash) const;
    std::optional<unsigned> makeRoom(std::uint32_t hash, bool mayGiveUp);

    std::vector<Slot> slots_; // a power of two
    unsigned count_ = 0;
    unsigned neighbourhood_ = 4;
    unsigned expectedCount_;
    float wantedLoad_;
    float maximumLoad_;
    float minimumLoad_;
};

template <class V>
unsigned StringHashMap<V>::find(std::string_view key, std::uint32_t hash) const
{
    unsigned slot = wrap(hash);
    for (unsigned i = 0; i < neighbourhood_ && slots_[slot].key; ++i, slot = wrap(slot + 1))
        if (slots_[slot].hash == hash && *slots_[slot].key == key) return slot;
    return capacity();
}

// Frees a slot near enough to the home of `hash` by moving others away from it. None when the map should
// rather be larger.
template <class V>
std::optional<unsigned> StringHashMap<V>::makeRoom(std::uint32_t hash, bool mayGiveUp)
{
    const unsigned home = wrap(hash);
    unsigned distance = 0;
    while (slots_[wrap(home + distance)].key)
        ++distance;
    while (distance >= neighbourhood_) {
        const unsigned free = wrap(home + distance);
        unsigned back = neighbourhood_; // the farthest first
        while (back > 0 && wrap(free - wrap(slots_[wrap(free - back)].hash)) >= neighbourhood_)
            --back;
        if (back > 0) {
            slots_[free] = std::exchange(slots_[wrap(free - back)], Slot());
            distance -= back;
        } else if (mayGiveUp && neighbourhood_ > 31 && load() >= 0.5F) {
            return std::nullopt;
        } else {
            neighbourhood_ += 4;
        }
    }
    return wrap(home + distance);
}

template <class V>
unsigned StringHashMap<V>::insert(std::string_view key, V value)
{
    const std::uint32_t hash = hashString(key);
    std::optional<unsigned> slot;
    while (!slot) {
        if (maximumLoad_ < load()) rehash(2 * capacity());
        if (const unsigned found = find(key, hash); found < capacity()) return found;
        slot = makeRoom(hash, true);
        if (!slot) rehash(2 * capacity());
    }
    slots_[*slot] = {std::string(key), hash, std::move(value)};
    ++count_;
    return *slot;
}

template <class V>
void StringHashMap<V>::reset()
{
    unsigned capacity = 8;
    while (static_cast<float>(expectedCount_) > static_cast<float>(capacity) * wantedLoad_)
        capacity *= 2;
    slots_ = std::vector<Slot>(capacity);
    count_ = 0;
    neighbourhood_ = 4;
}

template <class V>
void StringHashMap<V>::rehash(unsigned capacity)
{
    std::vector<Slot> old(capacity);
    slots_.swap(old);
    neighbourhood_ = 4;
    for (Slot& slot : old)
        if (slot.key) slots_[*makeRoom(slot.hash, false)] = std::move(slot);
}

} // namespace TUtils
