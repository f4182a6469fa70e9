/*
 * Replaces variables written as {scope:name} in a text with their values for a given composition
 * and time. The text is scanned once from left to right; each variable goes to the timeline, the
 * clock, the mask or the composition by its scope, and otherwise the scope is read as a selection
 * of layers. The functions for these return no value when they don't know the name, and then the
 * variable stays in the text as written; an empty value, in contrast, removes it. The last line
 * installs the expansion as a hook during static initialization, so other code reaches it without
 * depending on this one.
 */
#include "player/fields/text_variables.h"

#include "platform/system.h"
#include "player/base/text.h"
#include "player/document/state.h"
#include "player/fields/layer_selection.h"
#include "player/fields/state_fields.h"
#include "player/fields/text_cursor.h"
#include "player/fields/value_text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <ctime>
#include <functional>
#include <map>
#include <optional>

namespace {

// None: the variable stays as it is written.
using expansion = std::optional<std::string>;

// --- Numbers

std::string padded(std::int64_t number, int width)
{
    // Zeros are added only in front of numbers that aren't negative, as they'd end up before the
    // minus. With a width of 4, 7 gives 0007 and -7 stays -7. Longer numbers aren't cut, and
    // widths above 16 count as 16.
    std::string digits = std::to_string(number);
    const auto wanted = static_cast<std::size_t>(std::clamp(width, 0, 16));
    if (number >= 0 && digits.size() < wanted) digits.insert(0, wanted - digits.size(), '0');
    return digits;
}

// A word with an offset and a width, such as frame+1,4.
struct frame_form {
    int offset = 0;
    int width = 0;

    // The sum is made in 64 bits, so a large offset can't overflow. For frame+1,4 and frame 9 this
    // gives 0010.
    std::string of(std::int64_t frame) const { return padded(frame + offset, width); }
};

// The whole name has to match, so "frames" is no form of "frame". A comma must be followed by a
// digit, which is checked separately because take_number accepts a missing number as 0.
std::optional<frame_form> parse_frame_form(std::string_view name, std::string_view word)
{
    frame_form form;
    text_cursor rest(name);
    if (!rest.take(word) || !rest.take_offset(form.offset)) return {};
    if (rest.take(",") && (!rest.next_is_digit() || !rest.take_number(form.width))) return {};
    return rest.at_end() ? std::optional(form) : std::nullopt;
}

// --- The composition's time

// Frames per second, maybe with a fraction, in hundredths; 0 when it isn't a rate.
int take_rate(text_cursor& rest)
{
    int whole = 0;
    if (!rest.next_is_digit() || !rest.take_number(whole)) return 0;
    int thousandths = 0;
    if (rest.take(".")) {
        std::string fraction(rest.take_digits());
        if (fraction.empty()) return 0;
        // Exactly three digits remain, so "5" means 500 thousandths and stoi can't overflow.
        // 23.976 gives 2300 + (976 + 5) / 10 = 2398. A fraction may carry over: 99.999 becomes
        // 10000.
        fraction.resize(3, '0'); // further digits don't change how it is rounded
        thousandths = std::stoi(fraction);
    }
    return math::saturated(std::int64_t{whole} * 100 + (thousandths + 5) / 10);
}

expansion timeline_value(const std::string& name, const composition_context& at)
{
    // Uses the time of the context, which needn't be the state's current time. The sum is limited
    // so that it fits an int.
    const int frame = math::saturated(std::int64_t{math::truncated(at.time)} + at.state->frame_base());
    if (const auto form = parse_frame_form(name, "frame")) return form->of(frame);

    text_cursor rest(name);
    int offset = 0;
    int rate = 0; // the composition's
    if (!rest.take("timecode") || !rest.take_offset(offset)) return {};
    // 0 means two things here: without a slash it stands for the composition's rate, but after one
    // it means that the rate couldn't be read or is 0, and the variable is left as written.
    if (rest.take("/") && (rate = take_rate(rest)) == 0) return {};
    if (!rest.at_end()) return {};
    return at.state->timecode_text(math::sum(frame, offset), rate);
}

// --- The clock

// Formats may come from Windows, where '#' asks for a long form or for no leading zeros.
expansion clock_format(const std::string& name)
{
    std::string format;
    for (std::size_t i = 0; i < name.size(); i++) {
        if (name[i] != '%') {
            format += name[i];
            continue;
        }
        // Comparing at the very end of the name is allowed and finds no '#', so a trailing '%'
        // gets as far as the check below, which rejects it.
        const bool changed = name.compare(i + 1, 1, "#") == 0;
        i += changed ? 2 : 1;
        // One unknown letter rejects the whole format, so strftime gets only conversions from this
        // list.
        if (i >= name.size() || !std::strchr("aAbBcdHIjmMpSUwWxXyYzZ%", name[i])) return {};
        const char letter = name[i];
        // The long forms are spelled out, as strftime has no flag for them. For numbers %#d
        // becomes %-d, which drops the leading zero. For other letters the '#' is simply left out.
        if (changed && (letter == 'x' || letter == 'c'))
            format += letter == 'x' ? "%A, %-d %B %Y" : "%A, %-d %B %Y %X";
        else if (changed && std::strchr("dHIjmMSUwWyY", letter))
            format += {'%', '-', letter};
        else
            format += {'%', letter};
    }
    return format;
}

expansion clock_value(const std::string& name)
{
    // The three words are short for formats. Anything else is itself a format, and plain
    // characters in it are copied, so a name without '%' gives its own text.
    const expansion format = clock_format(name == "date"       ? "%x"
                                          : name == "longdate" ? "%#x"
                                          : name == "time"     ? "%X"
                                                               : name);
    if (!format) return {};
    const std::tm now = platform::local_time();
    std::array<char, 1024> text;
    // The length comes from strftime, which returns 0 if the result doesn't fit, so the buffer's
    // contents aren't used then.
    return std::string(text.data(), std::strftime(text.data(), text.size(), format->c_str(), &now));
}

// --- Layers

using layer_variable = std::function<std::string(const track_info&, const composition_context&)>;

// path, or some of its parts: path[1] is the first, path[-1] the last, path[1..-2] all but that. A range that
// lies beyond the path gives the part next to it.
layer_variable path_variable(const std::string& name)
{
    text_cursor rest(name);
    if (!rest.take("path")) return {};
    // Plain "path" keeps these limits and gives the whole path.
    int first = 1;
    int last = -1;
    if (rest.take("[")) {
        if (!rest.take_signed(first)) return {};
        // A single number is a range of one part. A missing number is read as 0, which is no part,
        // so both path[] and path[2..] are rejected below.
        last = first;
        if (rest.take("..") && !rest.take_signed(last)) return {};
        if (!rest.take("]") || first == 0 || last == 0) return {};
    }
    if (!rest.at_end()) return {};

    return [=](const track_info& layer, const composition_context& at) -> std::string {
        const std::string path = layer.frame_path(at.time, false);
        // For /a/b.c the parts begin at 0, 1 and 3 and are "/", "a/" and "b.c".
        std::vector<std::size_t> begins{0}; // of the parts, each with its separator; then the end
        for (std::size_t i = 1; i < path.size(); i++)
            if (path[i - 1] == '/' || path[i - 1] == '\\') begins.push_back(i);
        // Counted before the end is appended, as the end is not a part.
        const int count = static_cast<int>(begins.size());
        begins.push_back(path.size());
        // Converts to an index from 0. With three parts 1 gives 0 and -1 gives 2; numbers too
        // large or too far back fall outside 0 to 2 and are dealt with below.
        const auto index = [count](int number) { return number > 0 ? number - 1 : count + number; };
        int from = index(first);
        int to = index(last);
        // A single part that doesn't exist is empty, and so is a range that runs backward. This
        // must come before the limits are applied, or path[9] would give the last part. With three
        // parts, path[5..7] does pass and gives the third.
        if (from > to || (from == to && (from < 0 || from >= count))) return {};
        from = std::clamp(from, 0, count - 1);
        to = std::clamp(to, 0, count - 1);
        const std::size_t begin = begins[from];
        // Runs up to the beginning of the part after the last one, so that part's separator is
        // included: path[1..-2] of /a/b.c is "/a/".
        return path.substr(begin, begins[static_cast<std::size_t>(to) + 1] - begin);
    };
}

std::string number_in_file_name(const frame_form& form, const track_info& layer,
                                const composition_context& at)
{
    const int frame = layer.source_frame_index_at(at.time);
    // Only a sequence has numbers in its file names, and only for frames that exist in the source.
    // Otherwise the value is empty, which still replaces the variable.
    if (layer.source_type != ti_source_type::sequence || frame < 0 || frame >= layer.frames) return {};
    const std::string digits = layer.file_frame_number(at);
    std::int64_t number = 0;
    // Leading zeros are lost in the number, so 0042 gives 42, and fnframe,4 brings them back.
    // Digits too many for 64 bits are returned as they are, without offset or width.
    const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    // No frame has such a number: it is a date or the like.
    return read.ec == std::errc::result_out_of_range ? digits : form.of(number);
}

// What doesn't exist for a layer is empty; none for a name that isn't a variable of layers.
layer_variable find_layer_variable(const std::string& name)
{
    using L = const track_info&;
    using At = const composition_context&;
    // Names that take no offset or width, looked up exactly. The map is built once and shared by
    // all calls.
    static const std::map<std::string, layer_variable> plain{
        {"name", [](L layer, At) { return layer.name; }},
        {"version", [](L layer, At) { return layer.version; }},
        {"length", [](L layer, At) { return value_text(layer.length()); }},
        {"width", [](L layer, At) { return value_text(layer.source_width()); }},
        {"height", [](L layer, At) { return value_text(layer.source_height()); }},
        {"timecode", [](L layer, At at) { return value_text(layer.frame_timecode(at)); }},
        {"timecode2", [](L layer, At at) { return value_text(layer.frame_timecode2(at)); }},
        {"keycode", [](L layer, At at) { return value_text(layer.frame_keycode(at)); }},
        {"edgecode", [](L layer, At at) { return value_text(layer.frame_keycode(at)); }},
    };
    const auto found = plain.find(name);
    if (found != plain.end()) return found->second;
    // The form is copied into the function, which outlives this call. Names that start differently
    // can't be confused, as the word has to stand at the beginning.
    if (const auto form = parse_frame_form(name, "frame"))
        return [form](L layer, At at) { return form->of(layer.source_frame_index_at(at.time)); };
    if (const auto form = parse_frame_form(name, "fnframe"))
        return [form](L layer, At at) { return number_in_file_name(*form, layer, at); };
    if (const auto form = parse_frame_form(name, "emframe"))
        return [form](L layer, At at) {
            // Without frame attributes the value is empty rather than a padded 0.
            return layer.frame_attributes(at) ? form->of(layer.embedded_frame_number(at)) : std::string();
        };
    // Tried last. It returns an empty function for an unknown name, which the caller tests for.
    return path_variable(name);
}

expansion layers_value(const std::string& scope, std::string name, const composition_context& at)
{
    const jiv::state& state = *at.state;
    // A second colon, as in {1..3::name}, asks for the first layer of the selection that is active
    // at this time instead of all. The scope ended at the first colon, so the second one begins
    // the name.
    const bool first_active = name.starts_with(':');
    if (first_active) name.erase(0, 1);
    const layer_variable variable = find_layer_variable(name);
    std::vector<int> indices;
    bool single;
    if (!variable || !parse_layer_selection(scope, state, indices, single)) return {};

    std::string text;
    // Taken by reference because the address tells whether this is the first entry; comparing
    // values would fail for a layer listed twice.
    for (const int& index : indices) {
        // The line break comes before the check of the index, so a layer that doesn't exist leaves
        // an empty line and the others keep their places.
        if (!first_active && &index != &indices.front()) text += '\n';
        if (index < 0 || index >= state.layer_count()) continue;
        const track_info& layer = state.layer_at(index);
        if (!first_active)
            text += variable(layer, at);
        else if (at.time >= layer.timeline_in_point() && at.time < layer.timeline_out_point())
            return variable(layer, at);
    }
    return text;
}

// --- All scopes

expansion expand_text_variable(const std::string& scope, const std::string& name,
                               const composition_context& at)
{
    // Timeline and clock answer for all their names. Mask and composition do so only for the names
    // below; with others they go on to be read as layer selections.
    if (scope == "timeline") return timeline_value(name, at);
    if (scope == "clock") return clock_value(name);
    if (scope == "mask" && name == "width") return value_text(at.state->effective_mask_size().width);
    if (scope == "mask" && name == "height") return value_text(at.state->effective_mask_size().height);
    if (scope == "composition" && name == "name") {
        std::string composition;
        get_state_field_text(*at.state, "comp_name", composition);
        return composition;
    }
    return layers_value(scope, name, at);
}

} // namespace

std::u16string expand_text_variables(const std::u16string& text, const composition_context& at)
{
    std::u16string expanded;
    std::u16string_view rest = text;
    for (;;) {
        // Without a further brace this is the length of the rest, so everything is copied and the
        // check for the closing brace ends the loop.
        const std::size_t open = std::min(rest.find(u'{'), rest.size());
        expanded += rest.substr(0, open);
        rest.remove_prefix(open);
        // A doubled brace stands for a single one and begins no variable.
        if (rest.starts_with(u"{{")) {
            expanded += u'{';
            rest.remove_prefix(2);
            continue;
        }
        const std::size_t close = rest.find(u'}');
        // Without a closing brace or a composition nothing more can be expanded, and the rest is
        // copied unchanged. This check also guarantees a state to the functions above, which use
        // it without asking.
        if (close == rest.npos || !at.state) return expanded += rest;
        const std::size_t colon = rest.find(u':');
        // Also true when there is no colon, since npos is the largest value. Only the brace is
        // passed over, so a variable that follows is still found: in "{x} {1:name}" the second one
        // is expanded.
        if (colon > close) {
            expanded += u'{';
            rest.remove_prefix(1);
            continue;
        }
        // The first colon ends the scope, and later ones belong to the name, which lets a clock
        // format contain %H:%M.
        const expansion value =
            expand_text_variable(wide_to_utf8(rest.substr(1, colon - 1)),
                                 wide_to_utf8(rest.substr(colon + 1, close - colon - 1)), at);
        // The value goes straight to the output and isn't scanned again, so braces in a layer's
        // name are not expanded.
        if (value)
            expanded += utf8_to_wide(*value);
        else
            expanded += rest.substr(0, close + 1);
        rest.remove_prefix(close + 1);
    }
}

// Text layers stand below the fields.
[[maybe_unused]] static const auto connected = expand_text_variables_hook = expand_text_variables;
