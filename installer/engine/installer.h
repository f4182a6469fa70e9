#pragma once

#include "installer/description/control_variables.h"
#include "installer/description/file_set.h"
#include "installer/description/xml_parse_cache.h"
#include "installer/engine/exchange_info.h"
#include "installer/engine/material_library_download.h"
#include "installer/engine/system_operations.h"
#include "installer/payload/disk_space.h"
#include "installer/payload/file_manager.h"
#include "installer/records/action_log.h"
#include "installer/records/cleanup_log.h"
#include "installer/records/saved_product.h"
#include "installer/system/text_line_list.h"
#include "installer/variables/variable_manager.h"
#include "platform/registry.h"
#include "utility/cmd_param_list.h"
#include "utility/console.h"
#include "utility/xml.h"

#include <array>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>

class DescriptionElement;

enum class PayloadKind { archive = 0, fileTree = 1, actionLog = 2 };
enum InitFlags {
    initUninstall = 0x01,   // there is no payload
    initMakeBackup = 0x02,  // of a previous installation
    initWithFileData = 0x04 // at once, not only when the dialogs start
};

// The engine: one installation's description, variables, files and everything that a run learns of earlier
// ones. What starts a run or a part of it can be replaced, so that run control is tested without installing.
//
// Operations with an interface answer 0 for success. Readers of the description log what is wrong with an
// element and go on with the next.
class Installer : public InstallExchangeInfo, public SystemOperations, public PredefinedVariablesCallback
{
  public:
    Installer();
    ~Installer() override;
    Installer(const Installer&) = delete;
    Installer& operator=(const Installer&) = delete;

    // What the start hands over. Nothing here becomes the engine's.
    void setCommandLine(const TUtils::CmdParamList* parameters) { commandLine_ = parameters; }
    void setLog(PConsole* console, int level);
    void setWindowed(bool windowed) { windowed_ = windowed; }
    void setIgnoreErrors(bool ignore) { ignoreErrors_ = ignore; }
    void setConfigFile(const char* path) { configFile_ = path; } // the answers file
    void setOperationReport(TextLineList* report);               // in place of the engine's own

    bool isUninstaller() const { return actionLogParsed_; } // an action log was read for uninstalling
    bool isElevated() const { return machineWide_; }
    bool isWindowed() const { return windowed_; }
    PConsole* log() const { return log_; }
    TextLineList* getErrorSummary() { return operationReport_; }
    const char* controlVariableName(ControlVariable role) const; // empty when the description has none
    // Nothing for a role without a variable.
    void setControlVariable(ControlVariable role, const char* value);

    // Start, in this order. installer_start.cpp
    virtual TUtils::ErrorCode init(const char* path, std::int64_t offset, int flags, PayloadKind kind);
    TUtils::ErrorCode unpackAndParseXML(); // nothing when that has been done
    // Ends the run with code 1 and no text when an override has said all there is to say.
    virtual TUtils::ErrorCode executeCommandLineOverrides(InstallerUI& ui);
    virtual void showSplashScreen(InstallerUI& ui);
    virtual TUtils::ErrorCode loadRemainingPayload();
    virtual TUtils::ErrorCode initEmbeddedInstallations();
    virtual int readXmlAndInit(); // the whole description and the defaults

    // Operations of the dialogs that bear their names.
    virtual int install(InstallerUI& ui);
    virtual int uninstall(InstallerUI& ui, bool backupMade);
    virtual int uninstallPrevious(InstallerUI& ui);
    virtual int revertInstallation(InstallerUI& ui);
    virtual int revertUninstallation(InstallerUI& ui);
    // When the run has stopped between the end of an earlier version and the beginning of the new one.
    int revertAbandonedUninstallation();
    virtual int cleanupRemoval(InstallerUI& ui);
    virtual TUtils::ErrorCode installEmbedded(const char* alias, InstallerUI& ui);
    virtual int downloadMaterialLibrary(InstallerUI& ui);
    virtual void abortMaterialLibraryDownload();
    virtual int createConfigFile(InstallerUI* ui); // after an installation
    virtual int preUninstall(InstallerUI& ui);
    bool unregisterThisInstallation(); // not another copy of the product, which has taken over its entry
    virtual void showCleanupLog(InstallerUI* ui);
    virtual int runFiles(InstallerUI* ui, const char* tag);
    // True when an installation or uninstallation has failed; it stays so to the end of the run.
    virtual bool installationFailed() const { return installationFailed_; }
    void setInstallationFailed() { installationFailed_ = true; }
    // At the end of a run. Nothing can be reverted afterwards.
    virtual void releaseRunData();

    // The conditions of check pages. Null: nothing to check.
    virtual DlgConditionRef testUsb(const DialogRecord& dialog);
    // Also ends programs that the page names.
    virtual DlgConditionRef terminateApps(const DialogRecord& dialog, InstallerUI& ui);
    virtual DlgConditionRef uninstallExternalLegacy(const DialogRecord& dialog, InstallerUI& ui);

    // Runs what is due at one of these moments and whose condition holds. The interface may be null.
    virtual int evaluateTriggers(int moments, const TUtils::GrowArray<TriggerRecord>& triggers,
                                 InstallerUI* ui);
    // Of all directory fields, before anything is written.
    virtual void cleanDirectoryVariables();

    // The description, element by element. description_*.cpp
    int readProductDescription();
    void readDiskSpaceInfo();
    int readFileSets();
    int readColourTheme();
    int readUIConfiguration();
    int readDialogs(bool uninstall);
    int readControlVariables();
    int initExcludedVariables();
    bool isVariableAllowed(const char* name, int excludeMask) const;
    int readDefaultValues(const PXML& tree);
    int initDefaultValues(); // with the answers file and the command line
    void applyCommandLineVariables();
    // What an answers file has a page's field say, whatever the page's triggers set; null without such an
    // answer.
    const std::string* answerFor(const char* variable) const;
    void applyThemeToDialog(DialogRecord& dialog) const;
    TUtils::CharString getGlobalSetting(const char* key) const; // null when it isn't given
    Colour themeColourOf(const char* colour, const char* opacity = nullptr) const;
    static int fontWeightOf(const char* text);
    static int logFlagsOf(const char* text);

    // Action logs and other products' descriptions.
    TUtils::ErrorCode parseInstallationLog(const char* path);
    void clearParsedLog();
    TUtils::ErrorCode initValuesFromLogFile();
    TUtils::ErrorCode initValuesFromLogWrapper();
    void initUninstallFromLog(PConsole* console); // throws InstallerError
    void writeActionLogVariables(PConsole& console);
    void rewriteActionLogVariables(); // throws InstallerError
    TUtils::ErrorCode getAppXMLData(const char* application, const char* path, std::string& text);

    void freeMemory(); // of the payload, which is loaded again when it is needed
    // For what the platform has to do to a new file.
    virtual void afterFileWritten(const char* path, const FileRecord& file);
    virtual bool copyFile(const char* source, const char* target);

    // Of InstallExchangeInfo. exchange_info.cpp
    int getProductFullname(std::string& text) override;
    int getProductTitle(std::string& text) override;
    int getMajorVersion(std::string& text) override;
    int getVersionText(std::string& text) override;
    int getWebsite(std::string& text) override;
    int getSupportEmail(std::string& text) override;
    int getInstallHelpURL(std::string& text) override;
    int getInstallLogFile(std::string& text) override;
    int getInstallBackupFile(std::string& text) override;
    int getUninstallCmd(std::string& text) override;
    int getUninstallXmlFile(std::string& text) override;
    int getTempFileName(std::string& text) override;
    TUtils::CharString getAbortMessage(InstallerState state, int& skip) override;
    int getPreviousInstallationState() override { return previousInstallationState_; }
    bool isUninstallMode() override { return (modeFlags_ & initUninstall) != 0; }
    TUtils::ErrorCode GetAliasData(const char* alias, FileBytes& data) override;
    int getFileSetDest(const char* alias, std::string& path) override;
    int getDialogCount() override { return dialogs_.length(); }
    DialogRecord* getDialog(DialogPosition page) override;
    DialogRecord* getExitConfirmationDialog() override;
    int getDialogWidth(int dialog) override;
    int getDialogHeight(int dialog) override;
    int getSubDialogCount(int dialog) override;
    int getControlCount(DialogPosition page) override;
    DialogControlRecord* getControl(DialogPosition page, int index) override;
    int getButtonCount(DialogPosition page) override;
    DialogButtonRecord* getButton(DialogPosition page, int index) override;
    int getFieldCount(DialogPosition page) override;
    DialogFieldRecord* getField(DialogPosition page, int index) override;
    int getTaskCount(int dialog) override;
    TaskRecord* getTask(int dialog, int index) override;
    unsigned getDialogDependencies(const char* variable, DialogPosition page) override;
    int setInstallerDir(const char* path) override;
    int getInstallerDir(std::string& text) override;
    void setInstallerState(InstallerState state) override { installerState_ = state; }
    InstallerState getInstallerState() override { return installerState_; }
    bool isThemeApplied() override { return theme_.applied; }
    Colour getThemeColour(ThemeEntry colour) override { return theme_[colour]; }
    std::pair<Colour, Colour> getDialogColours(DialogPosition page) override;
    const UIConfiguration* getUIConfiguration() override { return &uiConfiguration_; }
    DiskSpaceEvaluator* getDiskSpaceEvaluator() override { return &diskSpace_; }
    VariableManager* getVariableManager() override { return &variables_; }

    // running_programs.cpp
    bool isAppRunning(const char* program, const char* folder) override;
    bool terminateApp(const char* program, bool stopFirst, const char* folder) override;
    bool isUsbDeviceAttached(unsigned vendor, unsigned product) override;
    // run_program.cpp
    TUtils::ErrorCode runProgram(const ProgramStart& start, InstallerUI* ui) override;
    TUtils::ErrorCode pipeProcess(const char* commandLine, TUtils::CharString& output,
                                  const char* folder) override;

    // The system around the product, each in the file of its name: environment_variables.cpp,
    // ini_changes.cpp, shortcuts.cpp
    bool changeEnvironmentVariable(const char* name, const char* value, EnvironmentAction action,
                                   TUtils::StringBuilder* undo, InstallerUI* ui, int flags) override;
    bool undoEnvironmentChange(const char* undo, InstallerUI* ui) override;
    bool broadcastEnvironmentChange() override;
    bool changeIniFile(const char* file, const char* section, const char* key, const char* value,
                       TUtils::StringBuilder* undo, InstallerUI* ui, bool isPath,
                       const char* beforeKey) override;
    bool undoIniChange(const char* undo, InstallerUI* ui) override;
    bool createShortcut(const Shortcut& shortcut, TUtils::StringBuilder* undo, InstallerUI* ui) override;
    bool undoShortcut(const char* undo, InstallerUI* ui) override;
    // firewall.cpp
    FirewallResult addFirewallApplication(const char* program, const char* name) override;
    FirewallResult removeFirewallApplication(const char* program) override;
    FirewallResult addFirewallPort(const FirewallPort& port, TUtils::StringBuilder* undo) override;
    FirewallResult removeFirewallPort(const char* undo) override;
    bool undoFirewallEntry(const char* undo, InstallerUI* ui);
    // uninstall_entries.cpp
    bool isApplicationRegistered(const char* name, int flags) override;
    int findRegisteredApplications(TUtils::CharStringArray* names, const char* part, const char* publisher,
                                   int flags) override;
    int countPublisherApplications() override;
    bool getApplicationInstallLog(const char* name, std::string& path) override;
    bool uninstallApplication(const char* name, int flags, InstallerUI* ui, const char* arguments) override;
    TUtils::ErrorCode registerApplication() override;
    bool unregisterApplication(const char* name) override;
    bool openHelpURL() override;
    // integrated_uninstall.cpp
    int uninstallIntegrated(InstallerUI* ui, const char* name, const char* logPath,
                            bool isThisProduct) override;
    // file_modification.cpp. False only for a failure, not for a place that isn't there.
    bool modifyFileAddAfter(const char* target, const char* source, TUtils::StringBuilder* undo,
                            InstallerUI* ui);
    bool undoFileModification(const char* undo, InstallerUI* ui);

    // predefined_variables.cpp
    bool getPredefinedVariable(const char* name, std::string* value) override;

  protected:
    class InstallationRun;
    class UninstallationRun;
    class RunFilesAction;

    std::vector<std::pair<std::string, std::string>> variablesForLog();
    void readFile(const DescriptionElement& element);
    void runTrigger(const TriggerRecord& trigger, InstallerUI* ui);
    // Tells the interface, if there is one, and returns `done`.
    bool reportChange(bool done, const char* doneText, const char* failedText, const std::string& subject,
                      InstallerUI* ui);
    void readRegistry(const TriggerRecord& trigger);
    // A program with a line in the log about it; a short one leaves out the arguments.
    TUtils::ErrorCode startProgramAndReport(const ProgramStart& start, InstallerUI* ui, const char* label,
                                            bool isShort);
    void reloadPayload(); // what freeMemory() gave back
    TUtils::ErrorCode getAliasDataRouted(const char* alias, FileBytes& data, CompressedFileEntry* entry);
    // A file of the payload, under the name that it had when it was packed. Throws InstallerError.
    std::string extractAlias(const char* alias, const char* folder, bool expandVariables, bool stripExtension,
                             std::uint32_t mode);
    int writeConfigFile(const char* path); // the answers file; 0 for success
    // False when the registry can't be written. A single change that fails is only logged.
    bool performRegistryActions(InstallerUI* ui, const DescriptionElement& element);
    int commitRegistryActions(platform::registry_transaction& transaction,
                              const std::vector<std::string>& lines);
    void replaceInVariable(const TriggerRecord& trigger);
    void initColourTheme();
    void offerMaterialLibraryFolder();
    void listVariables(); // in the log, without passwords

    bool getUninstallCommand(std::string& program, std::string& arguments);
    bool getUninstallString(const char* name, std::string& text, int flags);

    // Products that are there already. earlier_products.cpp, integrated_uninstall.cpp
    DescriptionElement productElement() const;
    void findEarlierInstallations(); // before the defaults are read, which may keep their values
    void findEarlierLogs();          // afterwards: their places are known then
    int detectLegacyApplications();
    bool detectPreviousInstallLogs();
    int detectExternalLegacyApplications();
    std::vector<std::string> findExternalApplications(const DescriptionElement& element, int& flags);
    int uninstallPreviousAndLegacy(InstallerUI& ui); // throws GenericError
    int integratedUninstall(Installer& other, InstallerUI& ui, const char* name, const char* logPath,
                            bool isThisProduct); // throws GenericError
    void readOtherProduct(Installer& other, const char* name, const std::string& log);
    void saveOtherProduct(Installer& other, InstallerUI& ui, const char* name, const std::string& log);
    void saveReplacedProduct(InstallerUI& ui);
    void applyUninstallOverrides(Installer& other, const char* application);
    bool makeRoom(InstallerUI& ui); // false: the installation must not go on

    // revert.cpp
    bool backupPreviousInstallation(InstallerUI& ui, const std::string& logPath, SavedProduct& saved);
    std::vector<std::string> filesOfUninstallWildcards(InstallerUI& ui);
    int restoreSavedProducts(InstallerUI* ui);
    bool unpackBackup(InstallerUI* ui, const SavedProduct& saved);
    void removeSavedProducts();

    // embedded_installations.cpp
    TUtils::ErrorCode createEmbeddedInstaller(const InstallationRecord& record, bool elevated);
    TUtils::ErrorCode readEmbeddedDescription();
    int embeddedIndexOf(const char* alias) const; // -1 for none

    // cleanup.cpp
    int updateCleanupLog(); // 0, or -1 when it is as it was
    template <typename Change>
    void forEachCleanupEntry(const char* name, Change change);

    // Where the files come from.
    std::unique_ptr<FileManager> payload_;
    std::mutex payloadLock_;
    bool isPayloadFreed_ = false;
    PathText payloadPath_;
    int modeFlags_ = initMakeBackup; // InitFlags

    // How the run was started.
    const TUtils::CmdParamList* commandLine_ = nullptr;
    PConsole* log_ = nullptr; // null: no logging
    int logLevel_ = 0;
    bool windowed_ = false;
    bool ignoreErrors_ = false;
    bool machineWide_ = true;
    PathText configFile_;
    std::map<std::string, std::string, std::less<>> answers_;
    PathText installerDirOverride_;

    // The description and what was read from it.
    PXML description_;
    VariableManager variables_;
    DiskSpaceEvaluator diskSpace_{variables_};
    TUtils::GrowArray<FileSetRecord> fileSets_{64};
    TUtils::GrowArray<FileRecord> files_{256};
    std::array<LimitedText<200>, controlVariableCount> controlVariableNames_;
    TUtils::GrowArray<DialogRecord> dialogs_;
    bool hasExitConfirmation_ = false;
    DialogRecord exitConfirmationDialog_;
    UIConfiguration uiConfiguration_;
    ColourTheme theme_;
    std::vector<ExcludedVariable> excludedVariables_;
    XmlParseCache applicationDescriptions_; // of other products, by their names

    // Earlier installations.
    ParsedActionLog parsedActionLog_;
    bool actionLogParsed_ = false;
    struct EarlierProduct {
        std::string name;
        std::string source;    // its action log
        bool isManual = false; // the source is a RunFiles tag
    };
    int previousInstallationState_ = 0; // 1: registered, 2: only its action log is there
    int legacyCount_ = 0;               // registered ones
    int legacyLogCount_ = 0;
    std::vector<EarlierProduct> earlierProducts_; // by what they left, not by the registry
    bool legacyUninstalled_ = false;              // or found not to be wanted
    bool earlierProductStays_ = false;            // it could not be saved
    std::vector<SavedProduct> savedProducts_;
    bool isEarlierProductMissing_ = false; // uninstalled, and nothing has taken its place

    // Installations inside this one.
    TUtils::CharString alias_; // of an embedded one
    std::vector<std::unique_ptr<Installer>> embedded_;

    // The run.
    ActionLogWriter* openActionLog_ = nullptr; // while an installation goes on
    struct RunRecords {
        std::string actionLog;             // empty when this run has written none
        std::vector<std::string> newFiles; // those that an uninstallation would keep
        bool hasChangedEntry = false;      // the product's in the list of installed ones
    } runRecords_;
    CleanupLog cleanupItems_;
    std::atomic<InstallerState> installerState_ = InstallerState::ready;
    std::atomic<bool> installationFailed_ = false;
    bool postInstallDone_ = false;
    bool preUninstallDone_ = false;
    TextLineList ownReport_;
    TextLineList* operationReport_ = &ownReport_;
    MtlLibDownloadImpl materialLibraryDownload_;
};
