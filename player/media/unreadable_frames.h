#pragma once

#include <string>

// Frames that reading ahead has met and couldn't read. They are marked for the eye only: a layer that needs
// such a frame tries again. Names are those of the frame cache, and any thread may call all of this.

// `fault` is what the command line would say.
void note_unreadable_frame(const std::string& name, const std::string& fault);
// It could be read after all.
void forget_unreadable_frame(const std::string& name);
bool is_unreadable_frame(const std::string& name);
std::string unreadable_frame_fault(const std::string& name); // empty for others
bool has_unreadable_frames();                                // a quick answer for most
