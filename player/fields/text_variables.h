#pragma once

#include "player/media/track_info.h"

#include <string>

// What a text layer says at a position of the timeline: each {scope:name} gives way to its value.
//
//   {composition:name}
//   {timeline:frame} {timeline:frame+1,4} {timeline:timecode} {timeline:timecode-25/29.97}
//   {clock:date} {clock:longdate} {clock:time} {clock:%Y-%m-%d}
//   {mask:width} {mask:height}
//   {1:name} {'plate':fnframe} {2..4:path[-1]} ...    of layers, one in each line
//   {1..-1::name}                                     of the first of them that is there at that time
//
// "{{" is a brace. Whatever can't be expanded stays as it is written.
std::u16string expand_text_variables(const std::u16string& text, const composition_context& at);
