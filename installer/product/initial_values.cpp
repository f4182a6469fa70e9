#include "installer/product/initial_values.h"

#include "installer/description/description_element.h"
#include "installer/product/default_values.h"
#include "installer/product/triggers.h"
#include "installer/system/material_library_folder.h"
#include "installer/variables/variable_references.h"
#include "utility/ascii.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace {

void offerMaterialLibraryFolder(Product& product)
{
    const char* variable = product.description.controlVariableName(ControlVariable::mtllibDldDir);
    if (product.description.variables.getVariable(variable, nullptr) != VariableSource::stored) return;
    std::string folder;
    if (const auto error = getPathToMTLLib(folder))
        PConsole::print(product.settings.log, "ERROR: failed to obtain default material library path: %s",
                        error.toString().c_str());
    if (!folder.empty()) product.description.variables.setValue("MTLLIB_DOWNLOAD_DIR", folder.c_str());
}

bool asksForGivenArgument(Product& product)
{
    const DescriptionElement list = product.description.first("DefValues");
    return list.exists() && DefaultValuesReader(product, product.commandLine).isAnswered(list);
}

// The action log's place without the arguments that the description asks for: they choose a folder, too.
std::string findUsualLog(Product& product)
{
    std::string log;
    const VariableManager::Table before = product.description.variables.copyVariables();
    const TUtils::CmdParamList none;
    const auto* given = std::exchange(product.commandLine, &none);
    readDefaultValues(product, product.description.tree);
    product.description.getInstallLogFile(log);
    product.commandLine = given;
    product.description.variables.restoreVariables(before);
    return log;
}

// Whether a text of the description refers to the variable, or is its name.
bool isUsed(const PXML& description, std::string_view name)
{
    constexpr std::string_view letters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_";
    const auto refers = [&](std::string_view text) {
        if (text == name) return true;
        for (std::size_t at = text.find(name, 1); at != text.npos; at = text.find(name, at + 1)) {
            const std::string_view rest = text.substr(at + name.size());
            const bool isWhole = rest.empty() || letters.find(rest[0]) == letters.npos;
            if (isWhole && std::string_view("[$?/").find(text[at - 1]) != std::string_view::npos) return true;
        }
        return false;
    };
    for (int i = 0; i < description.count(); ++i) {
        if (const char* text = description.text(i); text && refers(text)) return true;
        for (const PXML::Attribute& attribute : description.attributes(i))
            if (attribute.value && refers(*attribute.value)) return true;
    }
    return false;
}

void applyCommandLineVariables(Product& product)
{
    constexpr std::string_view prefix = "VARIABLE_";
    if (!product.commandLine || !product.alias.empty()) return; // a suite's are not meant for its parts
    for (const TUtils::CmdParam& parameter : *product.commandLine) {
        const std::string_view option = parameter.name.view();
        if (option.size() <= prefix.size() ||
            !TUtils::sameIgnoringCase(option.substr(0, prefix.size()), prefix))
            continue;
        const char* name = parameter.name.c_str() + prefix.size();
        if (!product.givenVariables.insert(name).second) continue; // the first one counts
        const VariableSource source = product.description.variables.getVariable(name, nullptr);
        if (source == VariableSource::computed) continue;
        if (source == VariableSource::none) {
            product.description.exclude(name, excludeFromLog | excludeFromAnswers);
            if (!isUsed(product.description.tree, name))
                std::fprintf(stderr, "-%s: the product has no variable %s.\n", parameter.name.c_str(), name);
        }
        product.description.variables.setValue(name, std::string(parameter.value.view()).c_str());
    }
}

} // namespace

int readDefaultValues(Product& product, const PXML& tree)
{
    const DescriptionElement list(tree, tree.findNext("DefValues"), product.settings.log);
    if (!list.exists()) return -1;
    const TUtils::GrowArray<TriggerRecord> triggers =
        DefaultValuesReader(product, product.commandLine).read(list);
    if (!triggers.empty()) evaluateTriggers(product, everyMoment, triggers, nullptr);
    return 0;
}

int initDefaultValues(Product& product)
{
    const bool hasArgument = asksForGivenArgument(product);
    if (hasArgument) product.usualLog = findUsualLog(product);
    int result = readDefaultValues(product, product.description.tree);
    if (!hasArgument) product.description.getInstallLogFile(product.usualLog);
    if (!product.isInstalled) offerMaterialLibraryFolder(product);
    if (!product.isInstalled && result == 0 && !product.configFile.empty()) {
        PXML answers;
        if (auto error = answers.ParseFileStrict(product.configFile.c_str(), 127)) {
            PConsole::print(product.settings.log,
                            "Error loading configuration file \"%s\" (%s). Installation can not continue.",
                            product.configFile.c_str(), error.toString().c_str());
            return -1;
        }
        result = readDefaultValues(product, answers);
        for (const DescriptionElement& value :
             DescriptionElement(answers, answers.findNext("DefValues"), product.settings.log).children())
            if (const char* name = value.get("Name")) product.answers[name];
    }
    applyCommandLineVariables(product);
    settleAnswers(product, product);
    for (auto& [name, value] : product.answers)
        product.description.variables.getValue(name.c_str(), value);
    for (const VariableManager::Table table = product.description.variables.copyVariables();
         const auto& slot : table.slots())
        if (slot.key && (slot.value.flags & variableTemporary))
            product.description.exclude(slot.value.name.view(), excludeFromLog | excludeFromAnswers);
    if (product.settings.log && product.settings.logLevel > 1) product.description.listVariables();
    return result;
}

void settleAnswers(Product& product, const Product& suite)
{
    const std::string prefix = &suite == &product ? "" : std::string(product.alias.view()) + "/";
    std::set<std::string> answered, given;
    for (const auto& [name, value] : suite.answers)
        if (name.starts_with(prefix)) answered.insert(name.substr(prefix.size()));
    for (const std::string& name : suite.givenVariables)
        if (name.starts_with(prefix)) given.insert(name.substr(prefix.size()));
    const DescriptionElement list = product.description.first("DefValues");
    if (!product.isInstalled && list.exists() && !(answered.empty() && given.empty()))
        DefaultValuesReader(product, product.commandLine).settleAnswers(list, answered, given);
}

const std::string* answerFor(const Product& product, const char* variable)
{
    const auto found = product.answers.find(std::string_view(variable));
    return found == product.answers.end() ? nullptr : &found->second;
}

void completeGivenFolders(Product& product)
{
    std::set<std::string, std::less<>> names;
    for (const FileRecord& file : product.files.files) {
        std::string_view rest = file.dest.view(), before, name;
        if (takeBracketName(rest, before, name) && before.empty() && !names.contains(name))
            names.emplace(name);
    }
    for (const std::string& name : names) {
        VariableRecord variable;
        product.description.variables.getVariable(name.c_str(), nullptr, &variable);
        if (variable.value.view() != variable.initial.view())
            product.description.completeFolder(name.c_str());
    }
}
