#pragma once

#include "installer/engine/limited_text.h"
#include "installer/payload/text_expander.h"
#include "utility/console.h"
#include "utility/critical_section.h"
#include "utility/error_code.h"
#include "utility/string_hash_map.h"

#include <string>
#include <utility>
#include <vector>

enum VariableFlags : unsigned {
    variableRecalculate = 0x01, // follows the variables in its expression
    variableVerbatim = 0x02,    // separators of paths stay as they are
    variableTemporary = 0x04,   // kept out of logs and answers files
    // In requests only:
    keepStoredFlags = 0x10000, // an existing variable keeps its flags
    textsAsGiven = 0x20000     // this once, separators of paths stay as they are
};

struct VariableRecord {
    unsigned flags = 0;
    LimitedText<1024> name;
    LimitedText<1560> value;
    LimitedText<1560> expression; // what the value is computed from, with $NAME
    LimitedText<1560> initial;    // for a reset
};

// Where the value of a name came from.
enum class VariableSource {
    embedded = 0, // an embedded installation's variable: "alias/NAME"
    computed = 1, // "?NAME", "$ENVIRONMENT" or a predefined variable
    none = 2,
    stored = 3
};

// Answers the variables that aren't stored but looked up, such as INSTALLER_DIR.
class PredefinedVariablesCallback
{
  public:
    virtual ~PredefinedVariablesCallback() = default;
    // False for a name that isn't predefined. A null value only asks.
    virtual bool getPredefinedVariable(const char* name, std::string* value) = 0;
};

// The named texts of an installation, and the expansion of texts that refer to them. Any thread may use it.
//
// A name may also be "?NAME" (1 when it has a value), "$NAME" (the environment), "alias/NAME" (an embedded
// installation) and "NAME:START:LENGTH" (a piece of the value). Names and texts may be null unless said
// otherwise.
class VariableManager : public TextExpander
{
  public:
    using Table = TUtils::StringHashMap<VariableRecord>;

    // The alias may not be empty; the other two may be null.
    TUtils::ErrorCode init(const char* alias, PredefinedVariablesCallback* predefined, PConsole* log);
    // An embedded installation's variables, which stay its own.
    TUtils::ErrorCode addEmbeddedVariableManager(VariableManager* manager);

    // The value is emptied when there is none. The record is filled for stored and embedded variables.
    VariableSource getVariable(const char* name, std::string* value, VariableRecord* record = nullptr);
    VariableSource getValue(const char* name, std::string& value) { return getVariable(name, &value); }
    VariableSource getInitialValue(const char* name, std::string& value);
    static bool isValueResultOk(VariableSource source)
    {
        return source == VariableSource::embedded || source == VariableSource::stored;
    }

    // These return 0, or -1 when the table didn't change. What is null keeps its stored text; a new variable
    // without a value takes the initial one.
    int setVariable(const char* name, const char* value, const char* expression, unsigned flags,
                    const char* initial);
    int setValue(const char* name, const char* value)
    {
        return setVariable(name, value, nullptr, keepStoredFlags, nullptr);
    }
    int setInitialValue(const char* name, const char* initial)
    {
        return setVariable(name, nullptr, nullptr, keepStoredFlags, initial);
    }
    // "[NAME]='value'". Callers ignore texts without brackets or quotes.
    int setFromAssignment(const char* assignment);
    // Mode 1 computes the value from its expression; without one, and in mode 2, it is the initial one. -1
    // for an unknown name.
    int resetVariable(const char* name, int mode);

    // Replaces each [NAME]. False, with an empty result, when there is nothing to expand, and with `strict`
    // also for an unknown name, which otherwise stays as it is.
    bool expand(const char* expression, std::string& result, bool strict = false);
    // The same, but null in place of false.
    TUtils::CharString expandToString(const char* expression, bool strict = false) override;
    // Replaces each $NAME. False for an unknown name, or when the result has `size` bytes or more.
    bool expandDollarReferences(const char* text, std::string& result, int size = 1560);
    // The value that an expression gives now. It refers to others by $NAME, or, without any '$', by [NAME].
    bool compute(const char* expression, std::string& value, int size = 1560);
    // 1 true, 0 false, -1 for a faulty condition, which most callers take for true. No condition is true.
    int evaluateCondition(const char* condition) override;

    // All variables that follow others, but for this one.
    void recalculateVariables(const VariableRecord* skip);
    void setRecalculationEnabled(bool enabled); // off while many are set
    Table copyVariables();                      // without those of embedded installations

  private:
    // The embedded installation that "alias/NAME" belongs to, and NAME.
    std::pair<VariableManager*, const char*> findEmbedded(const char* name) const;
    VariableSource lookUp(const char* name, std::string* value, VariableRecord* record);
    VariableSource getPiece(const char* name, std::string* value, VariableRecord* record);
    bool expandReference(std::string_view name, const char* expression, std::string& value);

    TUtils::CriticalSection lock_;
    Table variables_{10, 0.8F, 0.25F};
    std::vector<VariableManager*> embedded_;
    TUtils::CharString alias_;
    PredefinedVariablesCallback* predefined_ = nullptr;
    PConsole* log_ = nullptr;
    bool recalculates_ = true;
};
