#include "installer/product/shared_place.h"

#include "installer/description/description_element.h"
#include "installer/product/initial_values.h"
#include "installer/product/installer_ui.h"
#include "platform/other_writers.h"
#include "utility/path.h"

namespace {

// The uninstaller, for years, and what the description starts.
std::vector<std::string> programsOfRoot(Product& product)
{
    Description& about = product.description;
    std::vector<std::string> programs(1);
    about.getUninstallCmd(programs[0]);
    const auto add = [&](const char* text) { about.variables.expand(text, programs.emplace_back()); };
    for (const DescriptionElement& element : about.all("RunProgram"))
        if (about.holds(element)) add(element.text());
    for (const DescriptionElement& element : about.all("RunProgramEx"))
        if (about.holds(element)) add(element.child("FileName").text());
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
