#pragma once

#include "utility/console.h"
#include "utility/grow_array.h"

#include <array>
#include <initializer_list>
#include <set>
#include <string>
#include <string_view>
#include <utility>

// The kinds of lines in an action log, from which a product is uninstalled.
enum class ActionKind { modifyFile, dir, file, env, ini, shortcut, firewall, var, regKey, regVal };
constexpr int actionKindCount = 10;

// An action log that was read: whole lines in their order, by kind.
struct ParsedActionLog {
    TUtils::CharStringArray& operator[](ActionKind kind) { return lines[static_cast<std::size_t>(kind)]; }
    const TUtils::CharStringArray& operator[](ActionKind kind) const
    {
        return lines[static_cast<std::size_t>(kind)];
    }

    TUtils::CharString descriptionPath; // the product description kept for uninstalling
    TUtils::CharString backupPath;
    std::array<TUtils::CharStringArray, actionKindCount> lines;
    int lineCount = 0;
    bool isCut = false; // its last line has no end
    ActionKind lastKind = ActionKind::var;
};

TUtils::ErrorCode readActionLog(const char* path, ParsedActionLog& log);

// The log of an installation that goes on lies beside its final place. When one was cut off, this adds its
// changes to the log, but for files that its backup brings back, and returns what is new.
ParsedActionLog addUnfinishedLog(const std::string& path, ParsedActionLog& log, PConsole* console);
std::string unfinishedLogOf(const std::string& path);
// Takes lines back, as many as the number behind it says. Only unfinished logs have it.
constexpr std::string_view takenBack = "TAKENBACK\t";
bool hasUnfinishedLog(const std::string& path); // one that can be trusted

// True for a text that would end its field or its line.
bool breaksActionLog(std::string_view field);

// The first field of a record, and what follows its tab.
std::pair<std::string_view, std::string_view> splitRecord(std::string_view record);

// The log of an installation that goes on. Each line is in the file before its change is made.
class ActionLogWriter : public PFileConsole
{
  public:
    TUtils::ErrorCode start(const char* path);
    void moveTo(const std::string& path); // and go on there, or here if that fails
    const std::string& path() const { return path_; }
    // Fields with a tab between them. After a failure no other line is taken: it would run into that one.
    TUtils::ErrorCode add(std::initializer_list<std::string_view> fields);
    // The same for a record that has its tabs already.
    TUtils::ErrorCode addRecord(const char* kind, std::string_view record);
    // For changes that weren't made after all.
    void takeLastBack(int count = 1);
    // The whole log as it is now, for a backup that may lie elsewhere.
    TUtils::ErrorCode read(const std::string& backupPath, std::string& text) const;

  protected:
    void write(const char* bytes, int length) override;

  private:
    std::string path_;
    int lines_ = 0;
    std::set<int> withdrawn_; // their numbers, from 1
};
