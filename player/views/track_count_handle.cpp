#include "player/views/track_count_handle.h"

#include "player/base/messages.h"
#include "player/widgets/window_layout.h"

namespace {

class track_max_drag_handler final : public ui::drag_handler
{
  public:
    explicit track_max_drag_handler(jiv::state& document)
        : document_(document), track_max0_(document.track_max()), rows0_(visible_track_rows())
    {
    }

    void begin(ui::point at) override { start_ = at; }
    void move(ui::point at) override
    {
        const double rows = (at.y - start_.y) / track_row_pitch();
        show(rows0_ - math::nearest(rows));
    }
    void end(ui::point at) override { move(at); }
    void cancel() override { show(track_max0_); }
    ui::cursor cursor(ui::point) override { return ui::cursor::size_vertical; }
    void draw(ui::point, img::image&) override {}

  private:
    // What was shown before comes back when the rows are opened again.
    void show(int rows) { document_.set_track_max(rows, track_max0_); }

    jiv::state& document_;
    int track_max0_;
    int rows0_;
    ui::point start_;
};

} // namespace

ui::press track_max_mouse_handler::press_kind(int, ui::point, bool double_click)
{
    return !double_click && document_.timeline_visible() ? ui::press::drag : ui::press::click;
}

std::shared_ptr<ui::drag_handler> track_max_mouse_handler::start_drag(int, ui::point)
{
    return std::make_shared<track_max_drag_handler>(document_);
}

void track_max_mouse_handler::click(int button, ui::point, bool double_click)
{
    if (button != ui::left_button || !double_click) return;
    if (document_.timeline_visible())
        document_.toggle_layer_stack();
    else
        document_.set_timeline_visible(true);
}

std::u16string track_max_mouse_handler::hint(ui::point)
{
    return translate(document_.timeline_visible() ? "track_max_mouse_handler"
                                                  : "track_max_mouse_handler_hidden");
}
