#pragma once

#include "player/widgets/option_bar.h"

// What stands in the option bar, from left to right.

inline constexpr const char* option_separator = "separator"; // an image's name, too

std::vector<option_button::entry>
playback_options(jiv::state& document); // all that the playback workspace has
std::vector<option_button::entry> left_options(jiv::state& document);
std::vector<option_button::entry> right_options(jiv::state& document);
option_button::entry panel_option(jiv::state& document); // the last one, above the panel
