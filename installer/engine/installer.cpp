#include "installer/engine/installer.h"

#include "installer/product/command_line_overrides.h"
#include "installer/product/default_values.h"
#include "installer/product/initial_values.h"
#include "installer/product/installed_product.h"
#include "installer/product/installer_ui.h"
#include "installer/product/open_product.h"
#include "installer/product/unfinished_runs.h"
#include "installer/system/material_library_folder.h"
#include "installer/variables/variable_references.h"
#include "platform/replace_file.h"
#include "utility/files.h"

#include <algorithm>

using TUtils::ErrorCode;

namespace {

// Other programs have files called config.xml, too.
bool mayReplace(const char* path)
{
    PXML tree;
    PFileStream old;
    return !platform::examine(path) || (!old.OpenFile(path, PFileStream::readAccess, 0) &&
                                        old.GetSize() < (16 << 20) && !tree.ParseStreamStrict(old, 127) &&
                                        tree.count() > 0 && std::string_view(tree.name(0)) == "DefValues");
}

} // namespace

void Installer::showSplashScreen(InstallerUI& ui)
{
    const DescriptionElement splash(
        about().tree, about().tree.findPath("ZantorGroupInstallation/Installation/SplashScreen"), log());
    if (!splash.exists() || ui.hasDialogWindows() == 0) return;
    FileBytes picture;
    if (product().payload.read(splash.text(), picture) || picture.size < 1) {
        PConsole::print(log(),
                        "WARNING: SplashScreen specified but splash image data was not found or is empty: "
                        "alias=%s, size=%lld",
                        splash.text(), static_cast<long long>(picture.size));
        return;
    }
    const int width = splash.number("width", 0), height = splash.number("height", 0);
    if (width < 1 || height < 1)
        PConsole::print(log(), "WARNING: SplashScreen dimensions are invalid or not specified.");
    else
        ui.showSplashScreen(picture.view(), width, height);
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
    std::vector<Product*> owners = {&product()};
    for (const auto& embedded : embedded_)
        owners.push_back(&embedded->product);
    const auto prefixOf = [&](const Product* owner) {
        return owner == &product() ? "" : owner->alias.c_str() + std::string("/");
    };
    const auto isKeptOut = [&](const std::string& name) {
        return std::ranges::any_of(owners, [&](Product* owner) {
            const std::string prefix = prefixOf(owner);
            return name.starts_with(prefix) &&
                   !owner->description.isVariableAllowed(name.c_str() + prefix.size(), excludeFromAnswers);
        });
    };
    // The next machine computes it from the others, which somebody may have edited.
    const auto follows = [&](const std::string& prefix, const VariableRecord& variable) {
        return (variable.flags & variableRecalculate) && !variable.expression.empty() &&
               std::ranges::none_of(variablesNamedIn(variable.expression.view()), [&](std::string_view name) {
                   return isKeptOut(prefix + std::string(name));
               });
    };
    for (Product* owner : owners) {
        const std::string prefix = prefixOf(owner);
        const VariableManager::Table table = owner->description.variables.copyVariables();
        for (const auto& slot : table.slots()) {
            if (!slot.key) continue;
            const std::string name = prefix + slot.value.name.c_str();
            if (!isKeptOut(name) && !isFinding(*owner, slot.value) && !follows(prefix, slot.value))
                add(name, slot.value.value.view());
        }
    }
    platform::file_replacement file;
    if (file.open(path, platform::replace_as::secret) != 0) return -1; // some answers are
    file.give_to_caller();                                             // who has given them
    const std::string text = tree.written();
    const int error = file.write(text.data(), static_cast<std::int64_t>(text.size()));
    return error == 0 && file.commit() == 0 ? 0 : 1;
}

int Installer::createConfigFile(InstallerUI* ui)
{
    if (!own_.postInstall(ui)) return 0;
    // An installation from an answers file has one already.
    if (settings().windowed || !product().configFile.empty()) return 0;
    const TUtils::CharString setting = about().getGlobalSetting("CreateConfigFile");
    if (about().variables.evaluateCondition(setting.c_str()) <= 0) return 0;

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

int Installer::readXmlAndInit()
{
    if (auto error = unpackAndParseXML(product())) {
        PConsole::print(log(), "ERROR: Failed parsing the XML installation file: %s",
                        error.toString().c_str());
        return error.getCode();
    }
    if (product().isInstalled) {
        PConsole::print(log(), "Reading previous installation variables");
        if (auto error = initValuesFromLogFile(product())) {
            PConsole::print(log(), "%s", error.toString().c_str());
            return -1;
        }
        findStore(product());
    }
    PConsole::print(log(), "Getting product description");
    if (about().readProductDescription() != 0) return -1;
    PConsole::print(log(), "Getting information about the disk space evaluation");
    product().files.readDiskSpaceInfo();
    PConsole::print(log(), "Getting file sets");
    if (product().files.readFileSets() != 0) return -1;
    if (settings().windowed) {
        PConsole::print(log(), "Getting GUI colour theme info");
        pages_.readColourTheme();
    }
    pages_.readUIConfiguration();
    PConsole::print(log(), "Getting UI dialogs");
    if (pages_.readDialogs(product().isInstalled) != 0) {
        PConsole::print(log(), "ERROR: Getting dialogs info. Aborting!");
        return -1;
    }
    PConsole::print(log(), "Getting control variables names");
    if (about().readControlVariables() != 0)
        PConsole::print(log(),
                        "WARNING: There are no control variable names provided in the installation xml!");
    about().initExcludedVariables();
    pages_.excludeValidation();
    if (settings().windowed) {
        PConsole::print(log(), "Initializing GUI colour theme");
        pages_.initColourTheme();
    }
    PConsole::print(log(), "Initializing default values");
    settleUnfinished(system(), log());
    if (own_.initValues() != 0) {
        PConsole::print(
            log(), "ERROR: Parsing XML Default values (This may indicate wrong configuration file format)");
        return -1;
    }
    for (const auto& embedded : embedded_)
        settleAnswers(embedded->product, product());
    return 0;
}

bool Installer::openHelpURL()
{
    std::string address;
    if (about().getInstallHelpURL(address) != 0) {
        PConsole::print(log(), "WARNING: No help url is specified in the installation!");
        return false;
    }
    return !system().runProgram({.file = address.c_str(), .flags = runOpenDocument}, nullptr);
}

ErrorCode Installer::runProgram(const ProgramStart& start, InstallerUI* ui)
{
    return system().runProgram(start, ui);
}

ErrorCode Installer::executeCommandLineOverrides(InstallerUI& ui)
{
    return ::executeCommandLineOverrides(product(), ui);
}

int Installer::downloadMaterialLibrary(InstallerUI& ui)
{
    std::string library, folder, proxy;
    VariableManager& variables = about().variables;
    if (const int error = getFileSetDest("MtlLibDownloaderSO", library)) {
        PConsole::print(log(), "Could not obtain mtmlib shared library location.");
        return error;
    }
    const char* folderVariable = about().controlVariableName(ControlVariable::mtllibDldDir);
    if (variables.getValue(folderVariable, folder) != VariableSource::stored) {
        PConsole::print(log(), "Could not obtain material library download location.");
        return -1;
    }
    if (variables.getValue("OS_HTTP_PROXY", proxy) != VariableSource::computed) {
        PConsole::print(log(), "HTTP proxy variable is not defined.");
        return -1;
    }
    const MtlLibDownloadRequest request = {
        .proxyMode = proxy.empty() ? 3 : 2, .proxy = proxy.c_str(), .folder = folder.c_str()};
    const auto result = materialLibraryDownload_.download(library, ui, log(), settings().logLevel, request);
    setControlVariable(ControlVariable::mtllibDldStatus, std::to_string(result).c_str());
    if (result != MtlLibDownloadImpl::success) return -1;
    if (const auto error = setPathToMTLLib(folder.c_str())) {
        PConsole::print(log(), "Could not set save MtlLib path to registry: %s", error.toString().c_str());
        return -1;
    }
    return 0;
}

int Installer::getInstallerDir(std::string& text)
{
    text = installerDirOverride_;
    if (!text.empty()) return 0;
    char folder[1560];
    if (!TUtils::getModuleDirectory(folder, sizeof folder)) return 1;
    text = folder;
    return 0;
}
