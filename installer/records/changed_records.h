#pragma once

#include "installer/records/content_sum.h"
#include "installer/records/saved_product.h"
#include "utility/console.h"

#include <map>

// The logs and backups of other installed products as they were before this run changed them. When the
// version that went comes back, so do they, unless another installer has changed them meanwhile.
class ChangedRecords
{
  public:
    ChangedRecords() = default;
    ~ChangedRecords() { place_.removeFiles(); }
    ChangedRecords(const ChangedRecords&) = delete;
    ChangedRecords& operator=(const ChangedRecords&) = delete;

    void keep(const std::string& log, const std::string& backup); // before a change; the backup may be empty
    void noteChange(const std::string& log);                      // after it
    bool restore(PConsole* console);                              // false when something can't be written

  private:
    struct Record {
        SavedProduct::Copy copy;
        std::optional<ContentSum> left; // as this run has left it
    };
    using Records = std::map<std::string, Record>; // by path

    bool copy(Records& records, const std::string& path);
    static bool isAsLeft(const Records& records);

    SavedProduct place_;
    std::map<std::string, Records> products_; // by their logs; empty for one that can't come back
};
