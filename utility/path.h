#pragma once

#include "utility/char_string.h"

#include <string>
#include <string_view>

namespace TUtils {

// Paths keep the separator of the system that they are written for: "C:\a" and "\\server\share" have '\',
// "/a" has '/'. A relative path has that of the path it is joined to, and on its own that of its first
// separator. Both separators are understood everywhere.
char separatorOf(const char* path);

// "C:", two separators, or one: "/a".
bool isAbsolutePath(const char* path);

// One separator between the parts, none at the end, and no dot segments, except "." and ".." that begin a
// relative path. ".." never leaves a drive, a share or the root.
CharString normalizeWinPath(const char* path);
// One text for a place, to compare it: like that, but ".." stays, since it leads elsewhere behind a link, and
// so does only one separator at the start, where an empty or a root folder may have been put in front.
std::string plainPath(std::string_view path);
// The relative path itself when it is absolute, for which a single "\" at its start is not enough.
CharString joinPaths(const char* base, const char* relative);
CharString getFileName(const char* path);

// The rest changes a C text in place; for a CharString write path.edit(cleanPath). Sizes are those of the
// buffers, terminator included; a buffer without a terminator is left alone.

// Each run of separators keeps its last one. That halves the beginning of a network path: see unifySlashes.
void removeDoubleSlashes(char* path);
// Never removes the first character.
void stripTrailingSlashes(char* path, int size);
// Makes all separators equal and single, but for a double one at the start. NUL: the path's own separator,
// which "/a" keeps in any case. Returns the number of characters changed or removed.
int unifySlashes(char* path, char separator = '\0');
// The same without white space at both ends and before separators. 0 means that nothing had to change.
int cleanPath(char* path);

} // namespace TUtils
