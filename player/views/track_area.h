#pragma once

#include "player/views/track_rows.h"
#include "player/widgets/ui_object.h"

// One row for each layer, below the timeline and on its axis. With more layers than rows there is a
// scrollbar.
class track_area final : public ui_object, public ui::quiet_mouse_handler
{
  public:
    explicit track_area(jiv::state& document) : document_(document) {}

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;

    ui::press press_kind(int button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int button, ui::point at) override;
    void click(int button, ui::point at, bool double_click) override;
    void wheel(ui::point at, int delta, int orientation) override;
    ui::cursor cursor(ui::point at) override;
    std::u16string hint(ui::point at) override;

    bool is_loading_sound() const; // of any layer

    void scroll_rows(int delta); // of the wheel
    void scroll_to(int y);       // of the pointer on the scrollbar

  private:
    class ta_scrollbar final : public ui::quiet_mouse_handler
    {
      public:
        explicit ta_scrollbar(track_area& area) : area_(area) {}
        ui::press press_kind(int button, ui::point at, bool double_click) override;
        std::shared_ptr<ui::drag_handler> start_drag(int button, ui::point at) override;
        void wheel(ui::point at, int delta, int orientation) override;

      private:
        track_area& area_;
    };
    // A part of a layer's row; the row is -1 where there is none.
    struct place {
        int row = -1;
        track_part part = track_part::none;
    };

    track_rows rows_at(ui::point origin, ui::point size);
    int visible_rows(int height) const;
    int scroll_into_view(int rows);
    place place_at(ui::point at) const;
    void select_unless_selected(int index);
    void left_click(int index, track_part part, bool double_click);
    void right_click(int index, track_part part);
    void draw_scrollbar(img::image& target, const track_rows& rows) const;

    jiv::state& document_;
    ta_scrollbar scrollbar_{*this};
    int first_row_ = 0; // the layer in the uppermost row
    track_rows rows_;   // of the last hit test
    place under_pointer_;
};
