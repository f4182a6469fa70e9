#pragma once

// Layers remember which of their frames are in memory. The frame cache tells of every change, on whichever
// thread makes it; here the news waits until the window is painted.

// Once, before there are layers.
void watch_frame_cache();
bool has_cache_news();
void apply_cache_news();
