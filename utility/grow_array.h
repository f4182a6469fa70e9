#pragma once

#include "utility/char_string.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <new>
#include <utility>
#include <vector>

namespace TUtils {

// The installer's list. Shrinking keeps the storage with the elements in it, and growing again within the
// capacity shows them as they were.
template <class T>
class GrowArray
{
  public:
    // Room comes in multiples of the granule; with 0 or less it doubles.
    explicit GrowArray(int granule = 100) : granule_(granule) {}
    GrowArray(const GrowArray&) = default;
    GrowArray(GrowArray&& other) noexcept : GrowArray(other.granule_) { swap(other); }
    GrowArray& operator=(GrowArray other) noexcept
    {
        swap(other);
        return *this;
    }

    int length() const { return length_; }
    int capacity() const { return static_cast<int>(storage_.size()); }
    bool empty() const { return length_ == 0; }
    T& operator[](int index) { return storage_[index]; }
    const T& operator[](int index) const { return storage_[index]; }
    T* begin() { return storage_.data(); }
    T* end() { return storage_.data() + length_; }
    const T* begin() const { return storage_.data(); }
    const T* end() const { return storage_.data() + length_; }

    // `exact` leaves no spare room when the storage has to grow. Without memory it throws std::bad_alloc and
    // changes nothing.
    void resize(int n, bool exact = false);
    T& append(T element)
    {
        resize(length_ + 1);
        return end()[-1] = std::move(element);
    }
    // Nothing for an index outside.
    void removeAt(int index)
    {
        if (index < 0 || index >= length_) return;
        std::move(begin() + index + 1, end(), begin() + index);
        end()[-1] = T();
        --length_;
    }
    // Gives the storage back and keeps the granule.
    void clear() noexcept
    {
        storage_ = {};
        length_ = 0;
    }

  private:
    void swap(GrowArray& other) noexcept
    {
        std::swap(length_, other.length_);
        std::swap(granule_, other.granule_);
        storage_.swap(other.storage_);
    }

    int length_ = 0;
    int granule_;
    std::vector<T> storage_; // as long as the capacity
};

template <class T>
void GrowArray<T>::resize(int n, bool exact)
{
    n = std::max(n, 0);
    if (n > capacity()) {
        std::int64_t room = n;
        if (!exact && granule_ > 0) {
            room += granule_ - n % granule_; // one granule more when n is a multiple already
        } else if (!exact && capacity() > 0) {
            for (room = capacity(); room < n;)
                room *= 2;
        }
        if (room > std::numeric_limits<int>::max()) throw std::bad_alloc();
        std::vector<T> larger(static_cast<std::size_t>(room));
        std::move(begin(), end(), larger.begin());
        storage_.swap(larger);
    }
    length_ = n;
}

class CharStringArray : public GrowArray<CharString>
{
  public:
    using GrowArray::GrowArray;
    // The first element with exactly this text, -1 when there is none. A null text only equals a null one.
    int indexOf(const char* text) const;
};

using StringPairArray = GrowArray<StringPair>;

} // namespace TUtils
