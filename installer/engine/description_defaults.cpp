#include "installer/description/description_element.h"
#include "installer/engine/default_values.h"
#include "installer/engine/installer.h"
#include "installer/system/material_library_folder.h"
#include "utility/same_text.h"

#include <algorithm>
#include <set>

int Installer::readDefaultValues(const PXML& tree)
{
    const DescriptionElement list(tree, tree.findNext("DefValues"), log_);
    if (!list.exists()) return -1;
    const TUtils::GrowArray<TriggerRecord> triggers = DefaultValuesReader(*this, commandLine_).read(list);
    if (!triggers.empty()) evaluateTriggers(everyMoment, triggers, nullptr);
    return 0;
}

int Installer::initDefaultValues()
{
    int result = readDefaultValues(description_);
    if (!isUninstaller()) offerMaterialLibraryFolder();
    std::vector<std::string> answered;
    if (!isUninstaller() && result == 0 && !configFile_.empty()) {
        PXML answers;
        if (auto error = answers.ParseFileStrict(configFile_.c_str(), 127)) {
            PConsole::print(log_,
                            "Error loading configuration file \"%s\" (%s). Installation can not continue.",
                            configFile_.c_str(), error.toString().c_str());
            return -1;
        }
        result = readDefaultValues(answers);
        for (const DescriptionElement& value :
             DescriptionElement(answers, answers.findNext("DefValues"), log_).children())
            if (const char* name = value.get("Name")) answered.emplace_back(name);
    }
    applyCommandLineVariables();
    for (const std::string& name : answered)
        variables_.getValue(name.c_str(), answers_[name]);
    for (const VariableManager::Table table = variables_.copyVariables(); const auto& slot : table.slots())
        if (slot.key && (slot.value.flags & variableTemporary))
            excludedVariables_.push_back({slot.value.name.view(), excludeFromLog | excludeFromAnswers});
    if (log_ && logLevel_ > 1) listVariables();
    return result;
}

const std::string* Installer::answerFor(const char* variable) const
{
    const auto found = answers_.find(std::string_view(variable));
    return found == answers_.end() ? nullptr : &found->second;
}

void Installer::offerMaterialLibraryFolder()
{
    const char* variable = controlVariableName(ControlVariable::mtllibDldDir);
    if (variables_.getVariable(variable, nullptr) != VariableSource::stored) return;
    std::string folder;
    if (const auto error = getPathToMTLLib(folder))
        PConsole::print(log_, "ERROR: failed to obtain default material library path: %s",
                        error.toString().c_str());
    if (!folder.empty()) variables_.setValue("MTLLIB_DOWNLOAD_DIR", folder.c_str());
}

void Installer::applyCommandLineVariables()
{
    constexpr std::string_view prefix = "VARIABLE_";
    if (!commandLine_) return;
    std::set<std::string_view> done; // the first one of a name counts
    for (const TUtils::CmdParam& parameter : *commandLine_) {
        const std::string_view option = parameter.name.view();
        if (option.size() <= prefix.size() ||
            !TUtils::sameIgnoringCase(option.substr(0, prefix.size()), prefix))
            continue;
        const char* name = parameter.name.c_str() + prefix.size();
        if (!done.insert(name).second) continue;
        const VariableSource source = variables_.getVariable(name, nullptr);
        if (source == VariableSource::computed) continue;
        if (source == VariableSource::none)
            excludedVariables_.push_back({name, excludeFromLog | excludeFromAnswers});
        variables_.setValue(name, std::string(parameter.value.view()).c_str());
    }
}

void Installer::listVariables()
{
    std::vector<std::string> secrets;
    for (int i = -1; (i = description_.findNext("Field", i)) >= 0;) {
        const DescriptionElement field(description_, i, log_);
        std::string value;
        if (field.get("Type") && TUtils::sameIgnoringCase(field.get("Type"), "Password")) {
            variables_.getValue(field.text(), value);
            if (!value.empty()) secrets.push_back(value);
        }
    }
    const auto hasSecret = [&](const VariableRecord& variable) {
        return std::ranges::any_of(secrets, [&](const std::string& secret) {
            return variable.value.view().find(secret) != std::string_view::npos;
        });
    };

    const VariableManager::Table table = variables_.copyVariables();
    PConsole::print(log_, "Installation variables used (%u):", table.count());
    for (const auto& slot : table.slots()) {
        if (!slot.key) continue;
        const VariableRecord& variable = slot.value;
        if (hasSecret(variable))
            PConsole::print(log_, "  [%s] = \"***\"", variable.name.c_str());
        else if (TUtils::sameIgnoringCase(variable.value.view(), variable.expression.view()))
            PConsole::print(log_, "  [%s] = \"%s\"", variable.name.c_str(), variable.value.c_str());
        else
            PConsole::print(log_, "  [%s] = \"%s\" (%s)", variable.name.c_str(), variable.value.c_str(),
                            variable.expression.c_str());
    }
}
