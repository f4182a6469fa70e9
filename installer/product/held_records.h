#pragma once

#include "installer/product/product.h"

// The records of all products, as they were before an update took the older version away. Others may be
// removed until that returns, with all that it had found and replaced. Then they go from there, too.
class HeldRecords
{
  public:
    void hold(SystemOperations& system);
    void removeGone(const RunSettings& settings, const std::set<std::string>& returnedLogs);

  private:
    struct Records {
        std::string path;
        ParsedActionLog log;
        platform::file_info description;     // that of another version differs
        std::unique_ptr<PFileStream> backup; // stays readable when its name has gone
    };
    static void remove(const RunSettings& settings, Records& gone, const ParsedActionLog& newer);

    std::vector<Records> products_;
};
