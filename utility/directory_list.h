#pragma once

#include "utility/grow_array.h"

namespace TUtils {

// The files and folders that match a pattern such as "/opt/a/*.txt", each with the pattern's folder in front.
// Case doesn't matter, and "*.*" means all.
class DirectoryList
{
  public:
    DirectoryList() = default;
    explicit DirectoryList(const char* pattern) { list(pattern); }

    // False when the folder can't be read or nothing matches; the old names stay then.
    bool list(const char* pattern);
    void clear() { names_.clear(); }

    int count() const { return names_.length(); }
    bool isEmpty() const { return names_.empty(); }
    // Null outside of the list.
    const char* item(int index) const;

  private:
    CharStringArray names_;
};

} // namespace TUtils
