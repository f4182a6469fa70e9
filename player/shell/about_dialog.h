#pragma once

// There is one such window, which is shown again once it has been closed.
void show_about_dialog();
