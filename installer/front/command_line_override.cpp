#include "installer/front/command_line_override.h"

#include "installer/front/patched_blocks.h"
#include "utility/ascii.h"

#include <cstdint>
#include <cstring>
#include <string>

using TUtils::CmdParam;
using TUtils::CmdParamList;
using TUtils::ErrorCode;

namespace {

constexpr std::string_view magic = "ICO1";

// 0 when the block ends before.
std::int32_t takeInt(std::string_view& block)
{
    std::int32_t value = 0;
    if (block.size() < sizeof value) return 0;
    std::memcpy(&value, block.data(), sizeof value);
    block.remove_prefix(sizeof value);
    return value;
}

ErrorCode readParamList(CmdParamList& list, std::string_view& block, int count)
{
    for (int i = 0; i < count; ++i) {
        const std::size_t end = block.find('\0');
        if (end == block.npos) return ErrorCode::make("readParamList", -1, "Param info has no end");
        if (end == 0) return ErrorCode::make("readParamList", -1, "Empty param info read");
        const std::string_view text = block.substr(0, end);
        const std::size_t equals = text.find('=');
        CmdParam parameter{text.substr(0, equals), {}};
        if (equals != text.npos) parameter.value = text.substr(equals + 1);
        list.append(parameter);
        block.remove_prefix(end + 1);
    }
    return {};
}

bool matches(const CmdParam& condition, const CmdParamList& commandLine)
{
    int last = -1;
    for (int i = commandLine.find(condition.name.c_str()); i >= 0;
         i = commandLine.find(condition.name.c_str(), i))
        last = i;
    if (last < 0) return false;
    if (condition.value.isNull()) return true;
    const std::string_view value = commandLine[last].value.view();
    return !value.empty() && TUtils::sameIgnoringCase(value, condition.value.view());
}

} // namespace

bool CommandLineOverride::isFilled()
{
    return overrideBlock().starts_with(magic);
}

ErrorCode CommandLineOverride::readStaticBlock()
{
    return readOverrides(overrideBlock());
}

ErrorCode CommandLineOverride::readOverrides(std::string_view block)
{
    constexpr const char* here = "CommandLineOverride::readOverrides";
    if (block.empty()) return ErrorCode::make(here, -1, "Empty override buffer!");
    if (!block.starts_with(magic)) {
        return ErrorCode::make(here, -2, "Binary header mismatch (expected: %s, read: %s)", magic.data(),
                               std::string(block.substr(0, magic.size())).c_str());
    }
    block.remove_prefix(magic.size());
    const int count = takeInt(block);
    if (count < 1 || count > 32)
        return ErrorCode::make(here, -3, "Invalid number of overrides read: %d", count);
    for (int i = 0; i < count; ++i) {
        const int conditions = takeInt(block), implications = takeInt(block);
        if (conditions < 0 || conditions > 32 || implications < 1 || implications > 32) {
            return ErrorCode::make(here, -4,
                                   "Invalid number of conditions or implications read: conds: %d, imp: %d",
                                   conditions, implications);
        }
        OverrideRule& rule = rules_.emplace_back();
        if (auto error = readParamList(rule.conditions, block, conditions)) return error;
        if (auto error = readParamList(rule.implications, block, implications)) return error;
    }
    return {};
}

void CommandLineOverride::collectImplications(CmdParamList& list, const CmdParamList& commandLine) const
{
    for (const OverrideRule& rule : rules_) {
        bool holds = rule.conditions.empty();
        for (const CmdParam& condition : rule.conditions)
            holds = holds || matches(condition, commandLine);
        if (!holds) continue;
        for (const CmdParam& implied : rule.implications)
            list.append(implied);
    }
}
