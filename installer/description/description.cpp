#include "installer/description/description.h"

#include "installer/description/complete_folder.h"

#include "installer/system/program_words.h"
#include "platform/path.h"
#include "utility/path.h"
#include "utility/quoted_word.h"

std::vector<DescriptionElement> Description::allNamed(std::string_view name) const
{
    std::vector<DescriptionElement> elements;
    for (int i = -1; (i = tree.findNext(name, i)) >= 0;)
        elements.emplace_back(tree, i, log());
    return elements;
}

DescriptionElement Description::first(ElementName name) const
{
    return {tree, tree.findNext(name), log()};
}

bool Description::holds(const DescriptionElement& element, AttributeName attribute)
{
    return variables.evaluateCondition(element.get(attribute)) != 0;
}

bool Description::isOn(const DescriptionElement& element, AttributeName attribute)
{
    return element.get(attribute) && holds(element, attribute);
}

const char* Description::controlVariableName(ControlVariable role) const
{
    return controlVariableNames_[static_cast<std::size_t>(role)].c_str();
}

void Description::setControlVariable(ControlVariable role, const char* value)
{
    if (const char* name = controlVariableName(role); *name) variables.setValue(name, value);
}

std::vector<DescriptionElement> Description::aboutProduct() const
{
    std::vector<DescriptionElement> elements;
    for (const char* place :
         {"ZantorGroupInstallation/ProductDesc", "ZantorGroupInstallation/Desc/ProductDesc"})
        for (const DescriptionElement& child :
             DescriptionElement(tree, tree.findPathBelow(-1, place), settings_.log).children())
            elements.push_back(child);
    return elements;
}

std::string completedFolder(std::string folder)
{
    TUtils::editText(folder, TUtils::cleanPath);
    if (folder == "~" || folder.starts_with("~/")) folder.replace(0, 1, platform::home_directory());
    if (!folder.empty() && !TUtils::isAbsolutePath(folder.c_str())) folder = platform::absolute_path(folder);
    return TUtils::plainPath(folder);
}

void Description::completeFolder(const char* variable)
{
    std::string folder;
    if (!VariableManager::isValueResultOk(variables.getValue(variable, folder))) return;
    const std::string whole = completedFolder(folder);
    if (whole != folder) variables.setValue(variable, whole.c_str());
}

bool Description::getUninstallCommand(std::string& program, std::string& arguments)
{
    const auto fail = [&](const char* text) {
        PConsole::print(settings_.log, "%s", text);
        return false;
    };
    std::string log, name;
    if (getUninstallCmd(program) != 0)
        return fail("ERROR: Could not obtain uninstall cmd! (check <UninstallCmd> tag)");
    if (getInstallLogFile(log) != 0)
        return fail("ERROR: Could not obtain insatll log file location! (check <InstallLogFile> tag)");
    if (getProductFullname(name) != 0) return fail("ERROR: Could not obtain application name!");
    arguments =
        std::string("-uninstall=") + TUtils::quotedWord(log) + " -uninstallApp=" + TUtils::quotedWord(name);
    return true;
}
