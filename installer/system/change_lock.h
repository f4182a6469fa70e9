#pragma once

#include "platform/file.h"

#include <functional>

// While one lives, no other installer changes what products share: INI files, lines in text files, the
// environment, the registry, the log of what may be cleaned up. Whoever reads such a thing to replace it has
// one from before the reading until it is written, and starts no program meanwhile.
//
// One inside another is a part of it. It keeps nobody out for ever: after a minute, or where no lock can be
// had, the change is made without. Whoever holds it then may have been stopped, or their disk hangs: as long
// as they haven't moved, this run waits for them no more.
class ChangeLock
{
  public:
    ChangeLock();
    ~ChangeLock();
    ChangeLock(const ChangeLock&) = delete;
    ChangeLock& operator=(const ChangeLock&) = delete;
};

// For locks like it. The file lies where only root may open it.
int openLockFile(const char* name, platform::file& file);
// Waits for a minute, and says what for when that takes long.
bool waitForLock(platform::file& file, bool exclusive, const char* reason);
extern std::function<void(const char* text)> tellOfWaiting; // set as long as there is an interface
