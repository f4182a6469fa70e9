#pragma once

#include <functional>
#include <string>

// For jiv::shell.await_disk: after a moment a dialog says what the player waits for, and lets its user give
// up. That holds for all files of the folder which the same command names.
bool show_disk_wait(const std::string& path, const std::function<bool(int ms)>& wait);
