#pragma once

#include "player/views/timeline_bar.h"
#include "player/views/timeline_edits.h"
#include "player/widgets/ui_object.h"

// The strip below the preview: the frame axis with the work area and the current time, between the frame rate
// and the length. Only the classic workspace has it.
class timeline_area final : public ui_object, public ui::quiet_mouse_handler
{
  public:
    explicit timeline_area(jiv::state& document) : document_(document) {}

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;

    ui::press press_kind(int button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int button, ui::point at) override;
    void click(int button, ui::point at, bool double_click) override;
    void wheel(ui::point at, int delta, int orientation) override;
    ui::cursor cursor(ui::point at) override;
    std::u16string hint(ui::point at) override;

  private:
    timeline_bar bar_at(ui::point origin, int width) const;
    void draw_bar(img::image& target, const timeline_bar& bar) const;
    void show_frame_base_menu();

    jiv::state& document_;
    tm_fps_edit fps_edit_{document_};
    tm_n_edit length_edit_{document_};
    timeline_bar bar_; // of the last hit test, and what it found there
    timeline_hotspot hotspot_ = timeline_hotspot::none;
};
