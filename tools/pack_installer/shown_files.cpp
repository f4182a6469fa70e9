#include "tools/pack_installer/shown_files.h"

#include "installer/description/pages.h"
#include "tools/pack_installer/refusal.h"
#include "utility/integer_text.h"

#include <algorithm>

namespace {

// By their aliases.
std::vector<std::string> filesOf(const DialogControlRecord& control)
{
    switch (control.type) {
    case ControlType::image:
    case ControlType::richText:
    case ControlType::htmlText:
    case ControlType::plainText:
        // One without a text may be kept from the page before.
        if (control.text.empty() && !control.name.empty()) return {};
        return {std::string(control.text.view())};
    case ControlType::slideShow: {
        std::vector<std::string> slides;
        for (int i = 0; i < TUtils::parseInt(control.text.c_str()); ++i)
            slides.push_back(control.name.c_str() + std::to_string(i));
        return slides;
    }
    default:
        return {};
    }
}

bool hasFile(const std::vector<ArchiveFile>& files, std::string_view alias)
{
    return std::ranges::any_of(files, [&](const ArchiveFile& file) { return file.alias == alias; });
}

// "product/guide.txt" is a file of a product inside this one.
bool isInside(const std::vector<ArchiveFile>& installations, const std::string& alias)
{
    const std::size_t end = alias.find('/');
    if (end == alias.npos) return false;
    const auto product = std::ranges::find(installations, alias.substr(0, end), &ArchiveFile::alias);
    if (product == installations.end()) return false;
    const auto archive = createDecompressManager();
    refuseOn(archive->init(product->path.c_str(), 0, payloadDescription | payloadFileData), product->path);
    return archive->containsFile(alias.substr(end + 1).c_str());
}

void addFiles(const DialogRecord& page, std::vector<ShownFile>& files)
{
    const std::string name = page.name.empty() ? "ExitConfirmation" : page.name.c_str();
    for (const DialogControlRecord& control : page.controls) {
        const bool isPicture = control.type == ControlType::image || control.type == ControlType::slideShow;
        for (const std::string& alias : filesOf(control))
            files.push_back({alias, name, isPicture});
    }
    for (const DialogRecord& subDialog : page.subDialogs)
        addFiles(subDialog, files);
}

} // namespace

std::vector<ShownFile> findShownFiles(Pages& pages)
{
    std::vector<ShownFile> files;
    for (int i = 0; i < pages.getDialogCount(); ++i)
        addFiles(*pages.getDialog({i, -1}), files);
    if (const DialogRecord* page = pages.getExitConfirmationDialog()) addFiles(*page, files);
    return files;
}

void checkShownFiles(const std::vector<ShownFile>& files, const ArchiveContents& contents)
{
    for (const ShownFile& file : files) {
        if (!hasFile(contents.description, file.alias) && !hasFile(contents.files, file.alias) &&
            !isInside(contents.installations, file.alias))
            throw Refusal("The page " + file.page + " shows \"" + file.alias +
                          "\", which is missing: put it beside install.xml, or name it in a file set");
    }
}
