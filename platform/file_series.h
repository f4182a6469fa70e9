#pragma once

#include <mutex>
#include <string>
#include <vector>

namespace platform {

class file;

// Many new files that are worth something together, such as a sequence of frames: one flush of all takes a
// fraction of the time that one for each does. A file that replaces an older one isn't left to the series.
class file_series
{
  public:
    // As long as this lives, files that are replaced on this thread belong to the series.
    class part
    {
      public:
        explicit part(file_series& series);
        ~part();
        part(const part&) = delete;
        part& operator=(const part&) = delete;

      private:
        file_series* const outer_; // threads of a pool do other work while they wait
    };

    // Puts on the disk what has come since the last time. After an error `failed` is the path of the first
    // file that isn't safe there.
    int flush(std::string& failed);

    // For file_replacement, before the file gets its name: false when it has to be flushed at once.
    static bool take(const file& written, const std::string& native);

  private:
    std::mutex mutex_;
    std::vector<std::string> files_;
};

} // namespace platform
