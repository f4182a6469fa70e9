#include "player/shell/command_line.h"

#include "platform/file.h"
#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/base/streams.h"
#include "player/base/text.h"
#include "player/document/frame_words.h"
#include "player/document/opening_together.h"
#include "player/document/patient_work.h"
#include "player/document/sequence_pattern.h"
#include "player/document/state.h"
#include "player/fields/layer_fields.h"
#include "player/persistence/recent_files.h"
#include "player/shell/command_words.h"
#include "player/shell/commands.h"
#include "player/shell/composition_files.h"
#include "player/shell/field_words.h"
#include "player/shell/main_window.h"
#include "player/shell/option_words.h"
#include "player/shell/recent_layers.h"
#include "utility/ascii.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <set>
#include <span>
#include <utility>

namespace {

using jiv::state;

// The command files that are being run, by absolute path: one that includes itself would never end.
std::set<std::string> files_in_progress;

struct file_in_progress {
    explicit file_in_progress(const std::string& path) : entry(files_in_progress.insert(path).first) {}
    ~file_in_progress() { files_in_progress.erase(entry); }
    file_in_progress(const file_in_progress&) = delete;
    file_in_progress& operator=(const file_in_progress&) = delete;
    std::set<std::string>::iterator entry;
};

std::string read_text(const std::string& path)
{
    io::file file(path, "rb");
    std::string text;
    io::read_rest(file, text);
    remove_byte_order_mark(text);
    return text;
}

// Whether there is a sequence to take frames from, and a frame to take. Nobody else tells when there isn't.
bool names_frames(const std::string& path, const std::string& frames)
{
    return !img::is_supported_image(path) ||
           (!find_pattern_patiently(path).empty() && !parse_frame_list(frames).empty());
}

// Whether what has been opened is all that was asked for. Movies know no list, and one such as "1..9" is only
// read up to its first point.
bool follows_list(const std::string& path, const std::string& frames)
{
    return img::is_supported_image(path) && frames.find_first_not_of("0123456789+-/,") == frames.npos;
}

// Whether the line ends the player, so that nobody sees what it has opened.
bool will_exit = false;

// Any frame opens its whole sequence, also one that isn't there.
bool names_missing_frame(const std::string& file)
{
    const std::string mask = path_filename(make_sequence_pattern(file));
    return match_number_pattern(path_filename(file), mask) && !platform::examine(file);
}

void report_missing_frame(const std::string& file)
{
    report_open_error_text(file, "No such file or directory");
    note_failed_file();
}

// Who opens a frame and exits asks whether it can be read.
void try_to_read(const std::string& file)
{
    state& state = jiv::document();
    track_info* const layer = state.selected_layer();
    if (!layer || !is_image_like(layer->source_type) || is_reader_kind(layer->source_type)) return;
    const std::vector<std::string>& names = *layer->names;
    const auto named = std::ranges::find(names, path_filename(file)) - names.begin();
    if (named == std::ssize(names) && names_missing_frame(file)) {
        report_missing_frame(file);
        if (state.layer_count() > 1) return;
        // Nor is there a picture to save in its place.
        const int end = layer->timeline_out_point();
        state.set_timeline_length(std::max(state.timeline_length(), end + 1), true);
        return state.set_time(end);
    }
    composition_context at = state.context();
    at.resolution = cache_resolution_type::full;
    const int frame = named < std::ssize(names) ? static_cast<int>(named) : 0;
    const img::image* const picture = layer->load_decoded_frame(frame, at);
    if (!picture || !picture->fault.empty()) note_failed_file();
}

// Opens a file as a layer. Returns how many of the words behind it belong to it.
std::size_t open_media(const std::string& word, std::span<const std::string> following)
{
    if (is_composition_file_name(word)) {
        command_printf("\"%s\": A composition has to come first, before all other words\n", word.c_str());
        return 0;
    }
    state& state = jiv::document();
    std::string path = media_path(word);
    std::size_t taken = count_other_frames(path, following);
    const std::span<const std::string> other_frames = following.first(taken);
    const auto next = [&] { return taken < following.size() ? following[taken] : std::string(); };
    if (next() == "--fcheck") {
        path = convert_fcheck_pattern(path);
        taken++;
    }
    const std::string range = "--range=";
    const std::string how = next();
    if (how.starts_with(range)) {
        const std::string frames = how.substr(range.size());
        const bool opened = state.open_file_or_sequence(path, frames);
        if (opened ? !follows_list(path, frames) : !names_frames(path, frames)) {
            report_invalid_option(how);
            note_failed_file();
        }
    } else if (how == "--still_image")
        open_or_add_layer_by_path(path, as_still, at_the_beginning, one_view);
    else if (how == "--force_sequence") {
        if (!state.add_sequence_layer(path) && find_pattern_patiently(path).empty())
            report_invalid_option(how);
    } else {
        if (open_or_add_layer_by_path(path, with_its_sequence, at_the_beginning, one_view) && will_exit) {
            try_to_read(path);
            for (const std::string& word : other_frames)
                if (const std::string file = full_path(word); !platform::examine(file))
                    report_missing_frame(file);
        }
        return taken;
    }
    return taken + 1;
}

std::string file_faults; // of the current line, or of the last one

// Opens what a word names, and keeps for the window what is wrong with it.
template <class Open>
void hear_of_file(const std::string& word, Open open)
{
    message_lines lines;
    bool failed = true;
    {
        const command_messages_kept told;
        try {
            failed = !open();
        } catch (const std::exception&) {
            report_current_exception(word);
        }
        lines = told.lines;
    }
    if (!lines.empty()) report_lines(lines);
    if (!failed) return;
    note_failed_file();
    file_faults += lines.shown;
}

bool has_lost_file = false; // the last one that was named

// Who reads in a window which files are missing needn't read all settings of their layers, too.
void run_lost_setting(const std::string& word)
{
    std::string printed;
    {
        const command_messages_kept told;
        execute_option_word(word);
        printed = told.lines.printed;
    }
    report_lines({printed, {}});
}

// Runs a word and returns how many of those behind it belong to it.
std::size_t run_word(const std::string& word, std::span<const std::string> following)
{
    if (word.empty()) return 0;
    if (word.size() > 1 && word.starts_with("--")) {
        const bool is_lost = has_lost_file && !jiv::document().has_selection() &&
                             is_settable_layer_field(word.substr(2, word.find('=') - 2));
        is_lost ? run_lost_setting(word) : execute_option_word(word);
        return 0;
    }
    if (is_command_file_name(word)) {
        run_command_file(word);
        return 0;
    }
    // What follows is meant for this file. If it can't be opened, no other layer is to suffer it.
    jiv::document().clear_selection();
    std::size_t taken = 0;
    hear_of_file(word, [&] {
        taken = open_media(word, following);
        return jiv::document().has_selection();
    });
    has_lost_file = !jiv::document().has_selection();
    return taken;
}

int lines_in_progress = 0;

struct line_in_progress {
    explicit line_in_progress(const std::vector<std::string>& words)
    {
        if (lines_in_progress++ == 0) {
            will_exit = false;
            file_faults.clear();
        }
        will_exit = will_exit || std::ranges::find(words, "--exit") != words.end();
    }
    ~line_in_progress() { lines_in_progress--; }
    line_in_progress(const line_in_progress&) = delete;
    line_in_progress& operator=(const line_in_progress&) = delete;

    command_messages_on messages;
    recent_entries_together recent_files;
    jiv::opening_together layers;
};

// A composition that comes first is opened before all else. Returns where the other words begin.
std::size_t open_first_composition(const std::vector<std::string>& words)
{
    std::size_t first = 1;
    while (first < words.size() && is_heard_at_start(words[first]))
        first++;
    if (first == words.size() || !is_composition_file_name(words[first]) || words[first].starts_with("--"))
        return 1;
    // It opens without those of its files that can't be.
    hear_of_file(words[first], [&] { return open_composition(words[first]) && !has_failed_file(); });
    return first + 1;
}

} // namespace

void process_command_line(const std::vector<std::string>& words)
{
    const line_in_progress line(words);
    const std::string expand_variables = "--expand_env_vars=";
    bool with_variables = false; // else %{field}
    bool has_empty_word = false;
    for (std::size_t i = open_first_composition(words); i < words.size() && !exit_requested(); i++) {
        if (words[i].starts_with(expand_variables)) {
            with_variables = std::atoi(words[i].c_str() + expand_variables.size()) != 0;
            continue;
        }
        try {
            jiv::document().finish_looks();
            const std::string word =
                with_variables ? expand_environment_variables(words[i]) : expand_field_references(words[i]);
            has_empty_word = has_empty_word || word.empty();
            i += run_word(word, std::span(words).subspan(i + 1));
        } catch (const std::exception&) {
            report_current_exception(words[i]);
            note_failed_file();
        }
    }
    // Such as a variable that isn't set. Nobody would see that its picture is missing.
    if (has_empty_word && will_exit && lines_in_progress == 1 && jiv::document().layer_count() == 0) {
        report_open_error_text("", "An empty word names no file");
        note_failed_file();
    }
    flush_printed(); // whoever reads it through a pipe needn't wait for the program's end
}

std::string take_file_faults()
{
    return std::exchange(file_faults, {});
}

bool is_command_line_running()
{
    return lines_in_progress > 0;
}

void run_command_file(const std::string& path)
{
    const std::string file = full_path(path);
    if (files_in_progress.contains(file)) {
        report_file_includes_itself(file);
        return note_failed_file();
    }
    const auto text = std::make_shared<std::string>();
    try {
        const auto read = [file, text] {
            *text = read_text(file);
            return true;
        };
        if (!work_patiently(file, read)) return note_failed_file();
    } catch (const io::exception&) {
        return hear_of_file(file, [&] {
            report_open_error(file);
            return false;
        });
    }
    const file_in_progress entry(file);
    run_command_text("zantorplayer\n" + *text);
}

void run_command_text(std::string_view text)
{
    process_command_line(split_command_words(join_command_lines(text)));
}

std::string media_path(const std::string& word)
{
    return word.starts_with("shm:/") ? word : full_path(word);
}

bool is_composition_file_name(std::string_view path)
{
    const std::string extension = path_extension(path);
    return extension == ".zplcomp" || extension == ".jivcomp";
}

bool is_command_file_name(std::string_view path)
{
    const std::string extension = path_extension(path);
    return extension == ".zplcmd" || extension == ".jivcmd";
}

bool is_command_text(std::string_view text)
{
    const char* const blanks = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    const std::string_view word = text.substr(0, text.find_first_of(blanks));
    return word == "--zplcmd" || word == "--jivcmd";
}

std::string join_command_lines(std::string_view text)
{
    std::string joined;
    for (std::string& line : split_at_char(text, '\n')) {
        if (line.ends_with('\r')) line.pop_back();
        if (line == "//" || line.starts_with("// ") || line.starts_with("//\t")) continue;
        joined += line + ' ';
    }
    return joined;
}

std::string expand_environment_variables(const std::string& word)
{
    std::string result;
    std::size_t at = 0;
    for (std::size_t percent; (percent = word.find('%', at)) != std::string::npos;) {
        result.append(word, at, percent - at);
        const auto in_name = [](char c) { return TUtils::isLetterOrDigit(c) || c == '_'; };
        const auto name_end =
            std::find_if_not(word.begin() + static_cast<std::ptrdiff_t>(percent) + 1, word.end(), in_name);
        at = static_cast<std::size_t>(name_end - word.begin());
        const bool closed = at < word.size() && word[at] == '%';
        const std::string name = word.substr(percent + 1, at - percent - 1);
        if (closed) at++;

        std::string value;
        if (closed && name.empty())
            result += '%';
        else if (closed && get_env(name, value))
            result += value;
        else
            result.append(word, percent, at - percent);
    }
    return result.append(word, at);
}

std::string convert_fcheck_pattern(std::string_view path)
{
    auto [directory, stem, extension] = split_path_parts(path);
    const std::size_t last = stem.rfind('#');
    if (last != std::string::npos && (last == 0 || stem[last - 1] != '#')) stem.replace(last, 1, "####");
    std::replace(stem.begin(), stem.end(), '@', '#');
    return directory + stem + extension;
}
