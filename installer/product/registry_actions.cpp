#include "installer/product/registry_actions.h"

#include "installer/description/description_element.h"
#include "installer/description/run_actions.h"
#include "installer/product/installer_ui.h"
#include "installer/product/lost_changes.h"
#include "installer/product/registry_log.h"
#include "installer/system/change_lock.h"
#include "installer/system/registry_values.h"
#include "installer/system/setting_change.h"
#include "installer/system/undo_record.h"
#include "utility/error_text.h"

#include <algorithm>

// Registry values and keys that a product sets or removes.

namespace {

// One element: a value or a key.
class RegistryAction
{
  public:
    RegistryAction(Product& product, const DescriptionElement& element, RegistryLog& registryLog);
    void perform(InstallerUI* ui);

  private:
    struct Kind {
        ElementName name;
        bool (RegistryAction::*act)(); // false when it fails
        bool needsText = false;
    };
    static const Kind kinds[];

    bool addValue();
    bool addKey();
    bool removeValue();
    bool removeKey();

    std::string textOf(const char* text) const;
    void saveOldValues() const;
    void logNewKeys(int count);
    std::optional<std::string> currentField() const;

    Product& product_;
    const DescriptionElement& element_;
    RegistryLog& registryLog_;
    const std::string place_, path_, name_;
    const bool isLogged_;
};

const RegistryAction::Kind RegistryAction::kinds[] = {
    {"AddValue", &RegistryAction::addValue, true},
    {"AddKey", &RegistryAction::addKey},
    {"RemoveValue", &RegistryAction::removeValue},
    {"RemoveKey", &RegistryAction::removeKey},
};

RegistryAction::RegistryAction(Product& product, const DescriptionElement& element, RegistryLog& registryLog)
    : product_(product), element_(element), registryLog_(registryLog), place_(element.get("Place")),
      path_(textOf(element.get("Path"))), name_(textOf(element.get("Value"))),
      isLogged_(product.description.holds(element, "ActionLog"))
{
}

void RegistryAction::perform(InstallerUI* ui)
{
    PConsole* log = product_.settings.log;
    const auto* kind = std::ranges::find_if(kinds, [&](const Kind& one) { return element_.is(one.name); });
    if (kind == std::end(kinds)) {
        PConsole::print(log, "ERROR: Unsupported registry action \"%s\"", element_.name());
        return;
    }
    if (kind->needsText && !*element_.text()) {
        PConsole::print(log, "ERROR: No registry value supplied!");
        return;
    }
    saveOldValues();
    const bool done = (this->*kind->act)();
    if (const char* text = element_.get("Log"); text && ui) ui->appendLogText(textOf(text).c_str(), false);
    if (!done && product_.settings.logLevel > 1)
        PConsole::print(
            log, "ERROR: Registry action returned error result: %s (Place: %s|Path: %s|Value: %s)",
            element_.name(), place_.c_str(), path_.c_str(), element_.get("Value") ? name_.c_str() : "(null)");
}

std::string RegistryAction::textOf(const char* text) const
{
    std::string result = text ? text : "";
    if (product_.description.isOn(element_, "Expand")) product_.description.variables.expand(text, result);
    return result;
}

// For a way back, since the log doesn't name them.
void RegistryAction::saveOldValues() const
{
    SavedRegistry& saved = product_.records.registry;
    auto key = registryKeyOf(place_, path_);
    if (key && element_.is("AddValue") && isLogged_)
        saved.noteState(*key, name_);
    else if (key && !element_.is("RemoveKey"))
        saved.addState(*key, name_, !isLogged_);
    if (!key || !element_.is("RemoveKey")) return;
    for (int count = element_.number("KeyCount", 1); count > 0 && !key->path.empty(); --count) {
        saved.addKey(*key);
        key->path.resize(std::min(key->path.rfind('\\'), key->path.size()));
    }
}

std::optional<std::string> RegistryAction::currentField() const
{
    const auto key = registryKeyOf(place_, path_);
    platform::registry_value value;
    if (!key || platform::read_registry_value(*key, name_, value) != 0) return {};
    return registryField(value);
}

void RegistryAction::logNewKeys(int count)
{
    if (count > 0 && isLogged_) registryLog_.addKeys(count, place_, path_);
}

bool RegistryAction::addValue()
{
    if (breaksActionLog(path_) || breaksActionLog(name_)) return false;
    SettingChange change = {.kind = SettingChange::Kind::registry, .place = {place_, path_, name_}};
    change.old = currentField();
    const char* type = element_.get("Type");
    int created = 0;
    const bool done =
        writeRegistryValue(place_, path_, type ? type : "", name_, textOf(element_.text()), created) == 0;
    change.written = currentField();
    change.time = currentTime();
    logNewKeys(created);
    if (!done || !isLogged_) return done;
    claimLostChange(product_, change); // not the key: an empty one may be somebody's own
    registryLog_.addValue(change);
    return done;
}

bool RegistryAction::addKey()
{
    const int created = breaksActionLog(path_) ? 0 : createRegistryKeyPath(place_, path_);
    logNewKeys(created);
    return created > 0;
}

bool RegistryAction::removeValue()
{
    return removeRegistryValue(place_, path_, name_) == 0;
}

bool RegistryAction::removeKey()
{
    return removeRegistryKeyPath(place_, path_, element_.number("KeyCount", 1)) > 0;
}

} // namespace

// All of an element's changes are made together, after the log has named them.
bool performRegistryActions(Product& product, InstallerUI* ui, const DescriptionElement& element)
{
    if (!element.is(ActionElement("Registry"))) return true;
    const ChangeLock lock;
    platform::registry_transaction transaction;
    RegistryLog log(product);
    for (const DescriptionElement& child : element.children()) {
        if (!child.get("Place") || !child.get("Path") || !product.description.holds(child)) continue;
        RegistryAction(product, child, log).perform(ui);
    }
    const int error = log.commit(transaction);
    if (error != 0) {
        const std::string text = std::string("ERROR: The registry could not be changed: ") +
                                 TUtils::systemErrorText(error).c_str();
        PConsole::print(product.settings.log, "%s", text.c_str());
        product.settings.report->add(text.c_str());
    }
    if (ui) ui->appendLogText(nullptr, true);
    return error == 0;
}
