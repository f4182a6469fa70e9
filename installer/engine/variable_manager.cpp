#include "installer/engine/variable_manager.h"

#include "utility/edit_text.h"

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

VariableSource VariableManager::getVariable(const char* name, std::string* value, VariableRecord* record)
{
    const TUtils::LockGuard guard(lock_);
    if (value) value->clear();
    const VariableRecord* found = name ? variables_.get(name) : nullptr;
    if (!found) return VariableSource::none;
    if (value) *value = found->value.view();
    if (record) *record = *found;
    return VariableSource::stored;
}

int VariableManager::setVariable(const char* name, const char* value, const char*, unsigned, const char*)
{
    const TUtils::LockGuard guard(lock_);
    if (!name || !*name) return -1;
    VariableRecord& record = variables_.value(variables_.insert(name));
    record.name = name;
    if (value) record.value = value;
    return 0;
}

TUtils::CharString VariableManager::expandToString(const char* expression, bool)
{
    return expression;
}

int VariableManager::evaluateCondition(const char* condition)
{
    return !condition || std::string_view(condition) != "0";
}

int VariableManager::setFromAssignment(const char* assignment)
{
    const TUtils::CharString name = TUtils::substringBetween(assignment, '[', ']');
    return setValue(name.c_str(), TUtils::substringBetween(assignment, '\'', '\'').c_str());
}
