#pragma once

#include "player/media/track_info.h"

#include <functional>
#include <string>

// Does work that may wait for a disk that hangs. In a window a thread does it, and the window goes on living:
// the caller asks the document again for whatever it held. False also when the user has given up; then the
// thread goes on with what the work holds, which nothing else may use. `computing` is how many milliseconds
// it may take on any disk.
bool work_patiently(const std::string& path, std::function<bool()> work, int computing = 0);
inline constexpr int picture_time = 2000; // for rendering or packing one of 8K

// The same for a layer, which stays as it is unless it was opened.
bool open_patiently(track_info& layer, const std::string& path, std::function<bool(track_info& layer)> open);

// The same for what a layer of the composition does with its files, such as &track_info::find_versions. It is
// still there afterwards: the user can't edit while the dialog is open, and files that arrive wait, too.
void change_patiently(track_info& layer, std::function<void(track_info& layer)> change);
bool is_layer_changing();

// What make_sequence_pattern() finds, or the path itself when the user has given up.
std::string find_pattern_patiently(const std::string& path);
