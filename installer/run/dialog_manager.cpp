#include "installer/run/dialog_manager.h"

#include "installer/run/operations.h"

using TUtils::ErrorCode;

class DialogManager::Initialisation : public TUtils::ThreadProcedure
{
  public:
    explicit Initialisation(DialogManager& manager) : manager_(manager) {}
    const char* getName() override { return "initInstaller"; }
    void run(void*) override
    {
        manager_.initError_ = manager_.initInstaller();
        manager_.ui_.postRunEvent(RunEvent::initialised);
    }

  private:
    DialogManager& manager_;
};

// One object serves all operations: when the end of one starts the next, its thread may not be through yet.
class DialogManager::OperationRun : public TUtils::ThreadProcedure
{
  public:
    explicit OperationRun(DialogManager& manager) : manager_(manager) {}
    void prepare(Operation operation, DialogRecord& dialog)
    {
        operation_ = operation;
        dialog_ = &dialog;
    }
    const char* getName() override { return "InstallOp"; }
    void run(void*) override
    {
        manager_.lastResult_ = performOperation(operation_, *dialog_, manager_.installer_, manager_.ui_);
        manager_.ui_.postRunEvent(RunEvent::operationFinished);
    }

  private:
    DialogManager& manager_;
    Operation operation_ = Operation::install;
    DialogRecord* dialog_ = nullptr;
};

DialogManager::DialogManager(Installer& installer, InstallerUI& ui, PConsole* log)
    : installer_(installer), ui_(ui), log_(log), variables_(*installer.getVariableManager()),
      initialisation_(std::make_unique<Initialisation>(*this)),
      operationRun_(std::make_unique<OperationRun>(*this))
{
}

DialogManager::~DialogManager()
{
    if (threads_) threads_->terminateAll(true);
}

void DialogManager::runOnThread(TUtils::ThreadProcedure& procedure)
{
    if (!threads_) threads_.reset(TUtils::createThreadManager());
    if (!threads_ || threads_->startProcedure(&procedure, nullptr) != 0) procedure.run(nullptr);
}

ErrorCode DialogManager::run()
{
    if (ui_.hasDialogWindows() && !installer_.isUninstallMode()) {
        runOnThread(*initialisation_);
        return {};
    }
    if (auto error = initInstaller()) return error;
    return runUI();
}

ErrorCode DialogManager::initInstaller()
{
    constexpr const char* here = "DialogManager::initInstaller";
    try {
        if (!installer_.isUninstallMode()) {
            if (auto error = installer_.loadRemainingPayload()) return error;
            if (auto error = installer_.initEmbeddedInstallations()) return error;
        }
        if (const int result = installer_.readXmlAndInit())
            return ErrorCode::make(here, result, "Exctacting information for installation failed.");
        return {};
    } catch (const std::exception& error) {
        return ErrorCode::make(here, -1, "%s", error.what());
    }
}

ErrorCode DialogManager::runUI()
{
    constexpr const char* here = "DialogManager::runUI";
    if (initError_) {
        PConsole::print(log_, "Failed to initialize the installer: %s", initError_.toString().c_str());
        ui_.abortUI();
        return ErrorCode::wrap(std::move(initError_), here, -1, "Failed to initialize the installer");
    }
    PConsole::print(log_, "Starting installation UI");
    ErrorCode error;
    const int result = ui_.startUI(error);
    ui_.finishStartUI();
    if (result == 0) return {};
    PConsole::print(log_, "ERROR: There were errors during the installation UI startup %d", result);
    return ErrorCode::wrap(std::move(error), here, -1, "installation UI startup failed");
}

bool DialogManager::startOperationIfAny(DialogPosition page, DialogRecord& record)
{
    const auto operation = operationOf(record.name.view());
    if (!operation) return false;
    ui_.showControls(page, true);
    installer_.setInstallerState(InstallerState::running);
    ui_.updateButtonStates(page);
    if (ui_.hasDialogWindows()) {
        operationRun_->prepare(*operation, record);
        runOnThread(*operationRun_);
    } else {
        lastResult_ = performOperation(*operation, record, installer_, ui_);
        endOperation();
    }
    return true;
}

void DialogManager::endOperation()
{
    installer_.setInstallerState(InstallerState::ready);
    if (mainProgressActive_) ui_.endProgressStep();
    ui_.updateButtonStates({});
}

void DialogManager::onOperationFinished()
{
    endOperation();
    const DialogRecord* record = installer_.getDialog(position_);
    if (record && stepsOn(*record, false) > 0) shiftNext(1);
}

int DialogManager::exitCode(int result) const
{
    return result == 0 && installer_.installationFailed() && !ui_.ignoreErrors() ? -1 : result;
}

bool DialogManager::requestCancel()
{
    if (!ui_.onCancelRequest(position_)) return false;
    cancelled_ = true;
    return true;
}

void DialogManager::evaluateDialogTriggers(int moments, DialogPosition page)
{
    if (const DialogRecord* record = installer_.getDialog(page))
        installer_.evaluateTriggers(moments, record->triggers, &ui_);
}

int DialogManager::evaluateDialogCondition()
{
    const DialogRecord* record = installer_.getDialog(position_);
    if (!record) return 0;
    const DlgConditionRef condition = record->dialogCondition;
    if (!condition) return 2;
    const bool holds = condition->evaluate(installer_, ui_);
    installer_.setControlVariable(ControlVariable::dlgCondition, holds ? "1" : "0");
    return holds ? 1 : 0;
}
