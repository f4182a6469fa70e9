#pragma once

#include <string>

// Runs "--name" or "--name=value", the hyphens being optional: a command, or else a field to set. What goes
// wrong is reported.
void execute_option_word(const std::string& word);
// For words that were stored, such as those of keys: fields in them are read now.
void expand_and_execute_option_word(const std::string& word);
