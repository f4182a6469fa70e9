#pragma once

#include "player/media/track_info.h"

#include <string>
#include <string_view>

// The two eyes of a stereo picture lie in one file as image layers, or in files and folders that differ in a
// word: left and right, L and R, lf and rt, each in its usual spellings. A word has no letter or digit beside
// it.

// Exchanges the last `count` words that stand for one eye.
std::string replace_eye_words(std::string_view text, target_view_type from, int count);

struct stereo_partner {
    std::string path; // empty when there is no such file
    target_view_type view = target_view_type::both;
    int words = 0; // how many of them differ
};
// The existing file with the picture for the other eye. As few words change as possible, the last ones first.
stereo_partner stereo_partner_path(const std::string& path);

// Makes `partner`, a copy of the layer, show the other eye, and tells both which eye they are for. False, and
// neither changes, when the other eye isn't found.
bool pair_stereo_views(track_info& layer, track_info& partner);
