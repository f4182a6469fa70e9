#pragma once

#include <optional>
#include <string>

// A lookup table's name is its file's path, or what to take from a configuration of OpenColorIO:
// "config.ocio,colour space,display,view". What is empty or missing is left to the configuration, and '@'
// before the colour space says that it is logarithmic.
struct ocio_lookup_name {
    std::string configuration;
    std::string color_space;
    bool logarithmic = false;
    std::string display, view;
};

std::optional<ocio_lookup_name> parse_ocio_lookup_name(const std::string& name);

// The name for players that run in other folders. Without such a file it stays as it is.
std::string absolute_lookup_name(const std::string& name);
