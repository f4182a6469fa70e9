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
    tracked_.insert(view(name));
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
    if (!variable || !tracked_.get(*variable)) return -1;
    const int index = static_cast<int>(files_.size());
    constexpr std::int64_t block = 4096; // most file systems give no less
    size = (size + block - 1) / block * block;
    files_.push_back({false, fileSet, size, std::string(view(condition)), std::string(*variable)});
    for (std::string_view rest : {view(condition), std::string_view(setConditionOf(files_.back()))}) {
        while (const auto name = takeVariable(rest))
            dependencies_.value(dependencies_.insert(*name)).files.push_back(index);
    }
    return 0;
}

const char* DiskSpaceEvaluator::setConditionOf(const File& file) const
{
    const auto index = static_cast<std::size_t>(file.fileSet);
    return file.fileSet >= 0 && index < fileSetConditions_.size() ? fileSetConditions_[index].c_str() : "";
}

bool DiskSpaceEvaluator::isRelevantVariable(const char* name) const
{
    return tracked_.get(view(name)) || dependencies_.get(view(name));
}

ErrorCode DiskSpaceEvaluator::variableChanged(const char* name, const char* value)
{
    if (Tracked* tracked = tracked_.get(view(name))) {
        tracked->directory = TUtils::normalizeWinPath(value).view();
    } else if (Dependency* dependency = dependencies_.get(view(name))) {
        if (dependency->lastValue == view(value)) return {};
        dependency->lastValue = view(value);
        for (const int index : dependency->files)
            evaluateFile(files_[static_cast<std::size_t>(index)]);
    }
    return {};
}

void DiskSpaceEvaluator::evaluateFile(File& file)
{
    const bool active = variables_.evaluateCondition(file.condition.c_str()) != 0 &&
                        variables_.evaluateCondition(setConditionOf(file)) != 0;
    if (active == file.active) return;
    file.active = active;
    tracked_.get(file.variable)->required += active ? file.size : -file.size;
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
    if (!evaluated_) {
        std::for_each(files_.begin(), files_.end(), [this](File& file) { evaluateFile(file); });
        evaluated_ = true;
    }
    for (const CharString& name : names) {
        const Tracked* tracked = tracked_.get(name.view());
        if (!tracked) {
            return ErrorCode::make(here, -1,
                                   "The destination variable \"%s\" is not from the tracked variables",
                                   std::string(name.view()).c_str());
        }
        CharString directory = tracked->directory;
        if (directory.empty()) {
            const std::string expression = "[" + std::string(name.view()) + "]";
            directory = TUtils::normalizeWinPath(variables_.expandToString(expression.c_str()).c_str());
        }
        if (directory.empty()) {
            return ErrorCode::make(
                here, -1, "Could not get free disk space from an empty directory with variable name \"%s\"",
                name.c_str());
        }
        destinations.push_back({directory, tracked->required});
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
