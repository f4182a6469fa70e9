#pragma once

#include "utility/char_string.h"

// An uninstaller removes the program and the action log that it was started with. So it works from copies of
// both in the temporary folder.

// Makes a copy that only its user may read. A null name is a failure. The flags are those of PFileStream.
TUtils::CharString copyForUninstaller(const char* source, const char* extension, std::uint32_t flags = 0);
// A server keeps the file of a running program in its folder, which couldn't be removed then. From there,
// this program goes on as a copy in memory.
void leaveServer();
// Says that it is in use, until this program ends.
void holdUninstallerCopy(const char* path);
// Removes a copy; any other file stays.
void removeUninstallerCopy(const char* path);
// Those of uninstallers that were killed.
void removeAbandonedCopies();
