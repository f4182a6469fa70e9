#include "installer/engine/installer.h"

int Installer::readXmlAndInit()
{
    if (auto error = unpackAndParseXML()) {
        PConsole::print(log_, "ERROR: Failed parsing the XML installation file: %s",
                        error.toString().c_str());
        return error.getCode();
    }
    if (isUninstaller()) {
        PConsole::print(log_, "Reading previous installation variables");
        if (auto error = initValuesFromLogFile()) {
            PConsole::print(log_, "%s", error.toString().c_str());
            return -1;
        }
    }
    PConsole::print(log_, "Getting product description");
    if (readProductDescription() != 0) return -1;
    PConsole::print(log_, "Getting information about the disk space evaluation");
    readDiskSpaceInfo();
    PConsole::print(log_, "Getting file sets");
    if (readFileSets() != 0) return -1;
    if (isWindowed()) {
        PConsole::print(log_, "Getting GUI colour theme info");
        readColourTheme();
    }
    readUIConfiguration();
    PConsole::print(log_, "Getting UI dialogs");
    if (readDialogs(isUninstaller()) != 0) {
        PConsole::print(log_, "ERROR: Getting dialogs info. Aborting!");
        return -1;
    }
    PConsole::print(log_, "Getting control variables names");
    if (readControlVariables() != 0)
        PConsole::print(log_,
                        "WARNING: There are no control variable names provided in the installation xml!");
    initExcludedVariables();
    if (isWindowed()) {
        PConsole::print(log_, "Initializing GUI colour theme");
        initColourTheme();
    }
    const TUtils::CharString check = getGlobalSetting("PreviousInstallationCheck");
    const bool looksForEarlier = check.empty() || variables_.evaluateCondition(check.c_str()) > 0;
    if (looksForEarlier) findEarlierInstallations();
    PConsole::print(log_, "Initializing default values");
    if (initDefaultValues() != 0) {
        PConsole::print(
            log_, "ERROR: Parsing XML Default values (This may indicate wrong configuration file format)");
        return -1;
    }
    if (looksForEarlier) findEarlierLogs();
    return 0;
}

// Dialogs may have colours of their own without any theme.
void Installer::initColourTheme()
{
    if (theme_.applied) {
        for (DialogRecord& dialog : dialogs_)
            applyThemeToDialog(dialog);
        applyThemeToDialog(exitConfirmationDialog_);
        return;
    }
    theme_.applied = std::ranges::any_of(dialogs_, [](const DialogRecord& dialog) {
        return dialog.background != unsetColour || dialog.foreground != unsetColour;
    });
}

void Installer::freeMemory()
{
    const std::lock_guard guard(payloadLock_);
    if (payload_) payload_->freeBlobs();
    isPayloadFreed_ = true;
}

void Installer::reloadPayload()
{
    const std::lock_guard guard(payloadLock_);
    if (!payload_ || !std::exchange(isPayloadFreed_, false)) return;
    if (const auto error =
            payload_->init(nullptr, -1, payloadDescription | payloadFileData | payloadInstallations))
        PConsole::print(log_, "ERROR: %s", error.toString().c_str());
}
