#include "tools/pack_installer/check_removal.h"

#include "tools/pack_installer/description_reader.h"
#include "tools/pack_installer/installed_files.h"
#include "tools/pack_installer/refusal.h"

namespace {

std::string_view nameIn(std::string_view path)
{
    return path.substr(path.find_last_of("/\\") + 1);
}

// Two folders that begin with different variables may be one.
bool brings(const FileRecord& file, const std::string& path)
{
    const auto start = [](std::string_view text) { return text.substr(0, text.find_first_of("/\\")); };
    std::string_view name = file.fileName.view();
    if (file.stripExeExt) name = name.substr(0, name.rfind('.'));
    return name == nameIn(path) && (file.dest.empty() || start(file.dest.view()) != start(path) ||
                                    cleaned(file.dest.c_str() + ("/" + std::string(name))) == path);
}

bool isBrought(const FileList& list, const std::string& path, bool isStarted)
{
    return std::ranges::any_of(list.files, [&](const FileRecord& file) {
        return brings(file, path) && (file.executable || !isStarted);
    });
}

// Whether the product may be installed without this file.
bool canLack(DescriptionReader& reader, const std::string& path)
{
    std::vector<Conditions> pages, files;
    for (const PlacedPage& page : allPages(reader.pages))
        if (page.record->name.view() == "CopyProgress") pages.push_back(page.conditions);
    for (const FileRecord& file : reader.files.files)
        if (brings(file, path))
            files.push_back({file.condition.c_str(), reader.files.sets[file.fileSet].condition.c_str()});
    std::vector<Conditions> all = pages;
    all.insert(all.end(), files.begin(), files.end());
    return canHappen(all, [&](VariableManager& variables) {
        const auto comes = [&](const Conditions& conditions) { return hold(conditions, variables); };
        return std::ranges::any_of(pages, comes) && std::ranges::none_of(files, comes);
    });
}

std::string faultOf(DescriptionReader& reader, bool isRegistered)
{
    Pages& pages = reader.uninstallPages;
    if (pages.getDialogCount() == 0) return "it has no UninstallDialogs";
    if (!hasPage(pages, "CopyProgress")) return "its UninstallDialogs have no page CopyProgress";
    if (isRegistered && !hasPage(pages, "UnregisterApplication"))
        return "its UninstallDialogs have no page UnregisterApplication";
    for (const char* name : {"UninstallCmd", "UninstallXmlFile", "InstallLogFile"}) {
        const PXML& tree = reader.description.tree;
        const char* text =
            tree.text(tree.findPath(std::string("ZantorGroupInstallation/Installation/Uninstall/") + name));
        if (!text || !*text) return std::string("Installation/Uninstall has no ") + name;
        if (name != std::string_view("InstallLogFile") && !isBrought(reader.files, cleaned(text), false))
            return std::string(name) + " is " + text + ", which no FN brings";
        if (name == std::string_view("UninstallCmd") && !isBrought(reader.files, cleaned(text), true))
            return std::string(name) + " is " + text + ", whose FN isn't Executable";
        if (name != std::string_view("InstallLogFile") && canLack(reader, cleaned(text)))
            reader.warn("Nobody can remove the product where " + std::string(text) +
                        " doesn't come: its FN or FileSet has a Condition that CopyProgress lacks");
    }
    return {};
}

} // namespace

void checkRemoval(DescriptionReader& reader)
{
    std::string name, version;
    if (reader.description.getProductFullname(name) != 0 || reader.description.getVersionText(version) != 0)
        throw Refusal("ProductDesc needs a Fullname, a MajorVersion and a MinorVersion");
    if (name.find_first_of("\\\t\r\n") != name.npos) // no machine's list of products has such a name
        throw Refusal("The Fullname has a backslash, a tab or a line break");
    const bool isRegistered = hasPage(reader.pages, "RegisterApplication");
    const std::string fault = faultOf(reader, isRegistered);
    if (fault.empty()) return;
    if (isRegistered) throw Refusal("Nobody could remove the product: " + fault);
    reader.warn("Nobody can remove the product: " + fault);
}
