#pragma once

#include "utility/error_code.h"

// A library that is loaded while the program runs. The failure's text names what is missing.
TUtils::ErrorCode loadLib(const char* name, void*& module);
void* getLibSymbol(void* module, const char* name); // null when it isn't there
bool freeLib(void* module);
