#pragma once

#include "tools/pack_installer/shown_files.h"

class DescriptionReader;

// Refuses descriptions that do nothing, or lose files without a word. Files of a part, an archive for inside
// another installer, may be there for the pages around it.
void checkInstalledFiles(DescriptionReader& reader, const std::vector<ShownFile>& shownFiles,
                         const ArchiveContents& contents, bool isPart);
// The folders are those that the packer was given.
void warnOfLeftOutFiles(DescriptionReader& reader, const std::string& description, const std::string& files);
