#pragma once

#include <wx/font.h>

// Lengths and font sizes of product descriptions are meant for a desktop whose usual font writes a certain
// sentence 237 pixels wide. On all others they grow or shrink with that font.

extern double uiScale; // 1 until it is measured

extern int dotsPerPixel; // of the toolkit, which draws everything larger on a desktop for fine screens

void measureUIScale(); // once, before the first window; later calls do nothing
void limitUIScale(double largest);
wxFont usualFont(); // the desktop's, at this scale

int px(int length);       // of a length in the description
int dots(int length);     // the same for bitmaps, which have the screen's own
int fontPixels(int size); // the height for a `FontSize`
