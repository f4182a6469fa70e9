#pragma once

// Lengths of the own-drawn interface are pixels at 96 DPI and grow by this factor. It is read from the
// display once.
double ui_scale_factor();

// Displays report any number, and most that is near 96 means 96: the interface grows in steps of a quarter.
double ui_scale_for_dpi(double dpi);
