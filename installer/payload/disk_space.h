#pragma once

#include "installer/payload/text_expander.h"
#include "utility/error_code.h"
#include "utility/grow_array.h"

#include <compare>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

// What will be written below a folder, and the room there.
struct DiskSpaceGroup {
    TUtils::CharString directory;
    std::int64_t required = 0;
    std::int64_t free = 0;
};

// Adds up the files that the chosen values install below each destination variable. Only one thread may use
// it at a time.
class DiskSpaceEvaluator
{
  public:
    explicit DiskSpaceEvaluator(TextExpander& variables) : variables_(variables) {}

    // While the description is read: the variables to follow, then each file set, then its files. A file is
    // counted when the first [NAME] in its destination is such a variable, otherwise the answer is -1.
    void addTrackedVariable(const char* name);
    void addFileSetCondition(const char* condition);
    int addFile(const char* destination, std::int64_t size, const char* condition, int fileSet);

    // One row for each place that needs room. Variables that lie on one drive or below one folder share it.
    TUtils::ErrorCode evaluateDiskSpace(const TUtils::CharStringArray& names,
                                        std::vector<DiskSpaceGroup>& rows);
    // Its two halves: a row for each variable, without the free room; then what evaluateDiskSpace() gives.
    // Any thread may do the second one, and has to wait if a network folder doesn't answer.
    TUtils::ErrorCode listDestinations(const TUtils::CharStringArray& names,
                                       std::vector<DiskSpaceGroup>& destinations);
    static TUtils::ErrorCode measureFreeSpace(const std::vector<DiskSpaceGroup>& destinations,
                                              std::vector<DiskSpaceGroup>& rows);

  private:
    struct Files { // what they have in common
        std::string variable, condition, setCondition;
        auto operator<=>(const Files&) const = default;
    };

    TextExpander& variables_;
    std::set<std::string, std::less<>> tracked_;
    std::vector<std::string> fileSetConditions_;
    std::map<Files, std::int64_t> sizes_;
};
