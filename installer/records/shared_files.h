#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>

// The files that an earlier version shares with others. What they change there while this run replaces it
// stays when it comes back. So the run says how it has left them, and looks before it changes them again:
// pages may ask something in between, and hosts save their settings.
class SharedFiles
{
  public:
    void add(const std::string& path);
    void note(); // how this run has left them
    // By others since then, but for files that are ours now.
    void findChanges(const std::function<bool(const std::string&)>& isOurs = {});
    bool isChanged(const std::string& path) const { return changed_.contains(path); }

  private:
    std::map<std::string, std::uint64_t> stamps_;
    std::set<std::string> changed_;
};
