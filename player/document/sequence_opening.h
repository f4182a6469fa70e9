#pragma once

#include "player/media/track_info.h"

#include <cstdint>
#include <string>
#include <vector>

// Of a sequence with gaps: eleven hours. A file with a date among the frames would fill the memory with
// places for those in between.
constexpr std::int64_t most_places = 1'000'000;

// These make a new layer show image files, and read the first one for its size. They return false when there
// is nothing to show.

// One picture, for `length` frames of the timeline.
bool open_image(track_info& layer, const std::string& path, std::int32_t length,
                const composition_context& at);

// The files that fit a pattern (see sequence_pattern.h), or a whole folder where its name part is "*". A
// single one becomes a still of the given length. Frames that are missing among many keep their place; where
// most are missing, the others follow each other. Where the folder can't be looked into, the file that was
// named is still there.
bool open_sequence(track_info& layer, const std::string& pattern, std::int32_t still_length,
                   const composition_context& at, const std::string& named = {});
bool open_folder_sequence(track_info& layer, const std::string& folder, std::int32_t still_length,
                          const composition_context& at);

// The last frame of a sequence among files that fit its pattern; those behind it belong to somebody else.
std::int32_t last_frame_among(std::vector<std::string> files, const std::string& mask);

// The files like this one, also when there is one only. If the path is a frame's that has yet to be rendered,
// the sequence begins with that.
bool open_growing_sequence(track_info& layer, const std::string& path, const composition_context& at);

// The frames of a list, whether they exist or not.
bool open_sequence_with_frames(track_info& layer, const std::string& pattern, const std::string& frame_list,
                               const composition_context& at);

// The frames that there are now, one at least. Those whose files have a number stay at their times. Where a
// sequence had been opened without its gaps, these open first. Returns where the frames that there were stand
// among them; nothing when they are the same, none is there, or another version has quite other numbers: then
// the first one takes the place of the first.
std::vector<std::int32_t> take_sequence_files(track_info& layer, std::vector<std::string>&& names,
                                              bool is_other_version);

// Frames of a numbered sequence or a movie that have no picture, or none yet.
void add_missing_frames(track_info& layer, std::int32_t ahead, std::int32_t behind);
