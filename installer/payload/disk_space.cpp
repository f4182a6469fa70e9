#include "installer/payload/disk_space.h"

#include "installer/payload/installer_files.h"
#include "platform/file.h"
#include "platform/path.h"
#include "utility/path.h"

#include <algorithm>
#include <optional>
#include <string_view>

using TUtils::CharString;
using TUtils::ErrorCode;

namespace {

std::string_view view(const char* text)
{
    return text ? text : "";
}

// Takes the next [NAME] from the text; nothing when there is no whole one.
std::optional<std::string_view> takeVariable(std::string_view& text)
{
    const std::size_t open = text.find('[');
    const std::size_t close = open == text.npos ? open : text.find(']', open);
    if (close == text.npos) return {};
    const std::string_view name = text.substr(open + 1, close - open - 1);
    text.remove_prefix(close + 1);
    return name;
}

// "/opt" for "/opt/a" and "/opt/b"; "/" for folders that share nothing.
std::string_view commonPathPrefix(std::string_view a, std::string_view b)
{
    const auto isSeparator = [](char c) { return c == '/' || c == '\\'; };
    std::size_t shared = 0;
    for (std::size_t i = 0; i <= std::min(a.size(), b.size()); ++i) {
        const bool ends = (i == a.size() || isSeparator(a[i])) && (i == b.size() || isSeparator(b[i]));
        if (ends) shared = i;
        if (i == std::min(a.size(), b.size()) || a[i] != b[i]) break;
    }
    return shared > 0 ? a.substr(0, shared) : "/";
}

} // namespace

void DiskSpaceEvaluator::addTrackedVariable(const char* name)
{
    tracked_.emplace(view(name));
}

void DiskSpaceEvaluator::addFileSetCondition(const char* condition)
{
    fileSetConditions_.emplace_back(view(condition));
}

int DiskSpaceEvaluator::addFile(const char* destination, std::int64_t size, const char* condition,
                                int fileSet)
{
    std::string_view text = view(destination);
    const auto variable = takeVariable(text);
    if (!variable || !tracked_.contains(*variable)) return -1;
    constexpr std::int64_t block = 4096; // most file systems give no less
    const std::string& setCondition = fileSetConditions_.at(static_cast<std::size_t>(fileSet));
    sizes_[{std::string(*variable), std::string(view(condition)), setCondition}] +=
        (size + block - 1) / block * block;
    return 0;
}

ErrorCode DiskSpaceEvaluator::evaluateDiskSpace(const TUtils::CharStringArray& names,
                                                std::vector<DiskSpaceGroup>& rows)
{
    std::vector<DiskSpaceGroup> destinations;
    rows.clear();
    if (auto error = listDestinations(names, destinations)) return error;
    return measureFreeSpace(destinations, rows);
}

ErrorCode DiskSpaceEvaluator::listDestinations(const TUtils::CharStringArray& names,
                                               std::vector<DiskSpaceGroup>& destinations)
{
    constexpr const char* here = "DiskSpaceEvaluator::evaluateDiskSpace";
    destinations.clear();
    std::map<std::string, std::int64_t, std::less<>> required;
    for (const auto& [files, size] : sizes_)
        if (variables_.evaluateCondition(files.condition.c_str()) != 0 &&
            variables_.evaluateCondition(files.setCondition.c_str()) != 0)
            required[files.variable] += size;
    for (const CharString& name : names) {
        if (!tracked_.contains(name.view())) {
            return ErrorCode::make(here, -1,
                                   "The destination variable \"%s\" is not from the tracked variables",
                                   std::string(name.view()).c_str());
        }
        const std::string expression = "[" + std::string(name.view()) + "]";
        const CharString directory =
            TUtils::normalizeWinPath(variables_.expandToString(expression.c_str()).c_str());
        if (directory.empty()) {
            return ErrorCode::make(
                here, -1, "Could not get free disk space from an empty directory with variable name \"%s\"",
                name.c_str());
        }
        destinations.push_back({directory, required[std::string(name.view())]});
    }
    return {};
}

ErrorCode DiskSpaceEvaluator::measureFreeSpace(const std::vector<DiskSpaceGroup>& destinations,
                                               std::vector<DiskSpaceGroup>& rows)
{
    constexpr const char* here = "DiskSpaceEvaluator::evaluateDiskSpace";
    struct Group {
        std::string directory;
        std::int64_t required;
        std::optional<platform::volume_info> volume;
    };
    std::vector<Group> groups;
    rows.clear();
    for (const DiskSpaceGroup& destination : destinations) {
        const std::string directory(destination.directory.view());
        const CharString parent = TUtils::firstExistingParent(directory.c_str());
        if (parent.empty()) {
            return ErrorCode::make(here, -1,
                                   "Could not get free disk space from invalid directory name \"%s\"",
                                   directory.c_str());
        }
        const auto volume = platform::examine_volume(parent.view());
        const auto same = std::find_if(groups.begin(), groups.end(), [&](const Group& group) {
            return volume && group.volume && group.volume->identity == volume->identity;
        });
        if (same == groups.end()) {
            groups.push_back({directory, destination.required, volume});
        } else {
            same->directory = commonPathPrefix(same->directory, directory);
            same->required += destination.required;
        }
    }
    for (const Group& group : groups) {
        if (group.required <= 0) continue;
        if (!group.volume) {
            rows.clear();
            return ErrorCode::make(here, -1, "Could not get the free disk space of \"%s\" directory",
                                   group.directory.c_str());
        }
        rows.push_back({group.directory, group.required, group.volume->free});
    }
    return {};
}
