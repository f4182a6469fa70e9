#pragma once

#include <string>

// Numbers that users type may be small expressions such as (1920-1280)/2, with the operators
// ?: || && < <= > >= == != + - * / % ! and parentheses. Every part is evaluated, also where the result
// doesn't depend on it. Truth values are 1 and 0.
//
// False when the text isn't a valid expression; `value` is left alone then, and the reason goes
// out as a command's message.
bool evaluate_int_expression(const std::string& text, int& value);
bool evaluate_double_expression(const std::string& text, double& value);
