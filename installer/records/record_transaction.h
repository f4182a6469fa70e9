#pragma once

#include "utility/error_code.h"

#include <string>
#include <string_view>
#include <vector>

// Logs and backups that change together, those of several products among them: all of them or none. The new
// files are there before a list names what has to be done with them. When the machine stops after that, the
// next installer does it.
//
// Whoever commits has a ChangeLock from the reading of the old ones on.
class RecordTransaction
{
  public:
    TUtils::ErrorCode write(const std::string& path, std::string_view text);
    TUtils::ErrorCode copy(const std::string& from, const std::string& path);
    std::string newFile(const std::string& path); // to be written, and flushed, by somebody else
    void remove(const std::string& path) { removed_.push_back(path); }
    std::string latest(const std::string& path) const; // where its newest contents are

    bool isEmpty() const { return replaced_.empty() && removed_.empty(); }

    TUtils::ErrorCode commit(const std::string& log); // of the product whose change this is
    static bool isUnfinished(const std::string& log);
    static void finish(const std::string& log); // what was cut off
    static void removeRemains(const std::string& path);

    ~RecordTransaction();
    RecordTransaction() = default;
    RecordTransaction(const RecordTransaction&) = delete;
    RecordTransaction& operator=(const RecordTransaction&) = delete;

  private:
    static TUtils::ErrorCode apply(const std::vector<std::string>& replaced,
                                   const std::vector<std::string>& removed);

    std::vector<std::string> replaced_, removed_;
};
