#pragma once

#include <cstdint>
#include <string>

// Notices when files come to a folder or leave it. The folder itself is asked, once a second at most: that
// also works for folders on servers, which render farms write to and which send no notices.
class folder_watch
{
  public:
    explicit folder_watch(std::string folder);
    // True once for every change.
    bool take_changed();

  private:
    std::int64_t modified() const;

    std::string folder_;
    std::int64_t modified_;
    std::int64_t last_check_;
};
