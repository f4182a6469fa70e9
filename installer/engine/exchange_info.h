#pragma once

#include "installer/description/dialog_position.h"
#include "installer/description/ui_configuration.h"
#include "installer/engine/dialog_record.h"
#include "installer/payload/file_bytes.h"
#include "utility/error_code.h"

#include <string>
#include <utility>

class DiskSpaceEvaluator;
class VariableManager;

// What the interfaces' buttons follow.
enum class InstallerState {
    ready = 0,
    running = 1,      // an operation
    blocked = 3,      // by a check page
    invalidField = 4, // on the page
    busy = 5          // looking at the system for a page
};

// These answers look at none of their arguments.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"

// Through this the interfaces and the run control read the description and the dialogs. The answers here are
// those of an engine without a description.
//
// Texts: 0, or -1 and an empty text when the description lacks it. Records are null for a page or an index
// that doesn't exist, and stay the engine's.
class InstallExchangeInfo
{
  public:
    virtual ~InstallExchangeInfo() = default;

    virtual int getProductFullname(std::string& text) { return -1; }
    virtual int getProductTitle(std::string& text) { return -1; } // "Unknown title" with -1
    virtual int getMajorVersion(std::string& text) { return -1; }
    virtual int getVersionText(std::string& text) { return -1; } // "3.6.02"
    virtual int getWebsite(std::string& text) { return -1; }
    virtual int getSupportEmail(std::string& text) { return -1; }
    virtual int getInstallHelpURL(std::string& text) { return -1; }
    // With variables expanded; 1 when nothing is left then.
    virtual int getInstallLogFile(std::string& text) { return -1; }
    virtual int getInstallBackupFile(std::string& text) { return -1; }
    virtual int getUninstallCmd(std::string& text) { return -1; }
    virtual int getUninstallXmlFile(std::string& text) { return -1; }
    virtual int getTempFileName(std::string& text) { return -1; } // of a new, empty file
    // What to say when the user wants to cancel. `skip` (1, 0, or -1 for a faulty condition): don't ask.
    virtual TUtils::CharString getAbortMessage(InstallerState state, int& skip)
    {
        skip = 0;
        return {};
    }

    // 0 none, 1 the product is registered, 2 only its action log was found.
    virtual int getPreviousInstallationState() { return 0; }
    virtual bool isUninstallMode() { return false; }

    // A file of the payload: "alias", or "installation/alias".
    virtual TUtils::ErrorCode GetAliasData(const char* alias, FileBytes& data)
    {
        return TUtils::ErrorCode::make("InstallExchangeInfo::GetAliasData", -1, "Not implemented");
    }
    // Where this file of a file set is installed, its name included.
    virtual int getFileSetDest(const char* alias, std::string& path) { return -1; }

    virtual int getDialogCount() { return 0; }
    virtual DialogRecord* getDialog(DialogPosition page) { return nullptr; }
    virtual DialogRecord* getExitConfirmationDialog() { return nullptr; }
    virtual int getDialogWidth(int dialog) { return 0; } // -1 for a dialog that doesn't exist
    virtual int getDialogHeight(int dialog) { return 0; }
    virtual int getSubDialogCount(int dialog) { return 0; }
    virtual int getControlCount(DialogPosition page) { return 0; }
    virtual DialogControlRecord* getControl(DialogPosition page, int index) { return nullptr; }
    virtual int getButtonCount(DialogPosition page) { return 0; }
    virtual DialogButtonRecord* getButton(DialogPosition page, int index) { return nullptr; }
    virtual int getFieldCount(DialogPosition page) { return 0; }
    virtual DialogFieldRecord* getField(DialogPosition page, int index) { return nullptr; }
    virtual int getTaskCount(int dialog) { return 0; } // -1 for a dialog that doesn't exist
    virtual TaskRecord* getTask(int dialog, int index) { return nullptr; }
    // The parts of the page (UpdateFlags) that depend on a variable.
    virtual unsigned getDialogDependencies(const char* variable, DialogPosition page) { return 0; }

    // The program's folder, with a separator at its end, or the one that was set. 1 is a failure.
    virtual int setInstallerDir(const char* path) { return 1; }
    virtual int getInstallerDir(std::string& text) { return 1; }

    virtual void setInstallerState(InstallerState state) {}
    virtual InstallerState getInstallerState() { return InstallerState::ready; }

    virtual bool isThemeApplied() { return false; }
    virtual Colour getThemeColour(ThemeEntry colour) { return unsetColour; }
    virtual std::pair<Colour, Colour> getDialogColours(DialogPosition page) // background, foreground
    {
        return {unsetColour, unsetColour};
    }
    virtual const UIConfiguration* getUIConfiguration() { return nullptr; }

    virtual DiskSpaceEvaluator* getDiskSpaceEvaluator() { return nullptr; }
    virtual VariableManager* getVariableManager() { return nullptr; }
};

#pragma GCC diagnostic pop
