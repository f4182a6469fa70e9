#pragma once

namespace platform {

// Whether the program that owns the clipboard of the X display answers in time. Also true when nobody owns
// it, and where there is no such display. It is asked for the names of all forms or for one of them, which it
// may have to make first.
bool clipboard_owner_answers(int milliseconds, const char* form = "TARGETS");

} // namespace platform
