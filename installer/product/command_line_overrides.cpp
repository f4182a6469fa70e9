/*
 * Holds the command line against the rules in the description's CommandLineOverrides element and
 * can end the run over them. executeCommandLineOverrides finds the element and hands it to apply,
 * which reads the filters, then goes through the arguments in their order, and last looks for
 * names that nobody has announced. The set known_ ties these passes together: it exists only once
 * a filter's condition has held, and filters and arguments both add names to it. The first error
 * that apply gets stops it; it comes from endWith, which has then given the interface its exit
 * code.
 */
#include "installer/product/command_line_overrides.h"

#include "installer/product/installer_ui.h"
#include "installer/product/product.h"
#include "utility/ascii.h"
#include "utility/split_text.h"

#include <algorithm>
#include <cstdlib>

using TUtils::ErrorCode;
using TUtils::sameIgnoringCase;

namespace {

// The bits follow the order of the words in "untitled;required", the list that matchFlags gets:
// the first word is 1, the second 2. A new word needs its place in both.
enum Details { isUntitled = 1, isRequired = 2 };

bool isEmpty(const char* text)
{
    return !text || !*text;
}

// One common item is enough: "a;x" passes against "a;b" because of "a", and "x" isn't held against
// it.
bool sharesItem(const char* value, const char* allowed)
{
    TUtils::CharStringArray items;
    TUtils::splitString(value, ';', items);
    return std::ranges::any_of(items, [allowed](const TUtils::CharString& item) {
        return TUtils::matchFlags(item.c_str(), allowed, ';') != 0;
    });
}

} // namespace

ErrorCode CommandLineOverrides::apply(const DescriptionElement& list)
{
    // Filters come first wherever they stand in the list, because applyArgumentOverride adds its
    // names only when known_ exists already.
    for (const DescriptionElement& child : list.children())
        if (child.is("Filter")) readFilter(child);
    for (const DescriptionElement& child : list.children()) {
        if (child.is("Argument")) {
            if (auto error = applyArgumentOverride(child)) return error;
        } else if (!child.is("Static") && !child.is("Filter")) {
            PConsole::print(log_, "WARNING: Unrecognized tag in <CommandLineOverrides>: %s", child.name());
        }
    }
    return known_ ? refuseUnknown() : ErrorCode();
}

// Once there is a filter, arguments that nobody knows are refused.
void CommandLineOverrides::readFilter(const DescriptionElement& filter)
{
    if (variables_.evaluateCondition(filter.get("Condition")) == 0) return;
    // Several filters share one set. An empty title or body leaves that of an earlier filter, but
    // List is taken anew from each filter whose condition holds, so the last one decides.
    if (!known_) known_.emplace();
    for (const DescriptionElement& child : filter.children()) {
        if (child.is("Arg")) {
            if (*child.text())
                known_->insert(child.text());
            else
                PConsole::print(log_, "WARNING: Empty argument filter passed.");
        }
        if (child.is("Title") && *child.text()) title_ = child.text();
        if (child.is("Body") && *child.text()) body_ = child.text();
    }
    listsUnknown_ = variables_.evaluateCondition(filter.get("List")) != 0;
}

ErrorCode CommandLineOverrides::applyArgumentOverride(const DescriptionElement& argument)
{
    const char* name = argument.get("Name");
    const char* shortName = argument.get("ShortName");
    const char* action = argument.get("Action");
    // An argument that is left out here isn't added to known_ either, so a filter may still refuse
    // it.
    if (isEmpty(name) || isEmpty(action) || variables_.evaluateCondition(argument.get("Condition")) == 0)
        return {};
    if (known_) {
        known_->insert(name);
        if (!isEmpty(shortName)) known_->insert(shortName);
    }
    int given = commandLine_.find(name);
    if (given < 0 && !isEmpty(shortName)) given = commandLine_.find(shortName);
    if (given < 0) {
        // For an argument that wasn't given, the action doesn't matter: "required" brings its
        // message up as an error, and without that word nothing happens.
        const auto details = TUtils::matchFlags(argument.get("Details"), "untitled;required", ';');
        return details & isRequired ? showOverrideMessage(argument, true) : ErrorCode();
    }

    if (sameIgnoringCase(action, "print")) {
        const DescriptionElement body = argument.child("Body");
        if (*(body.exists() ? body : argument).text()) return showOverrideMessage(argument, false);
        PConsole::print(log_, "WARNING: Empty message for command line override with name: %s", name);
    } else if (sameIgnoringCase(action, "verify")) {
        const char* values = argument.get("Values");
        if (isEmpty(values))
            PConsole::print(log_, "WARNING: Argument verification is missing Values attribute!");
        else if (!sharesItem(commandLine_[given].value.c_str(), values))
            return showOverrideMessage(argument, true);
    } else {
        PConsole::print(log_, "WARNING: Unknown action was passed to a command line override: %s (arg: %s)",
                        action, name);
    }
    return {};
}

// Only ExitCode ends the run; without it the message is shown and the next argument has its turn,
// even after an error. "0" isn't empty, so it ends the run too, with exit code 0.
ErrorCode CommandLineOverrides::showOverrideMessage(const DescriptionElement& argument, bool isError)
{
    const DescriptionElement body = argument.child("Body");
    const auto details = TUtils::matchFlags(argument.get("Details"), "untitled;required", ';');
    std::string message;
    std::string title;
    variables_.expand((body.exists() ? body : argument).text(), message);
    // Without a Body the element's own text is the message, and a Title isn't looked for.
    if (body.exists()) variables_.expand(argument.child("Title").text(), title);
    ui_.showMessage(message.c_str(), title.empty() ? nullptr : title.c_str(),
                    isError ? MessageKind::error : MessageKind::information,
                    details & isUntitled ? messageUntitled : 0);
    const char* exitCode = argument.get("ExitCode");
    return isEmpty(exitCode) ? ErrorCode() : endWith(std::atoi(exitCode));
}

ErrorCode CommandLineOverrides::refuseUnknown()
{
    std::string unknown;
    for (const TUtils::CmdParam& parameter : commandLine_) {
        const std::string name(parameter.name.view());
        // Arguments without a name, "bin" and "sharedFolder" pass without being announced. The set
        // compares letter by letter, so a filter for "quiet" doesn't cover "Quiet".
        if (name.empty() || name == "bin" || parameter.nameIs("sharedFolder") || known_->contains(name))
            continue;
        unknown += (unknown.empty() ? "" : ", ") + name;
    }
    if (unknown.empty()) return {};
    std::string message;
    std::string title;
    variables_.expand(body_.c_str(), message);
    variables_.expand(title_.c_str(), title);
    if (listsUnknown_) message += "\n  " + unknown;
    ui_.showMessage(message.c_str(), title.empty() ? nullptr : title.c_str(), MessageKind::error);
    return endWith(-2);
}

ErrorCode CommandLineOverrides::endWith(int exitCode)
{
    ui_.setExitCode(exitCode);
    return ErrorCode::make("Installer::executeCommandLineOverrides", 1);
}

ErrorCode executeCommandLineOverrides(Product& product, InstallerUI& ui)
{
    // Code -1 keeps this failure apart from the 1 of endWith. A description without the element is
    // no failure.
    if (product.description.tree.count() == 0 || !product.commandLine)
        return ErrorCode::make("Installer::executeCommandLineOverrides", -1,
                               "Incomplete initialization for command line overrides.");
    const DescriptionElement list(
        product.description.tree,
        product.description.tree.findPath("ZantorGroupInstallation/CommandLineOverrides"),
        product.settings.log);
    if (!list.exists()) return {};
    return CommandLineOverrides(product.description.variables, *product.commandLine, ui, product.settings.log)
        .apply(list);
}
