#pragma once

#include "installer/engine/installer.h"

#include <string>

// Opens a page or writes a letter, with the user's own programs. Nothing happens for other addresses: a text
// may not start programs or show files.
void openLink(Installer& installer, const std::string& address);
