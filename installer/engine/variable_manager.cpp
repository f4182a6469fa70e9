#include "installer/engine/variable_manager.h"

#include "utility/edit_text.h"
#include "utility/files.h"
#include "utility/path.h"

#include <algorithm>
#include <cstring>

using TUtils::ErrorCode;

ErrorCode VariableManager::init(const char* alias, PredefinedVariablesCallback* predefined, PConsole* log)
{
    if (!alias || !*alias)
        return ErrorCode::make("VariableManager::init", -1,
                               "Failed because variable manager's alias is nullptr or empty");
    alias_ = alias;
    predefined_ = predefined;
    log_ = log;
    return {};
}

ErrorCode VariableManager::addEmbeddedVariableManager(VariableManager* manager)
{
    constexpr const char* here = "VariableManager::addEmbeddedVariableManager";
    const TUtils::LockGuard guard(lock_);
    if (manager->alias_.empty())
        return ErrorCode::make(here, -1,
                               "Failed adding an embedded variable manager, because it has empty alias");
    const auto hasAlias = [manager](const VariableManager* other) {
        return other->alias_.view() == manager->alias_.view();
    };
    if (std::ranges::any_of(embedded_, hasAlias))
        return ErrorCode::make(here, -1,
                               "Failed adding an embedded variable manager, because a manager with the same "
                               "alias already embedded");
    embedded_.push_back(manager);
    return {};
}

std::pair<VariableManager*, const char*> VariableManager::findEmbedded(const char* name) const
{
    const char* slash = std::strchr(name, '/');
    if (!slash || !slash[1]) return {};
    const std::string_view alias(name, static_cast<std::size_t>(slash - name));
    for (VariableManager* manager : embedded_)
        if (manager->alias_.view() == alias) return {manager, slash + 1};
    return {};
}

int VariableManager::setVariable(const char* name, const char* value, const char* expression, unsigned flags,
                                 const char* initial)
{
    const TUtils::LockGuard guard(lock_);
    if (!name || !*name || *name == '?') return -1;
    if (const auto [manager, inner] = findEmbedded(name); manager)
        return manager->setVariable(inner, value, expression, flags, initial);
    if (*name == '$') {
        const char* text = value ? value : initial;
        TUtils::setEnvironmentVariable(name + 1, text && *text ? text : nullptr);
        return -1;
    }
    if (predefined_ && predefined_->getPredefinedVariable(name, nullptr)) return -1;

    const bool isNew = !variables_.get(name);
    VariableRecord& record = variables_.value(variables_.insert(name));
    const unsigned effective = flags & keepStoredFlags && !isNew ? record.flags : flags;
    const auto fill = [&](LimitedText<1560>& field, const char* text) {
        if (!text) return;
        TUtils::CharString clean = text;
        if (!(effective & variableVerbatim) && !(flags & textsAsGiven)) {
            const bool isNetworkPath = std::strspn(text, "/\\") > 1;
            clean.edit([=](char* path) {
                TUtils::removeDoubleSlashes(path + isNetworkPath);
                return 0;
            });
        }
        field = clean.view();
    };
    record.name = name;
    fill(record.initial, initial);
    fill(record.value, isNew && !value ? initial : value);
    fill(record.expression, expression);
    record.flags = effective & (variableRecalculate | variableVerbatim | variableTemporary);
    if (!(flags & variableRecalculate)) record.flags &= ~variableRecalculate;
    if (!isNew) recalculateVariables(&record);
    return 0;
}

int VariableManager::setFromAssignment(const char* assignment)
{
    char name[1024];
    char value[1024];
    if (!TUtils::substringBetweenToBuffer(assignment, '[', ']', name, sizeof name) ||
        !TUtils::substringBetweenToBuffer(assignment, '\'', '\'', value, sizeof value))
        return -1;
    return setValue(name, value);
}

void VariableManager::setRecalculationEnabled(bool enabled)
{
    const TUtils::LockGuard guard(lock_);
    recalculates_ = enabled;
}

VariableManager::Table VariableManager::copyVariables()
{
    const TUtils::LockGuard guard(lock_);
    return variables_;
}
