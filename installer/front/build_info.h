#pragma once

// The commit that this program was built from, in eight hexadecimal digits, and its date.
extern const char* const buildRevision;
extern const char* const buildDate;
