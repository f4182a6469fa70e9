#pragma once

#include "player/image/lookup_table.h"

#include <string>

// Fills a table by its name: the path of a .cube, .cms, .3dl or .lut file, or a configuration of OpenColorIO
// (see lookup_names.h). Throws when there is no such table, and leaves the old one then.
void import_lookup_table(const std::string& name, img::lookup_table& table);
