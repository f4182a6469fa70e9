/*
 * Gives the variables of a description their values from the registry, logs and descriptions of
 * other products, files, processes, the environment, the command line or expressions. read first
 * declares placeholders, then goes through the list in order, where readValue picks the readers by
 * DataType; literal answers are settled after that, and one recalculation ends it. Readers write
 * through store or storeAnyway, which differ in how they treat an old value that is to be kept.
 * What the machine itself supplied is noted in the product's findings. isFinding and settleAnswers
 * rely on these notes to tell such values from choices, so the values must have been read before.
 */
#include "installer/product/default_values.h"

#include "installer/description/trigger_reader.h"
#include "installer/description/value_size.h"
#include "installer/product/installed_product.h"
#include "installer/product/other_descriptions.h"
#include "installer/system/registry_values.h"
#include "installer/variables/variable_references.h"
#include "utility/ascii.h"
#include "utility/files.h"
#include "utility/path.h"

#include <algorithm>

namespace {

// Ignores case. A null text starts with nothing, and a text shorter than the start is compared
// whole and so doesn't match.
bool startsWith(const char* text, std::string_view start)
{
    return text && TUtils::sameIgnoringCase(std::string_view(text).substr(0, start.size()), start);
}

// A switch that is written down as a number, without evaluating it.
bool isOn(const char* text)
{
    // Only the first character counts: "0" is off, and so is a missing attribute, but an empty one
    // is on.
    return text && *text != '0';
}

// Values are compared in this form, so that two spellings of one path don't look like a change.
std::string cleaned(const std::string& path)
{
    std::string result = path;
    TUtils::editText(result, TUtils::cleanPath);
    return result;
}

constexpr NamedValue flagNames[] = {
    {"recalculate", variableRecalculate}, {"verbatim", variableVerbatim}, {"temporary", variableTemporary}};

unsigned flagsOf(const DescriptionElement& element)
{
    unsigned flags = 0;
    for (const TUtils::CharString& word : element.list("Flags"))
        flags |= static_cast<unsigned>(valueOf(flagNames, word.c_str()));
    return flags;
}

} // namespace

// A type is known by its first letters, so that "registry_match" looks the plain value up first.
struct DefaultValuesReader::DataType {
    Word name;
    void (DefaultValuesReader::*read)(Variable& variable);
    bool isFinding = false;         // it says what this machine has
    bool startsWithDefault = false; // until it is read; otherwise with its text
    const char* start = "";         // the same without a default

    static const DataType all[];
};

// readValue runs every entry that fits, in this order. For "registry_match" that is "registry" and
// then "registry_match", so that a match overwrites the plain value; turned round, the plain value
// would win. No other name here is the start of another.
const DefaultValuesReader::DataType DefaultValuesReader::DataType::all[] = {
    {"registry", &DefaultValuesReader::readRegistry, true, true},
    {"registry_match", &DefaultValuesReader::matchRegistry, true},
    {"installvar", &DefaultValuesReader::readOtherLog, true},
    {"install_app", &DefaultValuesReader::findApplication, true},
    {"value", &DefaultValuesReader::expandDollars},
    {"expandvar", &DefaultValuesReader::expandBrackets},
    {"checkproc", &DefaultValuesReader::findProcess, true, true, "0"},
    {"cmdlinearg", &DefaultValuesReader::readArgument},
    {"checkfile", &DefaultValuesReader::findFile, true, true, "0"},
    {"envvar", &DefaultValuesReader::readEnvironment},
    {"install_xml_data", &DefaultValuesReader::readOtherDescription, true},
};

DefaultValuesReader::DefaultValuesReader(Product& product, const TUtils::CmdParamList* commandLine)
    : product_(product), variables_(product.description.variables), log_(product.settings.log),
      commandLine_(commandLine)
{
}

// To uninstall, all values are those that the product was installed with.
bool DefaultValuesReader::keepsOld(const DescriptionElement& element)
{
    return product_.isInstalled || product_.description.isOn(element, "UseOld");
}

TUtils::GrowArray<TriggerRecord> DefaultValuesReader::read(const DescriptionElement& list)
{
    const std::vector<DescriptionElement> children = list.children();
    // Taken before the list sets anything. Later the table would also hold the names that this
    // list brings in, and the test for triggers below couldn't tell them from those the product
    // was installed with.
    const VariableManager::Table old = variables_.copyVariables();
    // Until the loop is through, an expression may refer to a variable that has only its
    // placeholder.
    variables_.setRecalculationEnabled(false);
    // Literal values get no placeholder: takeLiterally asks whether the variable exists already,
    // and its own placeholder would say yes.
    for (const DescriptionElement& child : children)
        if (child.is("Value") && !isOn(child.get("Literal"))) declare(child);

    TUtils::GrowArray<TriggerRecord> triggers;
    for (int i = 0; i < static_cast<int>(children.size()); ++i) {
        const DescriptionElement& child = children[static_cast<std::size_t>(i)];
        if (child.is("Trigger")) {
            auto trigger = readDefaultsTrigger(child, log_);
            // An installed product keeps the values it has, so a trigger that would set one of
            // them is dropped. A trigger for a variable that is new to it stays.
            const bool isFixed =
                trigger && product_.isInstalled && old.get(trigger->variable.view()) != nullptr;
            if (trigger && !isFixed) triggers.append(std::move(*trigger));
            continue;
        }
        if (!child.is("Value")) {
            PConsole::print(log_, "WARNING: Unrecognized tag type \"%s\" in <DefValues> tag!", child.name());
            continue;
        }
        const char* type = child.get("DataType");
        const char* name = child.get("Name");
        // The index counts all children from 0, triggers included.
        if (!type || !name)
            PConsole::print(
                log_, "WARNING: A variable in <DefValues> is missing %s%s%s attribute! (Value index: %d%s%s)",
                type ? "" : "\"Type\"", type || name ? "" : " and ", name ? "" : "\"Name\"", i,
                name ? " with name: " : "", name ? name : "");
        else if (isOn(child.get("Literal")))
            takeLiterally(child);
        else if (product_.description.holds(child))
            readValue(child, type);
    }
    // Needs the whole list, since expressions may refer to values further down, and must come
    // before the recalculation, which would overwrite a chosen value that still has the
    // recalculate flag.
    settleLiterals();
    variables_.setRecalculationEnabled(true);
    variables_.recalculateVariables(nullptr); // some refer to others that were declared later
    return triggers;
}

// So that others can refer to it before its own turn comes.
void DefaultValuesReader::declare(const DescriptionElement& element)
{
    // An old value that is to be kept must not be overwritten by a placeholder.
    if (!element.get("DataType") || keepsOld(element) || !product_.description.holds(element)) return;
    const char* start = element.text();
    for (const DataType& type : DataType::all)
        if (type.startsWithDefault && startsWith(element.get("DataType"), type.name))
            start = element.get("Default") ? element.get("Default") : type.start;
    // It may stay like this, when nothing is found for it.
    variables_.setVariable(element.get("Name"), "", "", flagsOf(element) & variableTemporary, start);
}

// With isAgain the old value is left out of account: current stays empty, and neither keepsOld nor
// isFixed is set, so what the reader finds is stored even where the first reading kept the old
// value.
void DefaultValuesReader::readValue(const DescriptionElement& element, const char* type, bool isAgain)
{
    Variable variable{.element = element,
                      .name = element.get("Name"),
                      .text = element.text(),
                      .usual = element.get("Default")};
    variable.flags = flagsOf(element);
    if (product_.description.isOn(element, "Recalculate")) variable.flags |= variableRecalculate;
    // UseOld has an effect only when there is a value to keep. Without one the variable is read
    // like a new one.
    if (!isAgain && VariableManager::isValueResultOk(variables_.getValue(variable.name, variable.current))) {
        variable.keepsOld = keepsOld(element);
        variable.isFixed = product_.isInstalled;
    }
    // No break here, as more than one entry may fit. The last that fits decides isFinding.
    for (const DataType& known : DataType::all) {
        if (!startsWith(type, known.name)) continue;
        variable.isFinding = known.isFinding;
        (this->*known.read)(variable);
    }
    // A reader may store nothing, as "installvar" does without AppName, and with UseOld there was
    // no placeholder either. From here on the name exists, with an empty text.
    if (variables_.getVariable(variable.name, nullptr) == VariableSource::none)
        variables_.setVariable(variable.name, "", nullptr, variable.flags, "");
    if (variable.isFinding) noteFinding(variable);
}

// What an answers file says, to the letter.
void DefaultValuesReader::takeLiterally(const DescriptionElement& element)
{
    const char* name = element.get("Name");
    const bool isKnown = VariableManager::isValueResultOk(variables_.getVariable(name, nullptr));
    // Only a variable that was there before can have an expression to follow. One that the answers
    // bring in gets no recalculate flag, and settleLiterals passes over it.
    const unsigned flags = isKnown ? keepStoredFlags | variableRecalculate : 0;
    const char* text = element.get("Text") ? element.get("Text") : element.text();
    variables_.setVariable(name, text, nullptr, flags | textsAsGiven, nullptr);
    literals_.emplace_back(name);
}

// Those that others gave their value go on following them; what the user chose stays.
void DefaultValuesReader::settleLiterals()
{
    for (const std::string& name : literals_) {
        VariableRecord record;
        std::string followed;
        variables_.getVariable(name.c_str(), nullptr, &record);
        if (!(record.flags & variableRecalculate)) continue;
        // The expression is computed with the other answers in place. If they move a folder to
        // D:\A and a file in it to D:\A\x, the file's expression gives D:\A\x as well and it goes
        // on following; with E:\x it differs and loses the recalculate flag. An expression that
        // can't be computed counts as different.
        if (!variables_.compute(record.expression.c_str(), followed) ||
            cleaned(followed) != cleaned(record.value.c_str()))
            variables_.setVariable(name.c_str(), nullptr, nullptr, keepStoredFlags | textsAsGiven, nullptr);
    }
}

// For values that give way to an old one. What was found is remembered even when it isn't stored,
// because noteFinding compares the kept value with it.
void DefaultValuesReader::store(Variable& variable, const char* value, const char* expression,
                                const char* initial)
{
    if (value) variable.found = value;
    storeAnyway(variable, variable.keepsOld ? nullptr : value, expression, initial);
}

// For values that must be up to date even with UseOld, such as whether a process runs. Only
// isFixed, for an installed product, still holds the value back; expression, flags and initial
// text are passed on in any case.
void DefaultValuesReader::storeAnyway(const Variable& variable, const char* value, const char* expression,
                                      const char* initial)
{
    variables_.setVariable(variable.name, variable.isFixed ? nullptr : value, expression, variable.flags,
                           initial);
}

// Also when nothing was found. An old value that is kept may have been the user's choice.
void DefaultValuesReader::noteFinding(const Variable& variable)
{
    std::string value;
    variables_.getValue(variable.name, value);
    // If the registry now says C:\A and the kept value is C:\A, it counts as found. If D:\A was
    // kept, an earlier note is erased, so that the value passes for a choice.
    if (!variable.keepsOld || cleaned(variable.found) == cleaned(value))
        product_.findings[variable.name] = value;
    else
        product_.findings.erase(variable.name);
}

namespace {

bool isFinding(Product& product, const VariableRecord& variable, int depth)
{
    const auto found = product.findings.find(std::string(variable.name.view()));
    // A note decides alone: a value that has changed since then is no longer a finding, whatever
    // its expression refers to.
    if (found != product.findings.end()) return found->second == variable.value.view();
    std::string_view expression = variable.expression.view(), before, name;
    const auto takeName = expression.find('$') != expression.npos ? takeDollarName : takeBracketName;
    bool follows = false;
    // Each turn takes the next reference out of the expression. One that leads to a finding is
    // enough.
    while (!follows && depth > 0 && takeName(expression, before, name)) {
        VariableRecord other;
        const auto source =
            product.description.variables.getVariable(std::string(name).c_str(), nullptr, &other);
        follows = source == VariableSource::stored && isFinding(product, other, depth - 1);
    }
    std::string value;
    // Following a finding isn't enough: the expression must still give the present value, or
    // somebody has changed it. When it gives nothing, the initial text stands in, since
    // expandBrackets stores the default there.
    if (!follows || !product.description.variables.compute(variable.expression.c_str(), value)) return false;
    return cleaned(value.empty() ? variable.initial.c_str() : value) == cleaned(variable.value.c_str());
}

} // namespace

// A finding up to five references away counts. At depth 0 the notes are still looked up, but no
// further reference is followed.
bool isFinding(Product& product, const VariableRecord& variable)
{
    constexpr int deepest = 5; // they may go round in circles
    return isFinding(product, variable, deepest);
}

// The file to look for. Answers that an earlier installer has written say where its machine had one.
bool DefaultValuesReader::isMissing(const DescriptionElement& element, std::string_view file)
{
    std::string path;
    // The answer must be the very path that the element's text gives here. One that points
    // elsewhere was chosen and stays, even if no file is there.
    return variables_.expandDollarReferences(element.text(), path) && cleaned(path) == file &&
           !TUtils::fileExists(cleaned(path).c_str());
}

void DefaultValuesReader::settleAnswers(const DescriptionElement& list, const std::set<std::string>& answered,
                                        const std::set<std::string>& given)
{
    for (const DescriptionElement& child : list.children()) {
        const char *type = child.get("DataType"), *name = child.get("Name");
        if (!child.is("Value") || !type || !name || given.contains(name) || isOn(child.get("Literal")) ||
            !product_.description.holds(child))
            continue;
        VariableRecord variable;
        variables_.getVariable(name, nullptr, &variable);
        // An argument on the command line goes before the answer of the same variable, so it is
        // read once more.
        const bool isOption = startsWith(type, "cmdlinearg") && commandLine_ && argumentOf(child);
        // An answer is given up only for a file that isn't there. Variables without an answer are
        // read again when their value came from the machine, as the answers may have changed what
        // they depend on. This is judged before the value is emptied below, because isFinding
        // compares it.
        const bool isFound = answered.contains(name)
                                 ? startsWith(type, "checkfile") && isMissing(child, variable.value.view())
                                 : isFinding(product_, variable);
        if (isFound) variables_.setValue(name, ""); // it may be missing where the answers point to
        if (isOption || isFound) readValue(child, type, isFound);
    }
}

void DefaultValuesReader::readRegistry(Variable& variable)
{
    const auto textOf = [&](AttributeName attribute) {
        const char* text = variable.element.get(attribute);
        return std::string(text ? text : "");
    };
    const std::string place = textOf("RegPlace"), key = textOf("RegKey");
    std::string path, text;
    // A key that can't be expanded is looked up as it is written.
    if (!variables_.expand(key.c_str(), path)) path = key;
    // Stays -1 for an empty key, which then goes on to the default like a failed lookup.
    int error = -1;
    if (!path.empty() && path.find('*') != path.npos)
        error = readRegistryValueByPattern(place, path, variable.text, text, textOf("PreferredKey"));
    else if (!path.empty())
        error = readRegistryValueText(place, path, variable.text, text);
    if (error == 0) {
        store(variable, text.c_str(), nullptr, text.c_str());
        return;
    }
    // A current value, be it an old one or the placeholder, goes before the default. This matters
    // with UseOld when there is no old value, since declare has set nothing then.
    if (variable.usual && variable.current.empty()) store(variable, variable.usual, nullptr, variable.usual);
}

void DefaultValuesReader::matchRegistry(Variable& variable)
{
    const auto textOf = [&](AttributeName attribute) {
        const char* text = variable.element.get(attribute);
        return std::string(text ? text : "");
    };
    const std::string place = textOf("RegPlace"), path = textOf("RegKey"), key = textOf("MatchKey");
    if (place.empty() || path.empty() || key.empty()) {
        PConsole::print(log_,
                        "WARNING: Missing required attributes 'RegPlace', 'RegKey' and/or 'MatchKey' for "
                        "registry value extraction (Variable: [%s])",
                        variable.name);
        return;
    }
    constexpr int nothingMatches = 2;
    std::string text;
    const auto error = getWinRegStrMatch(place, path, {key, textOf("MatchValueName"), textOf("MatchValue")},
                                         variable.text, text);
    // That nothing matches is an ordinary outcome and leads to the default without a message.
    // After another failure the default isn't stored here.
    if (error && error.getCode() != nothingMatches)
        PConsole::print(log_, "ERROR: Failed reading registry for registry_match value: %s",
                        error.toString().c_str());
    else if (!text.empty())
        store(variable, text.c_str(), nullptr, text.c_str());
    else if (variable.usual && variable.current.empty())
        store(variable, variable.usual, nullptr, variable.usual);
}

void DefaultValuesReader::readOtherLog(Variable& variable)
{
    const char* application = variable.element.get("AppName");
    if (!application || !*variable.text) return;
    std::string value;
    if (readLogVariable(readableLog(findLastLog(product_, application)).c_str(), variable.text, value))
        store(variable, value.c_str(), nullptr, value.c_str());
    else if (variable.usual)
        store(variable, variable.usual, nullptr, variable.usual);
}

void DefaultValuesReader::findApplication(Variable& variable)
{
    if (!*variable.text) return;
    const char* missing = variable.usual ? variable.usual : "0";
    const bool isThere = product_.system.isApplicationRegistered(variable.text, 0);
    // Default is the answer for an application that isn't registered: with "none" the variable
    // becomes "none" or "1", without a Default "0" or "1".
    storeAnyway(variable, isThere ? "1" : missing, nullptr, variable.usual);
}

// An old value that was chosen by hand follows no other variable.
void DefaultValuesReader::keepChoice(Variable& variable, const std::string& followed)
{
    // Must run before the value is stored, as the flags go along with it. If D:\Data was kept and
    // the expression now gives C:\Data, the flag goes, and the recalculation at the end of read
    // leaves D:\Data alone.
    if (variable.keepsOld && cleaned(followed) != cleaned(variable.current))
        variable.flags &= ~variableRecalculate;
}

void DefaultValuesReader::expandDollars(Variable& variable)
{
    std::string value;
    if (!variables_.expandDollarReferences(variable.text, value, valueSize)) return;
    keepChoice(variable, value);
    // An old value that is empty counts as none and is filled. The expression is stored either
    // way.
    const bool isSet = !variable.keepsOld || variable.current.empty();
    storeAnyway(variable, isSet ? value.c_str() : nullptr, variable.text, value.c_str());
}

void DefaultValuesReader::expandBrackets(Variable& variable)
{
    std::string value;
    bool isExpanded = variables_.expand(variable.text, value, !variable.usual);
    // The default also steps in when the expansion worked but gave nothing. An empty default is a
    // valid answer: the variable becomes empty, without the warning.
    if (variable.usual && value.empty())
        isExpanded = !*variable.usual || variables_.expand(variable.usual, value);
    if (!isExpanded)
        PConsole::print(
            log_, "WARNING: Could not expand variable (and no default provided): %s with expression: %s",
            variable.name, variable.text);
    keepChoice(variable, value);
    store(variable, isExpanded ? value.c_str() : nullptr, variable.text, variable.usual);
}

void DefaultValuesReader::findProcess(Variable& variable)
{
    std::string folder;
    if (const char* directory = variable.element.get("Directory")) {
        variables_.expand(directory, folder);
        folder = cleaned(folder);
    }
    const bool runs = product_.system.isAppRunning(variable.text, folder.empty() ? nullptr : folder.c_str());
    // Default plays no part in the result; it is only the start that declare sets.
    storeAnyway(variable, runs ? "1" : "0", nullptr, nullptr);
}

// Needs a command line, so callers test commandLine_ first. The last mention wins, under either
// name: with the name at 1 and 4 and the alias at 3, the argument at 4 is taken.
const TUtils::CmdParam* DefaultValuesReader::argumentOf(const DescriptionElement& element) const
{
    const auto last = [this](const char* name) {
        int found = -1;
        for (int i = -1; name && (i = commandLine_->find(name, i)) >= 0;)
            found = i;
        return found;
    };
    const char* argument = element.get("ArgName");
    const int index =
        std::max(last(argument ? argument : element.get("Name")), last(element.get("ArgAlias")));
    return index < 0 ? nullptr : &(*commandLine_)[index];
}

bool DefaultValuesReader::isAnswered(const DescriptionElement& list) const
{
    return commandLine_ && std::ranges::any_of(list.children(), [this](const DescriptionElement& child) {
               return child.is("Value") && startsWith(child.get("DataType"), "cmdlinearg") &&
                      argumentOf(child);
           });
}

void DefaultValuesReader::readArgument(Variable& variable)
{
    if (!commandLine_) return;
    if (const TUtils::CmdParam* argument = argumentOf(variable.element)) {
        // A bare argument is a switch and gives "1". What is given now beats an old value, while
        // the element's text below is only a default and gives way to it.
        storeAnyway(variable, argument->value.empty() ? "1" : argument->value.c_str(), nullptr, nullptr);
    } else if (*variable.text) {
        store(variable, variable.text, nullptr, variable.text);
    }
}

void DefaultValuesReader::findFile(Variable& variable)
{
    std::string path;
    if (!variables_.expandDollarReferences(variable.text, path)) return;
    path = cleaned(path);
    const char* missing = variable.usual ? variable.usual : "0";
    if (TUtils::fileExists(path.c_str())) {
        // The value is the path itself, not "1", so that other variables can build on it.
        storeAnyway(variable, path.c_str(), nullptr, missing);
        return;
    }
    // The default is passed as the initial text only when an old value is kept, because declare
    // has left those out and set it for the others.
    storeAnyway(variable, missing, nullptr, variable.keepsOld ? missing : nullptr);
    if (variable.keepsOld && !variable.isFixed)
        PConsole::print(log_,
                        "WARNING: File check variables should NOT be used from previous installations!");
}

void DefaultValuesReader::readEnvironment(Variable& variable)
{
    // An unset variable without a default gives an empty text, so something is stored in any case,
    // unless an old value is kept.
    const std::string value = usersEnvironment(variable.text).value_or(variable.usual ? variable.usual : "");
    store(variable, value.c_str(), nullptr, variable.usual);
}

void DefaultValuesReader::readOtherDescription(Variable& variable)
{
    const char* application = variable.element.get("AppName");
    if (!application || !*application || !*variable.text) {
        PConsole::print(log_, "WARNING: Missing AppName attribute or data path for initializing value %s",
                        variable.name);
        return;
    }
    std::string value;
    if (auto error = getAppXMLData(product_, application, variable.text, value))
        PConsole::print(log_, "WARNING: Failed extracting data from application XML: %s",
                        error.toString().c_str());
    // After a failure, too, an empty result leads to the default. Without one, null is passed, and
    // readValue makes sure that the variable exists.
    storeAnyway(variable, value.empty() ? variable.usual : value.c_str(), nullptr, variable.usual);
}
