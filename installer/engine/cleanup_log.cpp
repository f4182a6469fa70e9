#include "installer/engine/cleanup_log.h"

#include "installer/engine/action_log.h"
#include "installer/engine/system_directories.h"
#include "installer/payload/installer_files.h"
#include "platform/environment.h"
#include "platform/file_access.h"
#include "platform/replace_file.h"

#include <algorithm>

namespace {

constexpr std::string_view blanks = " \t\n\r\v\f";

constexpr struct {
    CleanupKind kind;
    std::string_view word;
} keywords[] = {
    {CleanupKind::file, "FILE"},
    {CleanupKind::directory, "DIR"},
    {CleanupKind::environmentVariable, "ENV"},
};

std::string_view trimmed(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

} // namespace

std::string CleanupLog::getPath()
{
    std::string folder;
    if (const auto store = platform::get_environment("ZANTOR_REGISTRY"))
        folder = *store;
    else if (SystemDirsCollection::getDirectory(SystemDirectory::commonProgramFiles, folder))
        return {};
    return folder + "/ZantorGroup/zantor_installs_cleanup.log";
}

void CleanupLog::add(CleanupKind kind, std::string_view text)
{
    text = trimmed(text);
    const bool isLine = text.find_first_of("\r\n") == text.npos;
    if (!text.empty() && isLine && (kind == CleanupKind::unknown || !breaksActionLog(text)))
        groups_[indexOf(kind)].emplace(text);
}

void CleanupLog::mergeFrom(const CleanupLog& other)
{
    for (std::size_t i = 0; i < groups_.size(); ++i)
        groups_[i].insert(other.groups_[i].begin(), other.groups_[i].end());
}

bool CleanupLog::isEmpty() const
{
    return std::ranges::all_of(groups_, &Group::empty);
}

int CleanupLog::load()
{
    const std::string path = getPath();
    // Somebody else's could have any file deleted. Installers run as root.
    const auto access = platform::examine_access(path);
    if (!access || access->owner != 0 || platform::is_link(path)) return -1;
    FileBytes file;
    if (InstallerFileUtils::readFileBuf(path.c_str(), file)) return -1;
    for (std::string_view text = file.view(); !text.empty();) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = trimmed(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        const auto* keyword = std::ranges::find_if(
            keywords, [&](const auto& candidate) { return line.starts_with(candidate.word); });
        if (keyword == std::end(keywords))
            add(CleanupKind::unknown, line);
        else
            add(keyword->kind, line.substr(std::min(line.find('\t'), line.size())));
    }
    return 0;
}

int CleanupLog::save() const
{
    const std::string path = getPath();
    if (path.empty()) return -1;
    std::string text;
    for (const auto& [kind, word] : keywords)
        for (const std::string& item : group(kind))
            text += std::string(word) + '\t' + item + '\n';
    for (const std::string& line : group(CleanupKind::unknown))
        text += line + '\n';
    if (platform::make_directories(path.substr(0, path.rfind('/'))) != 0) return -1;
    return platform::replace_file(path, text) == 0 ? 0 : -1;
}
