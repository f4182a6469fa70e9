#pragma once

#include <string>
#include <string_view>

namespace platform {

// A library that is loaded while the program runs, by its path or by a name that the system looks for. Null
// on failure; `error` then says in English what is wrong or missing.
void* open_library(std::string_view name, std::string& error);
void* find_in_library(void* library, const char* symbol); // null when it isn't there
bool close_library(void* library);

// As a part of the program: its functions are for all libraries to come, and those that need one of its name
// have it.
void* join_library(std::string_view name, std::string& error);
bool has_library(std::string_view name);       // by the name that it has in itself
void* find_behind_program(const char* symbol); // what libraries would call if the program had none of it

} // namespace platform
