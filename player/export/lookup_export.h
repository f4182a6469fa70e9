#pragma once

#include "player/image/lookup_table.h"

#include <string>

// Writes a table in the format of the path's extension: .cube, .cms (the same with linear values), .3dl or
// .lut, which only takes curves. Throws for other types and for what can't be written; the old file stays
// then.
void export_lookup_table(const std::string& path, const img::lookup_table& table);

// The first line of the .3dl files that this writes; their values reach up to 4095.
inline constexpr char own_3dl_line[] = "# 17x17x17 3D lookup table exported by Zantor Player";
