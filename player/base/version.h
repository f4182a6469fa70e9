#pragma once

#include <string_view>

inline constexpr std::string_view version_text = "2.00.22  build stable/2.0 April 29 2022";
inline constexpr std::string_view version_number = version_text.substr(0, version_text.find(' '));
