#pragma once

#include "player/views/track_rows.h"

#include <utility>

// The layer in window columns, as far as they lie on the axis.
struct body_columns {
    body_columns(const track_rows& rows, const track_info& layer);
    bool plays_at(int x) const { return x >= in && x < out; }
    // The column's place in the source; repetitions are left out.
    double source_frame_at(int x) const;
    // The frames that the column stands for: many in a long film.
    std::pair<int, int> source_frames_at(int x) const; // the second is exclusive

    int left, right; // right is exclusive
    int in = 0, out = 0;
    int cycle_end = 0; // of the first one
    int faded_in = 0, faded_out = 0;

    // The layer's beginning and width, wherever they lie.
    double whole_left, whole_width;

  private:
    double pixels_per_frame_;
    int length_, source_frames_;
};
