#pragma once

#include "installer/engine/installer.h"

#include <string>

// A text of the payload as UTF-8. Empty, with a line in the log, when it can't be read.
std::string loadPayloadText(Installer& installer, const char* alias);
