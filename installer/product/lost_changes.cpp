#include "installer/product/installation_run.h"
#include "installer/system/environment_script.h"
#include "installer/system/path_list.h"
#include "utility/ini_file.h"

#include <vector>

// Who deletes a product's folder by hand deletes its log, and leaves what it has changed elsewhere.

// The product's own entry still names the log.
bool InstallationRun::findLostLog()
{
    std::string name, own, named;
    if (product_.description.getProductFullname(name) != 0 ||
        product_.description.getInstallLogFile(own) != 0 ||
        !product_.system.getApplicationInstallLog(name.c_str(), named))
        return false;
    return own == named && !platform::examine(own) && !hasUnfinishedLog(own);
}

void InstallationRun::removeLostVariable(const char* name, const std::string& text, EnvironmentAction action)
{
    platform::registry_value value;
    if (!product_.isLogLost ||
        platform::read_registry_value(environmentKey(product_.settings.machineWide), name, value) != 0)
        return;
    const std::string variable = std::string("\t") + name;
    if (action == EnvironmentAction::replace && value.data == text)
        product_.system.undoEnvironmentChange(("CREATE" + variable).c_str(), nullptr);
    else if (action == EnvironmentAction::append)
        product_.system.undoEnvironmentChange(("ADD" + variable + "\t" + squeezePathList(text)).c_str(),
                                              nullptr);
    else if (action == EnvironmentAction::insert)
        product_.system.undoEnvironmentChange(("ADD" + variable + "\t" + text + ";").c_str(), nullptr);
}

void InstallationRun::removeLostIniValue(const std::string& file, const std::string& section,
                                         const std::string& key, const std::string& value)
{
    if (!product_.isLogLost || value.empty()) return;
    std::vector<char> text(value.size() + 3); // a longer one is another one
    TUtils::readIniValue(file.c_str(), section.c_str(), key.c_str(), nullptr, text.data(),
                         static_cast<int>(text.size()));
    if (text.data() == value)
        product_.system.undoIniChange(
            ("CREATE\t" + file + "\t" + section + "\t" + key + "\t" + value).c_str(), nullptr);
}
