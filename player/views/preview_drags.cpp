/*
 * Turns pointer travel into new values for the pan, the zoom, the volume, the time and the
 * comparison split. Pan, zoom and volume give value_drag a start value and a setter and only work
 * out the value for a distance; time and split have handlers that keep their own start. Values are
 * reckoned from the start of the drag, not from the last move, so rounding does not pile up. The
 * handlers write through references to the area or the document.
 */
#include "player/views/preview_drags.h"

#include "player/document/shell_services.h"
#include "player/views/preview_area.h"
#include "player/widgets/value_drag.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>

namespace {

using jiv::state;

class pan_drag_handler final : public ui::value_drag<ui::point>
{
  public:
    explicit pan_drag_handler(preview_area& area)
        : value_drag(area.document().pan(), [&area](ui::point pan) { area.document().set_pan(pan); }),
          area_(area)
    {
    }
    void begin(ui::point at) override
    {
        value_drag::begin(at);
        // Raised here and lowered in both end() and cancel(); a way out that skipped it would
        // leave the area marked as panning.
        area_.panning = true;
    }
    bool may_be_click() const override { return false; }
    void end(ui::point at) override
    {
        value_drag::end(at);
        area_.panning = false;
    }
    void cancel() override
    {
        value_drag::cancel();
        area_.panning = false;
    }

  private:
    ui::point value_after(const ui::point& start, ui::point moved) const override
    {
        // Screen pixels become image pixels first, so the picture keeps up with the pointer: at a
        // zoom of 2, moving by 10, -4 pans by 5, -2.
        const ui::point by = area_.document().screen_to_image_scale(moved);
        return {math::sum(start.x, by.x), math::sum(start.y, by.y)};
    }

    preview_area& area_;
};

class zoom_drag_handler final : public ui::value_drag<double>
{
  public:
    using value_drag::value_drag;

  private:
    double value_after(const double& start, ui::point moved) const override
    {
        // A hundred pixels to the right add 1 to the zoom, so 200 pixels turn 2 into 4. Vertical
        // travel is ignored and no limit is applied here.
        return start + moved.x / 100.0;
    }
};

class volume_drag_handler final : public ui::value_drag<int>
{
  public:
    using value_drag::value_drag;

  private:
    // One percent a pixel, unlimited here: 80 moved by 150 hands 230 to the setter.
    int value_after(const int& start, ui::point moved) const override { return start + moved.x; }
};

// Scrubs; a quick flick up or down plays instead.
class pv_frame_drag_handler final : public ui::drag_handler
{
  public:
    explicit pv_frame_drag_handler(state& document) : document_(document), start_(document.time()) {}

    bool may_be_click() const override { return true; } // one pixel to the left is the frame before
    void begin(ui::point at) override
    {
        from_ = at;
        pressed_ = clock::now();
        // Noted before set_time(), because end() and resume() toggle playback on the understanding
        // that the drag has stopped it.
        forward_ = document_.playing_forward();
        backward_ = document_.playing_backward();
        document_.set_time(start_);
    }
    void move(ui::point at) override
    {
        // Eight pixels make a frame, so 80 pixels to the right are 10 frames on.
        constexpr double frames_per_pixel = 0.125;
        const double time = start_ + (at.x - from_.x) * frames_per_pixel;
        if (time != document_.time()) document_.set_time(time);
    }
    void end(ui::point at) override
    {
        if (!is_flick(at)) {
            move(at);
            return resume();
        }
        // The moves of a flick have scrubbed a little, which is taken back. A flick in the
        // direction that was playing then leaves playback stopped; one the other way starts it in
        // that direction.
        document_.set_time(start_);
        const bool up = at.y < from_.y;
        if (up && !forward_) document_.toggle_play_forward();
        if (!up && !backward_) document_.toggle_play_backward();
    }
    void cancel() override
    {
        document_.set_time(start_);
        resume();
    }
    ui::cursor cursor(ui::point) override { return ui::cursor::arrow; }
    void draw(ui::point, img::image&) override {}

  private:
    using clock = std::chrono::steady_clock;

    bool is_flick(ui::point at) const
    {
        const double s = jiv::shell.ui_scale();
        const std::chrono::duration<double, std::milli> held = clock::now() - pressed_;
        // At a scale of 1, 30 up and 3 across is a flick, while 30 down and 40 across is a scrub.
        // A tie counts as a scrub too.
        const int across = std::abs(at.x - from_.x), up_or_down = std::abs(at.y - from_.y);
        return held.count() < 1500 * s && up_or_down >= 24 * s && up_or_down > across;
    }
    void resume()
    {
        if (!document_.continue_playback_after_drag()) return;
        if (forward_) document_.toggle_play_forward();
        if (backward_) document_.toggle_play_backward();
    }

    state& document_;
    double start_;
    ui::point from_;
    clock::time_point pressed_;
    bool forward_ = false, backward_ = false;
};

// The wipe stays where the last move has left it, even when the drag is given up.
class pv_comparison_drag_handler final : public ui::drag_handler
{
  public:
    pv_comparison_drag_handler(state& document, state::bar_hit bar)
        : document_(document), bar_(bar), start_(document.comparison_split())
    {
    }
    void begin(ui::point at) override { from_ = at; }
    void move(ui::point at) override
    {
        const state::size size = document_.view_image_size();
        state::point to = start_;
        // Each bar leaves one axis at its start value; a grip on both bars moves both. Only x uses
        // zoom_x(), which includes the aspect.
        if (bar_ != state::bar_hit::vertical_wipe)
            to.x = moved(start_.x, at.x - from_.x, document_.zoom_x(), size.width);
        if (bar_ != state::bar_hit::horizontal_wipe)
            to.y = moved(start_.y, at.y - from_.y, document_.zoom(), size.height);
        document_.comparison_split_ = to;
    }
    void end(ui::point) override {}
    void cancel() override {}
    ui::cursor cursor(ui::point) override { return cursor_of_wipe_bar(bar_); }
    void draw(ui::point, img::image&) override {}

  private:
    // Not beyond the edges of what is shown.
    static int moved(int start, int distance, double zoom, int length)
    {
        // The limits and the sum are in screen pixels, in 64 bits so that the addition cannot
        // overflow. With a length of 200 at a zoom of 1, half is 100, and a pull of -400 from 30
        // ends at -100.
        const std::int64_t half = math::truncated(length * zoom * 0.5);
        const std::int64_t to = std::int64_t{math::truncated(start * zoom)} + distance;
        // Without travel the start is returned as it is, since scaling there and back loses
        // pixels: 5 at a zoom of 0.3 becomes 1, then 3.
        return distance == 0 ? start
                             : math::truncated(static_cast<double>(std::clamp(to, -half, half)) / zoom);
    }

    state& document_;
    state::bar_hit bar_;
    state::point start_;
    ui::point from_;
};

} // namespace

drag_ptr pan_drag(preview_area& area)
{
    return std::make_shared<pan_drag_handler>(area);
}

drag_ptr zoom_drag(preview_area& area, const ui::point* anchor)
{
    state& document = area.document();
    const double zoom = document.zoom();
    if (!anchor) return std::make_shared<zoom_drag_handler>(zoom, [&](double to) { document.set_zoom(to); });
    // The anchor is copied because the caller's point is gone once the drag runs. Old zoom and pan
    // are kept from the start, and set_zoom() has to come first, as zoom_about_point() reads the
    // new zoom from the document.
    return std::make_shared<zoom_drag_handler>(
        zoom, [&area, zoom, at = *anchor, pan = document.pan_position()](double to) {
            area.document().set_zoom(to);
            area.zoom_about_point(at, pan, zoom);
        });
}

drag_ptr volume_drag(state& document)
{
    return std::make_shared<volume_drag_handler>(document.volume(),
                                                 [&document](int percent) { document.set_volume(percent); });
}

drag_ptr frame_drag(state& document)
{
    return std::make_shared<pv_frame_drag_handler>(document);
}

drag_ptr comparison_drag(state& document, state::bar_hit bar)
{
    return std::make_shared<pv_comparison_drag_handler>(document, bar);
}
