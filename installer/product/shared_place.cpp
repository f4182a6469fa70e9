#include "installer/product/shared_place.h"

#include "installer/description/description_element.h"
#include "installer/description/run_actions.h"
#include "installer/product/initial_values.h"
#include "installer/product/installer_ui.h"
#include "installer/system/path_list.h"
#include "installer/system/program_words.h"
#include "platform/other_writers.h"
#include "utility/path.h"

namespace {

constexpr std::string_view searchedForPrograms[] = {"PATH", "LD_LIBRARY_PATH", "LD_PRELOAD"};

bool bringsFile(Product& product, const std::string& path)
{
    return std::ranges::any_of(product.files.files, [&](const FileRecord& file) {
        std::string folder;
        return path.ends_with(file.fileName.view()) &&
               product.description.variables.expand(file.dest.c_str(), folder) &&
               TUtils::plainPath(folder + "/" + file.fileName.c_str()) == TUtils::plainPath(path);
    });
}

// The uninstaller, for years, what the description starts, and what root's sessions find.
std::vector<std::string> programsOfRoot(Product& product)
{
    Description& about = product.description;
    std::vector<std::string> programs(1);
    about.getUninstallCmd(programs[0]);
    const auto add = [&](const char* text) { about.variables.expand(text, programs.emplace_back()); };
    // Shells and the like run, or obey, what they are told to read.
    const auto addArguments = [&](const char* line) {
        for (const std::string& word : splitArguments(expandArguments(about.variables, line)))
            if (bringsFile(product, word)) programs.push_back(word);
    };
    for (const DescriptionElement& element : about.all(ActionElement("RunProgram"))) {
        if (!about.holds(element)) continue;
        add(element.text());
        addArguments(element.get("Arguments"));
    }
    for (const DescriptionElement& element : about.all(ActionElement("RunProgramEx"))) {
        if (!about.holds(element)) continue;
        add(element.child("FileName").text());
        for (const DescriptionElement& child : element.children())
            if (child.is("Argument")) addArguments(child.text());
    }
    const auto forEachChange = [&](ElementName lists, auto look) {
        for (const DescriptionElement& list : about.all(lists))
            for (const DescriptionElement& child : list.children())
                if (about.holds(list) && about.holds(child)) look(child);
    };
    forEachChange("Environment", [&](const DescriptionElement& child) {
        const char* name = child.get("VarName");
        if (!product.settings.machineWide || !name || child.is("Remove") ||
            !std::ranges::count(searchedForPrograms, name))
            return;
        std::string folders;
        about.variables.expand(child.text(), folders);
        std::ranges::move(splitPathList(folders), std::back_inserter(programs));
    });
    forEachChange("Shortcuts", [&](const DescriptionElement& child) {
        const TUtils::CharStringArray details = child.list("Details");
        if (std::ranges::count(details, "ElevateUser", &TUtils::CharString::view)) add(child.get("Target"));
    });
    std::erase_if(programs, [](const std::string& path) { return !TUtils::isAbsolutePath(path.c_str()); });
    return programs;
}

} // namespace

std::string objectionToPlace(Product& product, InstallerUI& ui)
{
    if (product.isInstalled) return {};
    constexpr ElementName records[] = {"UninstallCmd", "UninstallXmlFile", "InstallLogFile",
                                       "InstallBackupFile"};
    for (const ElementName name : records) {
        const char* text = product.description.first(name).text();
        const std::string missing = product.description.variables.emptyStart(text);
        if (!missing.empty())
            return std::string(text) + " is no place to install in, since " + missing + " is empty.";
    }
    if (product.settings.sharedFolder) return {};
    completeGivenFolders(product);
    for (const std::string& program : programsOfRoot(product)) {
        const auto other = platform::find_other_writer(program);
        if (!other) continue;
        const std::string fault =
            other->name + " can change " + other->place + ", and with it what runs as root here.";
        auto& answers = *product.settings.answersToSharing;
        if (!answers.contains(fault))
            answers[fault] = ui.agrees((fault + " Install there all the same?").c_str());
        if (!answers[fault]) return fault + " To install there all the same, use -sharedFolder.";
    }
    return {};
}
