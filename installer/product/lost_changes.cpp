#include "installer/product/lost_changes.h"

#include "installer/product/installation_run.h"
#include "installer/product/unfinished_runs.h"
#include "installer/system/change_lock.h"
#include "installer/system/environment_script.h"
#include "installer/system/path_list.h"

// The product's own entry still names the log.
bool InstallationRun::findLostLog()
{
    std::string name, own, named;
    if (product_.description.getProductFullname(name) != 0 ||
        product_.description.getInstallLogFile(own) != 0 ||
        !product_.system.getApplicationInstallLog(name.c_str(), named))
        return false;
    ParsedActionLog old;
    const bool isThere = !readActionLog(own.c_str(), old) && !old.descriptionPath.empty();
    return own == named && !isThere && !hasUnfinishedLog(own);
}

void InstallationRun::removeLostText(const char* name, const std::string& text, EnvironmentAction action)
{
    platform::registry_value value;
    if (!product_.isLogLost ||
        platform::read_registry_value(environmentKey(product_.settings.machineWide), name, value) != 0)
        return;
    const std::string variable = std::string("\t") + name;
    if (action == EnvironmentAction::append)
        product_.system.undoEnvironmentChange(("ADD" + variable + "\t" + squeezePathList(text)).c_str(),
                                              nullptr);
    else if (action == EnvironmentAction::insert)
        product_.system.undoEnvironmentChange(("ADD" + variable + "\t" + text + ";").c_str(), nullptr);
}

bool InstallationRun::isLostFile(const std::string& path) const
{
    return product_.isLogLost && neighbours_->isLostFileNew(path);
}

LogLine InstallationRun::claimLost(const LogLine& line, std::string_view name)
{
    auto change = line.setting();
    if (!product_.isLogLost || !change || change->place.back() != name) return line;
    claimLostChange(product_, *change);
    return LogLine(*line.kind, change->record());
}

void claimLostChange(Product& product, SettingChange& change)
{
    if (!product.isLogLost || !change.written) return;
    ParsedActionLog own;
    std::string description;
    if (product.description.getUninstallXmlFile(description) == 0) own.descriptionPath = description;
    const ChangeLock lock;
    settleUnfinished(product.system, product.settings.log);
    Neighbours neighbours(product.system, own);
    neighbours.claimLost(change);
    if (const auto error = neighbours.save(product.savedRecords.get()))
        PConsole::print(product.settings.log, "ERROR: Leaving %s to other products: %s",
                        change.name().c_str(), error.toString().c_str());
}
