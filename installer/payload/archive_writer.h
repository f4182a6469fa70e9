#pragma once

#include "platform/file.h"
#include "utility/error_code.h"
#include "utility/md5.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// A file that goes into a payload archive.
struct ArchiveFile {
    std::string path;  // where it lies now
    std::string name;  // under which it is installed
    std::string alias; // by which the installer asks for it
    std::int64_t size = 0;
    TUtils::Md5Digest digest = {};
};

// The program that the archive will stand behind, as it was before the packer wrote into it.
struct ArchiveProgram {
    std::int64_t size = 0;
    TUtils::Md5Digest digest = {};
    std::string change; // a ProgramChange with its bytes
};

struct ArchiveContents {
    std::vector<ArchiveFile> description; // install.xml and what its dialogs show
    std::vector<ArchiveFile> files;
    std::vector<ArchiveFile> installations; // complete archives of other products
    std::optional<ArchiveProgram> program;  // needn't lie among the files once more
};

// Reads all files and fills in their sizes and digests.
TUtils::ErrorCode measureFiles(std::vector<ArchiveFile>& files);

// Writes the archive from `position` on, which becomes its end. The files have to be measured, and no alias
// may stand for two of them. The same contents give the same bytes, whatever the number of threads.
TUtils::ErrorCode writeArchive(const ArchiveContents& contents, platform::file& output,
                               std::int64_t& position);
