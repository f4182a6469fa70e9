#pragma once

#include "installer/description/pages.h"
#include "installer/engine/exchange_info.h"
#include "installer/engine/installation.h"
#include "installer/product/cleanup.h"
#include "installer/product/command_line_overrides.h"
#include "installer/product/initial_values.h"
#include "installer/product/open_product.h"
#include "installer/product/page_checks.h"
#include "installer/product/run_files.h"
#include "installer/product/triggers.h"
#include "installer/product/uninstall.h"
#include "installer/system/file_copy.h"
#include "installer/system/material_library_download.h"

// The engine as the interfaces and the run control know it: the product of this installer, its pages and the
// products inside it. What starts a run or a part of it can be replaced, so that run control is tested
// without installing.
//
// Operations with an interface answer 0 for success.
class Installer : public InstallExchangeInfo, public PredefinedVariablesCallback
{
  public:
    Installer() { settings().report = &ownReport_; }

    // What the start hands over. Nothing here becomes the engine's.
    void setCommandLine(const TUtils::CmdParamList* parameters) { product().commandLine = parameters; }
    void setLog(PConsole* console, int level) { settings().log = console, settings().logLevel = level; }
    void setWindowed(bool windowed) { settings().windowed = windowed; }
    void setIgnoreErrors(bool ignore) { settings().ignoreErrors = ignore; }
    void setSharedFolder(bool isAccepted) { settings().sharedFolder = isAccepted; }
    void setConfigFile(const char* path) { product().configFile = path; } // the answers file

    bool isUninstaller() const { return own_.product.isInstalled; }
    PConsole* log() const { return own_.product.settings.log; }
    TextLineList* getErrorSummary() { return settings().report; }
    SystemOperations& system() { return product().system; }
    void setControlVariable(ControlVariable role, const char* value)
    {
        about().setControlVariable(role, value);
    }

    // Start, in this order.
    virtual TUtils::ErrorCode init(const char* path, std::int64_t offset, int flags, PayloadKind kind)
    {
        return openProduct(product(), path, offset, flags, kind);
    }
    virtual TUtils::ErrorCode executeCommandLineOverrides(InstallerUI& ui);
    virtual void showSplashScreen(InstallerUI& ui);
    virtual TUtils::ErrorCode loadRemainingPayload() { return product().payload.loadRemaining(); }
    virtual TUtils::ErrorCode initEmbeddedInstallations();
    virtual int readXmlAndInit(); // the whole description and the defaults

    // Operations of the dialogs that bear their names.
    virtual int install(InstallerUI& ui) { return own_.install(ui); }
    virtual int uninstall(InstallerUI& ui, bool backupMade)
    {
        return ::uninstall(product(), ui, backupMade, AfterUninstall::anotherTry);
    }
    virtual int uninstallPrevious(InstallerUI& ui) { return own_.earlier.uninstallPrevious(ui); }
    virtual int revertInstallation(InstallerUI& ui) { return own_.revertInstallation(ui); }
    virtual int revertUninstallation(InstallerUI& ui) { return own_.revertUninstallation(ui); }
    int revertAbandonedUninstallation() { return own_.earlier.revertAbandonedUninstallation(); }
    virtual int cleanupRemoval(InstallerUI& ui) { return ::cleanupRemoval(product(), ui); }
    virtual TUtils::ErrorCode installEmbedded(const char* alias, InstallerUI& ui);
    virtual int downloadMaterialLibrary(InstallerUI& ui);
    virtual void abortMaterialLibraryDownload() { materialLibraryDownload_.requestAbort(false); }
    virtual int createConfigFile(InstallerUI* ui); // after an installation
    virtual int preUninstall(InstallerUI& ui) { return ::preUninstall(product(), ui); }
    TUtils::ErrorCode registerApplication() { return own_.registerApplication(); }
    bool unregisterThisInstallation() { return own_.unregisterThisInstallation(); }
    virtual void showCleanupLog(InstallerUI* ui) { ::showCleanupLog(product(), ui); }
    virtual int runFiles(InstallerUI* ui, const char* tag) { return ::runFiles(product(), ui, tag); }
    TUtils::ErrorCode runProgram(const ProgramStart& start, InstallerUI* ui);
    bool openHelpURL();
    virtual bool installationFailed() const { return own_.product.failed; }
    void setInstallationFailed() { product().failed = true; }
    virtual void releaseRunData() { own_.releaseRunData(); }

    // The conditions of check pages. Null: nothing to check.
    virtual DlgConditionRef testUsb(const DialogRecord& dialog) { return ::testUsb(product(), dialog); }
    virtual DlgConditionRef terminateApps(const DialogRecord& dialog, InstallerUI& ui)
    {
        return ::terminateApps(product(), dialog, ui);
    }
    virtual DlgConditionRef uninstallExternalLegacy(const DialogRecord& dialog, InstallerUI& ui)
    {
        return own_.earlier.uninstallExternalLegacy(dialog, ui);
    }
    virtual int evaluateTriggers(int moments, const TUtils::GrowArray<TriggerRecord>& triggers,
                                 InstallerUI* ui)
    {
        return ::evaluateTriggers(product(), moments, triggers, ui);
    }
    std::set<std::string> variablesSetBy(int moments, const TUtils::GrowArray<TriggerRecord>& triggers) const
    {
        return ::variablesSetBy(own_.product, moments, triggers);
    }
    virtual void cleanDirectoryVariables() { pages_.cleanDirectoryVariables(); }
    const std::string* answerFor(const char* variable) const { return ::answerFor(own_.product, variable); }

    // Of InstallExchangeInfo
    int getProductFullname(std::string& text) override { return about().getProductFullname(text); }
    int getProductTitle(std::string& text) override { return about().getProductTitle(text); }
    int getMajorVersion(std::string& text) override { return about().getMajorVersion(text); }
    int getVersionText(std::string& text) override { return about().getVersionText(text); }
    int getWebsite(std::string& text) override { return about().getWebsite(text); }
    int getSupportEmail(std::string& text) override { return about().getSupportEmail(text); }
    int getInstallHelpURL(std::string& text) override { return about().getInstallHelpURL(text); }
    int getInstallLogFile(std::string& text) override { return about().getInstallLogFile(text); }
    int getInstallBackupFile(std::string& text) override { return about().getInstallBackupFile(text); }
    int getUninstallCmd(std::string& text) override { return about().getUninstallCmd(text); }
    int getUninstallXmlFile(std::string& text) override { return about().getUninstallXmlFile(text); }
    int getTempFileName(std::string& text) override { return temporaryFileName(text); }
    TUtils::CharString getAbortMessage(InstallerState state, int& skip) override
    {
        return about().getAbortMessage(state, skip);
    }
    int getPreviousInstallationState() override { return static_cast<int>(own_.earlier.earlierVersion()); }
    bool isUninstallMode() override { return product().uninstalls; }
    TUtils::ErrorCode GetAliasData(const char* alias, FileBytes& data) override
    {
        return product().payload.read(alias, data);
    }
    int getFileSetDest(const char* alias, std::string& path) override
    {
        return about().getFileSetDest(alias, path);
    }
    int getDialogCount() override { return pages_.getDialogCount(); }
    DialogRecord* getDialog(DialogPosition page) override { return pages_.getDialog(page); }
    DialogRecord* getExitConfirmationDialog() override { return pages_.getExitConfirmationDialog(); }
    int getDialogWidth(int dialog) override { return pages_.getDialogWidth(dialog); }
    int getDialogHeight(int dialog) override { return pages_.getDialogHeight(dialog); }
    int getSubDialogCount(int dialog) override { return pages_.getSubDialogCount(dialog); }
    int getControlCount(DialogPosition page) override { return pages_.getControlCount(page); }
    DialogControlRecord* getControl(DialogPosition page, int index) override
    {
        return pages_.getControl(page, index);
    }
    int getButtonCount(DialogPosition page) override { return pages_.getButtonCount(page); }
    DialogButtonRecord* getButton(DialogPosition page, int index) override
    {
        return pages_.getButton(page, index);
    }
    int getFieldCount(DialogPosition page) override { return pages_.getFieldCount(page); }
    DialogFieldRecord* getField(DialogPosition page, int index) override
    {
        return pages_.getField(page, index);
    }
    int getTaskCount(int dialog) override { return pages_.getTaskCount(dialog); }
    TaskRecord* getTask(int dialog, int index) override { return pages_.getTask(dialog, index); }
    unsigned getDialogDependencies(const char* variable, DialogPosition page) override
    {
        return pages_.getDialogDependencies(variable, page);
    }
    int setInstallerDir(const char* path) override { return path ? installerDirOverride_ = path, 0 : 1; }
    int getInstallerDir(std::string& text) override;
    void setInstallerState(InstallerState state) override { product().state = state; }
    InstallerState getInstallerState() override { return product().state; }
    bool isThemeApplied() override { return pages_.theme().applied; }
    bool hasColours() override { return pages_.hasColours(); }
    Colour getThemeColour(ThemeEntry colour) override { return pages_.theme()[colour]; }
    std::pair<Colour, Colour> getDialogColours(DialogPosition page) override
    {
        return pages_.getDialogColours(page);
    }
    const UIConfiguration* getUIConfiguration() override { return &pages_.configuration(); }
    DiskSpaceEvaluator* getDiskSpaceEvaluator() override { return &product().files.diskSpace; }
    VariableManager* getVariableManager() override { return &about().variables; }
    bool getPredefinedVariable(const char* name, std::string* value) override
    {
        return product().getPredefinedVariable(name, value);
    }

  protected:
    Product& product() { return own_.product; }
    Description& about() { return own_.product.description; }
    RunSettings& settings() { return own_.product.settings; }

    Installation own_{RunSettings()};
    Pages pages_{own_.product.description};

  private:
    int writeConfigFile(const char* path);
    TUtils::ErrorCode addEmbedded(const InstallationRecord& record, bool elevated);

    std::vector<std::unique_ptr<Installation>> embedded_;
    MtlLibDownloadImpl materialLibraryDownload_;
    TextLineList ownReport_;
    std::string installerDirOverride_;
};
