/*
 * Checks what a product brings to a machine. checkInstalledFiles asks whether it does anything at
 * all, whether each file has a use and whether different files claim one place; the first Refusal
 * ends it. warnOfLeftOutFiles stands apart: it compares the folder on the disk with the names in
 * the description, and only warns. Paths are compared as text throughout, so they first go through
 * cleaned or absolute_path.
 */
#include "tools/pack_installer/installed_files.h"

#include "installer/description/run_actions.h"
#include "platform/directory.h"
#include "platform/file.h"
#include "platform/path.h"
#include "tools/pack_installer/description_reader.h"
#include "tools/pack_installer/refusal.h"
#include "utility/edit_text.h"
#include "utility/path.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>

namespace {

// Where a condition chooses, two files may have one place. Of those that come the last in the list stays: the
// first one of a file set, but that of the last file set.
void refuseOverwrittenFiles(DescriptionReader& reader, const ArchiveContents& contents)
{
    // The keys are views of the aliases in `contents`, which has to outlive this map.
    std::map<std::string_view, const ArchiveFile*> files;
    for (const ArchiveFile& file : contents.files)
        files[file.alias] = &file;
    // places has the files that come in any case, chosen those that depend on a condition. Both
    // know only the records before the current one, so the order of the list decides what is
    // found.
    std::map<std::string, const ArchiveFile*> places, chosen;
    for (const FileRecord& record : reader.files.files) {
        const auto found = files.find(record.alias.view());
        if (found == files.end() || record.dest.empty()) continue;
        const ArchiveFile* file = found->second;
        const std::string place = placeOf(record);
        // A condition of the whole file set makes its files conditional, too. Such a file is only
        // remembered: it may replace an earlier one on purpose.
        if (!record.condition.empty() || !reader.files.sets[record.fileSet].condition.empty()) {
            chosen.insert_or_assign(place, file);
            continue;
        }
        // A file without a condition comes after a conditional one here and always replaces it, so
        // the condition has no effect. With the same digest nothing is lost, and there is no
        // warning.
        if (const auto lost = chosen.find(place);
            lost != chosen.end() && lost->second->digest != file->digest)
            reader.warn(lost->second->path + " never stays in " + place + ", whatever its Condition says: " +
                        file->path + " replaces it. In a FileSet the first FN wins, else the last FileSet");
        // try_emplace leaves the first file in the map, so a third one is compared with that, too.
        // Different contents are refused, equal ones only get the warning below.
        const auto [other, isNew] = places.try_emplace(place, file);
        if (!isNew && other->second->digest != file->digest)
            throw Refusal("Two files become " + place + ": " + file->path + " and " + other->second->path +
                          ". Give one of them another Dest, or a Condition");
        if (!isNew) reader.warn("Two FN bring " + place + ": one of them is enough");
    }
}

// What an installation may do beside bringing files and running actions.
constexpr std::string_view steps[] = {"Environment",    "IniFiles",          "ModifyFiles",
                                      "Shortcuts",      "Firewall",          "TerminateApp",
                                      "MtllibDownload", "ExternalUninstall", "InstallationCleanup"};

void refuseIdleProduct(const PXML& description, const ArchiveContents& contents)
{
    // The search goes by the element's name alone, so a step counts wherever it stands and
    // whatever it holds.
    const auto has = [&](std::string_view name) { return description.findNext(name) >= 0; };
    const bool hasStep =
        std::ranges::any_of(steps, has) || std::ranges::any_of(runActions, has, &NamedRunAction::name);
    if (contents.files.empty() && contents.installations.empty() && !hasStep)
        throw Refusal("The product installs nothing: name its files in a FileSet, each as an FN with a Dest");
}

// Files without a place are for pages, for the window itself and for CreateFile.
void refuseUnusedFiles(DescriptionReader& reader, const std::vector<ShownFile>& shownFiles)
{
    // The window's icon counts as used from the start, as no page or action has to name it.
    std::set<std::string, std::less<>> used = {"AppIcon"};
    for (const ShownFile& file : shownFiles)
        used.insert(file.alias);
    for (const DescriptionElement& element : reader.description.all(ActionElement("CreateFile"))) {
        const std::string_view alias = element.text();
        // With a variable in the alias, "[NAME]" for example, only the installation knows which
        // file is meant. This ends the whole check, not just the one element.
        if (alias.find('[') != alias.npos) return; // it may be any of them
        used.emplace(alias);
    }
    for (const FileRecord& file : reader.files.files) {
        const std::string_view alias = file.alias.view();
        // Aliases that begin with icon_ are exempt, too.
        if (file.dest.empty() && !used.contains(alias) && !alias.starts_with("icon_"))
            throw Refusal("The file " + std::string(alias) +
                          " is never installed: its FN needs a Dest, such as Dest=\"[DIR]\", or a CreateFile "
                          "that names this alias");
    }
}

// Below `folder`, without those with these paths.
void findLeftOut(const std::string& folder, const std::set<std::string>& named,
                 std::vector<std::string>& files)
{
    std::vector<platform::directory_entry> entries;
    platform::list_directory(folder, entries);
    for (const auto& [name, isFolder] : entries) {
        const std::string path = folder + "/" + name;
        // "." and ".." would lead back to this folder or out of it, without an end. A named path
        // is skipped before the test for folders, so a named folder is left out with all that it
        // holds.
        if (name == "." || name == ".." || named.contains(path)) continue;
        if (!isFolder)
            files.push_back(path);
        else if (!platform::is_link(path))
            findLeftOut(path, named, files);
    }
}

} // namespace

std::string cleaned(std::string place)
{
    TUtils::editText(place, TUtils::cleanPath);
    return place;
}

std::string placeOf(const FileRecord& file)
{
    // "[DIR]" and "a.dll" become "[DIR]/a.dll". The variable stays as it is, so two variables with
    // the same value still give two places.
    return cleaned(file.dest.c_str() + std::string("/") + file.fileName.c_str());
}

void warnOfLeftOutFiles(DescriptionReader& reader, const std::string& files,
                        const std::vector<std::string>& others)
{
    constexpr std::size_t shown = 5;
    // Both sides of the comparison need absolute paths, or a file named in another way would seem
    // left out.
    const std::string folder = platform::absolute_path(files);
    // The description itself lies in this folder, but no FN has to name it.
    std::set<std::string> named = {folder + "/install.xml"};
    for (const std::string& other : others)
        named.insert(platform::absolute_path(other));
    for (const ElementName name : {ElementName("FN"), ElementName("InstallationBinary")})
        for (const DescriptionElement& element : reader.description.all(name))
            named.insert(platform::absolute_path(folder + "/" + element.text()));
    std::vector<std::string> leftOut;
    findLeftOut(folder, named, leftOut);
    if (leftOut.empty()) return;
    std::string text = "No FN names";
    // Of seven files five are named, then comes "and 2 more files". The folder and the slash
    // behind it are cut off.
    for (std::size_t i = 0; i < std::min(leftOut.size(), shown); ++i)
        text += (i > 0 ? ", " : " ") + leftOut[i].substr(folder.size() + 1);
    if (leftOut.size() > shown) text += " and " + std::to_string(leftOut.size() - shown) + " more files";
    reader.warn(text + ", so the product comes without");
}

void checkInstalledFiles(DescriptionReader& reader, const std::vector<ShownFile>& shownFiles,
                         const ArchiveContents& contents, bool isPart)
{
    // An empty product is refused first, as its message helps most there. A part skips the search
    // for unused files, since it is meant for inside another installer; the two other checks hold
    // for it as well.
    refuseIdleProduct(reader.description.tree, contents);
    if (!isPart) refuseUnusedFiles(reader, shownFiles);
    refuseOverwrittenFiles(reader, contents);
}
