#pragma once

#include "utility/char_string.h"

// Texts and conditions of a product description that refer to its variables. The engine's variables answer.
class TextExpander
{
  public:
    virtual ~TextExpander() = default;
    // Null when there is nothing to expand, and with `strict` also for an unknown variable.
    virtual TUtils::CharString expandToString(const char* expression, bool strict = false) = 0;
    // 1 true, 0 false, -1 for a faulty condition. No condition is true.
    virtual int evaluateCondition(const char* condition) = 0;
};
