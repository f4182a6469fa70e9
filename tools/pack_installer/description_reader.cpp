/*
 * Reads a product's description and fills the variables, files and pages that the packer's checks
 * work on. The constructor parses the file strictly, then lets the readers run one after the
 * other; what they print arrives in Warnings::write. There warnings are shown at once, while the
 * first error is kept until the constructor throws it. allPages and hasPage then search the
 * finished pages.
 */
#include "tools/pack_installer/description_reader.h"

#include "installer/payload/installer_files.h"
#include "tools/pack_installer/refusal.h"

#include <cstdio>

namespace {

void parse(PXML& tree, const std::string& path)
{
    constexpr int everything = 127 | PXML::allClosingNames;
    const TUtils::ErrorCode error = tree.ParseFileStrict(path.c_str(), everything);
    if (error && tree.lastLine() == 0) refuseOn(error, path); // it can't be read at all
    FileBytes text;
    // Plain letters in UTF-16 have null bytes between them, so this message helps more than the
    // parser's complaint about a line.
    if (error && !InstallerFileUtils::readFileBuf(path.c_str(), text) &&
        text.view().find('\0') != std::string_view::npos)
        throw Refusal(path + " is no text in UTF-8");
    const std::string place = path + ", line " + std::to_string(tree.lastLine()) + ": ";
    if (error) {
        const TUtils::ErrorRecord* fault = error.newest();
        // The innermost cause says what is wrong in the text; the records around it only lead
        // there.
        while (fault->cause)
            fault = fault->cause.get();
        const bool isCut = std::string_view(fault->message).starts_with("Missing closing quotation");
        throw Refusal(place + fault->message + (isCut ? ". In attributes > is &gt;" : ""));
    }
    if (tree.count() == 0) throw Refusal(place + "There is no element");
}

} // namespace

DescriptionReader::DescriptionReader(const std::string& path)
{
    parse(description.tree, path);
    // write goes by how a line begins, so nothing may stand before "ERROR: " or "WARNING: ".
    warnings_.setPrefix(0);
    description.variables.init("HostInstallation", nullptr, nullptr).release();
    files.readFileSets();
    for (Pages* some : {&pages, &uninstallPages}) {
        some->readColourTheme();
        some->readUIConfiguration();
    }
    hasPages = pages.readDialogs(false) == 0 && pages.getDialogCount() > 0;
    uninstallPages.readDialogs(true);
    // An installer reads these when it looks at its machine.
    for (const DescriptionElement& list : description.all("DefValues"))
        for (const DescriptionElement& child : list.children()) {
            // Both values are dropped again: only what copy reports on the way can matter. They
            // have the types of the real records, so that the same limits hold.
            decltype(VariableRecord::value) usual;
            decltype(TriggerRecord::value) value;
            child.copy("Default", usual);
            if (child.is("Trigger")) child.copy("Value", value);
        }
    // This comes after all the readers, so the user sees their warnings even if an error ends the
    // packing.
    if (!warnings_.fault.empty()) throw Refusal(warnings_.fault);
}

void DescriptionReader::Warnings::write(const char* bytes, int length)
{
    constexpr std::string_view error = "ERROR: ";
    std::string line(bytes, static_cast<std::size_t>(length));
    // For a line of nothing but line breaks npos + 1 is 0, which leaves it empty.
    line.resize(line.find_last_not_of("\r\n") + 1);
    if (line.starts_with(error) && fault.empty()) fault = line.substr(error.size());
    const bool isTaste = line.find("RichEditText could be very slow") != line.npos;
    // insert comes last because it changes the set: only lines that are really shown get in.
    if (!line.starts_with("WARNING: ") || isTaste || !shown.insert(line).second) return;
    std::fprintf(stderr, "pack_installer: %s\n", line.c_str());
}

std::vector<PlacedPage> allPages(Pages& pages)
{
    std::vector<PlacedPage> all;
    for (int i = 0; i < pages.getDialogCount(); ++i) {
        const DialogRecord& dialog = *pages.getDialog({i, -1});
        // The records stay in `pages`; the list is valid only as long as its dialogs are.
        all.push_back({&dialog, dialog.condition.c_str()});
        for (const DialogRecord& page : dialog.subDialogs)
            all.push_back({&page, dialog.condition.c_str() + std::string(page.condition.view())});
    }
    return all;
}

bool hasPage(Pages& pages, std::string_view name)
{
    return std::ranges::any_of(allPages(pages),
                               [&](const PlacedPage& page) { return page.record->name.view() == name; });
}
