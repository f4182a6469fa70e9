#pragma once

namespace platform {

// Toolkits may end the program at once when the X display goes away. From now on that is an exit(), which
// leaves time to save.
void exit_with_display();

} // namespace platform
