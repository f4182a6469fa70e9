#pragma once

namespace platform {

// Whether the program that owns the clipboard of the X display answers in time. Also true when nobody owns
// it, and where there is no such display.
bool clipboard_owner_answers(int milliseconds);

} // namespace platform
