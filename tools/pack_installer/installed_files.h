#pragma once

#include "installer/payload/archive_writer.h"

class DescriptionReader;

// Refuses descriptions that lose files without a word.
void checkInstalledFiles(const DescriptionReader& description, const ArchiveContents& contents);
