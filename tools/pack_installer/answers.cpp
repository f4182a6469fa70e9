#include "tools/pack_installer/answers.h"

#include "installer/variables/variable_references.h"
#include "utility/split_text.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <span>

bool hold(const Conditions& conditions, VariableManager& variables)
{
    return std::ranges::all_of(conditions, [&](const char* condition) {
        return variables.evaluateCondition(condition) != 0; // a faulty one is true
    });
}

bool canHappen(const std::vector<Conditions>& all,
               const std::function<bool(VariableManager& variables)>& happens)
{
    std::set<std::string> names, values = {"0", "1"};
    for (const Conditions& conditions : all)
        for (const char* condition : conditions) {
            for (const std::string_view name : variablesNamedIn(condition))
                names.emplace(name);
            TUtils::CharStringArray parts;
            TUtils::splitString(condition, '\'', parts, TUtils::splitKeepEmpty);
            for (int quoted = 1; quoted < parts.length(); quoted += 2)
                if (!parts[quoted].view().starts_with('[')) values.emplace(parts[quoted].view());
        }
    if (std::pow(values.size(), names.size()) > 100'000) return false;

    VariableManager variables;
    variables.init("HostInstallation", nullptr, nullptr).release();
    const std::function<bool(std::span<const std::string>)> tryAll = [&](std::span<const std::string> rest) {
        if (rest.empty()) return happens(variables);
        return std::ranges::any_of(values, [&](const std::string& value) {
            variables.setValue(rest.front().c_str(), value.c_str());
            return tryAll(rest.subspan(1));
        });
    };
    return tryAll(std::vector(names.begin(), names.end()));
}
