#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// Memory under a name that other programs share. It is read like a file: whoever owns it may shorten it at
// any time, and touching mapped memory that is gone would end the process.
class shared_memory
{
  public:
    shared_memory() = default;
    // Who has made the memory takes its name away. Others that have it open keep it.
    ~shared_memory();
    shared_memory(const shared_memory&) = delete;
    shared_memory& operator=(const shared_memory&) = delete;

    // Both return an error number. The name has no separators.
    int open(std::string_view name);
    // For nobody but this user. A name that exists is opened as it is, with what it holds.
    int create(std::string_view name, const void* bytes, std::int64_t count);

    std::int64_t size() const; // 0 when it can't be told
    // False when not all of it is there.
    bool read(std::int64_t offset, void* buffer, std::int64_t count) const;

  private:
    int handle_ = -1;
    std::string own_name_; // empty for memory of others
};

} // namespace platform
