#include "installer/description/description_element.h"
#include "installer/description/run_actions.h"
#include "installer/product/installation_run.h"
#include "installer/product/run_files.h"
#include "installer/product/uninstall.h"
#include "installer/records/logged_settings.h"
#include "installer/records/own_records.h"
#include "installer/system/change_lock.h"
#include "installer/system/environment_script.h"
#include "installer/system/file_modification.h"
#include "installer/system/path_list.h"
#include "installer/system/registry_values.h"
#include "platform/path.h"
#include "platform/registry.h"
#include "utility/error_text.h"
#include "utility/path.h"

#include <algorithm>

// What an installation changes around the product's files, after them.

namespace {

std::string withSingleSeparators(std::string text)
{
    TUtils::editText(text, [](char* path) { return TUtils::removeDoubleSlashes(path), 0; });
    return text;
}

// The uninstaller runs in another folder. Empty for "[NAME]/a" when there is no such variable.
std::string absolutePath(const std::string& path)
{
    const std::string text = path.starts_with('[') ? std::string() : withSingleSeparators(path);
    return text.empty() || TUtils::isAbsolutePath(text.c_str()) ? text : platform::absolute_path(text);
}

FirewallPort readFirewallPort(const DescriptionElement& element, PConsole* log)
{
    FirewallPort port{.port = element.number("Port", 0), .name = ConditionText(element.text()).view()};
    if (!element.get("Protocol")) port.protocols = firewallTcp | firewallUdp;
    for (const TUtils::CharString& word : element.list("Protocol")) {
        const int protocol = word.view() == "TCP" ? firewallTcp : word.view() == "UDP" ? firewallUdp : 0;
        port.protocols |= protocol;
        if (protocol == 0)
            PConsole::print(log,
                            "WARNING: (Firewall): Unrecognized attribute token for protocol specification");
    }
    return port;
}

} // namespace

void InstallationRun::changeSystem()
{
    struct Step {
        const char* logged;
        const char* status;
        const char* name;
        bool (InstallationRun::*run)();
    };
    static constexpr Step steps[] = {
        {"Updating environment variables", "Updating environment variables", "Updating environment variables",
         &InstallationRun::updateEnvironment},
        {"Updating INI files", "Updating .ini files", "Updating .ini files",
         &InstallationRun::updateIniFiles},
        {"Modifying files", "Modifying files", "Modifying files", &InstallationRun::modifyFiles},
        {"Creating shortcuts", "Creating shortcuts", "Creating shortcuts", &InstallationRun::createShortcuts},
        {"Updating firewall rules", "Updating Firewall", "Updating Firewall",
         &InstallationRun::updateFirewall},
        {"Performing additional installations", "Running additional installations",
         "Running additional installations", &InstallationRun::runAdditionalInstallations},
    };
    for (const Step& step : steps) {
        PConsole::print(log_, "%s", step.logged);
        ui_.setStatusText(step.status);
        if ((this->*step.run)()) continue;
        failed_ = true;
        failedSteps_.push_back(step.name);
    }
}

std::string InstallationRun::expand(const char* text)
{
    std::string result;
    product_.description.variables.expand(text, result);
    return result;
}

std::string InstallationRun::expandPlace(const char* text)
{
    const std::string missing = product_.description.variables.emptyStart(text);
    if (missing.empty()) return absolutePath(expand(text));
    fail("ERROR: " + std::string(text) + " is no place, since " + missing + " is empty");
    return {};
}

// Calls `change` for each child whose condition holds; false ends its element, but not the next one.
template <typename Change>
void InstallationRun::forEachChange(ElementName element, Change change)
{
    Description& description = product_.description;
    for (const DescriptionElement& list : description.all(element)) {
        if (!description.holds(list)) continue;
        for (const DescriptionElement& child : list.children())
            if (description.holds(child) && !change(child)) break;
        ui_.appendLogText(nullptr, true);
    }
}

// The log names a change before it is made. So it can be taken back when the installation is cut off.
template <typename Change>
bool InstallationRun::makeLogged(const LogLine& line, Change change)
{
    if (actions_.add(line) || actions_.flush()) return false;
    if (change()) return true;
    actions_.takeLastBack();
    return false;
}

// True when an earlier installation has added the text, or set it, and it is still there. Others may have
// added theirs since.
bool InstallationRun::isInEnvironment(const char* name, const std::string& text,
                                      EnvironmentAction action) const
{
    if (action == EnvironmentAction::remove) return false;
    const std::string added = squeezePathList(text);
    const auto isAdded = [&](const LogLine& line) {
        if (action == EnvironmentAction::replace) {
            const auto change = line.setting();
            return change && change->place[0] == name && change->written &&
                   registryValueOf(*change->written).data == text;
        }
        const auto listed = line.listedText();
        return listed && listed->isNew && listed->variable == name && squeezePathList(listed->text) == added;
    };
    platform::registry_value value;
    return std::ranges::any_of(olderLog_[ActionKind::env], isAdded) &&
           platform::read_registry_value(environmentKey(product_.settings.machineWide), name, value) == 0 &&
           (";" + value.data + ";").find(";" + added + ";") != std::string::npos;
}

// All variables change together, after the log has named them.
bool InstallationRun::updateEnvironment()
{
    constexpr Named<EnvironmentAction, ElementName> actions[] = {{"Replace", EnvironmentAction::replace},
                                                                 {"Append", EnvironmentAction::append},
                                                                 {"Insert", EnvironmentAction::insert},
                                                                 {"Remove", EnvironmentAction::remove}};
    const ChangeLock lock;
    platform::registry_transaction transaction;
    bool done = true;
    int changed = 0, logged = 0;
    forEachChange("Environment", [&](const DescriptionElement& child) {
        const char* name = child.get("VarName");
        const auto action = valueOf(actions, child.name());
        const bool needsText = action != EnvironmentAction::remove;
        if (!name || (needsText && !*child.text()) || action == EnvironmentAction{}) return true;
        const bool isPath = product_.description.isOn(child, "IsPath"),
                   expandable = product_.description.isOn(child, "Expandable");
        std::string value = expand(child.text());
        if (isPath) value = withSingleSeparators(value);
        if (isInEnvironment(name, value, action)) {
            ++changed;
            return true;
        }
        removeLostText(name, value, action);
        const int logKinds = FileList::logFlagsOf(child.get("Log"));
        const bool isLogged = (logKinds & logUninstall) && action != EnvironmentAction::remove;
        const platform::registry_key key = environmentKey(product_.settings.machineWide);
        if (isLogged)
            product_.records.registry.noteState(key, name);
        else
            product_.records.registry.addState(key, name, true);
        TUtils::StringBuilder undo;
        const int flags = (isPath ? 1 : 0) | (expandable ? 2 : 0);
        bool isChanged =
            product_.system.changeEnvironmentVariable(name, value.c_str(), action, &undo, &ui_, flags);
        const LogLine line(ActionKind::env, undo.view());
        if (isChanged && isLogged && !isLoggedAlready(olderLog_, line)) {
            if (auto error = actions_.add(claimLost(line, name))) {
                product_.system.undoEnvironmentChange(undo.c_str(), nullptr);
                isChanged = false;
            } else {
                ++logged;
            }
        }
        if (isChanged) {
            ++changed;
            if (logKinds & logCleanup) product_.cleanupItems.add(CleanupKind::environmentVariable, name);
        } else {
            PConsole::print(log_, "ERROR: Updating ENV: %s=\"%s\"", name, value.c_str());
        }
        done = done && isChanged;
        return true;
    });
    if (changed == 0) return done;
    actions_.flush().release();
    if (const int error = transaction.commit()) {
        actions_.takeLastBack(logged);
        fail(std::string("ERROR: The environment variables could not be changed: ") +
             TUtils::systemErrorText(error).c_str());
        return false;
    }
    // Also after a failure: sessions shall have what did change.
    return product_.system.broadcastEnvironmentChange() && done;
}

bool InstallationRun::updateIniFiles()
{
    bool done = true;
    forEachChange("IniFiles", [&](const DescriptionElement& child) {
        const char* fileName = child.get("FileName");
        if (!child.is("Add") || !fileName || !*child.text() || !child.get("Section") || !child.get("Key"))
            return true;
        const bool isPath = child.get("IsPath") != nullptr;
        std::string value = expand(child.text());
        if (isPath) value = withSingleSeparators(value);
        const std::string file = expandPlace(fileName);
        const std::string section = expand(child.get("Section")), key = expand(child.get("Key"));
        bool isLogged = false;
        const auto others = changesInOurs(file);
        const auto log = [&](const std::string& undo) {
            const LogLine line(ActionKind::ini, undo);
            return isLoggedAlready(olderLog_, line) ||
                   (isLogged = !actions_.add(claimLost(line, key)) && !actions_.flush());
        };
        if (product_.system.changeIniFile(file.c_str(), section.c_str(), key.c_str(), value.c_str(), log,
                                          &ui_, isPath, expand(child.get("BeforeKey")).c_str())) {
            if (others) noteInstalled(file, *others);
            return true;
        }
        if (isLogged) actions_.takeLastBack();
        PConsole::print(log_, "ERROR: Updating INI: \"%s\"", file.c_str());
        if (child.get("IgnoreErrors")) return true;
        done = false;
        return false;
    });
    return done;
}

// Besides the description, root acts on the lines that go into other programs' files.
void InstallationRun::findRootsFiles()
{
    rootsFiles_ = {descriptionPath_};
    for (const DescriptionElement& list : product_.description.all("ModifyFiles"))
        for (const DescriptionElement& child : list.children())
            rootsFiles_.insert(TUtils::plainPath(absolutePath(expand(child.text()))));
}

// In which the product sets values, or adds lines.
std::set<std::string> InstallationRun::findEditedFiles()
{
    std::set<std::string> files;
    for (const DescriptionElement& list : product_.description.all("IniFiles"))
        for (const DescriptionElement& child : list.children())
            files.insert(absolutePath(expand(child.get("FileName"))));
    for (const DescriptionElement& list : product_.description.all("ModifyFiles"))
        for (const DescriptionElement& child : list.children())
            files.insert(absolutePath(expand(child.get("Path"))));
    return files;
}

// A link to somebody's folder may move. Once the product is told where that really lies, its values and lines
// there count by that name.
void InstallationRun::nameOlderEdits()
{
    const std::set<std::string> named = findEditedFiles();
    const auto rename = [&](LogLine& line) {
        const std::string old = line.path();
        std::string& text = line.text;
        const std::size_t name = std::min(old.rfind('/'), old.size());
        const std::string place = platform::real_folder(old.substr(0, name)) + old.substr(name);
        if (place == old || !named.contains(place)) return;
        for (std::size_t at = 0; (at = text.find("\t" + old + "\t", at)) != text.npos; at += place.size() + 1)
            text.replace(at + 1, old.size(), place);
    };
    for (const ActionKind kind : {ActionKind::ini, ActionKind::modifyFile})
        std::ranges::for_each(olderLog_[kind], rename);
}

// The file that has them was replaced since.
bool InstallationRun::isInOldFile(const LogLine& lines) const
{
    if (lines.time() == 0) return true; // see completeOlderLines()
    const std::string place = neighbours_->placeOf(lines.path());
    const auto own = olderFiles_.find(place);
    return savedNow_.contains(place) || (own != olderFiles_.end() && own->second.time() > lines.time()) ||
           neighbours_->isReplacedSince(lines.path(), lines.time());
}

// An earlier installation had added them to a file of its own, which this one has replaced.
bool InstallationRun::hasGoneWithFile(const LogLine& lines) const
{
    const std::string place = neighbours_->placeOf(lines.path());
    const auto isThere = [&](const LogLine& file) { return neighbours_->placeOf(file.path()) == place; };
    const auto overtaken = std::ranges::find_if(overtakenLines_, isThere);
    if (overtaken != overtakenLines_.end())
        return overtaken->time() < lines.time() &&
               neighbours_->replacedAt(lines.path(), overtaken->time()) > lines.time() &&
               neighbours_->isReplacedSince(lines.path(), lines.time());
    const auto own = olderFiles_.find(place);
    return own != olderFiles_.end() && own->second.time() < lines.time() &&
           replaced_.contains(lines.path()) && !savedNow_.contains(place);
}

bool InstallationRun::modifyFiles()
{
    bool done = true;
    forEachChange("ModifyFiles", [&](const DescriptionElement& child) {
        constexpr NamedValue commands[] = {{"AddAfter", 1}};
        if (!child.is("File") || !child.get("Path") || !*child.text() ||
            !findName(commands, child.get("Command")))
            return true;
        const std::string path = expandPlace(child.get("Path"));
        const std::string source = expandPlace(child.text());
        std::optional<std::string> lines = readInsertions(source);
        if (const std::string objection = lines ? "" : objectionTo(source); !objection.empty())
            fail("ERROR: " + objection);
        const std::string record = "ADDAFTER\t" + path + "\t" + source;
        if (breaksActionLog(path) || breaksActionLog(source)) lines.reset(); // nothing could take them back
        const bool isNew = replaced_.contains(path);                         // it has nobody's lines
        const std::vector<std::string> others =
            isNew ? std::vector<std::string>() : neighbours_->insertionsInto(path);
        const auto inOurs = changesInOurs(path);
        const auto isSame = [&](const LogLine& line) {
            return neighbours_->placeOf(line.path()) == neighbours_->placeOf(path) &&
                   (neighbours_->placeOf(line.linesPath()) == neighbours_->placeOf(source) ||
                    line.addedLines() == lines);
        };
        // What an earlier installation has added there goes.
        for (const LogLine& older : olderLog_[ActionKind::modifyFile]) {
            const bool isThere = !isNew && isSame(older) && !isInOldFile(older);
            if (!isThere || std::ranges::count(replacedLines_, older) > 0) continue;
            removeInsertedLines(path, older.addedLines().value_or(""), others);
            actions_.addForUnfinished(LogLine(std::string(undone) + escapedField(older.text)));
            replacedLines_.push_back(older);
        }
        if (product_.isLogLost && lines) removeInsertedLines(path, *lines, others); // see lost_changes.cpp

        // Taken back twice, it would cost the file's owner lines that are the same.
        const auto change = [&] { return product_.system.modifyFileAddAfter(path.c_str(), lines, &ui_); };
        const bool isChanged =
            makeLogged(LogLine::ofLines(record, lines.value_or(""), currentTime()), change);
        if (isChanged && inOurs) noteInstalled(path, *inOurs);
        if (!isChanged) {
            actions_.add(LogLine(ActionKind::modifyFile, "")).release();
            PConsole::print(log_, "ERROR: Modifying files: \"%s\"", path.c_str());
        }
        done = done && isChanged;
        return true;
    });
    return done;
}

// Nothing for an element that lacks something.
std::optional<Shortcut> InstallationRun::readShortcut(const DescriptionElement& element)
{
    constexpr Named<ShortcutType> types[] = {
        {"Symlink", ShortcutType::symlink},
        {"File", ShortcutType::file},
        {"URL", ShortcutType::url},
        {"Uninstall", ShortcutType::uninstall},
    };
    const std::string_view typeName = element.get("Type") ? element.get("Type") : "";
    const auto* type = std::ranges::find(types, typeName, &Named<ShortcutType>::name);
    if (type == std::end(types) || !element.is("Add") || !element.get("Dest") || !*element.text()) return {};
    const bool isUninstaller = type->value == ShortcutType::uninstall;
    if (!element.get("Target") && !isUninstaller) return {};

    const auto expandPath = [&](AttributeName attribute) {
        std::string path = expand(element.get(attribute));
        TUtils::editText(path, TUtils::cleanPath);
        return path;
    };
    std::string folder = expandPlace(element.get("Dest")).empty() ? "" : absolutePath(expandPath("Dest"));
    const bool isEnded = folder.empty() || folder.ends_with('/') || folder.ends_with('\\');
    if (!isEnded) folder += TUtils::separatorOf(folder.c_str());
    Shortcut shortcut = {.type = type->value,
                         .path = folder.empty() ? folder : folder + expand(element.text()),
                         .target = type->value == ShortcutType::url ? expand(element.get("Target"))
                                                                    : expandPath("Target"),
                         .description = expand(element.get("Description")),
                         .arguments = expand(element.get("Arguments")),
                         .startFolder = expandPath("StartPath"),
                         .iconPath = expandPath("IconPath")};
    if (shortcut.description.empty()) shortcut.description = "Zantor Group installer shortcut";
    if (isUninstaller && !product_.description.getUninstallCommand(shortcut.target, shortcut.arguments))
        shortcut.target.clear(); // it can't be created then
    const TUtils::CharStringArray details = element.list("Details");
    shortcut.elevate =
        std::ranges::any_of(details, [](const auto& word) { return word.view() == "ElevateUser"; });
    return shortcut;
}

bool InstallationRun::createShortcut(const Shortcut& shortcut)
{
    const ChangeLock lock;
    const std::string place = neighbours_->placeOf(shortcut.path);
    const auto older = olderFiles_.find(place); // of an earlier installation
    const bool isOwn = older != olderFiles_.end() && !isOvertaken(shortcut.path);
    // Another one of this name is somebody else's, and comes back with the old files.
    const bool isReplaced = !isOwn && platform::examine(shortcut.path) && !finalBackupPath_.empty();
    const auto create = [&] {
        return !(isReplaced && (backup_.addFile(shortcut.path.c_str(), nullptr) || backup_.flush())) &&
               product_.system.createShortcut(shortcut, &ui_);
    };
    const bool isSaved = isReplaced || (isOwn && older->second.isInBackup());
    const LogLine line =
        LogLine::ofFile(ActionKind::shortcut, isSaved, shortcut.path, foundAt(shortcut.path, isReplaced));
    const auto old = sumOfFile(shortcut.path.c_str());
    if (!makeLogged(line, create)) return false;
    if (const auto saved = olderRecords_.find(place); saved != olderRecords_.end())
        saved->second.path = shortcut.path; // as the new log names it
    overtake(shortcut.path, line);
    logged_.insert(place);
    noteInstalled(shortcut.path);
    if (isReplaced && old == sumOfFile(shortcut.path.c_str()) && isLostFile(shortcut.path))
        actions_.add(LogLine::ofFile(ActionKind::shortcut, false, shortcut.path)).release();
    return true;
}

bool InstallationRun::createShortcuts()
{
    bool done = true;
    forEachChange("Shortcuts", [&](const DescriptionElement& child) {
        const std::optional<Shortcut> shortcut = readShortcut(child);
        if (!shortcut) return true;
        const std::string folder = shortcut->path.substr(0, shortcut->path.find_last_of("/\\") + 1);
        if (auto error = createFolder(folder)) {
            fail("ERROR: Creating the folder " + folder + ": " + error.newest()->message);
            done = false;
            return false;
        }
        if (createShortcut(*shortcut)) return true;
        PConsole::print(log_, "ERROR: Creating shortcut: \"%s\" to \"%s\" and args\"%s\"",
                        shortcut->path.c_str(), shortcut->target.c_str(), shortcut->arguments.c_str());
        done = false;
        return true;
    });
    return done;
}

// An earlier installation may have opened it, or found it open.
bool InstallationRun::isPortLogged(std::string_view record) const
{
    const auto port = PortRecord::read(record);
    return std::ranges::any_of(olderLog_[ActionKind::firewall], [&](const LogLine& line) {
        const auto other = line.port();
        return other && port && other->port == port->port &&
               (port->opened.empty() || (other->opened == port->opened && other->name == port->name));
    });
}

bool InstallationRun::updateFirewall()
{
    bool done = true;
    const auto report = [&](FirewallResult result, const std::string& text) {
        const bool isOff = result == FirewallResult::unreachable;
        const char* off = "Firewall: Service is NOT switched on and no exceptions can be added!";
        const std::string line = isOff ? off : "Firewall: " + text;
        ui_.appendLogText(line.c_str(), false);
        if (result != FirewallResult::done) product_.settings.report->add(line.c_str());
    };
    forEachChange("Firewall", [&](const DescriptionElement& child) {
        if (!*child.text()) return true;
        FirewallResult result = FirewallResult::done;
        TUtils::StringBuilder undo;
        if (child.is("Port") && child.get("Port")) {
            const FirewallPort port = readFirewallPort(child, log_);
            result = product_.system.addFirewallPort(port, &undo);
            const std::string record = neighbours_->withoutTheirPort(undo.view());
            const bool isNew = result == FirewallResult::done && !isPortLogged(record);
            if (isNew && actions_.add(LogLine(ActionKind::firewall, record))) {
                product_.system.undoFirewallEntry(record.c_str(), nullptr);
                result = FirewallResult::failed;
            }
            const std::string number = std::to_string(port.port);
            report(result, (result == FirewallResult::done ? "Added port " : "FAILED to add port ") + number);
            if (result == FirewallResult::failed)
                PConsole::print(log_, "ERROR: Adding firewall port: %d (%s)", port.port, port.name.c_str());
        } else if (child.is("Application") && child.get("Target")) {
            std::string path = expand(child.get("Target"));
            TUtils::editText(path, TUtils::cleanPath);
            result = product_.system.findFirewallForApplications();
            report(result, "This system has no exceptions for applications, only for ports: " + path);
        }
        done = done && result != FirewallResult::failed;
        return true;
    });
    return done;
}

bool InstallationRun::runAdditionalInstallations()
{
    // They may ask something, or install another product.
    constexpr ElementName programs[] = {ActionElement("RunProgram"), ActionElement("RunProgramEx")};
    for (const ElementName name : programs)
        if (product_.description.first(name).exists()) turn_.reset();
    product_.openLog = &actions_;
    const int result = runFiles(product_, &ui_, "AdditionalInstall");
    product_.openLog = nullptr;
    return result == 0;
}
