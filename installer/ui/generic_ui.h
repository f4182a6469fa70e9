#pragma once

#include "installer/engine/installer.h"
#include "installer/product/installer_ui.h"
#include "installer/run/dialog_manager.h"
#include "installer/ui/input_provider.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

// Each message of the chain, the newest first; `detailed`: with codes and places.
std::string formatErrorChain(const TUtils::ErrorCode& error, bool detailed);

// What both interfaces have in common.
class GenericUI : public InstallerUI
{
  public:
    GenericUI(bool uninstall, bool ignoreErrors);
    ~GenericUI() override;

    // Both before the main loop runs; they stay the caller's.
    void setInstaller(Installer* installer) { installer_ = installer; }
    void setDialogManager(DialogManager* manager) { dialogManager_ = manager; }
    // For what runs or writes a log. Windows read through InstallExchangeInfo.
    Installer& engine() const { return *installer_; }

    // Who answers the questions: "uninstall", "autoUninstall", "autoInstall" or an answers file's path, and
    // the user for an empty text. Not 0 is a failure.
    virtual int initInputProvider(const char* mode);
    // Runs the interface with this start function. Gives its result, or the exit code that was set.
    virtual int runMainLoop(const std::function<int()>& start) = 0;

    DialogManager* getDialogManager() const override { return dialogManager_; }
    bool ignoreErrors() const override { return ignoreErrors_; }
    const char* getUIName() const override { return "GenericUI"; }
    void setExitCode(int code) override { exitCode_ = code; }
    bool hasExitCode() const { return exitCode_.has_value(); }

  protected:
    Installer* installer_ = nullptr;
    DialogManager* dialogManager_ = nullptr;
    const bool uninstall_;
    const bool ignoreErrors_;
    std::optional<int> exitCode_;
    std::unique_ptr<InputProvider> input_; // null before initInputProvider()
};
