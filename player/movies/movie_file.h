#pragma once

#include "platform/file.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

// A movie's file, opened once for all readers of the movie: when it's exported anew, none of them mixes the
// two.
//
// Most programs put a new file in the old one's place. The old one then goes on being read. Others write over
// it where it lies, and what was known of it is wrong from then on.
class movie_file
{
  public:
    // Null when that fails. `error` is errno's number then.
    static std::shared_ptr<const movie_file> open(const std::string& path, int& error);

    const std::string& path() const { return path_; }
    const platform::file& file() const { return file_; }

    // To be asked after reading: false when the file has been written over. One that has only grown still
    // holds what it held.
    bool holds_what_it_held() const;
    // Whether that has been false before.
    bool was_overwritten() const { return overwritten_; }
    std::uint64_t stamp() const { return info_.stamp(); } // see platform::file_info

  private:
    explicit movie_file(std::string path) : path_(std::move(path)) {}

    using ending = std::array<char, 64>;
    ending ending_at_first() const;

    std::string path_;
    platform::file file_;
    platform::file_info info_; // when it was opened, like the next
    ending ending_{};
    mutable std::atomic<bool> overwritten_ = false;
};
