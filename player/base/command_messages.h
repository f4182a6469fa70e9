#pragma once

#include "player/base/exceptions.h"

#include <cstdint>
#include <string>

// What commands tell on standard error, one line for each failure. Nothing is printed unless commands are at
// work, so that a window's user isn't talked to on a console.

// These count: messages stay on until the outermost user switches them off.
void enable_command_messages();
void disable_command_messages();

[[gnu::format(printf, 1, 2)]] void command_printf(const char* format, ...);

// `subject` is what the user named: a path, a field, a command's word.
void report_open_error_code(const std::string& subject, std::int32_t code);
void report_open_error_text(const std::string& subject, const std::string& text);
void report_io_exception(const io::exception& error);
void report_out_of_memory(const std::string& subject);
void report_exception(const std::string& subject, const std::exception& error);
