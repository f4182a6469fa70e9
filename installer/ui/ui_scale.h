#pragma once

// Lengths and font sizes of product descriptions are meant for a desktop whose usual font writes a certain
// sentence 237 pixels wide. On all others they grow or shrink with that font.

extern double uiScale; // 1 until it is measured

void measureUIScale(); // once, before the first window; later calls do nothing

int px(int length);       // of a length in the description
int fontPixels(int size); // the height for a `FontSize`
