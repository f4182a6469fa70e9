#include "player/views/timeline_drags.h"

#include "player/document/shell_services.h"
#include "player/views/tooltip.h"
#include "player/widgets/scaled.h"
#include "player/widgets/ui_object.h"
#include "player/widgets/value_drag.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace {

using math::nearest;
using math::saturated;

// A drag along the axis. One pixel is `step` of whatever it changes.
class axis_drag : public ui::drag_handler
{
  public:
    axis_drag(jiv::state& document, double step, ui::cursor cursor)
        : document_(document), step_(step), cursor_(cursor)
    {
    }
    void begin(ui::point at) override { start_ = at; }
    void end(ui::point at) override { move(at); }
    ui::cursor cursor(ui::point) override { return cursor_; }
    void draw(ui::point, img::image&) override {}

  protected:
    static bool is_away(int distance) { return std::abs(distance) > scaled(64); }
    // How far the pointer has come, in steps: not at all while it's away from the bar.
    int steps_to(ui::point at)
    {
        const int pixels = steady_.moved({at.x - start_.x, 0}).x;
        return is_away(at.y - start_.y) ? 0 : nearest(pixels * step_);
    }

    jiv::state& document_;
    double step_;
    ui::cursor cursor_;
    ui::point start_;
    ui::steady_start steady_;
};

// The ends of the timeline. They change it when they are released, and tell before where that would be.
class timeline_end_drag : public axis_drag
{
  public:
    timeline_end_drag(jiv::state& document, const timeline_bar& bar)
        : axis_drag(document, bar.frames_per_pixel, ui::cursor::size_horizontal), bar_(bar)
    {
    }
    void move(ui::point at) override { frames_ = steps_to(at); }
    void cancel() override {}

  protected:
    void draw_frame_number(img::image& target, int x, int frame) const
    {
        const math::rect<int> all{0, 0, target.width, target.height};
        draw_tooltip(frame_number_text(document_, frame), target,
                     {std::clamp(x, 0, std::max(0, target.width - 1)), bar_.centre.y}, &all);
    }

    timeline_bar bar_;
    int frames_ = 0;
};

// The beginning: leading frames go, or come.
class tm_drag_handler_0 final : public timeline_end_drag
{
  public:
    using timeline_end_drag::timeline_end_drag;
    void end(ui::point at) override
    {
        move(at);
        if (frames_ != 0) document_.shift_frames(frames_);
    }
    void draw(ui::point, img::image& target) override
    {
        const int first = document_.limit_trim(frames_), x = bar_.x_of(first);
        draw_skin_image(target, {x - scaled(5), bar_.centre.y}, "tm_handle_left_drag");
        draw_frame_number(target, x, first);
    }
};

class tm_drag_handler_n final : public timeline_end_drag
{
  public:
    using timeline_end_drag::timeline_end_drag;
    void end(ui::point at) override
    {
        move(at);
        if (frames_ != 0) document_.set_timeline_length(length(), true);
    }
    void draw(ui::point, img::image& target) override
    {
        const int shown = jiv::state::limit_timeline_length(length());
        const int x = bar_.x_of(shown);
        draw_skin_image(target, {x + scaled(5), bar_.centre.y}, "tm_handle_right_drag");
        draw_frame_number(target, x, shown);
    }

  private:
    int length() const { return saturated(std::int64_t{document_.timeline_length()} + frames_); }
};

// Only the release sets the work area's end anew, and only when it's another one: what grows goes on taking
// it along.
class work_area_drag : public axis_drag
{
  public:
    work_area_drag(jiv::state& document, double step, ui::cursor cursor)
        : axis_drag(document, step, cursor), begin0_(document.work_area_begin()),
          end0_(document.work_area_end())
    {
    }
    void move(ui::point at) override { shift(steps_to(at)); }
    void end(ui::point at) override
    {
        move(at);
        if (document_.tm_l_ != end0_) document_.set_work_area_end(document_.tm_l_);
    }
    void cancel() override { shift(0); }

  protected:
    struct range {
        int begin, end;
    };
    virtual range shifted(int frames) const = 0;

    int begin0_, end0_;

  private:
    void shift(int frames)
    {
        if (std::exchange(shifted_, frames) == frames) return;
        const range area = shifted(frames);
        document_.tm_l_ = std::min(area.end, document_.timeline_length());
        document_.tm_f_ = std::min(area.begin, document_.tm_l_ - 1);
    }

    int shifted_ = 0; // frames
};

// A marker pushes the other one along, but only as long as it has to.
class tm_drag_handler_f final : public work_area_drag
{
    using work_area_drag::work_area_drag;
    range shifted(int frames) const override
    {
        const int begin = std::clamp(math::sum(begin0_, frames), 0, document_.timeline_length() - 1);
        return {begin, std::max(end0_, begin + 1)};
    }
};

class tm_drag_handler_l final : public work_area_drag
{
    using work_area_drag::work_area_drag;
    range shifted(int frames) const override { return {begin0_, std::max(math::sum(end0_, frames), 1)}; }
};

// All of the work area, which stays as long as it is.
class tm_drag_handler_w final : public work_area_drag
{
    using work_area_drag::work_area_drag;
    range shifted(int frames) const override
    {
        const int most = std::max(-begin0_, document_.timeline_length() - end0_);
        frames = std::clamp(frames, -begin0_, most);
        return {begin0_ + frames, end0_ + frames};
    }
};

// Setting the time stops playback, which may go on after the drag.
class scrubbing_drag : public axis_drag
{
  public:
    scrubbing_drag(jiv::state& document, const timeline_bar& bar)
        : axis_drag(document, bar.frames_per_pixel, ui::cursor::arrow), time0_(document.time()),
          was_forward_(document.playing_forward()), was_backward_(document.playing_backward())
    {
    }
    void end(ui::point at) override
    {
        move(at);
        go_on_playing();
    }
    void cancel() override
    {
        document_.set_time(time0_);
        go_on_playing();
    }

  protected:
    double time0_;

  private:
    void go_on_playing()
    {
        if (!document_.continue_playback_after_drag()) return;
        if (was_forward_) document_.toggle_play_forward();
        if (was_backward_) document_.toggle_play_backward();
    }

    bool was_forward_, was_backward_;
};

class tm_drag_handler_t final : public scrubbing_drag
{
    using scrubbing_drag::scrubbing_drag;
    bool may_be_click() const override { return true; }
    void move(ui::point at) override
    {
        const int pixels = at.x - start_.x;
        const bool stays = pixels == 0 || is_away(at.y - start_.y); // also between two frames
        document_.set_time(stays ? time0_ : nearest(time0_ + pixels * step_));
    }
};

// On the axis itself: the time comes to the pointer at once.
class tm_drag_handler_a final : public scrubbing_drag
{
  public:
    tm_drag_handler_a(jiv::state& document, const timeline_bar& bar)
        : scrubbing_drag(document, bar), frame0_{bar.inside.left, bar.centre.y}
    {
    }

  private:
    void begin(ui::point at) override { move(at); }
    void move(ui::point at) override
    {
        document_.set_time(is_away(at.y - frame0_.y) ? time0_ : nearest((at.x - frame0_.x) * step_));
    }

    ui::point frame0_;
};

// In hundredths of a frame per second.
class tm_fe_drag_handler final : public axis_drag
{
  public:
    tm_fe_drag_handler(jiv::state& document, double step)
        : axis_drag(document, step, ui::cursor::arrow), fpcs0_(document.fpcs())
    {
    }
    void move(ui::point at) override { document_.set_fpcs(saturated(std::int64_t{fpcs0_} + steps_to(at))); }
    void cancel() override { document_.set_fpcs(fpcs0_); }

  private:
    int fpcs0_;
};

} // namespace

std::shared_ptr<ui::drag_handler> make_timeline_drag(jiv::state& document, const timeline_bar& bar,
                                                     timeline_hotspot hotspot, int button)
{
    constexpr ui::cursor resize = ui::cursor::size_horizontal;
    const double step = bar.frames_per_pixel;
    if (button == ui::middle_button && hotspot == timeline_hotspot::work_area)
        return std::make_shared<tm_drag_handler_w>(document, step, ui::cursor::arrow);
    if (button != ui::left_button) return {};
    switch (hotspot) {
    case timeline_hotspot::none:
        break;
    case timeline_hotspot::left_handle:
        return std::make_shared<tm_drag_handler_0>(document, bar);
    case timeline_hotspot::work_area_begin:
        return std::make_shared<tm_drag_handler_f>(document, step, resize);
    case timeline_hotspot::time_cursor:
        return std::make_shared<tm_drag_handler_t>(document, bar);
    case timeline_hotspot::work_area_end:
        return std::make_shared<tm_drag_handler_l>(document, step, resize);
    case timeline_hotspot::right_handle:
        return std::make_shared<tm_drag_handler_n>(document, bar);
    case timeline_hotspot::work_area:
    case timeline_hotspot::axis:
        return std::make_shared<tm_drag_handler_a>(document, bar);
    }
    return {};
}

std::shared_ptr<ui::drag_handler> make_fps_drag(jiv::state& document)
{
    const bool fine =
        jiv::shell.key_held(jiv::modifier_key::shift) || jiv::shell.key_held(jiv::modifier_key::alt);
    return std::make_shared<tm_fe_drag_handler>(document, fine ? 0.5 : 10.0);
}
