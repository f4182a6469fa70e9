#include "installer/ui/console_fields.h"

#include "installer/payload/installer_files.h"
#include "installer/ui/label_text.h"
#include "utility/ascii.h"
#include "utility/edit_text.h"
#include "utility/path.h"
#include "utility/split_text.h"

#include <algorithm>
#include <charconv>

namespace {

// What a field asks, and where the answer goes.
struct Field {
    const DialogFieldRecord& record;
    const std::string label;
    InputProvider& input;
    Installer& installer;
    VariableManager& variables;

    std::string value() const
    {
        std::string text;
        variables.getValue(record.variable.c_str(), text);
        return text;
    }
    int number() const // -1 for what is none
    {
        const std::string text = value();
        int result = -1;
        const auto parsed = std::from_chars(text.data(), text.data() + text.size(), result);
        return parsed.ec == std::errc() ? result : -1;
    }
    void store(const std::string& answer, unsigned flags = 0) const
    {
        if (answer != value())
            variables.setVariable(record.variable.c_str(), answer.c_str(), nullptr, keepStoredFlags | flags,
                                  nullptr);
    }
};

bool askText(const Field& field, std::string& answer, bool isSecret = false)
{
    InputProvider::TextQuestion question = {
        .text = field.label.c_str(), .usual = field.value(), .otherwise = {}, .isSecret = isSecret};
    field.variables.getInitialValue(field.record.variable.c_str(), question.otherwise);
    return field.input.askText(question, answer);
}

void askDirectory(const Field& field)
{
    std::string answer;
    if (!askText(field, answer)) return;
    TUtils::editText(answer, TUtils::cleanPath);
    field.store(answer);
}

void askPlainText(const Field& field)
{
    std::string answer;
    if (!askText(field, answer)) return;
    if (answer != field.value()) TUtils::editText(answer, TUtils::trim);
    field.store(answer, textsAsGiven);
}

void askPassword(const Field& field)
{
    std::string answer;
    if (askText(field, answer, true)) field.store(answer, textsAsGiven);
}

void askCheckBox(const Field& field)
{
    const int usual = field.number();
    const int answer = field.input.askChoice(field.label.c_str(), usual == 0 || usual == 1 ? usual : -1, "no",
                                             "yes", AnswerMatch::wholeWord);
    if (answer >= 0) field.store(std::to_string(answer));
}

void askRadioButtons(const Field& field)
{
    TUtils::CharStringArray texts, descriptions, conditions, styles;
    TUtils::splitString(field.record.content.c_str(), ';', texts);
    TUtils::splitString(field.record.description.c_str(), ';', descriptions, TUtils::splitKeepEmpty);
    TUtils::splitString(field.record.enable.c_str(), '|', conditions);
    TUtils::splitString(field.record.style.c_str(), ';', styles);
    const int described = descriptions.length() - field.record.description.view().ends_with(';');
    std::vector<InputProvider::Option> options;
    for (int i = 0; i < texts.length(); ++i) {
        std::string text = labelForConsole(field.variables, texts[i].view());
        if (i < described && described <= texts.length() && !descriptions[i].empty())
            text += ": " + textWithValues(field.variables, descriptions[i].view());
        const bool enabled =
            i >= conditions.length() || field.variables.evaluateCondition(conditions[i].c_str()) != 0;
        options.push_back({std::move(text), enabled});
    }
    if (options.empty()) return;
    const bool allowsNone = std::ranges::any_of(styles, [](const TUtils::CharString& style) {
        return TUtils::sameIgnoringCase(style.view(), "allow_empty");
    });
    const int answer = field.input.askRadio(field.label.c_str(), field.number(), options, allowsNone);
    if (answer >= 0) field.store(std::to_string(answer));
}

void showDiskSpace(const Field& field)
{
    TUtils::CharStringArray names;
    std::vector<DiskSpaceGroup> rows;
    TUtils::splitString(field.record.content.c_str(), ';', names);
    if (names.empty() || field.installer.getDiskSpaceEvaluator()->evaluateDiskSpace(names, rows)) return;
    std::string text;
    for (const DiskSpaceGroup& row : rows) {
        if (!text.empty()) text += '\n';
        text += std::string(row.directory.view()) + " : Free space " +
                InstallerFileUtils::formatByteSize(row.free).c_str() + ", Required space " +
                InstallerFileUtils::formatByteSize(row.required).c_str();
    }
    if (!text.empty()) field.input.showText(text.c_str());
}

constexpr struct {
    FieldType type;
    void (*ask)(const Field& field);
} forms[] = {
    {FieldType::directory, askDirectory},       {FieldType::checkBox, askCheckBox},
    {FieldType::radioButtons, askRadioButtons}, {FieldType::editBox, askPlainText},
    {FieldType::password, askPassword},         {FieldType::diskSpace, showDiskSpace},
};

} // namespace

bool askField(const DialogFieldRecord& record, InputProvider& input, Installer& installer)
{
    VariableManager& variables = *installer.getVariableManager();
    for (const auto& form : forms) {
        if (form.type != record.type) continue;
        if (variables.evaluateCondition(record.condition.c_str()) == 0) return false;
        // Radio buttons have a condition for each of them.
        if (record.type != FieldType::radioButtons && variables.evaluateCondition(record.enable.c_str()) == 0)
            return false;
        const Field field = {record, labelForConsole(variables, record.label.view()), input, installer,
                             variables};
        if (const std::string* answer = installer.answerFor(record.variable.c_str()))
            field.store(*answer, textsAsGiven);
        form.ask(field);
        return true;
    }
    return false;
}

bool validateField(const DialogFieldRecord& field, VariableManager& variables)
{
    constexpr FieldType texts[] = {FieldType::directory, FieldType::editBox, FieldType::password};
    std::string answer;
    variables.getValue(field.variable.c_str(), answer);
    const bool isValid = std::ranges::count(texts, field.type) == 0 || field.accepts(answer) ||
                         variables.evaluateCondition(field.condition.c_str()) == 0 ||
                         variables.evaluateCondition(field.enable.c_str()) == 0;
    if (!field.validationVariable.empty())
        variables.setValue(field.validationVariable.c_str(), isValid ? "1" : "0");
    return isValid;
}
