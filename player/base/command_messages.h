#pragma once

#include "player/base/exceptions.h"

#include <atomic>
#include <cstdint>
#include <string>

// What commands and fields have to say, one line for each failure. Standard error gets it only while commands
// are at work, so that a window's user isn't talked to on a console.

// These count: messages stay on until the outermost user switches them off.
void enable_command_messages();
void disable_command_messages();

// Messages are on while one of these lives.
class command_messages_on
{
  public:
    command_messages_on() { enable_command_messages(); }
    ~command_messages_on() { disable_command_messages(); }
    command_messages_on(const command_messages_on&) = delete;
    command_messages_on& operator=(const command_messages_on&) = delete;
};

// Lines as standard error gets them, and as people read them in a window: without the names of exceptions,
// which are for scripts.
struct message_lines {
    std::string printed;
    std::string shown;

    bool empty() const { return printed.empty(); }
    void append(const message_lines& more)
    {
        printed += more.printed;
        shown += more.shown;
    }
};

// Gets every line, printed or not: a window can show here what its menus and dialogs would keep to
// themselves. Comes on the thread that failed.
inline std::atomic<void (*)(const std::string& line)> command_message_hook = nullptr;

// Keeps what this thread has to say while one of these lives: who works on several frames at once tells of
// them in their order, with report_lines().
class command_messages_kept
{
  public:
    command_messages_kept();
    ~command_messages_kept();
    command_messages_kept(const command_messages_kept&) = delete;
    command_messages_kept& operator=(const command_messages_kept&) = delete;

    message_lines lines;

  private:
    command_messages_kept* outer_;
};

// Whether a file couldn't be opened or saved, or a picture is missing. Scripts see it in the program's exit
// status.
bool has_failed_file();
void note_failed_file();

// Sends off what has been printed on standard output. A full disk counts as a failed file.
void flush_printed();

void report_lines(const message_lines& lines);
[[gnu::format(printf, 1, 2)]] void command_printf(const char* format, ...);

// `subject` is what the user named: a command's word, a field, an assignment or a path.

void report_invalid_option(const std::string& subject);
void report_missing_closing_bracket(const std::string& subject);
void report_file_includes_itself(const std::string& path);

void report_invalid_field(const std::string& subject);
void report_invalid_global_value(const std::string& value, const std::string& field);
void report_invalid_layer_value(const std::string& value, const std::string& field);
void report_field_requires_selected_layer(const std::string& subject);
void report_option_requires_selected_layer(const std::string& subject);
void report_empty_layer_set(const std::string& subject, const std::string& selection);
void report_invalid_layer_index(const std::string& subject, int index);
void report_invalid_subfield(const std::string& subject, int index, const std::string& field);
void report_invalid_suboption(const std::string& subject, int index, const std::string& field,
                              const std::string& value);
void report_count_mismatch(const std::string& subject, int layers, int values);

void report_open_error(const std::string& path);
void report_open_error_code(const std::string& path, std::int32_t code, const std::string& reason);
void report_open_error_text(const std::string& path, const std::string& reason);
void report_no_images(const std::string& path);
void report_create_error(const std::string& subject, std::int32_t code, const std::string& reason);
void report_invalid_file_type(const std::string& path);
void report_layer_has_no_audio(const std::string& subject, const std::string& layer);
void report_no_work_area_audio(const std::string& subject);

// An exception whose what() is a code word, which scripts know. People get a sentence in its place.
class code_word : public std::exception
{
  public:
    virtual const char* sentence() const noexcept = 0;
};

void report_io_exception(const io::exception& error);
void report_out_of_memory(const std::string& subject);
void report_exception(const std::string& subject, const std::exception& error);
// For a catch block: whichever of these fits what was thrown.
void report_current_exception(const std::string& subject);
