/*
 * Decides whether a product that can be installed can also be removed. checkRemoval first demands
 * a name and a version, then takes the first fault that faultOf finds in the uninstall pages and
 * in the names under Installation/Uninstall. For those names faultOf asks isBrought whether the
 * product's own files include them. One and the same fault refuses a product whose pages register
 * it, and only warns for another.
 */
#include "tools/pack_installer/check_removal.h"

#include "tools/pack_installer/description_reader.h"
#include "tools/pack_installer/installed_files.h"
#include "tools/pack_installer/refusal.h"

namespace {

// Without a separator find_last_of gives npos, and npos + 1 is 0: the whole path is the name.
std::string_view nameIn(std::string_view path)
{
    return path.substr(path.find_last_of("/\\") + 1);
}

// Two folders that begin with different variables may be one.
bool isBrought(const FileList& list, const std::string& path, bool isStarted)
{
    const auto start = [](std::string_view text) { return text.substr(0, text.find_first_of("/\\")); };
    return std::ranges::any_of(list.files, [&](const FileRecord& file) {
        if (isStarted && !file.executable) return false;
        std::string_view name = file.fileName.view();
        // "remove.exe" is compared as "remove". Without a dot rfind gives npos, and the name stays
        // whole.
        if (file.stripExeExt) name = name.substr(0, name.rfind('.'));
        // The folders count only when both paths begin with the same variable; otherwise, or
        // without a Dest, the same file name is enough.
        return name == nameIn(path) && (file.dest.empty() || start(file.dest.view()) != start(path) ||
                                        cleaned(file.dest.c_str() + ("/" + std::string(name))) == path);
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
        // The check above has already found an FN for this name, so a failure here can only mean
        // that none of them is Executable.
        if (name == std::string_view("UninstallCmd") && !isBrought(reader.files, cleaned(text), true))
            return std::string(name) + " is " + text + ", whose FN isn't Executable";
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
