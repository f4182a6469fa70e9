#pragma once

#include "installer/description/description_element.h"
#include "utility/cmd_param_list.h"

#include <optional>
#include <set>

class InstallerUI;
class VariableManager;
struct Product;

// What a description does with the arguments of the command line before anything else: it prints a text,
// demands them, checks their values, or refuses those that it doesn't know.
class CommandLineOverrides
{
  public:
    CommandLineOverrides(VariableManager& variables, const TUtils::CmdParamList& commandLine, InstallerUI& ui,
                         PConsole* log)
        : variables_(variables), commandLine_(commandLine), ui_(ui), log_(log)
    {
    }

    // Code 1 without a text when the run ends here; the interface has the exit code then.
    TUtils::ErrorCode apply(const DescriptionElement& list);

  private:
    void readFilter(const DescriptionElement& filter);
    TUtils::ErrorCode applyArgumentOverride(const DescriptionElement& argument);
    TUtils::ErrorCode showOverrideMessage(const DescriptionElement& argument, bool isError);
    TUtils::ErrorCode refuseUnknown();
    TUtils::ErrorCode endWith(int exitCode);

    VariableManager& variables_;
    const TUtils::CmdParamList& commandLine_;
    InstallerUI& ui_;
    PConsole* log_;
    std::optional<std::set<std::string>> known_;
    std::string title_;
    std::string body_ = "Unrecognized command line arguments: ";
    bool listsUnknown_ = true;
};

// With those of the product's description.
TUtils::ErrorCode executeCommandLineOverrides(Product& product, InstallerUI& ui);
