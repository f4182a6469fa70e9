#include "tools/pack_installer/program.h"

#include "installer/front/command_line_arguments.h"
#include "installer/payload/archive_format.h"
#include "platform/file.h"
#include "tools/pack_installer/refusal.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace {

constexpr std::size_t maxCount = 32; // of rules, and of options on either side of an arrow
constexpr std::size_t overrideBlockSize = 4096;

std::string readWhole(const std::string& path)
{
    platform::file file;
    std::int64_t size = 0, done = 0;
    std::string bytes;
    if (file.open(path, platform::open_mode::read) == 0 && file.size(size) == 0) {
        bytes.resize(static_cast<std::size_t>(size));
        if (file.read(bytes.data(), size, done) == 0 && done == size && size > 0) return bytes;
    }
    throw Refusal("Can't read the program " + path);
}

std::size_t findBlock(const std::string& program, std::string_view text)
{
    const std::size_t at = program.find(text);
    if (at == program.npos || program.find(text, at + 1) != program.npos)
        throw Refusal("The installer beside this program isn't one to pack products with");
    return at;
}

void appendNumber(std::string& block, std::size_t number)
{
    const auto value = static_cast<std::int32_t>(number);
    char bytes[sizeof value];
    std::memcpy(bytes, &value, sizeof value);
    block.append(bytes, sizeof bytes);
}

std::vector<std::string> splitOptions(std::string_view text)
{
    std::vector<std::string> options;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(';'), text.size());
        std::string_view option = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        option.remove_prefix(std::min(option.find_first_not_of(" -"), option.size())); // -auto is auto
        option = option.substr(0, option.find_last_not_of(' ') + 1);
        if (!option.empty()) options.emplace_back(option);
    }
    return options;
}

// Other options are the product's own, which no rule can give it, and -debug, which begins before the rules.
void checkImplied(const std::vector<std::string>& options)
{
    TUtils::CmdParamList parameters;
    for (const std::string& option : options) {
        const std::size_t equals = option.find('=');
        TUtils::CmdParam parameter{std::string_view(option).substr(0, equals), {}};
        if (equals != option.npos) parameter.value = std::string_view(option).substr(equals + 1);
        if (!CommandLineArguments::knows(parameter))
            throw Refusal("A rule can't imply the option " + option +
                          ": the installer itself has none of this name");
        parameters.append(parameter);
    }
    PFileConsole nowhere;
    refuseOn(CommandLineArguments().initArguments(parameters, nowhere),
             "The installer refuses a rule's options");
}

std::string overrideBlock(const std::vector<std::string>& rules)
{
    std::string block = "ICO1";
    appendNumber(block, rules.size());
    for (const std::string& rule : rules) {
        const std::size_t arrow = rule.find("=>");
        if (arrow == rule.npos)
            throw Refusal("A rule looks like \"auto;quiet=1 => backup=0\", not like " + rule);
        const auto conditions = splitOptions(std::string_view(rule).substr(0, arrow));
        const auto implied = splitOptions(std::string_view(rule).substr(arrow + 2));
        if (implied.empty()) throw Refusal("A rule implies nothing: " + rule);
        if (conditions.size() > maxCount || implied.size() > maxCount)
            throw Refusal("A rule has more than 32 options on one side: " + rule);
        checkImplied(implied);
        appendNumber(block, conditions.size());
        appendNumber(block, implied.size());
        for (const auto* options : {&conditions, &implied}) {
            for (const std::string& option : *options)
                block.append(option).push_back('\0');
        }
    }
    if (rules.size() > maxCount || block.size() > overrideBlockSize)
        throw Refusal("The rules are more than the installer has room for");
    return block;
}

// What has to be written over the program to have the original again.
std::string changeBack(const std::string& original, const std::string& program)
{
    const auto first = std::ranges::mismatch(original, program).in1 - original.begin();
    const auto behind =
        original.rend() - std::mismatch(original.rbegin(), original.rend(), program.rbegin()).first;
    const ProgramChange change{first};
    std::string bytes(reinterpret_cast<const char*>(&change), sizeof change);
    return bytes.append(original, static_cast<std::size_t>(first), static_cast<std::size_t>(behind - first));
}

} // namespace

PreparedProgram prepareProgram(const std::string& path, const std::vector<std::string>& rules)
{
    const std::string original = readWhole(path);
    std::string program = original;
    const std::size_t offsetBlock = findBlock(program, "_BINARYIMAGEOFFSET_");
    const std::size_t rulesBlock = findBlock(program, "_INSTALL_STATIC_CMD_OVERRIDE_");
    if (program.size() > INT32_MAX) throw Refusal("The program has 2 GiB or more: " + path);
    std::string offset;
    appendNumber(offset, program.size());
    program.replace(offsetBlock, offset.size(), offset);
    if (!rules.empty()) {
        const std::string block = overrideBlock(rules);
        program.replace(rulesBlock, block.size(), block);
    }
    const ArchiveProgram before = {static_cast<std::int64_t>(original.size()), TUtils::computeMd5(original),
                                   changeBack(original, program)};
    return {std::move(program), before};
}
