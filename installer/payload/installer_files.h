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

// Removes the folder if it is empty, then those above it that have become empty, but none directly below the
// root. Returns how many went.
int removeEmptyDirectoryChain(const char* path);
// Removes the files that match the pattern, in all folders below this one, too; links aren't followed. Those
// for which `keeps` holds stay. Returns how many went, -1 for a folder that is missing.
int removeFilesRecursive(const char* folder, const char* pattern, bool removeEmptied,
                         const std::function<bool(const char* path)>& keeps = nullptr);

TUtils::CharString formatByteSize(std::int64_t bytes); // "1.5 KB"

} // namespace InstallerFileUtils

namespace TUtils {

// Creates the folders of the path up to its last separator and counts them. 0, or -1 on failure.
int createDirectories(const char* path, int* created);
// The path itself if there is something, else what exists above it. Null when nothing does.
CharString firstExistingParent(const char* path);
CharString getTempDirectory(); // without a separator at its end

// Replaces a file of the new name. 0, or -1 on failure.
int renameFile(const char* from, const char* to);

// For path.edit(stripExtension). False when the file's name has no extension.
bool stripExtension(char* path);

// Pairs of digits, as many as there are or as the buffer takes. -1 when the text ends inside a pair.
int hexToBytes(unsigned char* buffer, int size, const char* text);
// -1 when the buffer lacks room for the digits and the terminator.
int bytesToHex(char* buffer, int size, const void* data, int count);

} // namespace TUtils
