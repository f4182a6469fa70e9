#include "tools/pack_installer/shown_files.h"

#include "installer/description/picture_format.h"
#include "installer/payload/installer_files.h"
#include "tools/pack_installer/description_reader.h"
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

const ArchiveFile* findFile(const std::vector<ArchiveFile>& files, std::string_view alias)
{
    const auto found = std::ranges::find(files, alias, &ArchiveFile::alias);
    return found == files.end() ? nullptr : &*found;
}

// Why a page can't show it; empty for one that it can.
std::string faultOf(const ShownFile& shown, const std::string& path)
{
    FileBytes file;
    refuseOn(InstallerFileUtils::readFileBuf(path.c_str(), file), path);
    const std::string_view content = file.view();
    if (shown.isPicture && pictureFormatOf(content) == PictureFormat::unknown)
        return "pictures are PNG or JPEG files";
    if (shown.isText && content.find_first_not_of(" \t\r\n") == content.npos) return "it is empty";
    if (shown.isText && content.find('\0') != content.npos) return "texts are in UTF-8, not in UTF-16";
    return {};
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

void checkProductInside(const DialogRecord& page, const ArchiveContents& contents)
{
    const std::string_view alias = page.installerAlias.view();
    if (!alias.empty() &&
        std::ranges::find(contents.installations, alias, &ArchiveFile::alias) == contents.installations.end())
        throw Refusal("The page " + std::string(page.name.view()) + " installs \"" + std::string(alias) +
                      "\", but no InstallationBinary has this alias");
    for (const DialogRecord& subDialog : page.subDialogs)
        checkProductInside(subDialog, contents);
}

void addFiles(const DialogRecord& page, std::vector<ShownFile>& files)
{
    const std::string name = page.name.empty() ? "ExitConfirmation" : page.name.c_str();
    for (const DialogControlRecord& control : page.controls) {
        const bool isPicture = control.type == ControlType::image || control.type == ControlType::slideShow;
        for (const std::string& alias : filesOf(control))
            files.push_back({alias, name, isPicture, !isPicture});
    }
    for (const DialogRecord& subDialog : page.subDialogs)
        addFiles(subDialog, files);
}

void addPages(Pages& pages, std::vector<ShownFile>& files)
{
    for (int i = 0; i < pages.getDialogCount(); ++i)
        addFiles(*pages.getDialog({i, -1}), files);
}

} // namespace

std::vector<ShownFile> findShownFiles(DescriptionReader& reader)
{
    std::vector<ShownFile> files, uninstallFiles;
    addPages(reader.pages, files);
    if (const DialogRecord* page = reader.pages.getExitConfirmationDialog()) addFiles(*page, files);
    if (const char* splash = reader.description.first("SplashScreen").text(); *splash)
        files.push_back({splash, "SplashScreen", true});
    addPages(reader.uninstallPages, uninstallFiles);
    for (const ShownFile& file : uninstallFiles)
        reader.warn("The page " + file.page + " can't show \"" + file.alias +
                    "\": to remove a product, pages have no texts and pictures of their own");
    return files;
}

void checkShownFiles(DescriptionReader& reader, const std::vector<ShownFile>& files,
                     const ArchiveContents& contents)
{
    for (int i = 0; i < reader.pages.getDialogCount(); ++i)
        checkProductInside(*reader.pages.getDialog({i, -1}), contents);
    for (const ShownFile& file : files) {
        const ArchiveFile* packed = findFile(contents.description, file.alias);
        if (!packed) packed = findFile(contents.files, file.alias);
        if (!packed && !isInside(contents.installations, file.alias))
            throw Refusal("The page " + file.page + " shows \"" + file.alias +
                          "\", which is missing: put it beside install.xml, or name it in a file set");
        const std::string fault = packed ? faultOf(file, packed->path) : "";
        if (!fault.empty())
            reader.warn("The page " + file.page + " can't show " + packed->path + ": " + fault);
    }
}
