#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

// What a transfer has compiled from its settings so far. Copies of a transfer share it.
namespace img {

// A table that is made when it is first asked for. Threads that ask at the same moment may each make it, and
// all get the one that was ready first: nobody waits for a lock while the maker needs the pool's threads.
template <class T>
class lazy_table
{
  public:
    lazy_table() = default;
    lazy_table(const lazy_table&) = delete;
    lazy_table& operator=(const lazy_table&) = delete;
    ~lazy_table() { delete[] values_.load(); }

    template <class Make>
    const T* get(Make make)
    {
        if (const T* values = values_.load(std::memory_order_acquire)) return values;
        std::unique_ptr<T[]> made = make();
        T* first = nullptr;
        if (values_.compare_exchange_strong(first, made.get(), std::memory_order_acq_rel))
            return made.release();
        return first;
    }

  private:
    std::atomic<T*> values_{nullptr};
};

struct transfer_tables {
    lazy_table<std::uint8_t> code_bytes, byte_bytes, fixed_bytes, half_bytes;
    lazy_table<float> code_curves, byte_curves, fixed_curves, half_curves;
    std::atomic<std::uint64_t> lut3d_hash{0}; // 0: not computed yet
};

} // namespace img
