#include "installer/product/wildcard_files.h"

#include "installer/description/description_element.h"
#include "installer/payload/installer_files.h"
#include "installer/records/backup_file.h"
#include "installer/records/saved_product.h"
#include "utility/path.h"

#include <algorithm>

WildcardFiles::WildcardFiles(Product& product, std::string notes)
    : product_(product), notes_(std::move(notes))
{
    product_.description.getInstallLogFile(log_);
    for (const LogLine& line : product_.log[ActionKind::file])
        namedFolders_.insert(TUtils::folderAbove(TUtils::plainPath(line.path())));
    for (const LogLine& line : product_.log[ActionKind::dir]) {
        namedFolders_.insert(TUtils::folderAbove(line.path() + '/'));
        for (const std::string& folder : line.newFolders())
            madeFolders_.insert(folder);
    }
}

// Also true for what lies in such a folder.
bool WildcardFiles::isInMadeFolder(std::string folder) const
{
    while (!folder.empty() && !madeFolders_.contains(folder))
        folder = TUtils::folderAbove(folder);
    return !folder.empty();
}

bool WildcardFiles::isSomebodys(const std::string& folder, const char* path) const
{
    const std::string inside = TUtils::folderAbove(path);
    return (inside != folder && !isInMadeFolder(inside) && !namedFolders_.contains(inside)) ||
           path == notes_ || SavedProduct::isBeside(log_, path) || isOfOtherProduct(path);
}

// The log or the backup of a product that was installed in a folder of this one: its user's old files are
// only there.
bool WildcardFiles::isOfOtherProduct(const char* path) const
{
    const auto file = platform::examine(path);
    if (!file || !file->regular || platform::is_link(path)) return false;
    if (BackupFile::isBackupFile(path)) {
        const auto own = platform::examine(product_.log.backupPath);
        return !own || file->identity != own->identity;
    }
    FileBytes text;
    if (InstallerFileUtils::readFileBuf(path, text)) return false;
    const ParsedActionLog log = parseActionLog(text.view());
    return log.lineCount > 0 && log.descriptionPath != product_.log.descriptionPath &&
           TUtils::isAbsolutePath(log.descriptionPath.c_str()) && platform::examine(log.descriptionPath);
}

std::string WildcardFiles::folderOf(const DescriptionElement& element) const
{
    VariableManager& variables = product_.description.variables;
    const char* destination = element.get("Dest");
    if (!*element.text() || !destination || !product_.description.holds(element)) return {};

    std::string folder;
    if (!variables.emptyStart(destination).empty() || !variables.expand(destination, folder) ||
        !TUtils::isAbsolutePath(folder.c_str()) || folder.find_first_not_of("/\\") == folder.npos) {
        PConsole::print(product_.settings.log, "WARNING: Nothing is deleted in %s: it names no folder",
                        destination);
        return {};
    }
    TUtils::editText(folder, [](char* path) { return TUtils::removeDoubleSlashes(path), 0; });
    while (folder.size() > 1 && (folder.ends_with('/') || folder.ends_with('\\')))
        folder.pop_back();
    return folder;
}

template <typename Use>
void WildcardFiles::forEach(Use use) const
{
    const DescriptionElement list = product_.description.first("UninstallWildcards");
    for (const DescriptionElement& element : list.children())
        if (const std::string folder = folderOf(element); !folder.empty()) use(element, folder);
}

std::vector<std::string> WildcardFiles::folders() const
{
    std::vector<std::string> folders;
    forEach([&](const auto&, const std::string& folder) { folders.push_back(folder); });
    return folders;
}

std::vector<std::string> WildcardFiles::find() const
{
    std::vector<std::string> files;
    forEach([&](const DescriptionElement& element, const std::string& folder) {
        const auto note = [&](const char* path) {
            const auto info = platform::examine(path);
            if (info && info->regular && !isSomebodys(folder, path)) files.emplace_back(path);
            return true; // it stays
        };
        InstallerFileUtils::removeFilesRecursive(folder.c_str(), element.text(), false, note);
    });
    return files;
}

void WildcardFiles::remove(const std::function<void(const std::string&)>& report) const
{
    forEach([&](const DescriptionElement& element, const std::string& folder) {
        const bool isMade = isInMadeFolder(folder);
        InstallerFileUtils::removeFilesRecursive(folder.c_str(), element.text(),
                                                 isMade && product_.description.isOn(element, "DeleteDirs"),
                                                 [&](const char* path) { return isSomebodys(folder, path); });
        // A folder that was there before stays. Those above it go with the log's.
        if (isMade && product_.description.isOn(element, "DeleteParentDirs"))
            platform::remove_directory(folder);
        report("Delete: " + folder + "/" + element.text());
    });
}
