#pragma once

#include "player/document/state.h"

#include <map>
#include <span>
#include <string>
#include <vector>

// Which sections of the property panel are open, by name.
struct pp_state {
    std::map<std::string, bool> open;
};

namespace jiv {

// What a composition's file holds of the document, and what the settings' file does.
struct composition_view {
    state* document;
};
struct settings_view {
    state* document;
    pp_state* panel;
};

} // namespace jiv

// Compositions and settings on disk: as XML when the name ends in ".xml", else packed. Errors are thrown as
// io::exception or std::exception.
//
// A file is written whole, or stays as it was. XML has no place for pictures and sound that no other file
// holds: layers_without_media() tells whose would be lost.

void write_composition_stream(const std::string& path, const jiv::composition_view& from,
                              const std::string& root_name);
void write_settings_stream(const std::string& path, const jiv::settings_view& from,
                           const std::string& root_name);
std::vector<std::string> layers_without_media(const std::string& path, const jiv::state& document);

// What an old file doesn't hold stays as it is. After an error, so does what wasn't read yet: who needs the
// document afterwards reads into a copy. Layers that belong to a movie or a sound have yet to open it.
void read_composition_stream(const std::string& path, const jiv::composition_view& to);
void read_settings_stream(const std::string& path, const jiv::settings_view& to);

// Whether a file begins as one of these does under its name.
bool holds_composition(const std::string& path);

// A packed composition in memory.
std::vector<unsigned char> pack_composition(const jiv::state& document);
void unpack_composition(std::span<const unsigned char> packed, jiv::state& document);
