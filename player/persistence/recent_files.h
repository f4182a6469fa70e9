#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// What was used last, in named lists, the newest first: "open" for compositions and "add" for files that
// became layers. All players of a user share one file, which is read anew each time.

struct recent_item {
    std::string path;
    std::int32_t flags = 0; // in "add": 1 for a frame that was opened alone and not as its sequence
    friend bool operator==(const recent_item&, const recent_item&) = default;
};
using recent_lists = std::map<std::string, std::vector<recent_item>>;

// Puts a file first, or back there. Failures change nothing and nobody hears of them.
void add_recent_entry(const std::string& list, const std::string& path, std::int32_t flags);
std::vector<recent_item> get_recent_list(const std::string& list);

// While one of these lives, additions are gathered, and written together in the end: a folder of dropped
// files is one change.
class recent_entries_together
{
  public:
    recent_entries_together();
    ~recent_entries_together();
    recent_entries_together(const recent_entries_together&) = delete;
    recent_entries_together& operator=(const recent_entries_together&) = delete;
};

// The file's contents; as XML when the name ends in ".xml", else packed. These throw like the functions for
// compositions.
void write_recent_stream(const std::string& path, const recent_lists& lists, const std::string& root_name);
void read_recent_stream(const std::string& path, recent_lists& lists);
