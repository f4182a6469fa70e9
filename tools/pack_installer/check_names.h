#pragma once

#include "installer/payload/archive_writer.h"

class DescriptionReader;

// Refuses conditions with mistakes: to installers most of them are true. It warns of names that nobody reads
// and of variables that nobody sets.
void checkNames(DescriptionReader& reader, const ArchiveContents& contents);
