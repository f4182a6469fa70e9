#include "installer/description/description_element.h"
#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"
#include "installer/system/errors.h"
#include "platform/file.h"
#include "utility/files.h"

// What the engine does before the first dialog, after an installation, and before a product goes.

namespace {

// Other programs have files called config.xml, too.
bool mayReplace(const char* path)
{
    const auto old = platform::examine(path);
    PXML tree;
    return !old || (old->regular && old->size < (16 << 20) && !tree.ParseFileStrict(path, 127) &&
                    tree.count() > 0 && std::string_view(tree.name(0)) == "DefValues");
}

} // namespace

void Installer::showSplashScreen(InstallerUI& ui)
{
    const DescriptionElement splash(
        description_, description_.findPath("ZantorGroupInstallation/Installation/SplashScreen"), log_);
    if (!splash.exists() || ui.hasDialogWindows() == 0) return;
    FileBytes picture;
    if (GetAliasData(splash.text(), picture) || picture.size < 1) {
        PConsole::print(log_,
                        "WARNING: SplashScreen specified but splash image data was not found or is empty: "
                        "alias=%s, size=%lld",
                        splash.text(), static_cast<long long>(picture.size));
        return;
    }
    const int width = splash.number("width", 0), height = splash.number("height", 0);
    if (width < 1 || height < 1)
        PConsole::print(log_, "WARNING: SplashScreen dimensions are invalid or not specified.");
    else
        ui.showSplashScreen(picture.view(), width, height);
}

int Installer::createConfigFile(InstallerUI* ui)
{
    if (std::exchange(postInstallDone_, true)) return 0;
    runFiles(ui, "PostInstall");
    try {
        rewriteActionLogVariables();
    } catch (const GenericError& error) {
        PConsole::print(log_, "%s", error.what());
    }
    // An installation from an answers file has one already. That of an embedded installation would replace
    // it.
    if (isWindowed() || !configFile_.empty() || !alias_.empty()) return 0;
    const TUtils::CharString setting = getGlobalSetting("CreateConfigFile");
    if (variables_.evaluateCondition(setting.c_str()) <= 0) return 0;

    std::string path;
    getInstallerDir(path);
    if (!path.ends_with('/') && !path.ends_with('\\')) path += '/';
    path += "config.xml";
    const bool isWritten = writeConfigFile(path.c_str()) == 0;
    if (!ui) return 0;
    if (!isWritten) {
        ui->appendLogText("The installer could not create configuration file!", true);
        return 0;
    }
    ui->appendLogText(("Successfully created configuration file:\n\t\"" + path + "\"").c_str(), false);
    ui->appendLogText("You can use the file to automatically install the same product on different machine "
                      "with the same settings, by running the installer with the following arguments:",
                      false);
    ui->appendLogText((" -configFile=\"" + path + "\" {-ignoreErrors=1}").c_str(), true);
    return 0;
}

int Installer::writeConfigFile(const char* path)
{
    if (!path || !mayReplace(path)) return -1;
    PXML tree;
    const int list = tree.insertPath(-1, "DefValues", nullptr, true);
    const auto add = [&](const std::string& name, std::string_view text) {
        const int value = tree.insertPath(list, "Value", std::string(text).c_str(), true);
        tree.setAttribute(value, "Name", name.c_str());
        tree.setAttribute(value, "DataType", "value");
        tree.setAttribute(value, "Literal", "1");
        // An element's text has no blanks at its ends.
        constexpr std::string_view blanks = " \t\r\n";
        if (!text.empty() &&
            (blanks.find(text.front()) != blanks.npos || blanks.find(text.back()) != blanks.npos))
            tree.setAttribute(value, "Text", std::string(text).c_str());
    };
    // Pages may also ask for values of the installations inside this one.
    std::vector<Installer*> owners = {this};
    for (const auto& embedded : embedded_)
        owners.push_back(embedded.get());
    for (Installer* owner : owners) {
        const std::string prefix = owner == this ? "" : owner->alias_.c_str() + std::string("/");
        const VariableManager::Table table = owner->variables_.copyVariables();
        for (const auto& slot : table.slots()) {
            if (!slot.key || !owner->isVariableAllowed(slot.value.name.c_str(), excludeFromAnswers)) continue;
            const std::string name = prefix + slot.value.name.c_str();
            if (isVariableAllowed(name.c_str(), excludeFromAnswers)) add(name, slot.value.value.view());
        }
    }
    // Some answers are secrets, and in a folder of others a link of this name could lead anywhere.
    const TUtils::CharString written = TUtils::randomName(path, ".tmp");
    if (written.isNull()) return -1;
    if (tree.WriteFile(written.c_str()) == 0 && platform::rename_file(written.view(), path) == 0) return 0;
    platform::remove_file(written.view());
    return 1;
}

int Installer::preUninstall(InstallerUI& ui)
{
    if (!std::exchange(preUninstallDone_, true)) runFiles(&ui, "PreUninstall");
    return 0;
}
