#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <utility>

namespace lib {

// From this size on a block has pages of its own, which go back to the system when it is freed. Smaller ones
// come from the heap, which keeps them.
inline constexpr std::size_t own_pages = 256 * 1024;

// Memory for planes of pixels: zeroed, aligned to 4096 bytes when large and to 64 otherwise. Throws
// std::bad_alloc.
void* allocate_block(std::size_t bytes);
void free_block(void* block, std::size_t bytes) noexcept;
// memcpy that uses all threads for blocks of megabytes.
void copy_block(void* to, const void* from, std::size_t bytes);

// A growable array of plain values. It differs from std::vector in one way that matters for frames of tens of
// megabytes: fresh memory comes zeroed from the system, so that making a plane costs nothing until it is
// written.
template <class T>
class plane
{
  public:
    plane() = default;
    explicit plane(std::size_t size) { resize(size); }
    plane(const plane& other) { assign(other.data_, other.size_); }
    plane(plane&& other) noexcept { swap(other); }
    plane& operator=(const plane& other)
    {
        if (this != &other) assign(other.data_, other.size_);
        return *this;
    }
    plane& operator=(plane&& other) noexcept
    {
        swap(other);
        return *this;
    }
    ~plane() { release(); }

    T* data() { return data_; }
    const T* data() const { return data_; }
    std::size_t size() const { return size_; }
    std::size_t capacity() const { return capacity_; }
    bool empty() const { return size_ == 0; }
    T* begin() { return data_; }
    T* end() { return data_ + size_; }
    const T* begin() const { return data_; }
    const T* end() const { return data_ + size_; }
    T& operator[](std::size_t i) { return data_[i]; }
    const T& operator[](std::size_t i) const { return data_[i]; }

    // Keeps the values held so far; new ones are 0.
    void resize(std::size_t size)
    {
        if (size > capacity_) {
            T* grown = static_cast<T*>(allocate_block(size * sizeof(T)));
            copy_block(grown, data_, size_ * sizeof(T));
            release();
            data_ = grown;
            capacity_ = size;
        } else if (size > size_) {
            std::memset(data_ + size_, 0, (size - size_) * sizeof(T));
        }
        size_ = size;
    }
    void assign(const T* values, std::size_t count)
    {
        if (count > capacity_) {
            T* grown = static_cast<T*>(allocate_block(count * sizeof(T)));
            release();
            data_ = grown;
            capacity_ = count;
        }
        copy_block(data_, values, count * sizeof(T));
        size_ = count;
    }
    // Drops the values and keeps the memory.
    void clear() { size_ = 0; }
    void swap(plane& other) noexcept
    {
        std::swap(data_, other.data_);
        std::swap(size_, other.size_);
        std::swap(capacity_, other.capacity_);
    }
    friend bool operator==(const plane& a, const plane& b)
    {
        return a.size_ == b.size_ &&
               (a.size_ == 0 || std::memcmp(a.data_, b.data_, a.size_ * sizeof(T)) == 0);
    }

  private:
    void release() noexcept
    {
        if (data_) free_block(data_, capacity_ * sizeof(T));
        data_ = nullptr;
        capacity_ = 0;
    }

    T* data_ = nullptr;
    std::size_t size_ = 0;
    std::size_t capacity_ = 0;
};

} // namespace lib
