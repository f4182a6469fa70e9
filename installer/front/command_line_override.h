#pragma once

#include "utility/cmd_param_list.h"
#include "utility/error_code.h"

#include <string_view>
#include <vector>

// Parameters that an installer was packed with. A rule's implications hold when one of its conditions is on
// the command line, or always when it has none.
struct OverrideRule {
    TUtils::CmdParamList conditions;
    TUtils::CmdParamList implications;
};

class CommandLineOverride
{
  public:
    static bool isFilled(); // whether the packer has written any
    TUtils::ErrorCode readStaticBlock();
    TUtils::ErrorCode readOverrides(std::string_view block);
    // Appends the implications of every rule that holds.
    void collectImplications(TUtils::CmdParamList& list, const TUtils::CmdParamList& commandLine) const;

  private:
    std::vector<OverrideRule> rules_;
};
