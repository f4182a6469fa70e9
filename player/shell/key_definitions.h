#pragma once

#include <string>

// Binds the keys of a file, which needn't be there. A line is a key and the words of the command language
// that it runs, such as "ctrl+shift+s save_composition_as"; without words the key does nothing any more.
// Lines that don't begin with a key are skipped.
void load_key_definitions(const std::string& path);
