#pragma once

#include <string>

// What the user's desktop opens for us, in whichever program it prefers. It doesn't tell whether it did.

void open_url_in_shell(const std::string& url);
void open_containing_folder_in_shell(const std::string& file);
