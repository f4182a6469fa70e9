#pragma once

#include "installer/description/description_element.h"
#include "installer/description/trigger.h"
#include "installer/variables/variable_manager.h"
#include "utility/cmd_param_list.h"

class Installer;

// Gives the variables that a description or an answers file declares their defaults and first values.
class DefaultValuesReader
{
  public:
    // The command line may be null.
    DefaultValuesReader(Installer& installer, const TUtils::CmdParamList* commandLine);

    // The triggers are those to run right afterwards.
    TUtils::GrowArray<TriggerRecord> read(const DescriptionElement& list);

  private:
    // A variable while its element is read.
    struct Variable {
        const DescriptionElement& element;
        const char* name;
        const char* text;
        const char* usual; // the attribute `Default`, or null
        unsigned flags = 0;
        std::string current;
        bool keepsOld = false; // the value that it has from an earlier installation
        bool isFixed = false;  // the same, whatever the type of the value
    };
    struct DataType;

    bool keepsOld(const DescriptionElement& element);
    void declare(const DescriptionElement& element);
    void readValue(const DescriptionElement& element, const char* type);
    void takeLiterally(const DescriptionElement& element);
    void settleLiterals();

    // What is null stays as it is. The second one sets the value even if an old one should be kept.
    void store(const Variable& variable, const char* value, const char* expression, const char* initial);
    void storeAnyway(const Variable& variable, const char* value, const char* expression,
                     const char* initial);

    static void keepChoice(Variable& variable, const std::string& followed);
    void readRegistry(Variable& variable);
    void matchRegistry(Variable& variable);
    void readOtherLog(Variable& variable);
    void findApplication(Variable& variable);
    void expandDollars(Variable& variable);
    void expandBrackets(Variable& variable);
    void findProcess(Variable& variable);
    void readArgument(Variable& variable);
    void findFile(Variable& variable);
    void readEnvironment(Variable& variable);
    void readOtherDescription(Variable& variable);

    Installer& installer_;
    VariableManager& variables_;
    PConsole* log_;
    const TUtils::CmdParamList* commandLine_;
    std::vector<std::string> literals_;
};
