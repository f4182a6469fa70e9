#pragma once

#include "installer/payload/file_bytes.h"
#include "utility/error_code.h"

#include <functional>

class PStream;

// What the installer does with files and folders beyond the libraries below. Paths of more than 1559 bytes
// are refused wherever something is deleted.
namespace InstallerFileUtils {

// The flags are those of PFileStream.
TUtils::ErrorCode readFileBuf(const char* path, FileBytes& file, std::uint32_t flags = 0);
// All n bytes, or a failure.
TUtils::ErrorCode readStream(PStream& stream, std::int64_t n, void* buffer);

// Removes the files that match the pattern, in all folders below this one, too; links aren't followed. Those
// for which `keeps` holds stay. Returns how many went, -1 for a folder that is missing.
int removeFilesRecursive(const char* folder, const char* pattern, bool removeEmptied,
                         const std::function<bool(const char* path)>& keeps = nullptr);

TUtils::CharString formatByteSize(std::int64_t bytes); // "1.5 KB"

} // namespace InstallerFileUtils

namespace TUtils {

// The path itself if there is something, else what exists above it. Null when nothing does.
CharString firstExistingParent(const char* path);
std::string folderAbove(std::string_view path); // empty for a name alone, and for "/"

// For path.edit(stripExtension). False when the file's name has no extension.
bool stripExtension(char* path);

} // namespace TUtils
