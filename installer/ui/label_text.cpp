#include "installer/ui/label_text.h"

#include "installer/variables/variable_references.h"

std::string textWithValues(VariableManager& variables, std::string_view text)
{
    std::string result;
    variables.expand(std::string(text).c_str(), result);
    return result;
}

std::string labelWithValues(VariableManager& variables, std::string_view text)
{
    std::string label;
    std::string_view before, name;
    while (takeBracketName(text, before, name)) {
        label += before;
        for (const char c : textWithValues(variables, "[" + std::string(name) + "]"))
            label.append(c == '&' ? 2 : 1, c);
    }
    return label.append(before);
}

std::string labelForConsole(VariableManager& variables, std::string_view text)
{
    std::string label = labelWithValues(variables, text);
    for (std::size_t at = 0; (at = label.find('&', at)) != std::string::npos; ++at)
        if (at + 1 < label.size() && label[at + 1] != ' ') label.erase(at, 1); // the second of two stays
    return label;
}
