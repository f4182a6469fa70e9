#include "installer/engine/installer.h"

#include "installer/engine/installer_ui.h"

Installer::Installer() = default;
Installer::~Installer() = default;

void Installer::setLog(PConsole* console, int level)
{
    log_ = console;
    logLevel_ = level;
}

void Installer::setOperationReport(TextLineList* report)
{
    operationReport_ = report;
}

const char* Installer::controlVariableName(ControlVariable role) const
{
    return controlVariableNames_[static_cast<std::size_t>(role)].c_str();
}

void Installer::setControlVariable(ControlVariable role, const char* value)
{
    if (const char* name = controlVariableName(role); *name) variables_.setValue(name, value);
}

bool Installer::reportChange(bool done, const char* doneText, const char* failedText,
                             const std::string& subject, InstallerUI* ui)
{
    if (!ui) return done;
    ui->processEventsUnlessBusy();
    const std::string text = (done ? doneText : failedText) + subject;
    if (!done) getErrorSummary()->add(text.c_str());
    ui->appendLogText(text.c_str(), false);
    return done;
}
