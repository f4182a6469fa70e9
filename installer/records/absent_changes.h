#pragma once

#include "installer/records/action_log.h"

// Those on which a product has changed something, and that aren't mounted now.
class AbsentDisks
{
  public:
    explicit AbsentDisks(const ParsedActionLog& log);
    // The folder of the one on which the path lies. Empty for what is there, or would be.
    std::string findFor(const std::string& path) const;

  private:
    std::set<std::string> folders_;
};

// A change on a disk that isn't mounted now. That it can't be found doesn't mean that it is gone, and an old
// file would come back below the disk, which hides it later.
struct AbsentChange {
    std::string disk; // the folder in which it belongs
    std::string path;
    bool isInBackup = false;
};

// Takes their lines out of the log.
std::vector<AbsentChange> takeAbsentChanges(ParsedActionLog& log);
