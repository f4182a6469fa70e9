#pragma once

#include "installer/payload/archive_writer.h"

class DescriptionReader;

// Refuses conditions with mistakes: to installers most of them are true. Refuses folders and ports that can't
// exist. It warns of names that nobody reads and of variables that nobody sets. A part is for inside another
// installer, which may set its variables.
void checkNames(DescriptionReader& reader, const ArchiveContents& contents, bool isPart);
