#pragma once

#include "installer/records/log_line.h"
#include "utility/console.h"

#include <set>
#include <string>
#include <string_view>
#include <vector>

// The log of an installation that goes on. Each line is in the file before its change is made.
class ActionLogWriter : public PFileConsole
{
  public:
    TUtils::ErrorCode start(const char* path);
    void moveTo(const std::string& path); // and go on there, or here if that fails
    const std::string& path() const { return path_; }
    // After a failure no other line is taken: it would run into that one.
    TUtils::ErrorCode add(const LogLine& line);
    // Who takes back what is there has to know that a disk is away. Lines that name a path do so by
    // themselves.
    void nameDisks(std::string_view path);
    // For changes that weren't made after all.
    void takeLastBack(int count = 1);
    // A line that counts only if this installation is cut off.
    void addForUnfinished(const LogLine& line);
    // The whole log as it is now, for a backup that may lie elsewhere.
    TUtils::ErrorCode read(const std::string& backupPath, std::string& text) const;

  protected:
    void write(const char* bytes, int length) override;

  private:
    std::string path_;
    std::set<std::string> folders_, disks_; // that are named, but for the disk of "/"
    int lines_ = 0;
    std::vector<int> starts_; // of each change, which may have two lines. Their numbers count from 1
    std::set<int> withdrawn_;
};
