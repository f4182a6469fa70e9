#include "player/base/command_messages.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

namespace {

std::atomic<int> command_message_depth{0};

} // namespace

void enable_command_messages()
{
    ++command_message_depth;
}

void disable_command_messages()
{
    --command_message_depth;
}

void command_printf(const char* format, ...)
{
    if (command_message_depth <= 0) return;
    std::va_list values;
    va_start(values, format);
    std::vfprintf(stderr, format, values);
    va_end(values);
}

void report_open_error_code(const std::string& subject, std::int32_t code)
{
    command_printf("\"%s\": Open error %d (0x%08X)\n", subject.c_str(), code, static_cast<unsigned>(code));
}

void report_open_error_text(const std::string& subject, const std::string& text)
{
    command_printf("\"%s\": Open error: %s\n", subject.c_str(), text.c_str());
}

void report_io_exception(const io::exception& error)
{
    command_printf("\"%s\": %s: %s\n", error.name(), error.what(), error.message());
}

void report_out_of_memory(const std::string& subject)
{
    command_printf("\"%s\": Not enough memory\n", subject.c_str());
}

void report_exception(const std::string& subject, const std::exception& error)
{
    command_printf("\"%s\": %s\n", subject.c_str(), error.what());
}
