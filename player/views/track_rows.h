#pragma once

#include "player/document/state.h"
#include "player/widgets/handlers.h"

// What of a layer's row answers the mouse.
enum class track_part {
    none,
    number,
    comparison_letter,
    visible,
    audible,
    effect,
    background,
    in,
    body,
    out
};

// Where the rows of layers lie in the window, on the timeline's axis.
struct track_rows {
    track_rows() = default;
    // `first` is the layer in the uppermost row.
    track_rows(const jiv::state& document, ui::point top_centre, int window_width, int count, int first);

    static int height();
    int top_of(int row) const; // also of one that isn't there
    int row_at(int y) const;   // -1: none
    int x_of(double frame) const;
    int body_left(const track_info& layer) const { return x_of(layer.begin); }
    int body_right(const track_info& layer) const { return x_of(layer.timeline_end()); }
    track_part part_at(int x, const track_info& layer) const;

    math::rect<int> scrollbar() const;
    int rows_height() const; // of all of them
    int header_width() const;
    // Lines and cells of the header are so many units left of the axis.
    int header_x(double units) const;

    int top = 0;
    int count = 0;
    int first = 0;
    int centre = 0; // of the axis
    int axis_left = 0;
    int axis_length = 0;
    double pixels_per_frame = 1;
};
