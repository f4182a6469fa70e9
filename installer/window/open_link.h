#pragma once

#include <string>

class MainFrame;

// Opens a page or begins a letter with the user's own programs, once the click has been dealt with. Nothing
// happens for other addresses: a text may not start programs or show files.
void openLink(MainFrame& frame, const std::string& address);
