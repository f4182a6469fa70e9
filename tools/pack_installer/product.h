#pragma once

#include "installer/payload/archive_writer.h"

// All that the description in this folder asks for, found in the folder of the product's files and checked. A
// part is for inside another installer. `output` will hold it.
ArchiveContents readProduct(const std::string& description, const std::string& files,
                            const std::string& output, bool isPart);
