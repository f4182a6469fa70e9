#pragma once

#include "utility/error_code.h"

#include <functional>

// Runs the step for 0 .. count - 1, several at once, until one fails. Gives the first failure.
TUtils::ErrorCode runParallelSteps(std::size_t count, std::function<TUtils::ErrorCode(std::size_t)> step);
