#include "installer/engine/file_modification.h"

#include "installer/engine/installer.h"
#include "installer/payload/installer_files.h"
#include "installer/records/action_log.h"
#include "platform/replace_file.h"
#include "utility/same_text.h"

#include <algorithm>
#include <charconv>

namespace {

struct Line {
    std::string_view text, end;
};

std::vector<Line> linesOf(std::string_view text)
{
    std::vector<Line> lines;
    while (!text.empty()) {
        const std::size_t feed = text.find('\n');
        const std::size_t next = feed == text.npos ? text.size() : feed + 1;
        std::size_t end = std::min(feed, text.size());
        if (feed != text.npos && end > 0 && text[end - 1] == '\r') --end;
        lines.push_back({text.substr(0, end), text.substr(end, next - end)});
        text.remove_prefix(next);
    }
    return lines;
}

bool standsAt(const std::vector<Line>& lines, std::size_t at, const std::vector<std::string>& wanted)
{
    return wanted.size() <= lines.size() - at &&
           std::equal(wanted.begin(), wanted.end(), lines.begin() + static_cast<std::ptrdiff_t>(at),
                      [](const std::string& text, const Line& line) { return line.text == text; });
}

enum class Outcome { done, failed, nothing };

Outcome modify(const std::string& target, const std::string& source,
               bool (FileLineModifier::*change)(const std::vector<InsertionGroup>& groups))
{
    FileBytes groupFile;
    std::vector<InsertionGroup> groups;
    FileLineModifier file;
    if (InstallerFileUtils::readFileBuf(source.c_str(), groupFile) ||
        !readInsertionGroups(groupFile.view(), groups) || !file.open(target))
        return Outcome::failed;
    const bool isComplete = (file.*change)(groups);
    if (!file.save()) return Outcome::failed;
    return isComplete ? Outcome::done : Outcome::nothing;
}

} // namespace

bool readInsertionGroups(std::string_view source, std::vector<InsertionGroup>& groups)
{
    const std::vector<Line> lines = linesOf(source);
    std::size_t at = 0;
    const auto read = [&](std::vector<std::string>& block) {
        if (at == lines.size()) return false;
        std::string_view number = lines[at++].text;
        number.remove_prefix(std::min(number.find_first_not_of(" \t"), number.size()));
        std::size_t count = 0;
        if (std::from_chars(number.data(), number.data() + number.size(), count).ec != std::errc() ||
            count > lines.size() - at)
            return false;
        for (; count > 0; --count)
            block.emplace_back(lines[at++].text);
        return true;
    };
    while (at < lines.size()) {
        // Empty lines at the end begin no group.
        if (std::all_of(lines.begin() + static_cast<std::ptrdiff_t>(at), lines.end(),
                        [](const Line& line) { return line.text.empty(); }))
            break;
        InsertionGroup group;
        if (!read(group.anchor) || !read(group.inserted)) return false;
        groups.push_back(std::move(group));
    }
    return !groups.empty();
}

bool removeInsertedLines(const std::string& target, std::string_view source)
{
    std::vector<InsertionGroup> groups;
    FileLineModifier file;
    return readInsertionGroups(source, groups) && file.open(target) && file.removeInsertions(groups) &&
           file.save();
}

bool FileLineModifier::open(const std::string& path)
{
    FileBytes file;
    if (InstallerFileUtils::readFileBuf(path.c_str(), file)) return false;
    path_ = path;
    text_ = old_ = file.view();
    return true;
}

bool FileLineModifier::save() const
{
    return text_ == old_ || platform::replace_file(path_, text_) == 0;
}

// Copies the text; behind each anchor `change` may add to it, or skip lines by moving on.
template <typename Change>
bool FileLineModifier::walk(const std::vector<InsertionGroup>& groups, Change change)
{
    if (text_.find('\0') != text_.npos) return false; // no text in an encoding that these lines have
    constexpr std::string_view byteOrderMark = "\xef\xbb\xbf";
    std::string result(text_.starts_with(byteOrderMark) ? byteOrderMark : "");
    const std::vector<Line> lines = linesOf(std::string_view(text_).substr(result.size()));
    std::size_t at = 0, done = 0;
    const auto copy = [&](std::size_t count) {
        for (; count > 0; --count, ++at)
            result.append(lines[at].text).append(lines[at].end);
    };
    for (const InsertionGroup& group : groups) {
        while (at < lines.size() && !standsAt(lines, at, group.anchor))
            copy(1);
        if (!standsAt(lines, at, group.anchor)) break;
        copy(group.anchor.size());
        if (change(lines, at, group, result)) ++done;
    }
    copy(lines.size() - at);
    text_ = std::move(result);
    return done == groups.size();
}

bool FileLineModifier::applyInsertions(const std::vector<InsertionGroup>& groups)
{
    return walk(groups, [](const auto& lines, std::size_t at, const auto& group, std::string& result) {
        if (group.inserted.empty()) return true;
        const std::string end(!lines.empty() && !lines[0].end.empty() ? lines[0].end : "\n");
        const bool isOpen = at > 0 && !result.ends_with('\n'); // the file's last line
        for (const std::string& line : group.inserted)
            result += isOpen ? end + line : line + end;
        return at <= lines.size();
    });
}

bool FileLineModifier::removeInsertions(const std::vector<InsertionGroup>& groups)
{
    return walk(groups, [&](const auto& lines, std::size_t& at, const auto& group, std::string& result) {
        const std::size_t count = group.inserted.size();
        if (count == 0) return true;
        if (count > lines.size() - at) return false;
        // Another product may have added its lines behind the same anchor since then.
        const bool isLast = &group == &groups.back();
        std::size_t place = at;
        while (place < lines.size() && !standsAt(lines, place, group.inserted) &&
               (isLast || !standsAt(lines, place, (&group + 1)->anchor)))
            ++place;
        if (standsAt(lines, place, group.inserted))
            for (; at < place; ++at)
                result.append(lines[at].text).append(lines[at].end);
        const bool isUnchanged = standsAt(lines, at, group.inserted);
        if (isUnchanged && lines[at + count - 1].end.empty() && at > 0)
            result.resize(result.size() - lines[at - 1].end.size()); // the anchor ended the file
        for (std::size_t i = at; i < at + count && !isUnchanged; ++i)
            result.append(lines[i].text).append(lines[i].end);
        at += count;
        return true;
    });
}

bool Installer::modifyFileAddAfter(const char* target, const char* source, TUtils::StringBuilder* undo,
                                   InstallerUI* ui)
{
    Outcome outcome = Outcome::failed;
    // The log has to name both.
    if (!breaksActionLog(target) && !breaksActionLog(source))
        outcome = modify(target, source, &FileLineModifier::applyInsertions);
    const bool done = outcome != Outcome::failed;
    if (done && undo) undo->appendFormat("ADDAFTER\t%s\t%s", target, source);
    const char* text = outcome == Outcome::done ? "Modifying " : "Missing modification source ";
    return reportChange(done, text, "ERROR modifying ", target, ui);
}

bool Installer::undoFileModification(const char* undo, InstallerUI* ui)
{
    const auto [command, files] = splitRecord(undo);
    const auto [target, source] = splitRecord(files);
    Outcome outcome = Outcome::nothing;
    if (TUtils::sameIgnoringCase(command, "ADDAFTER"))
        outcome = modify(std::string(target), std::string(source), &FileLineModifier::removeInsertions);
    const char* text =
        outcome == Outcome::done ? "Undoing modifications to " : "Missing modification source in ";
    return reportChange(outcome != Outcome::failed, text, "ERROR undoing modifications to ",
                        std::string(target), ui);
}
