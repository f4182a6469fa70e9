#include "player/views/track_drags.h"

#include "player/document/shell_services.h"
#include "player/document/undo_records.h"
#include "player/image/compositing.h"
#include "player/widgets/ui_object.h"
#include "player/widgets/value_drag.h"
#include "player/widgets/window_layout.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace {

using math::saturated;

class track_drag : public ui::drag_handler
{
  public:
    track_drag(jiv::state& document, const track_rows& rows, int row)
        : document_(document), rows_(rows), row_(row), layer_id_(document.layer_at(rows.first + row).id)
    {
    }
    void begin(ui::point at) override { start_ = at; }
    void end(ui::point at) override { move(at); }
    ui::cursor cursor(ui::point) override { return ui::cursor::arrow; }
    void draw(ui::point, img::image&) override {}

  protected:
    track_info* layer() { return document_.layer_by_id(layer_id_); } // null when it's gone
    // Sideways from the press.
    int frames_to(ui::point at)
    {
        const int pixels = steady_.moved({at.x - start_.x, 0}).x;
        return math::nearest(pixels / rows_.pixels_per_frame);
    }

    jiv::state& document_;
    track_rows rows_; // as they lay at the beginning
    int row_;         // the pressed layer's
    int layer_id_;
    ui::point start_;
    ui::steady_start steady_;
};

// Layers that move in time. Their frame shows on top of everything where the pressed one goes.
class moving_drag : public track_drag
{
  public:
    moving_drag(jiv::state& document, const track_rows& rows, int row)
        : track_drag(document, rows, row), begin0_(layer()->begin), end0_(layer()->timeline_end()),
          audio_only_(!layer()->has_video())
    {
    }
    void move(ui::point at) override { shift_to(frames_to(at)); }
    void cancel() override { shift_to(0); }
    void draw(ui::point, img::image& target) override { draw_body(target); }

  protected:
    virtual void shift(int frames) = 0;
    void shift_to(int frames)
    {
        if (frames == applied_) return;
        shift(saturated(std::int64_t{frames} - applied_));
        applied_ = frames;
    }
    math::rect<int> body(int top, int height) const
    {
        const double frames = applied_;
        return {rows_.x_of(begin0_ + frames), top, rows_.x_of(end0_ + frames) + 1, top + height};
    }
    void draw_body(img::image& target) const
    {
        const math::rect<int> frame = body(rows_.top_of(row_), track_rows::height());
        if (audio_only_)
            draw_bevel_frame(target, frame, {255, 84, 105, 125}, {255, 68, 75, 85});
        else
            draw_bevel_frame(target, frame, {255, 90, 93, 107}, {255, 69, 72, 75});
    }

    int applied_ = 0; // frames

  private:
    int begin0_, end0_;
    bool audio_only_;
};

// One layer, which also finds another place in the stack when it's released.
class ta_body_drag_handler final : public moving_drag
{
  public:
    using moving_drag::moving_drag;
    void move(ui::point at) override
    {
        moving_drag::move(at);
        places_ = math::truncated((at.y - start_.y) / track_row_pitch());
    }
    void end(ui::point at) override
    {
        move(at);
        if (!layer()) return;
        if (!is_place(places_)) places_ = 0;
        if (places_ != 0) document_.move_layer_in_stack(index(), places_);
        if (applied_ != 0 || places_ != 0)
            document_.set_undo_action(
                std::make_shared<undo_move_in_timeline>(layer_id_, opposite(applied_), -places_));
    }
    void draw(ui::point, img::image& target) override
    {
        if (!layer() || !is_place(places_)) return;
        if (places_ == 0) return draw_body(target);
        // A mark between the rows where it would go.
        const double s = jiv::shell.ui_scale();
        const int below = places_ > 0 ? track_rows::height() : 0;
        const double gap = rows_.top_of(row_) + below + places_ * track_row_pitch();
        const math::rect<int> mark = body(math::truncated(gap - 5 * s), math::truncated(9 * s));
        img::fill_rect(target, mark, {192, 0, 0, 0});
        draw_bevel_frame(target, mark, {255, 90, 93, 107}, {255, 80, 83, 86});
    }

  private:
    void shift(int frames) override { document_.shift_layer(index(), frames); }
    int index() const { return document_.layer_index_by_id(layer_id_); }
    bool is_place(int places) const
    {
        const int place = saturated(std::int64_t{index()} + places);
        return place >= 0 && place < document_.layer_count();
    }

    int places_ = 0; // down the stack
};

// All selected layers.
class ta_body_drag_handler2 final : public moving_drag
{
  public:
    ta_body_drag_handler2(jiv::state& document, const track_rows& rows, int row)
        : moving_drag(document, rows, row), layer_ids_(document.selected_layer_ids())
    {
    }
    void end(ui::point at) override
    {
        move(at);
        // The record is about what is selected now.
        if (applied_ != 0 && document_.selected_layer_ids() == layer_ids_)
            document_.set_undo_action(
                std::make_shared<undo_multiple_move_in_timeline>(document_, opposite(applied_)));
    }

  private:
    void shift(int frames) override
    {
        for (const int id : layer_ids_)
            document_.shift_layer(document_.layer_index_by_id(id), frames);
    }

    std::set<std::int32_t> layer_ids_;
};

// The points between which a layer plays. Each move begins with those of the start: one point pushes the
// other along only as far as it has to.
class trimming_drag : public track_drag
{
  public:
    trimming_drag(jiv::state& document, const track_rows& rows, int row)
        : track_drag(document, rows, row), in0_(layer()->in_point()), out0_(layer()->out_point())
    {
    }
    void move(ui::point at) override
    {
        track_info* const trimmed = layer();
        const int frames = frames_to(at);
        if (!trimmed || std::exchange(applied_, frames) == frames)
            return; // a click leaves even parts of frames
        trimmed->set_in_out_points(in0_, out0_);
        if (frames != 0) trim(*trimmed, frames);
    }
    void cancel() override
    {
        if (track_info* const trimmed = layer()) trimmed->set_in_out_points(in0_, out0_);
    }

  protected:
    virtual void trim(track_info& layer, double frames) = 0;

    int in0_, out0_;

  private:
    int applied_ = 0; // frames
};

class ta_in_drag_handler final : public trimming_drag
{
    using trimming_drag::trimming_drag;
    void trim(track_info& layer, double frames) override { layer.set_in_point(in0_ + frames); }
    ui::cursor cursor(ui::point) override { return ui::cursor::size_horizontal; }
};

class ta_out_drag_handler final : public trimming_drag
{
    using trimming_drag::trimming_drag;
    void trim(track_info& layer, double frames) override { layer.set_out_point(out0_ + frames); }
    ui::cursor cursor(ui::point) override { return ui::cursor::size_horizontal; }
};

// Both, while the layer stays where it is.
class ta_inout_drag_handler final : public trimming_drag
{
    using trimming_drag::trimming_drag;
    void trim(track_info& layer, double frames) override
    {
        const double in = std::clamp(in0_ + frames, 0.0, layer.length() - 1.0);
        layer.set_in_out_points(in, in + out0_ - in0_);
    }
};

// All layers from the pressed one to the pointer become visible, or hidden.
class ta_visible_drag_handler final : public track_drag
{
  public:
    ta_visible_drag_handler(jiv::state& document, const track_rows& rows, int row)
        : track_drag(document, rows, row), value_(!layer()->visible)
    {
        for (int i = 0; i < rows.count; ++i) {
            const track_info& shown = document.layer_at(rows.first + i);
            saved_.push_back({shown.id, shown.visible, shown.opacity});
        }
    }
    void move(ui::point at) override
    {
        cancel();
        if (std::abs(at.x - start_.x) > 40 * jiv::shell.ui_scale()) return;
        const int to = row_ + math::nearest((at.y - start_.y) / track_row_pitch());
        const int first = std::min(row_, to), last = std::max(row_, to);
        for (int row = std::max(first, 0); row <= std::min(last, rows_.count - 1); ++row) {
            track_info* const shown = document_.layer_by_id(saved_[row].layer_id);
            if (!shown) continue;
            shown->visible = value_;
            if (value_ && shown->opacity == 0) shown->opacity = 100;
        }
    }
    void cancel() override
    {
        for (const auto& [id, visible, opacity] : saved_) {
            track_info* const shown = document_.layer_by_id(id);
            if (!shown) continue;
            shown->visible = visible;
            shown->opacity = opacity;
        }
    }

  private:
    struct look {
        int layer_id;
        bool visible;
        int opacity;
    };
    std::vector<look> saved_; // of all rows
    bool value_;
};

} // namespace

std::shared_ptr<ui::drag_handler> make_track_drag(jiv::state& document, const track_rows& rows, int row,
                                                  track_part part, int button)
{
    if (button == ui::middle_button && part == track_part::body)
        return std::make_shared<ta_inout_drag_handler>(document, rows, row);
    if (button != ui::left_button) return {};
    switch (part) {
    case track_part::visible:
        return std::make_shared<ta_visible_drag_handler>(document, rows, row);
    case track_part::in:
        return std::make_shared<ta_in_drag_handler>(document, rows, row);
    case track_part::out:
        return std::make_shared<ta_out_drag_handler>(document, rows, row);
    case track_part::body:
        if (document.single_selection()) return std::make_shared<ta_body_drag_handler>(document, rows, row);
        return std::make_shared<ta_body_drag_handler2>(document, rows, row);
    default:
        return {};
    }
}
