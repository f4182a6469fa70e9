#pragma once

#include "installer/product/product.h"
#include "installer/records/installed_log.h"

#include <set>

struct ListedText;
struct SettingChange;

// The other products that are installed. What one that goes shares with them stays and is theirs from then
// on: their logs say so, and what was there before it is what they bring back. So whoever goes last leaves
// the machine as the first has found it.
class Neighbours
{
  public:
    Neighbours(SystemOperations& system, const ParsedActionLog& ours);
    Neighbours(const Neighbours&) = delete;
    Neighbours& operator=(const Neighbours&) = delete;

    // The installed log of the product that goes; empty for one that isn't registered.
    const std::string& ownLog() const { return ownLog_; }

    // For each line of the log, the last one first, and for folders, registry keys and ports after all
    // others. Returns what others need, which isn't taken back then.
    std::string takeOver(ActionKind kind, std::string_view line);
    // Files whose old content is for another product to bring back.
    const std::set<std::string>& inheritedFiles() const { return inheritedFiles_; }
    TUtils::ErrorCode save();

  private:
    struct Line {
        InstalledLog* log = nullptr;
        std::size_t index = 0;
    };

    template <typename Use>
    void forEach(ActionKind kind, Use use);
    std::string takeSetting(ActionKind kind, const SettingChange& gone);
    void takeSection(const SettingChange& gone);
    std::string takeText(const ListedText& gone);
    std::string takeFile(std::string_view line);
    std::string takePort(std::string_view line);
    void takeFolders(std::string_view line);
    void takeKeys(std::string_view line);

    SystemOperations& system_;
    std::vector<InstalledLog> logs_;
    std::string ownLog_, ownBackup_;
    std::multimap<std::string, Line> files_;           // with shortcuts
    std::multimap<std::string, InstalledLog*> places_; // all that lies in some folder
    std::map<InstalledLog*, std::set<std::string>> heirs_;
    std::set<std::string> inheritedFiles_;
};
