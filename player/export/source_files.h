#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>

// The files that a save still has to read. One that replaces them too early would save some frames twice.
class source_files
{
  public:
    void add(const std::string& path, int frame);
    // Whether a frame other than this one is made from the file.
    bool has_other_use(const std::string& path, int frame);

  private:
    struct frames {
        int first, last;
    };
    std::string key_of(const std::string& path);

    std::unordered_map<std::string, frames> files_;
    std::string folder_; // the last one, and what it is whatever links lead there
    std::uint64_t identity_ = 0;
};
