#include "installer/product/extract_alias.h"

#include "installer/payload/installer_files.h"
#include "installer/system/errors.h"
#include "installer/system/file_copy.h"
#include "platform/file_access.h"
#include "platform/replace_file.h"
#include "utility/files.h"
#include "utility/path.h"

std::string extractAlias(Product& product, const char* alias, const char* folder, bool expandVariables,
                         bool stripExtension, std::uint32_t mode)
{
    if (!alias || !*alias || !folder || !*folder)
        throw InstallerError("ERROR: Alias and/or destingation are not specified!");
    FileBytes content;
    CompressedFileEntry entry;
    if (const auto failure = product.payload.read(alias, content, &entry))
        throw InstallerError("ERROR: Could not decompress alias: %s (%s)", alias, failure.toString().c_str());
    if (!TUtils::isDirectory(folder))
        throw InstallerError("ERROR: Destination directory does NOT exist (%s)!", folder);

    std::string path = folder;
    if (!path.ends_with('/') && !path.ends_with('\\')) path += TUtils::separatorOf(folder);
    const std::string_view name = entry.name.view();
    path += name.substr(name.find_last_of("/\\") + 1); // it mustn't lead out of the folder
    if (stripExtension) TUtils::editText(path, TUtils::stripExtension);

    std::string expanded;
    std::string_view text = content.view();
    constexpr std::int64_t expandable = 1 << 20; // larger files stay as they are
    if (expandVariables && content.size < expandable && text.find('\0') == text.npos &&
        product.description.variables.expand(content.data.get(), expanded))
        text = expanded;

    platform::file_replacement file;
    int error = file.open(path, platform::installed_as((mode & 077) == 0));
    if (error == 0) error = file.write(text.data(), static_cast<std::int64_t>(text.size()));
    file.settle_access();
    file.give_to_caller();
    if (error == 0) error = platform::set_mode(file.file(), mode & 07777);
    if (error == 0) error = file.commit(true);
    if (error != 0)
        throw InstallerError("ERROR: Could not create file (%s)!%s", path.c_str(), linkInWay(path).c_str());
    return path;
}
