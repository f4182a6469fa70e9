#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The frames of a sequence differ in a number. A pattern is a path whose file name has '?' for each of its
// digits, with room for 10000 after 9999, or '*' for digits of any count. A '-' is the number's sign, and has
// a place as digits have, after a dot or an underscore or at the beginning of the name; elsewhere it
// separates: shot-001.

// The pattern of all frames like this one. The path may also be a pattern already, or have its number as %04d
// or ####. Empty when it is that of one picture: one without a number, or with one too large for a frame.
std::string make_sequence_pattern(const std::string& path);
// Whether a file and the one beside it would be a sequence if frames could have such numbers.
bool has_too_large_numbers(const std::string& path);

// The frame's number, or none when the name doesn't fit. The case of A to Z doesn't matter unless
// `exact_case` says so.
std::optional<std::int32_t> match_number_pattern(std::string_view name, std::string_view pattern,
                                                 bool exact_case = false);

// The file of a frame. A number with more digits than the mask has places for makes the name longer.
std::string frame_file_name(std::string_view mask, std::int32_t number);

// Frames as users write them: "1-10/3,20" is 1, 4, 7, 10 and 20. What comes after a mistake counts for
// nothing, and so does what comes after ten million frames.
std::vector<std::int32_t> parse_frame_list(std::string_view text);

// What users see: the mask with a '#' for each digit.
std::string sequence_display_name(std::string_view mask);

// The order that people expect: img2, img10, where everything but numbers goes by letter and case doesn't
// matter.
bool natural_name_less(std::string_view a, std::string_view b);
