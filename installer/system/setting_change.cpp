#include "installer/system/setting_change.h"

#include "installer/system/environment_script.h"
#include "installer/system/registry_values.h"
#include "installer/system/undo_record.h"
#include "platform/path.h"
#include "utility/ascii.h"
#include "utility/ini_file.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr std::string_view createdWords[] = {"value", "key", "section", "file"};
constexpr std::string_view listedWord = "listed";

std::size_t placeSize(SettingChange::Kind kind)
{
    return kind == SettingChange::Kind::variable ? 1 : 3;
}

std::string joined(const std::vector<std::string>& fields)
{
    std::string text;
    for (const std::string& field : fields)
        text += (&field == fields.data() ? "" : "\t") + field;
    return text;
}

// The registry's paths have either separator and any case.
bool isSameName(std::string_view a, std::string_view b)
{
    const auto unified = [](char c) { return c == '/' ? '\\' : TUtils::lowerCase(c); };
    return std::ranges::equal(a, b, {}, unified, unified);
}

std::optional<SettingChange> readWritten(SettingChange::Kind kind, const WrittenLine& line)
{
    const std::size_t size = placeSize(kind);
    const auto& fields = line.fields;
    const auto* created = std::ranges::find(createdWords, fields[0]);
    if (created == std::end(createdWords) || fields.size() < size + 2) return {};
    SettingChange change = {.kind = kind, .time = line.time};
    change.created = static_cast<SettingChange::Created>(created - createdWords);
    change.place.assign(fields.begin() + 1, fields.begin() + 1 + static_cast<std::ptrdiff_t>(size));
    const auto valueAt = [&](std::size_t i) {
        return kind == SettingChange::Kind::ini ? unescapedField(fields[i]) : fields[i];
    };
    change.written = valueAt(size + 1);
    if (fields.size() > size + 2) change.old = valueAt(size + 2);
    return change;
}

std::optional<SettingChange> readEarlier(SettingChange::Kind kind, std::string_view line)
{
    SettingChange change = {.kind = kind};
    const auto takeField = [&] {
        const auto [field, rest] = splitRecord(line);
        line = rest;
        return std::string(field);
    };
    const std::string word = kind == SettingChange::Kind::registry ? "" : takeField();
    if (!word.empty() && word != "REPLACE" && word != "CREATE") return {};
    while (change.place.size() < placeSize(kind))
        change.place.push_back(takeField());
    if (word == "REPLACE" && kind == SettingChange::Kind::ini) change.old = line;
    if (word == "REPLACE" && kind == SettingChange::Kind::variable)
        change.old = registryField({platform::registry_value::text, std::string(line)});
    return change;
}

// What earlier installers take back.
std::string earlierRecord(const SettingChange& change)
{
    std::string place = joined(change.place), old = change.old.value_or("");
    if (change.kind == SettingChange::Kind::registry) {
        while (place.ends_with('\t')) // the key's default value has no name
            place.pop_back();
        return place;
    }
    if (change.isNothingNew()) return "NONE";
    if (change.kind == SettingChange::Kind::ini)
        return old.empty() ? "CREATE\t" + place + "\t" + change.written.value_or("")
                           : "REPLACE\t" + place + "\t" + old;
    old = registryValueOf(old).data;
    const bool isLine = old.find_first_of(std::string_view("\r\n\0", 3)) == old.npos;
    return change.old && isLine ? "REPLACE\t" + place + "\t" + old : "CREATE\t" + place;
}

} // namespace

std::optional<SettingChange> SettingChange::read(Kind kind, std::string_view record)
{
    const auto written = WrittenLine::find(record);
    auto change = written ? readWritten(kind, *written) : readEarlier(kind, firstLineOf(record));
    // Only the registry has values without a name.
    const bool isNamed = change && !change->place[0].empty() &&
                         (kind == Kind::variable || !change->place[kind == Kind::ini ? 2 : 1].empty());
    return isNamed ? change : std::nullopt;
}

std::string SettingChange::record() const
{
    if (!written) return earlierRecord(*this);
    const auto fieldOf = [&](const std::string& value) {
        return kind == Kind::ini ? escapedField(value) : value;
    };
    WrittenLine line = {
        time, {std::string(createdWords[static_cast<std::size_t>(old ? Created::value : created)])}};
    line.fields.insert(line.fields.end(), place.begin(), place.end());
    line.fields.push_back(fieldOf(*written));
    if (old) line.fields.push_back(fieldOf(*old));
    return earlierRecord(*this) + line.text();
}

bool SettingChange::isSamePlace(const SettingChange& other) const
{
    if (kind != other.kind) return false;
    if (kind != Kind::ini) return std::ranges::equal(place, other.place, isSameName);
    return TUtils::sameIgnoringCase(place[1], other.place[1]) && place[2] == other.place[2] &&
           isInSameFile(other);
}

bool SettingChange::isInSameFile(const SettingChange& other) const
{
    return platform::is_same_place(place[0], other.place[0]);
}

bool SettingChange::isInEffect() const
{
    if (!written) return true;
    if (kind == Kind::ini) {
        std::vector<char> text(written->size() + 3); // a longer one is another one
        TUtils::readIniValue(place[0].c_str(), place[1].c_str(), place[2].c_str(), nullptr, text.data(),
                             static_cast<int>(text.size()));
        return text.data() == *written;
    }
    if (kind == Kind::variable)
        return valueIn(environmentKey(true)) == written || valueIn(environmentKey(false)) == written;
    const auto key = registryKeyOf(place[0], place[1]);
    return !key || valueIn(*key) == written;
}

std::optional<std::string> SettingChange::valueIn(const platform::registry_key& key) const
{
    platform::registry_value value;
    const std::string& name = place.back();
    if (platform::read_registry_value(platform::find_registry_place(key, name), name, value) != 0) return {};
    return registryField(value);
}

std::optional<std::string> SettingChange::current() const
{
    if (kind == Kind::variable) {
        const auto value = valueIn(environmentKey(true));
        return value ? value : valueIn(environmentKey(false));
    }
    const auto key = registryKeyOf(place[0], place[1]);
    return key ? valueIn(*key) : std::nullopt;
}

std::string SettingChange::name() const
{
    if (kind == Kind::ini) return "[" + place[1] + "]/" + place[2] + " in " + place[0];
    return kind == Kind::registry ? place[1] + "\\" + place[2] : place[0];
}

std::optional<ListedText> ListedText::read(std::string_view record)
{
    const auto [word, rest] = splitRecord(firstLineOf(record));
    const auto [variable, text] = splitRecord(rest);
    if (word == "ADD" && !variable.empty()) return ListedText{std::string(variable), std::string(text)};
    const auto written = WrittenLine::find(record);
    if (!written || written->fields.size() != 3 || written->fields[0] != listedWord) return {};
    return ListedText{written->fields[1], written->fields[2], false};
}

std::string ListedText::record() const
{
    if (isNew) return "ADD\t" + variable + "\t" + text;
    return "NONE" + WrittenLine{currentTime(), {std::string(listedWord), variable, text}}.text();
}
