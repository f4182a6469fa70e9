#include "installer/engine/installer.h"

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
