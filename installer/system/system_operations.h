#pragma once

#include "installer/system/run_program.h"
#include "installer/system/run_settings.h"
#include "platform/registry.h"
#include "utility/error_code.h"
#include "utility/grow_array.h"
#include "utility/string_builder.h"

#include <functional>
#include <string>
#include <vector>

class OperationUI;
struct SettingChange;

enum class EnvironmentAction { replace = 1, append = 2, insert = 3, remove = 4 };
enum class ShortcutType { symlink = 1, file = 2, url = 3, uninstall = 4 };
enum class FirewallResult { done = 0, unreachable = 1, failed = 2, portsOnly = 3 };

struct Shortcut {
    ShortcutType type = ShortcutType::file;
    std::string path;
    std::string target;
    std::string description; // may be empty, like the rest
    std::string arguments;
    std::string startFolder;
    std::string iconPath;
    bool elevate = false;
};

enum FirewallProtocols { firewallTcp = 1, firewallUdp = 2 };
struct FirewallPort {
    int port = 0;
    TUtils::CharString name;
    int protocols = 0;
};

// What the list of installed products says of one.
struct UninstallEntry {
    std::string name, version, website;
    std::string program, arguments; // that uninstall it; the arguments as a command line has them
};

// What an installation does to the system around the product's files. Knows nothing of any product.
//
// A change fills `undo` with the record that takes it back; undo operations get that text again. The
// interface, which hears of each change, may be null everywhere.
class SystemOperations
{
  public:
    explicit SystemOperations(const RunSettings& settings) : settings_(settings) {}

    // Products, by their entries in the list of installed ones. uninstall_entries.cpp. Flag 1: the 32-bit
    // registry.
    bool isApplicationRegistered(const char* name, int flags);
    int findRegisteredApplications(TUtils::CharStringArray* names, const char* part, const char* publisher,
                                   int flags);
    int countPublisherApplications();
    bool getApplicationInstallLog(const char* name, std::string& path);
    std::vector<std::string> findInstallLogs(); // of all products that come with this installer
    // Of an installation that has begun: others know it by that until its product is registered or gone.
    // `newFolders` are those that it has made while there is no log, as the log's DIR records say it.
    int noteInstallation(const std::string& log, const std::string& name,
                         const std::vector<std::string>& newFolders);
    std::vector<std::string> findNewFolders(const std::string& log);
    std::vector<std::string> findNotedLogs(const std::string& name); // also that of a registered product
    void forgetInstallation(const std::string& log);
    std::vector<std::string> findApplicationsOfLog(const std::string& path); // whose entries name it
    bool uninstallApplication(const char* name, int flags, OperationUI* ui, const char* arguments);
    TUtils::ErrorCode registerApplication(const UninstallEntry& entry);
    bool unregisterApplication(const char* name);

    // Programs and devices. running_programs.cpp, run_program.cpp. The folder may be null.
    bool isAppRunning(const char* program, const char* folder);
    bool terminateApp(const char* program, bool stopFirst, const char* folder, OperationUI* ui);
    bool isUsbDeviceAttached(unsigned vendor, unsigned product);
    TUtils::ErrorCode runProgram(const ProgramStart& start, OperationUI* ui);
    // What a command prints. Its words are those of splitArguments(); no shell sees them. Its exit status
    // counts for nothing. The folder may be null.
    TUtils::ErrorCode pipeProcess(const char* commandLine, TUtils::CharString& output, const char* folder);

    // Changes, each in the file of its name. Flags of the environment: 1 the value is a path, 2 it may refer
    // to other variables.
    bool changeEnvironmentVariable(const char* name, const char* value, EnvironmentAction action,
                                   TUtils::StringBuilder* undo, OperationUI* ui, int flags);
    bool undoEnvironmentChange(const char* undo, OperationUI* ui);
    // How often the list of a variable has the text.
    int countInList(const std::string& variable, std::string_view text);
    std::string variableText(const std::string& name); // empty when there is none
    bool broadcastEnvironmentChange();                 // has said why not
    // A new key goes before `beforeKey`, if that is given. `log` gets the undo record before the change is
    // made, and prevents it with false.
    bool changeIniFile(const char* file, const char* section, const char* key, const char* value,
                       const std::function<bool(const std::string& undo)>& log, OperationUI* ui, bool isPath,
                       const char* beforeKey);
    bool undoIniChange(const char* undo, OperationUI* ui);
    // Values and keys that product/registry_actions.h makes. Only empty keys go.
    bool undoRegistryValue(const char* undo, OperationUI* ui);
    bool undoRegistryKey(const char* undo, OperationUI* ui);
    bool createShortcut(const Shortcut& shortcut, OperationUI* ui); // its record: CREATE and its path
    bool undoShortcut(const char* undo, OperationUI* ui);
    // `portsOnly`, as none here has rules for programs, or `unreachable`.
    FirewallResult findFirewallForApplications();
    // Its record: see port_record.h.
    FirewallResult addFirewallPort(const FirewallPort& port, TUtils::StringBuilder* undo);
    FirewallResult removeFirewallPort(const char* undo);
    bool undoFirewallEntry(const char* undo, OperationUI* ui);
    // False only for a failure, not for a place that isn't there. The lines are those that readInsertions()
    // has found. Its record: ADDAFTER, the target and the file with the lines.
    bool modifyFileAddAfter(const char* target, const std::optional<std::string>& lines, OperationUI* ui);
    // `others` are the texts of groups that other products have in the same file.
    bool undoFileModification(const char* undo, const std::optional<std::string>& lines,
                              const std::vector<std::string>& others, OperationUI* ui);

  private:
    // Tells the interface, if there is one, and returns `done`.
    bool reportChange(bool done, const char* doneText, const char* failedText, const std::string& subject,
                      OperationUI* ui);
    // The same for something that isn't taken back, which is no failure.
    bool reportStay(const char* reason, const std::string& subject, OperationUI* ui);
    bool takeKeyBack(const SettingChange& change, OperationUI* ui); // of an INI file
    bool takeBack(const platform::registry_key& key, const SettingChange& change, OperationUI* ui);
    bool getUninstallString(const char* name, std::string& text, int flags);

    const RunSettings& settings_;
};
