#pragma once

#include "installer/records/content_sum.h"
#include "installer/records/saved_product.h"
#include "platform/replace_file.h"
#include "utility/console.h"

#include <map>
#include <memory>
#include <set>

// The logs and backups of other installed products as they were before this run changed them. When the
// version that went comes back, so do they, unless another installer has changed them meanwhile.
class SavedRecords
{
  public:
    SavedRecords() = default;
    ~SavedRecords() { place_.removeFiles(); }
    SavedRecords(const SavedRecords&) = delete;
    SavedRecords& operator=(const SavedRecords&) = delete;

    // Before a change, which may not be made if this fails. The backup may be empty.
    bool keep(const std::string& log, const std::string& backup);
    void noteChange(const std::string& log); // after it
    void takeRoom();                         // for what comes back, before large files fill the disk
    bool restore(PConsole* console);         // false when something can't be written

  private:
    struct Record {
        SavedProduct::Copy copy;
        std::optional<ContentSum> left; // as this run has left it
        std::unique_ptr<platform::file_replacement> next;
    };
    using Records = std::map<std::string, Record>; // by path

    bool copy(Records& records, const std::string& path);
    static bool isAsLeft(const Records& records);

    SavedProduct place_;
    std::map<std::string, Records> products_; // by their logs; empty for one that can't come back
    std::set<std::string> changed_;           // by this run
};
