#pragma once

// Whether a packed installer is as it was packed: it ends with a check sum of all before it.
bool verifyPayloadChecksum(const char* path);
