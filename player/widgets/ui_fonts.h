#pragma once

// Registers the fonts of the interface under the names of what they are for, at its scale. Once, at start.
void init_ui_fonts(double interface_scale);
