#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct track_info;

// Lists a sequence's files. Set by those who know what belongs to one; until then there are none.
inline std::vector<std::string> (*list_sequence_files_hook)(const std::string& folder,
                                                            const std::string& mask) = nullptr;

// Lists them, too, and drops frames whose files have changed from the cache. On a server this takes its time.
std::vector<std::string> look_at_sequence(const std::string& folder, const std::string& mask);

// What one look at a layer's files finds.
struct files_look {
    // Good once `arrived` is set.
    std::vector<std::string> names;    // when the folder was listed, too
    std::shared_ptr<track_info> movie; // opened anew
    std::atomic<bool> arrived = false;
};

// Notices when files come to a folder or leave it, and when the latest of them are written on. The folder
// itself is asked, once a second: that also works for folders on servers, which render farms write to and
// which send no notices. As servers take their time, a thread does it, and lists the files, too.
class folder_watch
{
  public:
    folder_watch(std::string folder, std::string mask);
    ~folder_watch();
    folder_watch(const folder_watch&) = delete;
    folder_watch& operator=(const folder_watch&) = delete;

    // The sequence's files, once for every change.
    std::optional<std::vector<std::string>> take_files();

  private:
    struct watched;
    static void watch(watched& folder);

    std::shared_ptr<watched> watched_; // with a thread that may hang on a server
};
