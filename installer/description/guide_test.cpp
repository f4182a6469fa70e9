#include "installer/description/run_actions.h"
#include "tests/source_dir.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <fstream>
#include <set>

namespace {

using Names = std::set<std::string, std::less<>>;

void addNames(std::string_view text, auto isPartOfName, Names& names)
{
    for (auto start = text.begin(); start != text.end();) {
        const auto end = std::find_if_not(start, text.end(), isPartOfName);
        if (end != start) names.emplace(start, end);
        start = end == text.end() ? end : std::next(end);
    }
}

// All that stands between ` or ```.
Names namesInGuide()
{
    std::ifstream file(source_dir() + "/installer/DESCRIPTION.md");
    const auto isPartOfName = [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '-'; };
    Names names;
    bool isCode = false;
    for (std::string part; std::getline(file, part, '`'); isCode = !isCode)
        if (isCode) addNames(part, isPartOfName, names);
    return names;
}

Names namesInCode()
{
    Names names;
    const auto add = [&](std::string_view list) {
        const auto isPartOfName = [](char c) {
            return vocabulary::attributeEnds.find(c) == std::string_view::npos && c != '.' && c != '*';
        };
        addNames(list, isPartOfName, names);
    };
    for (const KnownElement& known : vocabulary::elements)
        for (const std::string_view list : {known.names, known.attributes, known.shared})
            add(list);
    for (const NamedRunAction& known : runActions)
        for (const std::string_view list : {known.name, known.attributes})
            add(list);
    for (const std::string_view list :
         {vocabulary::action, vocabulary::buttonActions, vocabulary::windowActions, vocabulary::shownAnswers,
          vocabulary::variables})
        add(list);
    return names;
}

} // namespace

// Elements, pages, controls, fields, triggers, actions and their words: authors only learn of them there.
// Left out is what comes without being named, what only older descriptions have, and what does nothing.
TEST(Guide, HasEachNameOfTheLanguage)
{
    constexpr std::string_view leftOut =
        "Application AsRoot ChangeOwner Desc ErrorOutput EvalDlg false HKEY_CLASSES_ROOT HKEY_USERS "
        "INSTALLER_BINARY_NAME Literal OPERATING_SYSTEM Set Static Symlink SystemErrorHandling "
        "WX_PORT all left top vertical x86";
    const Names told = namesInGuide();
    for (const std::string& name : namesInCode())
        EXPECT_TRUE(told.contains(name) || vocabulary::has(leftOut, name, " ", " "))
            << "installer/DESCRIPTION.md says nothing of `" << name << "`";
}
