#pragma once

#include "player/document/state.h"
#include "player/widgets/button.h"

#include <string>
#include <utility>
#include <vector>

// A panel above everything else in the window that lists what the selected layer's current frame says of
// itself. It is moved by its title, resized by its edges and scrolled; a right click copies rows. The
// document keeps whether it shows, and where.
class metadata_viewer final : public ui_object, public ui::quiet_mouse_handler
{
  public:
    explicit metadata_viewer(jiv::state& document);

    // It places itself; the size is that of the window.
    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;

    ui::press press_kind(int mouse_button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int mouse_button, ui::point at) override;
    void click(int mouse_button, ui::point at, bool double_click) override;
    void wheel(ui::point at, int delta, int orientation) override;
    ui::cursor cursor(ui::point at) override;
    std::u16string hint(ui::point at) override;

  private:
    struct edges { // that a point would move: -1 left or top, 1 right or bottom
        int x, y;
        bool moves_all; // the title
    };
    edges edges_at(ui::point at) const;
    void lay_out(ui::point window);
    ui::point room() const; // for its upper left corner
    void set_place(ui::point corner);
    math::rect<int> rows_box() const;
    int visible_rows() const;
    int total_rows() const; // that the thumb stands for
    math::rect<int> thumb() const;
    void scroll_to(int row);

    std::shared_ptr<ui::drag_handler> start_resizing(const edges& grabbed, ui::cursor shape);
    void fit_width();
    void fit_height();
    void show_copy_menu(std::size_t row);
    void draw_rows(img::image& target);

    jiv::state& document_;
    std::vector<std::pair<std::string, std::string>>
        rows_; // of the last paint: others would have to read the file
    int first_row_ = 0;
    ui_button close_button_;
    ui::point window_, hover_{-1, -1};
    math::rect<int> box_;
};
