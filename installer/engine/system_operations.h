#pragma once

#include "installer/system/run_program.h"
#include "utility/error_code.h"
#include "utility/grow_array.h"
#include "utility/string_builder.h"

#include <string>

class InstallerUI;

enum class EnvironmentAction { replace = 1, append = 2, insert = 3, remove = 4 };
enum class ShortcutType { symlink = 1, file = 2, url = 3, uninstall = 4 };
enum class FirewallResult { done = 0, unreachable = 1, failed = 2 };

struct Shortcut {
    ShortcutType type = ShortcutType::file;
    const char* path = nullptr;
    const char* target = nullptr;
    const char* description = nullptr; // may be null, like the rest
    const char* arguments = nullptr;
    const char* startFolder = nullptr;
    const char* iconPath = nullptr;
    bool elevate = false;
};

enum FirewallProtocols { firewallTcp = 1, firewallUdp = 2 };
struct FirewallPort {
    int port = 0;
    TUtils::CharString name;
    int protocols = 0;
};

// These answers look at none of their arguments.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"

// What the engine does to the system around the product's files. The answers here are those of an engine that
// can't reach it.
//
// A change fills `undo` with the line that takes it back, without the line's kind, for the action log; undo
// operations get that text again. The interface, which hears of each change, may be null everywhere.
class SystemOperations
{
  public:
    virtual ~SystemOperations() = default;

    // Other products, by their uninstall entries. A null name is this product's. Flag 1: the 32-bit registry.
    virtual bool isApplicationRegistered(const char* name, int flags) { return false; }
    virtual int findRegisteredApplications(TUtils::CharStringArray* names, const char* part,
                                           const char* publisher, int flags)
    {
        return 0;
    }
    virtual int countPublisherApplications() { return 0; }
    virtual bool getApplicationInstallLog(const char* name, std::string& path) { return false; }
    virtual bool uninstallApplication(const char* name, int flags, InstallerUI* ui, const char* arguments)
    {
        return true;
    }
    // Through its action log, in this process.
    virtual int uninstallIntegrated(InstallerUI* ui, const char* name, const char* logPath,
                                    bool isThisProduct)
    {
        return -1;
    }

    virtual TUtils::ErrorCode registerApplication() { return {}; }
    virtual bool unregisterApplication(const char* name) { return true; }

    // Programs and devices. The folder may be null.
    virtual bool isAppRunning(const char* program, const char* folder) { return false; }
    virtual bool terminateApp(const char* program, bool stopFirst, const char* folder) { return false; }
    virtual bool isUsbDeviceAttached(unsigned vendor, unsigned product) { return false; }
    virtual TUtils::ErrorCode runProgram(const ProgramStart& start, InstallerUI* ui)
    {
        return TUtils::ErrorCode::make("SystemOperations::runProgram", -1, "Programs can't be started");
    }
    // What a command prints. Its words are those of splitArguments(); no shell sees them. Its exit status
    // counts for nothing. The folder may be null.
    virtual TUtils::ErrorCode pipeProcess(const char* commandLine, TUtils::CharString& output,
                                          const char* folder)
    {
        return TUtils::ErrorCode::make("SystemOperations::pipeProcess", -1, "Programs can't be started");
    }
    virtual bool openHelpURL() { return false; }

    // Changes. Flags of the environment: 1 the value is a path, 2 it may refer to other variables.
    virtual bool changeEnvironmentVariable(const char* name, const char* value, EnvironmentAction action,
                                           TUtils::StringBuilder* undo, InstallerUI* ui, int flags)
    {
        return false;
    }
    virtual bool undoEnvironmentChange(const char* undo, InstallerUI* ui) { return false; }
    virtual bool broadcastEnvironmentChange() { return true; }
    // A new key goes before `beforeKey`, if that is given.
    virtual bool changeIniFile(const char* file, const char* section, const char* key, const char* value,
                               TUtils::StringBuilder* undo, InstallerUI* ui, bool isPath,
                               const char* beforeKey)
    {
        return false;
    }
    virtual bool undoIniChange(const char* undo, InstallerUI* ui) { return false; }
    virtual bool createShortcut(const Shortcut& shortcut, TUtils::StringBuilder* undo, InstallerUI* ui)
    {
        return false;
    }
    virtual bool undoShortcut(const char* undo, InstallerUI* ui) { return false; }
    virtual FirewallResult addFirewallApplication(const char* program, const char* name)
    {
        return FirewallResult::unreachable;
    }
    virtual FirewallResult removeFirewallApplication(const char* program)
    {
        return FirewallResult::unreachable;
    }
    // `undo` stays empty for a port that was open already.
    virtual FirewallResult addFirewallPort(const FirewallPort& port, TUtils::StringBuilder* undo)
    {
        return FirewallResult::unreachable;
    }
    virtual FirewallResult removeFirewallPort(const char* undo) { return FirewallResult::unreachable; }
};

#pragma GCC diagnostic pop
