#include "installer/description/description_element.h"
#include "installer/engine/installer.h"
#include "utility/files.h"
#include "utility/path.h"

#include <cstring>

// What the product says about itself, looked up each time.

namespace {

// Not every description has a `Desc` around its product; the search passes over it then.
constexpr std::string_view product = "ZantorGroupInstallation/Desc/ProductDesc/";
constexpr std::string_view uninstall = "ZantorGroupInstallation/Installation/Uninstall/";

// Null when the element is missing or has no text.
const char* findText(const PXML& description, std::string_view place, const char* element)
{
    const char* text = description.text(description.findPath(std::string(place) + element));
    return text && *text ? text : nullptr;
}

int copyText(const PXML& description, const char* element, std::string& text)
{
    const char* found = findText(description, product, element);
    text = found ? found : "";
    return found ? 0 : -1;
}

int expandText(const PXML& description, VariableManager& variables, const char* element, std::string& text)
{
    text.clear();
    const char* found = findText(description, uninstall, element);
    if (!found) return -1;
    return variables.expand(found, text) && !text.empty() ? 0 : 1;
}

} // namespace

int Installer::getProductFullname(std::string& text)
{
    return copyText(description_, "Fullname", text);
}

int Installer::getProductTitle(std::string& text)
{
    if (const char* title = findText(description_, product, "Title")) {
        if (!variables_.expand(title, text) || text.empty()) text = title;
        return 0;
    }
    if (getProductFullname(text) != 0) {
        text = "Unknown title";
        return -1;
    }
    std::string version;
    if (getVersionText(version) == 0) text += " - ver. " + version;
    return 0;
}

int Installer::getMajorVersion(std::string& text)
{
    return copyText(description_, "MajorVersion", text);
}

int Installer::getVersionText(std::string& text)
{
    text.clear();
    const char* major = findText(description_, product, "MajorVersion");
    const char* minor = findText(description_, product, "MinorVersion");
    const char* minest = findText(description_, product, "MinestVersion");
    if (!major || !minor) return -1;
    text = std::string(major) + "." + minor;
    if (minest) text += std::string(".") + minest;
    return 0;
}

int Installer::getWebsite(std::string& text)
{
    return copyText(description_, "Website", text);
}

int Installer::getSupportEmail(std::string& text)
{
    return copyText(description_, "Supportemail", text);
}

int Installer::getInstallHelpURL(std::string& text)
{
    return copyText(description_, "InstallHelpURL", text);
}

int Installer::getInstallLogFile(std::string& text)
{
    return expandText(description_, variables_, "InstallLogFile", text);
}

int Installer::getInstallBackupFile(std::string& text)
{
    return expandText(description_, variables_, "InstallBackupFile", text);
}

int Installer::getUninstallCmd(std::string& text)
{
    return expandText(description_, variables_, "UninstallCmd", text);
}

int Installer::getUninstallXmlFile(std::string& text)
{
    return expandText(description_, variables_, "UninstallXmlFile", text);
}

int Installer::getTempFileName(std::string& text)
{
    const std::string start = std::string(TUtils::getTempPath()) + "tvi";
    const TUtils::CharString name = TUtils::randomName(start.c_str(), ".TMP");
    text = name.view();
    return name.isNull() ? -1 : 0;
}

TUtils::CharString Installer::getAbortMessage(InstallerState state, int& skip)
{
    skip = 0;
    const DescriptionElement messages(description_,
                                      description_.findPath(std::string(product) + "AbortMessages"), log_);
    if (!messages.exists()) return {};
    const char* name = "Cancel";
    if (state == InstallerState::busy) name = "AbortBusy";
    if (state == InstallerState::running) name = "AbortInstall";
    const DescriptionElement message = messages.child(name);
    if (const char* condition = message.get("Skip"); condition && *condition)
        skip = variables_.evaluateCondition(condition);
    return variables_.expandToString(message.text());
}

TUtils::ErrorCode Installer::GetAliasData(const char* alias, FileBytes& data)
{
    return getAliasDataRouted(alias, data, nullptr);
}

int Installer::getFileSetDest(const char* alias, std::string& path)
{
    path.clear();
    for (int i = -1; (i = description_.findNext("FileSet", i)) >= 0;) {
        for (const DescriptionElement& file : DescriptionElement(description_, i, log_).children()) {
            const char* known = file.get("Alias");
            if (!alias || !known || std::strcmp(known, alias) != 0) continue;
            const std::string_view source = file.text();
            std::string folder;
            if (source.empty() || !variables_.expand(file.get("Dest"), folder)) return -1;
            path = folder + "/" + std::string(source.substr(source.find_last_of("/\\") + 1));
            TUtils::editText(path, [](char* text) { return TUtils::unifySlashes(text); });
            return 0;
        }
    }
    return -1;
}

int Installer::setInstallerDir(const char* path)
{
    if (!path) return 1;
    installerDirOverride_ = path;
    return 0;
}

int Installer::getInstallerDir(std::string& text)
{
    text = installerDirOverride_.view();
    if (!text.empty()) return 0;
    char folder[1560];
    if (!TUtils::getModuleDirectory(folder, sizeof folder)) return 1;
    text = folder;
    return 0;
}

// A part also depends on a variable whose longer name merely contains this one: it is shown afresh once too
// often then.
unsigned Installer::getDialogDependencies(const char* variable, DialogPosition page)
{
    DialogRecord* dialog = getDialog({page.dialog, -1});
    if (!variable || !dialog) return 0;
    const auto mentions = [](const auto& text, std::string_view name) {
        return text.view().find(name) != std::string_view::npos;
    };
    const DialogRecord* subDialog = page.subDialog < 0 ? nullptr : getDialog(page);
    const DialogRecord& record = subDialog ? *subDialog : *dialog;
    unsigned parts = 0;

    std::vector<std::string_view> names = {variable};
    for (const DialogFieldRecord& field : record.fields) {
        VariableRecord edited;
        variables_.getVariable(field.variable.c_str(), nullptr, &edited);
        const bool shows = field.type == FieldType::installParameter && field.variable.view() == variable;
        if (shows || mentions(field.condition, variable) || mentions(field.enable, variable) ||
            mentions(edited.expression, "$" + std::string(variable)) ||
            mentions(edited.expression, "[" + std::string(variable)))
            parts |= updateFields;
        if (!field.validationVariable.empty()) names.push_back(field.validationVariable.view());
    }
    for (const DialogControlRecord& control : record.controls)
        for (const std::string_view name : names)
            if (mentions(control.condition, name)) parts |= updateControls;
    for (const DialogButtonRecord& button : record.buttons)
        if (mentions(button.enableCondition, variable)) parts |= updateButtons;
    for (const TaskRecord& task : dialog->tasks)
        if (mentions(task.enableCondition, variable)) parts |= updateTasks;
    for (const TriggerRecord& trigger : record.triggers) {
        if (mentions(trigger.condition, variable)) parts |= trigger.updateList;
        if (trigger.kind == TriggerKind::diskSpace && trigger.variable.view() == variable)
            parts |= updateFields;
    }
    return parts;
}
