#pragma once

#include "utility/error_code.h"

namespace TUtils {

bool fileExists(const char* path); // a folder, too
bool isDirectory(const char* path);

// Creates every folder of the path that is missing, its last part included.
ErrorCode createPath(const char* path);

// The folder for temporary files, with a separator at its end.
const char* getTempPath();
// Creates an empty file called prefix + 7 random characters + suffix, which only its user may read, and
// returns its name. Null when that isn't possible.
CharString randomName(const char* prefix, const char* suffix);

// The program's own file, or that of another process, cut to fit. False, with an empty text, when there is no
// such process.
bool getModuleFileName(char* buffer, int size, int process = 0);
// Its folder, with a separator at the end.
bool getModuleDirectory(char* buffer, int size);

// For everybody who asks through platform/environment.h; a null value removes the variable. 0 on success.
int setEnvironmentVariable(const char* name, const char* value);

} // namespace TUtils
