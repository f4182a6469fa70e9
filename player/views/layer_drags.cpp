/*
 * Turns pointer movement in the preview into changes of layers: their position, crop, scale or
 * size. Each drag notes the starting values when it is constructed and works out every change from
 * them and the whole distance since the press, so steps don't add up and a cancel can put the
 * start back. The base class turns begin, move, end and cancel into change, finish and restore;
 * the classes below it narrow these to one layer, found again by its id at each step. Moves and
 * crops leave one undo record when they end with something changed. The drags of a single layer
 * need a selected layer when they are made.
 */
#include "player/views/layer_drags.h"

#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/document/undo_records.h"
#include "player/views/frame_plan.h"
#include "player/views/preview_area.h"
#include "player/views/tooltip.h"
#include "player/widgets/value_drag.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

namespace {

using jiv::state;
using edge = pvm_layer_crop::edge;

// While one of these goes on, the preview shows the layers' frames.
class editing_drag : public ui::drag_handler
{
  public:
    explicit editing_drag(preview_area& area, ui::cursor cursor = ui::cursor::arrow)
        : area_(area), document_(area.document()), cursor_(cursor)
    {
    }
    void begin(ui::point at) final
    {
        from_ = at;
        // Both ways out of a drag, end and cancel, clear this flag again.
        area_.layer_editing = true;
    }
    void move(ui::point at) final { change(at); }
    void end(ui::point at) final
    {
        // The release may be at a point that no move reported, so it is applied before finish
        // compares the result with the start.
        change(at);
        area_.layer_editing = false;
        finish();
    }
    void cancel() final
    {
        area_.layer_editing = false;
        // Only the values are put back; finish isn't called, so a cancelled drag leaves no undo
        // record.
        restore();
    }
    ui::cursor cursor(ui::point) final { return cursor_; }
    void draw(ui::point, img::image&) override {}

  protected:
    virtual void change(ui::point at) = 0;
    virtual void finish() = 0;
    virtual void restore() = 0;

    preview_area& area_;
    state& document_;
    ui::point from_;

  private:
    ui::cursor cursor_;
};

// While Ctrl is held, a movement stays on the axis along which it had gone further.
class axis_lock
{
  public:
    // Takes the whole movement since the press, not a step. With Ctrl down, (12, -30) picks the
    // vertical axis and gives (0, -30); a later (50, -30) stays vertical, though it is now wider
    // than high. Releasing Ctrl forgets the axis, and the next press of it chooses anew.
    ui::point apply(ui::point moved)
    {
        if (!jiv::shell.key_held(jiv::modifier_key::ctrl)) {
            axis_ = free;
            return moved;
        }
        if (axis_ == free) axis_ = std::abs(moved.y) < std::abs(moved.x) ? horizontal : vertical;
        return axis_ == horizontal ? ui::point{moved.x, 0} : ui::point{0, moved.y};
    }

  private:
    enum { free, horizontal, vertical } axis_ = free;
};

class layer_drag_handler final : public editing_drag
{
  public:
    layer_drag_handler(preview_area& area, bool has_selected) : editing_drag(area), steady_(has_selected)
    {
        // Ids instead of pointers or indices, because layers may be removed or reordered while the
        // drag goes on.
        for (const int index : document_.selection())
            starts_.emplace_back(document_.layer_at(index).id, document_.layer_at(index).pos);
    }

  private:
    void change(ui::point at) override
    {
        // The distance is steadied in window pixels first and then converted to the image's scale,
        // so the axis lock compares the distances that the layers really move.
        const ui::point moved = steady_.moved({at.x - from_.x, at.y - from_.y});
        place(lock_.apply(document_.screen_to_image_scale(moved)));
    }
    void place(state::point offset)
    {
        // The offset counts from the start: a layer at x = 100 goes to 105 for an offset of 5 and
        // then to 108 for 8, not to 113. Layers that have gone are passed over.
        moved_ = offset;
        for (const auto& [id, start] : starts_)
            if (track_info* const layer = document_.layer_by_id(id))
                layer->pos = {math::sum(start.x, offset.x), math::sum(start.y, offset.y)};
    }
    void finish() override
    {
        if (moved_ == state::point()) return; // what can be undone remains
        std::set<std::int32_t> ids;
        for (const auto& [id, start] : starts_)
            ids.insert(id);
        // One record covers all the layers, as they share one offset. It holds the way back: after
        // a move by (8, -3) it gets (-8, 3).
        document_.set_undo_action(std::make_shared<undo_layer_move>(std::move(ids), opposite(moved_)));
    }
    // An offset of zero puts each layer at its noted start.
    void restore() override { place({}); }

    std::vector<std::pair<std::int32_t, state::point>> starts_; // by id
    state::point moved_;
    ui::steady_start steady_;
    axis_lock lock_;
};

// Drags of the selected layer alone.
class one_layer_drag : public editing_drag
{
  public:
    explicit one_layer_drag(preview_area& area, ui::cursor cursor = ui::cursor::arrow)
        : editing_drag(area, cursor), id_(document_.selected_layer()->id)
    {
    }

  protected:
    virtual void change_layer(track_info& layer, ui::point at) = 0;
    virtual void finish_layer(track_info& layer) = 0;
    virtual void restore_layer(track_info& layer) = 0;
    // Looked up at each use and null once the layer has gone. The three overrides below test for
    // that, so derived classes get a layer that exists.
    track_info* layer() { return document_.layer_by_id(id_); }

  private:
    void change(ui::point at) final
    {
        if (track_info* const dragged = layer()) change_layer(*dragged, at);
    }
    void finish() final
    {
        if (track_info* const dragged = layer()) finish_layer(*dragged);
    }
    void restore() final
    {
        if (track_info* const dragged = layer()) restore_layer(*dragged);
    }

    std::int32_t id_;
};

class cropping_drag : public one_layer_drag
{
  public:
    explicit cropping_drag(preview_area& area, ui::cursor cursor = ui::cursor::arrow)
        : one_layer_drag(area, cursor), start_xy_(document_.selected_layer()->crop_xy),
          start_wh_(document_.selected_layer()->crop_wh)
    {
    }

  protected:
    // In pixels of the layer.
    ui::point distance(const track_info& layer, ui::point at) const
    {
        // The factors lead from layer pixels to the screen, so the way back multiplies by d and
        // divides by n: at 2/1, 30 pixels on the screen are 15 of the layer. The product is made
        // in 64 bits to keep large distances from overflowing. A factor of zero gives no distance
        // instead of a division by zero.
        const track_info::factors scale = layer.scale_factors(document_.zoom_x(), document_.zoom());
        const auto unscaled = [](std::int64_t pixels, std::int64_t n, std::int64_t d) {
            return n == 0 ? 0 : math::saturated(pixels * d / n);
        };
        return {unscaled(at.x - from_.x, scale.nx, scale.dx), unscaled(at.y - from_.y, scale.ny, scale.dy)};
    }

    const state::point start_xy_, start_wh_;

  private:
    void finish_layer(track_info& layer) final
    {
        // Compared with the start, so a crop dragged away and back again adds nothing to undo. The
        // record gets the old values, since the layer already has the new ones.
        if (layer.crop_xy != start_xy_ || layer.crop_wh != start_wh_)
            document_.set_undo_action(std::make_shared<undo_layer_move_crop>(layer, start_xy_, start_wh_));
    }
    void restore_layer(track_info& layer) final
    {
        layer.crop_xy = start_xy_;
        layer.crop_wh = start_wh_;
    }
};

class crop_drag_handler final : public cropping_drag
{
  public:
    using cropping_drag::cropping_drag;

  private:
    void change_layer(track_info& layer, ui::point at) override
    {
        const ui::point moved = lock_.apply(distance(layer, at));
        // crop_xy is the middle of the crop, so changing it alone moves the window and keeps its
        // size.
        layer.crop_xy = {math::sum(start_xy_.x, moved.x), math::sum(start_xy_.y, moved.y)};
    }

    axis_lock lock_;
};

class crop2_drag_handler final : public cropping_drag
{
  public:
    crop2_drag_handler(preview_area& area, edge edge_x, edge edge_y, ui::cursor cursor)
        : cropping_drag(area, cursor), edge_x_(edge_x), edge_y_(edge_y),
          start_(views::crop_rect(*document_.selected_layer()))
    {
    }

  private:
    void change_layer(track_info& layer, ui::point at) override
    {
        const ui::point moved = distance(layer, at);
        // A fresh copy of the starting rectangle each time: an edge that was stopped by the
        // opposite one follows the pointer again as soon as that turns back.
        math::rect<int> crop = start_;
        move_edge(edge_x_, moved.x, crop.left, crop.right);
        move_edge(edge_y_, moved.y, crop.top, crop.bottom);
        set_crop_rect(layer, crop);
    }
    // A pixel at least remains.
    static void move_edge(edge which, int distance, int& first, int& last)
    {
        // With first = 10 and last = 50, a distance of 60 would give 70, but the edge stops at 49.
        // An edge value that is neither first nor last leaves this axis alone, which is how a side
        // handle changes one direction only.
        if (which == edge::first) first = std::min(last - 1, math::sum(first, distance));
        if (which == edge::last) last = std::max(first + 1, math::sum(last, distance));
    }

    edge edge_x_, edge_y_;
    math::rect<int> start_;
};

// The pointer draws the layer out from its middle.
class stretching_drag : public one_layer_drag
{
  public:
    stretching_drag(preview_area& area, bool scale_x, bool scale_y, ui::cursor cursor)
        : one_layer_drag(area, cursor), scale_x_(scale_x), scale_y_(scale_y),
          centre_(area.layer_center(*document_.selected_layer()))
    {
    }
    bool may_be_click() const final { return true; }
    void draw(ui::point at, img::image& window) final
    {
        if (const track_info* const shown = layer()) draw_tooltip(utf8_to_wide(value_of(*shown)), window, at);
    }

  protected:
    virtual std::string value_of(const track_info& layer) const = 0;
    ui::point stretched(ui::point start, ui::point at) const
    {
        // The length grows as the pointer's distance from the centre does. With the centre at 100,
        // a press at 150 and the pointer now at 175, a length of 80 becomes 80 * 75 / 50 = 120. At
        // 75, beyond the centre, it becomes -40. A press level with the centre gives no ratio, so
        // the length stays.
        const auto along = [](std::int64_t length, int to, int from, int centre) {
            return from == centre ? math::saturated(length)
                                  : math::saturated(length * (std::int64_t{to} - centre) /
                                                    (std::int64_t{from} - centre));
        };
        return {along(start.x, at.x, from_.x, centre_.x), along(start.y, at.y, from_.y, centre_.y)};
    }

    const bool scale_x_, scale_y_;

  private:
    ui::point centre_;
};

class layer_scale_drag_handler final : public stretching_drag
{
  public:
    layer_scale_drag_handler(preview_area& area, bool scale_x, bool scale_y, ui::cursor cursor)
        : stretching_drag(area, scale_x, scale_y, cursor)
    {
        track_info& layer = *document_.selected_layer();
        start_ = {layer.scale_x, layer.scale_y};
        was_uniform_ = layer.uniform_scale;
        // A handle for one direction lets the two scales differ, so the layer stops being uniform
        // before the first change.
        if (!scale_x || !scale_y) layer.uniform_scale = false;
    }

  private:
    void change_layer(track_info& layer, ui::point at) override
    {
        ui::point scale = stretched(start_, at);
        // A uniform layer follows the pointer's horizontal movement only, and y takes the same
        // value.
        if (scale_x_ && layer.uniform_scale) scale.y = scale.x;
        if (scale_x_) layer.set_scale_x(scale.x);
        if (scale_y_) layer.set_scale_y(scale.y);
    }
    void finish_layer(track_info& layer) override { layer.update_uniform_scale(); }
    void restore_layer(track_info& layer) override
    {
        layer.set_scale_x(start_.x);
        layer.set_scale_y(start_.y);
        // The constructor may have cleared this, so a cancel has to put it back even if the
        // pointer never moved.
        layer.uniform_scale = was_uniform_;
    }
    std::string value_of(const track_info& layer) const override
    {
        const std::string x = std::to_string(layer.scale_x) + "%", y = std::to_string(layer.scale_y) + "%";
        return x == y ? x : x + " " + y;
    }

    ui::point start_;
    bool was_uniform_ = false;
};

// Layers scale their crop along with their size, from what it is. So each size is made from that of the
// start: rounding doesn't add up, and a crop that had no width for a moment has one again.
class layer_resize_drag_handler final : public stretching_drag
{
  public:
    layer_resize_drag_handler(preview_area& area, bool scale_x, bool scale_y, ui::cursor cursor)
        : stretching_drag(area, scale_x, scale_y, cursor)
    {
        const track_info& layer = *document_.selected_layer();
        start_ = {layer.width, layer.height};
        start_crop_xy_ = layer.crop_xy;
        start_crop_wh_ = layer.crop_wh;
    }

  private:
    void change_layer(track_info& layer, ui::point at) override
    {
        const ui::point wanted = stretched(start_, at);
        // Beyond the centre the stretched length is negative, which a size can't be, so it stops
        // at 0. A direction that isn't dragged keeps its starting size.
        const ui::point size{scale_x_ ? std::max(0, wanted.x) : start_.x,
                             scale_y_ ? std::max(0, wanted.y) : start_.y};
        if (size == ui::point{layer.width, layer.height}) return;
        // The setters scale the crop from the size they find, so the start has to be there first.
        // A layer 100 wide with a crop of 40, drawn to 0 and then to 50, gets 20 this way; from a
        // width of 0 there would be nothing to scale.
        restore_layer(layer);
        if (scale_x_) layer.set_width(size.x);
        if (scale_y_) layer.set_height(size.y);
    }
    void finish_layer(track_info&) override {}
    void restore_layer(track_info& layer) override
    {
        // Written to the fields directly, because set_width and set_height would scale the crop as
        // well.
        layer.width = start_.x;
        layer.height = start_.y;
        layer.crop_xy = start_crop_xy_;
        layer.crop_wh = start_crop_wh_;
    }
    std::string value_of(const track_info& layer) const override
    {
        return std::to_string(layer.width) + " x " + std::to_string(layer.height);
    }

    ui::point start_;
    state::point start_crop_xy_, start_crop_wh_;
};

} // namespace

void set_crop_rect(track_info& layer, const math::rect<int>& crop)
{
    layer.crop_wh = {crop.width(), crop.height()};
    // The middle is rounded by integer division: edges at 10 and 25 give a width of 15 and a
    // middle of 17.
    layer.crop_xy = {crop.left + crop.width() / 2, crop.top + crop.height() / 2};
}

drag_ptr layer_drag(preview_area& area, bool has_selected)
{
    return std::make_shared<layer_drag_handler>(area, has_selected);
}

drag_ptr crop_window_drag(preview_area& area)
{
    return std::make_shared<crop_drag_handler>(area);
}

drag_ptr crop_edges_drag(preview_area& area, edge edge_x, edge edge_y, ui::cursor cursor)
{
    return std::make_shared<crop2_drag_handler>(area, edge_x, edge_y, cursor);
}

drag_ptr layer_scale_drag(preview_area& area, bool scale_x, bool scale_y, ui::cursor cursor)
{
    return std::make_shared<layer_scale_drag_handler>(area, scale_x, scale_y, cursor);
}

drag_ptr layer_resize_drag(preview_area& area, bool scale_x, bool scale_y, ui::cursor cursor)
{
    return std::make_shared<layer_resize_drag_handler>(area, scale_x, scale_y, cursor);
}
