/*
 * Turns the texts of fields into values and values into texts, with one overload of parse_value
 * and value_text for each type. Types made of several numbers are split at their commas, each part
 * goes through the int or double overload, and the target is assigned once all parts have passed.
 * The way back joins the parts with commas in the same order, so what is shown can be typed in
 * again, within the precision shown. Range errors go out through command_printf, while a wrong
 * count of parts is only a false.
 */
#include "player/fields/value_text.h"

#include "player/base/command_messages.h"
#include "player/base/expression.h"
#include "player/fields/value_list.h"

#include <array>
#include <charconv>
#include <cmath>

namespace {

// False, with nothing said, for another count of items than the list has places; otherwise the first item
// that isn't a number ends it.
template <class Number, std::size_t count>
bool parse_numbers(const std::string& text, std::array<Number, count>& numbers)
{
    std::vector<std::string> items;
    split_braced_list(text, items);
    if (items.size() != count) return false;
    // On false the array is filled up to the bad item only, so callers must not read it then.
    for (std::size_t i = 0; i < count; i++)
        if (!parse_value(items[i], numbers[i])) return false;
    return true;
}

// Both ends are allowed.
bool check_range(int value, int least, int most)
{
    if (value >= least && value <= most) return true;
    command_printf("%d: value out of range %d-%d\n", value, least, most);
    return false;
}

// std::to_chars ignores the locale, where printf would write a comma in some. With six decimals,
// 1e308 takes 309 digits, a point and 6 more, which fits the buffer.
std::string printed(double value, std::chars_format format, int precision)
{
    char text[400]; // the longest are those near 1e308
    const auto end = std::to_chars(text, text + sizeof text, value, format, precision).ptr;
    return {text, end};
}

bool check_range(double value, double least, double most)
{
    // Written as what is allowed, so that NaN fails both comparisons and is refused.
    if (value >= least && value <= most) return true;
    const auto fixed = [](double number) { return printed(number, std::chars_format::fixed, 6); };
    command_printf("%s: value out of range %s-%s\n", fixed(value).c_str(), fixed(least).c_str(),
                   fixed(most).c_str());
    return false;
}

lib::color make_color(int alpha, int red, int green, int blue)
{
    // The cast keeps the low eight bits, so 256 would become 0: callers have to run
    // check_byte_range first.
    const auto byte = [](int value) { return static_cast<std::uint8_t>(value); };
    return {byte(alpha), byte(red), byte(green), byte(blue)};
}

// Each value is followed by a comma and the last comma is taken off, so there must be at least one
// value. Parts that are lists themselves are not put in braces: points 1,2 and 3,4 become 1,2,3,4,
// which the overload for two points reads.
template <class... Values>
std::string list_text(const Values&... values)
{
    std::string text;
    ((text += value_text(values) + ','), ...);
    text.pop_back();
    return text;
}

} // namespace

bool check_byte_range(int value)
{
    return check_range(value, 0, 255);
}

bool parse_value(const std::string& text, int& value)
{
    return evaluate_int_expression(text, value);
}

bool parse_value(const std::string& text, double& value)
{
    // An infinite result has already been stored in value when this gives false.
    return evaluate_double_expression(text, value) && std::isfinite(value);
}

bool parse_value(const std::string& text, bool& value)
{
    int number = 0;
    // Going through int lets 2-1 count as 1, while 2 and the word true are refused.
    if (!parse_value(text, number) || (number != 0 && number != 1)) return false;
    value = number == 1;
    return true;
}

bool parse_value(const std::string& text, std::string& value)
{
    value = text;
    return true;
}

bool parse_value(const std::string& text, math::point2<int>& value)
{
    std::array<int, 2> parts;
    if (!parse_numbers(text, parts)) return false;
    value = {parts[0], parts[1]};
    return true;
}

bool parse_value(const std::string& text, math::point2<double>& value)
{
    std::array<double, 2> parts;
    if (!parse_numbers(text, parts)) return false;
    value = {parts[0], parts[1]};
    return true;
}

bool parse_value(const std::string& text, math::point2<int>& first, math::point2<int>& second)
{
    std::array<int, 4> parts;
    if (!parse_numbers(text, parts)) return false;
    first = {parts[0], parts[1]};
    second = {parts[2], parts[3]};
    return true;
}

bool parse_value(const std::string& text, math::point3<double>& value)
{
    std::array<double, 3> parts;
    if (!parse_numbers(text, parts)) return false;
    value = {parts[0], parts[1], parts[2]};
    return true;
}

bool parse_value(const std::string& text, split_cc_value& value)
{
    std::array<double, 1> one;
    std::array<double, 3> parts;
    // The comma decides which form is meant: 0.5 fills all three channels, while 1,2 is taken as a
    // list and fails for its count.
    if (text.find(',') == std::string::npos) {
        if (!parse_numbers(text, one)) return false;
        parts.fill(one[0]);
    } else if (!parse_numbers(text, parts)) {
        return false;
    }
    value = {parts[0], parts[1], parts[2]};
    return true;
}

bool parse_value(const std::string& text, lib::color& value)
{
    std::array<int, 3> parts;
    // Ranges are looked at once all parts are numbers, and all_of stops at the first bad one, so
    // 256,0,999 reports 256 alone.
    if (!parse_numbers(text, parts) || !std::ranges::all_of(parts, check_byte_range)) return false;
    value = make_color(255, parts[0], parts[1], parts[2]);
    return true;
}

bool parse_four_byte_color(const std::string& text, lib::color& value)
{
    std::array<int, 4> parts;
    if (!parse_numbers(text, parts) || !std::ranges::all_of(parts, check_byte_range)) return false;
    value = make_color(parts[0], parts[1], parts[2], parts[3]);
    return true;
}

// The slope is kept in halves.
bool parse_value(const std::string& text, color_key& value)
{
    // Only the switch is changed; colour, slope and tolerance keep what they held.
    if (text == "none") {
        value.enabled = false;
        return true;
    }
    std::vector<std::string> items;
    split_braced_list(text, items);
    int red, green, blue, tolerance;
    double slope;
    // parse_numbers can't serve here, as the slope is a double among ints. The || chain returns at
    // the first failure, so none of these variables is read unset below.
    if (items.size() != 5 || !parse_value(items[0], red) || !parse_value(items[1], green) ||
        !parse_value(items[2], blue) || !parse_value(items[3], slope) || !parse_value(items[4], tolerance))
        return false;
    // The limits of the slope are written as doubles: with 0 and 21 the call would be ambiguous
    // between the two overloads of check_range.
    if (!check_byte_range(red) || !check_byte_range(green) || !check_byte_range(blue) ||
        !check_range(slope, 0.0, 21.0) || !check_range(tolerance, 0, 765))
        return false;
    // A slope of 1.25 doubles to 2.5, is stored as 3 and shown as 1.5 afterwards.
    value = {true, make_color(255, red, green, blue), math::nearest(slope * 2), tolerance};
    return true;
}

bool parse_value(const std::string& text, std::vector<int>& value)
{
    std::vector<std::string> items;
    split_braced_list(text, items);
    // Unlike the types of fixed size, this accepts an empty text, as an empty list. The target is
    // resized before its items are read, so a failure leaves it partly filled.
    value.resize(items.size());
    for (std::size_t i = 0; i < items.size(); i++)
        if (!parse_value(items[i], value[i])) return false;
    return true;
}

bool parse_value(const std::string& text, img::timecode& value)
{
    value = img::parse_timecode(text);
    return value.is_valid();
}

bool parse_value(const std::string& text, img::transfer::color_space_type& value)
{
    // The explicit template argument is needed: a plain parse_value call would prefer this
    // overload to the template and call itself without end.
    return parse_value<img::transfer::color_space_type>(text == "sRGB" ? "srgb" : text, value);
}

std::string value_text(int value)
{
    return std::to_string(value);
}

std::string value_text(double value)
{
    // Digits beyond the tenth are lost: 0.12345678912 becomes 0.1234567891. Large values get an
    // exponent, as in 1.5e+20.
    return printed(value, std::chars_format::general, 10);
}

// A bare const char* would end up here and not at the std::string overload, because a pointer
// converts to bool without a constructor.
std::string value_text(bool value)
{
    return value ? "1" : "0";
}

std::string value_text(const std::string& value)
{
    return value;
}

std::string value_text(const math::point2<int>& value)
{
    return list_text(value.x, value.y);
}

std::string value_text(const math::point2<int>& first, const math::point2<int>& second)
{
    return list_text(first, second);
}

std::string value_text(const math::point3<double>& value)
{
    return list_text(value.x, value.y, value.z);
}

std::string value_text(const track_info::size& value)
{
    return list_text(value.width, value.height);
}

std::string value_text(const track_info::box& value)
{
    return list_text(value.left, value.top, value.right, value.bottom);
}

std::string value_text(const split_cc_value& value)
{
    // One number is enough when the channels are exactly equal, and parse_value spreads it over
    // all three again.
    if (value.red == value.green && value.red == value.blue) return value_text(value.red);
    return list_text(value.red, value.green, value.blue);
}

std::string value_text(lib::color value)
{
    return list_text(int{value.red}, int{value.green}, int{value.blue});
}

std::string four_byte_color_text(lib::color value)
{
    // The colour overload leaves alpha out, so it is put in front here, where
    // parse_four_byte_color expects it.
    return list_text(int{value.alpha}, value);
}

std::string value_text(const color_key& value)
{
    // Dividing by 2.0 keeps the half: 3 gives 1.5.
    return value.enabled ? list_text(value.key, value.slope / 2.0, value.tolerance) : "none";
}

std::string value_text(const img::timecode& value)
{
    return img::timecode_to_string(value);
}

std::string value_text(const img::keycode& value)
{
    return img::keycode_to_string(value);
}

// Preferred to the enum template because it is no template itself. Types without a name are shown
// as their number.
std::string value_text(ti_source_type value)
{
    const char* const name = source_type_name(value);
    return name ? name : value_text(static_cast<int>(value));
}

std::string value_text(const std::vector<int>& value)
{
    std::vector<std::string> items;
    for (const int number : value)
        items.push_back(value_text(number));
    return join_value_list(items);
}

std::string value_text(const std::vector<std::string>& value)
{
    // Empty items and those with commas get braces, so a list of one empty text is {} and differs
    // from an empty list.
    return join_value_list(value);
}
