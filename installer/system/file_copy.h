#pragma once

#include "platform/file_access.h"
#include "platform/staged_file.h"
#include "utility/error_code.h"

#include <optional>
#include <string>

// What the source holds, behind what is already written to the target.
TUtils::ErrorCode copyInto(platform::staged_file& target, const std::string& source);
// Replaces the target whole, or leaves it as it was. Without an `access`, that is the old target's.
TUtils::ErrorCode copyWhole(const std::string& source, const std::string& target,
                            const std::optional<platform::file_access>& access = {});
