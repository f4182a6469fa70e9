#pragma once

namespace TUtils {

// INI files line by line. A section is the one of exactly this name, else the first that differs in case
// only. A key is the one of exactly this name, else the first that differs in blanks around it only. Lines
// that begin with ';' are comments.

// Stores a section's value of the key, each text ended by a NUL, and returns the number of bytes stored.
// Without a key these are the names of the section's keys, without a section those of all sections, with one
// more NUL behind the last. Texts are cut to fit. 0 when nothing was found or the file can't be read.
int readIniValue(const char* path, const char* section, const char* key, const char* defaultValue, char* out,
                 int outSize);

// Sets a key; a null value removes it, a null key the whole section but for its comments. With `beforeKey`
// the key moves in front of that one, or to the section's end when there is none. A missing file is created.
// All other lines stay as they are, byte for byte, and after a failure (false) so does the file.
bool writeIniValue(const char* path, const char* section, const char* key, const char* value,
                   const char* beforeKey = nullptr);

// Removes a section with nothing in it, and the file if that is wanted and nothing is left. True also when
// there is more.
bool removeEmptyIniSection(const char* path, const char* section, bool withFile);

} // namespace TUtils
