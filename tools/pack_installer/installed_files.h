#pragma once

#include "tools/pack_installer/shown_files.h"

#include <string>

struct FileRecord;
class DescriptionReader;

// A place as the description names it, in one way of writing, and the one where a file goes.
std::string cleaned(std::string place);
std::string placeOf(const FileRecord& file);

// Refuses descriptions that do nothing, or lose files without a word. Files of a part, an archive for inside
// another installer, may be there for the pages around it.
void checkInstalledFiles(DescriptionReader& reader, const std::vector<ShownFile>& shownFiles,
                         const ArchiveContents& contents, bool isPart);
// `others` may lie among the files: the description, and what is packed.
void warnOfLeftOutFiles(DescriptionReader& reader, const std::string& files,
                        const std::vector<std::string>& others);
