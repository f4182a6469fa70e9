#include "installer/description/description_element.h"
#include "installer/engine/earlier_products.h"
#include "installer/payload/installer_files.h"
#include "installer/product/cleanup.h"
#include "installer/product/earlier_log.h"
#include "installer/product/installed_product.h"
#include "installer/product/installer_ui.h"
#include "installer/product/open_product.h"
#include "installer/product/uninstall.h"
#include "installer/records/own_records.h"
#include "installer/records/successor_notes.h"
#include "installer/records/temporary_file.h"
#include "installer/system/errors.h"
#include "installer/system/product_lock.h"
#include "utility/ascii.h"

#include <algorithm>
#include <iterator>

// Another product is uninstalled here, by its own action log.

void EarlierProducts::uninstallIntegrated(InstallerUI& ui, const std::string& name, const std::string& log,
                                          bool isThisProduct)
{
    PConsole::print(product_.settings.log, "Uninstalling \"%s\"", name.c_str());
    beginProductChange(ProductChange::update);
    const TemporaryFile copy; // the original goes with its product
    if (copy.path().empty())
        throw InstallerError("ERROR: Unable to obtain temporary file for uninstall log of %s", name.c_str());
    FileBytes lines;
    if (InstallerFileUtils::readFileBuf(log.c_str(), lines, PFileStream::own) ||
        writeRecord(copy.path(), lines.view()) != 0)
        throw InstallerError("ERROR: Unable to copy temporary log file for uninstallation of %s",
                             name.c_str());
    Product other(product_.settings);
    readOtherProduct(other, name.c_str(), copy.path());
    completeEarlierLog(other, log);

    const std::vector<std::string> entries = product_.system.findApplicationsOfLog(log);
    const bool isSaved = product_.savesEarlier;
    if (isSaved)
        saveOtherProduct(other, ui, name, log, isThisProduct);
    else
        PConsole::print(product_.settings.log, "Skipping creation of uninstall backup file for \"%s\"",
                        name.c_str());
    if (isThisProduct) product_.records.hasChangedEntry = true;
    isEarlierProductMissing_ = isEarlierProductMissing_ || isSaved;
    const AfterUninstall next = isThisProduct ? AfterUninstall::successor : AfterUninstall::nothing;
    product_.sharedFiles.findChanges(); // since they were saved, too
    const int result = uninstall(other, ui, isSaved, next);
    product_.sharedFiles.note();
    if (isThisProduct)
        other.description.getInstallLogFile(notedLog_);
    else
        std::ranges::move(foldersLeftOf(other.log), std::back_inserter(product_.olderFolders));
    removeOtherEntries(entries, name);
    if (other.settings.machineWide != product_.settings.machineWide)
        other.system.unregisterApplication(name.c_str()); // the new entry comes to another list
    if (result != 0) throw InstallerError("%s could not be removed completely.", name.c_str());
}

// They would uninstall what comes next to this place.
void EarlierProducts::removeOtherEntries(const std::vector<std::string>& entries, const std::string& name)
{
    for (const std::string& entry : entries)
        if (entry != name) product_.system.unregisterApplication(entry.c_str());
}

void EarlierProducts::readOtherProduct(Product& other, const char* name, const std::string& log)
{
    if (other.description.variables.init(name, &other, product_.settings.log) ||
        openProduct(other, log.c_str(), 0, initUninstall, PayloadKind::actionLog))
        throw InstallerError("ERROR: Unable to initialize uninstaller object");
    other.otherDescriptions = product_.otherDescriptions;
    initUninstallFromLog(other, product_.settings.log);
    applyUninstallOverrides(other, name);
    product_.cleanupItems.mergeFrom(listedItemsOf(other));
}

// What the running installer knows better than the one that installed the other product.
void EarlierProducts::applyUninstallOverrides(Product& other, const char* application)
{
    for (const DescriptionElement& list : product_.description.all("UninstallOverrides")) {
        if (!product_.description.holds(list)) continue;
        for (const DescriptionElement& child : list.children()) {
            const TUtils::CharStringArray applications = child.list("AppList");
            const auto isMeant = [&](const TUtils::CharString& name) {
                return TUtils::sameIgnoringCase(name.view(), application);
            };
            if (!product_.description.holds(child) || !child.is("Variable") ||
                (application && child.get("AppList") && std::ranges::none_of(applications, isMeant)))
                continue;
            const char* source = child.get("From") ? child.get("From") : child.text();
            std::string value;
            switch (product_.description.variables.getValue(source, value)) {
            case VariableSource::none:
                PConsole::print(product_.settings.log,
                                "WARNING: Trying to override uninstall variable with nonexisting variable "
                                "name %s",
                                source);
                break;
            case VariableSource::computed:
                PConsole::print(product_.settings.log,
                                "WARNING: Trying to override uninstall variable with a predefined one %s",
                                source);
                break;
            default:
                other.description.variables.setValue(child.text(), value.c_str());
            }
        }
    }
}
