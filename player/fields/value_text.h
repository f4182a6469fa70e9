#pragma once

#include "player/base/geometry.h"
#include "player/fields/enum_names.h"
#include "player/image/color.h"
#include "player/image/timecode.h"
#include "player/media/layer_types.h"

#include <algorithm>
#include <concepts>
#include <string>
#include <type_traits>
#include <vector>

// How the values of fields are typed and shown. Wherever a number is expected, an expression such as 2*12
// will do; points stand in numbers whatever the locale is.
//
// parse_value gives false for a text that isn't such a value, and `value` is worth nothing then. What is
// wrong with a number goes out as a command's message.

bool parse_value(const std::string& text, int& value);
bool parse_value(const std::string& text, double& value); // finite
bool parse_value(const std::string& text, bool& value);   // 1 or 0
bool parse_value(const std::string& text, std::string& value);
bool parse_value(const std::string& text, math::point2<int>& value);
bool parse_value(const std::string& text, math::point2<double>& value);
bool parse_value(const std::string& text, math::point3<double>& value);
bool parse_value(const std::string& text, split_cc_value& value); // one number for all channels, or three
bool parse_value(const std::string& text, lib::color& value);     // red, green, blue; becomes opaque
bool parse_value(const std::string& text, color_key& value);
bool parse_value(const std::string& text, std::vector<int>& value);
bool parse_value(const std::string& text, img::timecode& value);

std::string value_text(int value);
std::string value_text(double value); // ten digits
std::string value_text(bool value);
std::string value_text(const std::string& value);
std::string value_text(const math::point2<int>& value);
std::string value_text(const math::point3<double>& value);
std::string value_text(const track_info::size& value);
std::string value_text(const track_info::box& value); // left, top, right, bottom
std::string value_text(const split_cc_value& value);
std::string value_text(lib::color value);
std::string value_text(const color_key& value);
std::string value_text(const img::timecode& value);
std::string value_text(const img::keycode& value);
std::string value_text(ti_source_type value);
std::string value_text(const std::vector<int>& value);
std::string value_text(const std::vector<std::string>& value);

// Two points one after the other.
bool parse_value(const std::string& text, math::point2<int>& first, math::point2<int>& second);
std::string value_text(const math::point2<int>& first, const math::point2<int>& second);

// A colour whose opacity counts: alpha, red, green, blue.
bool parse_four_byte_color(const std::string& text, lib::color& value);
std::string four_byte_color_text(lib::color value);

// 0 to 255; anything else is reported.
bool check_byte_range(int value);

template <class Enum>
requires std::is_enum_v<Enum>
bool parse_value(const std::string& text, Enum& value)
{
    const auto& names = enum_names<Enum>;
    const auto found = std::ranges::find_if(names, [&](const char* name) { return name && text == name; });
    if (found == names.end()) return false;
    value = static_cast<Enum>(found - names.begin());
    return true;
}

template <class Enum>
requires std::is_enum_v<Enum> std::string value_text(Enum value)
{
    const auto number = static_cast<std::size_t>(value);
    const char* const name = number < enum_names<Enum>.size() ? enum_names<Enum>[number] : nullptr;
    return name ? name : value_text(static_cast<int>(value));
}

bool parse_value(const std::string& text, img::transfer::color_space_type& value); // takes "sRGB" too
