#include "tools/pack_installer/product.h"

#include "installer/payload/archive_format.h"
#include "installer/payload/file_alias.h"
#include "installer/variables/variable_references.h"
#include "platform/directory.h"
#include "platform/path.h"
#include "tools/pack_installer/check_names.h"
#include "tools/pack_installer/check_removal.h"
#include "tools/pack_installer/description_reader.h"
#include "tools/pack_installer/installed_files.h"
#include "tools/pack_installer/refusal.h"
#include "tools/pack_installer/shown_files.h"
#include "utility/ascii.h"
#include "utility/xml.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <utility>

namespace {

constexpr std::size_t maxNameLength = 258;
constexpr const char* descriptionName = "install.xml";

std::string quoted(const std::string& text)
{
    return '"' + text + '"';
}

ArchiveFile makeFile(const std::string& path, const std::string& name, const std::string& alias)
{
    for (const std::string& text : {name, alias}) {
        if (text.size() > maxNameLength) throw Refusal("A name has more than 258 bytes: " + text);
    }
    if (alias.empty()) throw Refusal("A file has no alias: " + path);
    return {path, name, alias};
}

std::vector<ArchiveFile> readDescriptionFolder(const std::string& folder)
{
    std::vector<platform::directory_entry> entries;
    if (platform::read_directory(folder, entries) != 0) throw Refusal("No such folder: " + folder);
    std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
    std::vector<ArchiveFile> files;
    for (const auto& [name, isFolder] : entries) {
        if (name == "." || name == "..") continue;
        if (isFolder) throw Refusal("A description holds no folders: " + folder + "/" + name);
        files.push_back(makeFile(folder + "/" + name, name, name));
    }
    refuseOn(measureFiles(files), "Reading the description failed");
    return files;
}

bool hasAttribute(const PXML& tree, int element, std::string_view name)
{
    const auto list = tree.attributes(element);
    return std::any_of(list.begin(), list.end(),
                       [&](const auto& attribute) { return TUtils::sameIgnoringCase(attribute.name, name); });
}

// The folders of the description and of the product's files.
struct Folders {
    const std::string& description;
    const std::string& files;
};

// The file that an element names by its text; nothing when it is missing and may be. Products bring their
// description to be removed with, and nobody has to keep a second one among the files.
std::optional<ArchiveFile> findFile(const PXML& tree, int element, const Folders& folders)
{
    const std::string text = tree.text(element);
    const char* alias = tree.getAttribute(element, "Alias");
    const bool isDescription = text == descriptionName && (!alias || text == alias);
    const std::string path = (isDescription ? folders.description : folders.files) + "/" + text;
    const auto info = platform::examine(path);
    if (!info && hasAttribute(tree, element, "OkIfMissing")) return {};
    if (!info || !info->regular) throw Refusal("The description names a file that is missing: " + path);
    if (text.find('\\') != text.npos && platform::native_path(path) == path)
        throw Refusal("No file can be installed with a backslash in its name: " + path);
    ArchiveFile file =
        makeFile(path, text.substr(text.find_last_of("/\\") + 1), alias && *alias ? alias : fileAlias(text));
    file.size = info->size;
    return file;
}

std::vector<ArchiveFile> findProductFiles(const PXML& tree, const Folders& folders)
{
    std::vector<ArchiveFile> files;
    for (int set = tree.findNext("FileSet"); set >= 0; set = tree.findNext("FileSet", set)) {
        if (const char* name = tree.getAttribute(set, "Name"); !name || !*name)
            throw Refusal(
                "A FileSet has no Name, such as <FileSet Name=\"Product\">: its files would be missing");
        for (int file = tree.findChild(set, "FN"); file >= 0; file = tree.findChild(set, "FN", file)) {
            if (const char* text = tree.text(file); !text || !*text) continue;
            auto found = findFile(tree, file, folders);
            if (!found) continue;
            if (found->size > INT32_MAX) throw Refusal("A file has 2 GiB or more: " + found->path);
            files.push_back(std::move(*found));
        }
    }
    refuseOn(measureFiles(files), "Reading the files failed");
    return files;
}

std::vector<ArchiveFile> findInstallations(const PXML& tree, const Folders& folders)
{
    constexpr const char* tag = "InstallationBinary";
    std::vector<ArchiveFile> archives;
    for (int element = tree.findNext(tag); element >= 0; element = tree.findNext(tag, element)) {
        const char* text = tree.text(element);
        const char* alias = tree.getAttribute(element, "Alias");
        if (!text || !*text || !alias || !*alias)
            throw Refusal("An InstallationBinary lacks its file or its alias");
        if (auto found = findFile(tree, element, folders)) archives.push_back(std::move(*found));
    }
    refuseOn(measureFiles(archives), "Reading the installations failed");
    for (const ArchiveFile& archive : archives) {
        PayloadHeader header;
        platform::file file;
        std::int64_t done = 0;
        if (file.open(archive.path, platform::open_mode::read) != 0 ||
            file.read(&header, sizeof header, done) != 0 || done != sizeof header ||
            std::memcmp(header.magic, PayloadHeader::magicWords, sizeof header.magic) != 0)
            throw Refusal("Not an archive made with --archive: " + archive.path);
    }
    return archives;
}

// The installer finds files by their alias alone, so it may stand for one content and one name only.
class Aliases
{
  public:
    // False for a file that is there already.
    bool add(const ArchiveFile& file)
    {
        const auto [first, isNew] = files_.try_emplace(file.alias, &file);
        if (!isNew && (first->second->digest != file.digest || first->second->name != file.name)) {
            throw Refusal("Two files have the alias " + quoted(file.alias) + ": " + first->second->path +
                          " and " + file.path);
        }
        return isNew;
    }

  private:
    std::map<std::string_view, const ArchiveFile*> files_;
};

void dropRepeated(std::vector<ArchiveFile>& files)
{
    Aliases aliases;
    std::vector<ArchiveFile> kept;
    for (const ArchiveFile& file : files) {
        if (aliases.add(file)) kept.push_back(file);
    }
    files = std::move(kept);
}

// Once a page has buttons, those behind it get none by themselves.
void warnOfDeadEnds(DescriptionReader& reader, Pages& pages)
{
    const auto isDeadEnd = [](const DialogRecord& page) {
        return !page.is(specialAutoNext) && page.buttons.length() == 0;
    };
    for (int i = 0; i < pages.getDialogCount(); ++i) {
        const DialogRecord& page = *pages.getDialog({i, -1});
        if (isDeadEnd(page) &&
            (page.subDialogs.length() == 0 || std::ranges::any_of(page.subDialogs, isDeadEnd)))
            reader.warn("The page " + std::string(page.name.view()) +
                        " has no button: whoever comes there is stuck");
    }
}

// Where the new version doesn't come, the older one has to stay, or to return.
void warnOfMereRemoval(DescriptionReader& reader)
{
    const std::vector<PlacedPage> pages = allPages(reader.pages);
    const PlacedPage* copying = nullptr;
    std::string heeded; // by the pages that remove the older version or bring it back
    for (const PlacedPage& page : pages) {
        const std::string_view name = page.record->name.view();
        if (name == "CopyProgress" && std::exchange(copying, &page)) return; // one of them may always come
        if (name == "Uninstall" || name.starts_with("Revert") || page.record->is(specialBadFinish))
            heeded += page.conditions;
    }
    if (!copying) return;
    for (const std::string_view variable : variablesNamedIn(copying->conditions))
        if (heeded.find(variable) == heeded.npos)
            return reader.warn("The page Uninstall removes the older version even where " +
                               std::string(variable) +
                               " keeps CopyProgress away: it needs the same Condition");
}

} // namespace

ArchiveContents readProduct(const std::string& description, const std::string& files,
                            const std::string& output, bool isPart)
{
    DescriptionReader reader(description + "/" + descriptionName);
    const PXML& tree = reader.description.tree;
    ArchiveContents contents;
    contents.description = readDescriptionFolder(description);
    contents.files = findProductFiles(tree, {description, files});
    contents.installations = findInstallations(tree, {description, files});
    dropRepeated(contents.files);
    dropRepeated(contents.installations);
    // The installer looks into the description first.
    Aliases both;
    for (const auto* list : {&contents.description, &contents.files}) {
        for (const ArchiveFile& file : *list)
            both.add(file);
    }
    if (!isPart && !reader.hasPages)
        throw Refusal("The description has no pages: it needs Dialogs, with a CopyProgress that installs");
    if (!isPart && reader.description.first("PostInstall").exists() && !hasPage(reader.pages, "PostInstall"))
        reader.warn("Nothing runs the actions of <PostInstall>: there is no page PostInstall");
    if (hasPage(reader.pages, "Uninstall")) {
        if (reader.description.first("ShouldUninstall").exists())
            warnOfMereRemoval(reader);
        else
            reader.warn("The page Uninstall removes no older version: InstallerControlVariables has no "
                        "<ShouldUninstall> with the name of a variable");
    }
    for (Pages* pages : {&reader.pages, &reader.uninstallPages})
        warnOfDeadEnds(reader, *pages);
    const std::vector<ShownFile> shownFiles = findShownFiles(reader);
    checkShownFiles(reader, shownFiles, contents);
    checkInstalledFiles(reader, shownFiles, contents, isPart);
    warnOfLeftOutFiles(reader, files, {description, output});
    checkRemoval(reader);
    checkNames(reader, contents, isPart);
    return contents;
}
