/*
 * Formats messages about commands and hands each to whoever listens. The report functions build a
 * line, mostly through command_printf(), and report_lines() passes it to the calling thread's
 * innermost keeper or else to standard error and the hook. A message has two forms, one to print
 * and one to show, which differ only for exceptions. Whether a file has failed is remembered apart
 * from the messages, for the whole process.
 */
#include "player/base/command_messages.h"

#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <new>
#include <utility>

namespace {

// A count and not a flag, so that enabling can be nested: messages are printed until each enable
// has had its disable.
std::atomic<int> command_message_depth{0};
std::atomic<bool> file_failed{false};
// Each thread has its own, so keeping messages on one doesn't swallow those of another.
thread_local command_messages_kept* keeper = nullptr;

std::string about(const std::string& subject, const std::string& text)
{
    return '"' + subject + "\": " + text + '\n';
}

// Shows the code in both notations, as some are known by their hexadecimal form: -2 is followed by
// 0xFFFFFFFE.
void print_code(const std::string& subject, const char* what, std::int32_t code, const std::string& reason)
{
    command_printf("\"%s\": %s error %d (0x%08X): %s\n", subject.c_str(), what, code,
                   static_cast<unsigned>(code), reason.c_str());
}

void print_about(const std::string& subject, const char* what)
{
    command_printf("\"%s\": %s\n", subject.c_str(), what);
}

} // namespace

void enable_command_messages()
{
    ++command_message_depth;
}

void disable_command_messages()
{
    --command_message_depth;
}

// The keepers of a thread form a stack through outer_. They must go in reverse order on the thread
// that made them, or `keeper` would point to one that is gone.
command_messages_kept::command_messages_kept() : outer_(std::exchange(keeper, this)) {}

command_messages_kept::~command_messages_kept()
{
    keeper = outer_;
}

bool has_failed_file()
{
    return file_failed;
}

void note_failed_file()
{
    file_failed = true;
}

void flush_printed()
{
    // ferror() may tell of an earlier write while fflush() itself succeeds and sets no errno. The
    // 0 then stays and is reported as EIO, not as some leftover number.
    errno = 0;
    const bool failed = std::fflush(stdout) != 0 || std::ferror(stdout) != 0;
    const int error = errno;
    // The error flag would otherwise stay set, and the next call would report the same failure
    // again.
    std::clearerr(stdout);
    if (!failed || error == EPIPE) return; // whoever reads the first lines alone has what they want
    report_io_exception(io::write_error("Standard output", error ? error : EIO));
    note_failed_file();
}

void report_lines(const message_lines& lines)
{
    // A keeper takes the lines even while messages are disabled, and neither standard error nor
    // the hook gets them from here.
    if (keeper) return keeper->lines.append(lines);
    if (command_message_depth > 0) std::fputs(lines.printed.c_str(), stderr);
    // The hook is loaded once, so the pointer that was tested is the one called even if another
    // thread changes it meanwhile.
    if (const auto hook = command_message_hook.load(); hook && !lines.shown.empty()) hook(lines.shown);
}

void command_printf(const char* format, ...)
{
    // Saves the formatting when nobody would get the line.
    if (command_message_depth <= 0 && !command_message_hook.load() && !keeper) return;

    std::va_list values;
    va_start(values, format);
    // Each vsnprintf() uses up its list of values, and the text is formatted twice: first to
    // measure it, then to write it.
    std::va_list again;
    va_copy(again, values);
    std::string line(static_cast<std::size_t>(std::vsnprintf(nullptr, 0, format, again)), '\0');
    va_end(again);
    // The size includes the terminating null, for which a string has room behind its last
    // character. Without the 1 the last character would be cut off.
    std::vsnprintf(line.data(), line.size() + 1, format, values);
    va_end(values);
    report_lines({line, line});
}

void report_invalid_option(const std::string& subject)
{
    print_about(subject, "Invalid option");
}

void report_missing_closing_bracket(const std::string& subject)
{
    print_about(subject, "Missing field closing bracket");
}

void report_file_includes_itself(const std::string& path)
{
    print_about(path, "File includes itself");
}

void report_invalid_field(const std::string& subject)
{
    print_about(subject, "Invalid field");
}

void report_invalid_global_value(const std::string& value, const std::string& field)
{
    command_printf("Invalid value \"%s\" for global field \"%s\"\n", value.c_str(), field.c_str());
}

void report_invalid_layer_value(const std::string& value, const std::string& field)
{
    command_printf("Invalid value \"%s\" for layer field \"%s\"\n", value.c_str(), field.c_str());
}

void report_field_requires_selected_layer(const std::string& subject)
{
    print_about(subject, "Field access requires a selected layer");
}

void report_option_requires_selected_layer(const std::string& subject)
{
    print_about(subject, "Option requires a selected layer");
}

void report_empty_layer_set(const std::string& subject, const std::string& selection)
{
    command_printf("\"%s\": Empty layer set \"%s\"\n", subject.c_str(), selection.c_str());
}

void report_invalid_layer_index(const std::string& subject, int index)
{
    command_printf("\"%s\": Invalid layer index %d\n", subject.c_str(), index);
}

// Index and field are joined as in the option itself, so index 2 and field "name" appear as
// "2:name".
void report_invalid_subfield(const std::string& subject, int index, const std::string& field)
{
    command_printf("\"%s\": invalid subfield \"%d:%s\"\n", subject.c_str(), index, field.c_str());
}

void report_invalid_suboption(const std::string& subject, int index, const std::string& field,
                              const std::string& value)
{
    command_printf("\"%s\": invalid suboption \"%d:%s=%s\"\n", subject.c_str(), index, field.c_str(),
                   value.c_str());
}

void report_count_mismatch(const std::string& subject, int layers, int values)
{
    command_printf("\"%s\": Numbers of layers (%d) and values (%d) do not match\n", subject.c_str(), layers,
                   values);
}

void report_open_error(const std::string& path)
{
    print_about(path, "Open error");
}

// For failures with a number from the system; report_open_error() has no reason to give, and
// report_open_error_text() has only words.
void report_open_error_code(const std::string& path, std::int32_t code, const std::string& reason)
{
    print_code(path, "Open", code, reason);
}

void report_open_error_text(const std::string& path, const std::string& reason)
{
    command_printf("\"%s\": Open error: %s\n", path.c_str(), reason.c_str());
}

void report_no_images(const std::string& path)
{
    print_about(path, "Path contains no images");
}

void report_create_error(const std::string& subject, std::int32_t code, const std::string& reason)
{
    print_code(subject, "Create", code, reason);
}

void report_invalid_file_type(const std::string& path)
{
    print_about(path, "Invalid file type");
}

void report_layer_has_no_audio(const std::string& subject, const std::string& layer)
{
    command_printf("\"%s\": Layer \"%s\" has no audio\n", subject.c_str(), layer.c_str());
}

void report_no_work_area_audio(const std::string& subject)
{
    print_about(subject, "Could not get audio for work area (out of memory?)");
}

void report_io_exception(const io::exception& error)
{
    const std::string message = error.message();
    // The printed line has the exception's what() and its message, the shown one the message
    // alone. Without a message what() stands in, so the shown line is never left without a reason.
    report_lines({about(error.name(), error.what() + (": " + message)),
                  about(error.name(), message.empty() ? error.what() : message)});
}

void report_out_of_memory(const std::string& subject)
{
    print_about(subject, "Not enough memory");
}

void report_exception(const std::string& subject, const std::exception& error)
{
    // An exception that is also a code_word brings a sentence for the shown line; the printed line
    // keeps what(). For others both lines are the same.
    const auto* const word = dynamic_cast<const code_word*>(&error);
    report_lines({about(subject, error.what()), about(subject, word ? word->sentence() : error.what())});
}

// Call it only inside a catch block: `throw;` with no exception at hand ends the program. The
// rethrown exception is sorted by type here, so callers need a single handler. One that matches
// none of the types goes on to the caller.
void report_current_exception(const std::string& subject)
{
    try {
        throw;
    } catch (const io::exception& error) {
        report_io_exception(error);
    } catch (const std::bad_alloc&) {
        report_out_of_memory(subject);
    } catch (const std::exception& error) {
        report_exception(subject, error);
    }
}
