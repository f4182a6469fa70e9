#pragma once

#include "platform/file.h"

#include <string>

// While an installer is at a file, it holds a lock of it. When the installer is killed, others see by that
// what it has left.

// False when somebody else has it. Some disks know no locks: for these the machine has a file of its own.
bool lockFile(const std::string& path, platform::file& lock, bool exclusive = true);
bool isAbandoned(const std::string& path); // root's own, and no program holds a lock of it
// A new one, in the temporary folder unless another is given, with a separator at its end. The next
// installation removes it if this program is killed, with all whose names begin like it.
bool makeTemporaryFile(std::string& path, platform::file& lock, const std::string& folder = {});
void removeAbandonedFiles(const std::string& folder); // that were made so

// An empty file that goes with this or, when this program is killed, with the next installation.
class TemporaryFile
{
  public:
    TemporaryFile();
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;
    const std::string& path() const { return path_; } // empty when there can be none

  private:
    std::string held_, path_; // the first one stays locked, also when the other is replaced
    platform::file lock_;
};
