#pragma once

#include "player/export/lookup_names.h"
#include "player/image/lookup_table.h"

// What a view of a configuration does to colours, as a table. Throws what OpenColorIO throws.
void bake_ocio_lookup(const ocio_lookup_name& name, img::lookup_table& table);
