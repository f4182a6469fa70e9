#pragma once

#include "platform/replace_file.h"

#include <string_view>

namespace platform {

// An older way to say it: file_replacement as installations use it.
class staged_file : public file_replacement
{
  public:
    int open(std::string_view path, bool is_private = false)
    {
        return file_replacement::open(path, is_private ? replace_as::secret : replace_as::installed);
    }
};

} // namespace platform
