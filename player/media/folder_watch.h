#pragma once

#include "player/media/layer_record.h"

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct track_info;

// Lists the files of a sequence that is open already. player/document sets it; until then there are none.
inline std::vector<std::string> (*list_sequence_files_hook)(const layer_record& layer,
                                                            bool is_other_version) = nullptr;

struct sequence_files {
    std::vector<std::string> names;
    source_facts facts;
};
// Lists them, too, and drops frames whose files have changed from the cache. On a server this takes its time.
sequence_files look_at_sequence(const layer_record& layer, bool is_other_version);

// What one look at a layer's files finds.
struct files_look {
    std::optional<layer_record> before; // see newer_files
    bool was_watched = false;           // go on with that
    // Good once `arrived` is set.
    sequence_files files;              // names when the folder was listed, too
    std::shared_ptr<track_info> movie; // opened anew
    bool is_back = false;              // a movie's file, which had been missing
    std::atomic<bool> arrived = false;
};

// Notices when files come to a folder or leave it, and when the latest of them are written on. The folder
// itself is asked, once a second: that also works for folders on servers, which render farms write to and
// which send no notices. As servers take their time, a thread does it, and lists the files, too: at once, and
// after every change.
class folder_watch
{
  public:
    explicit folder_watch(const layer_record& layer);
    ~folder_watch();
    folder_watch(const folder_watch&) = delete;
    folder_watch& operator=(const folder_watch&) = delete;

    bool has_files() const;
    std::optional<sequence_files> take_files();

  private:
    struct watched;
    static void watch(watched& folder);

    std::shared_ptr<watched> watched_; // with a thread that may hang on a server
};
