#pragma once

#include "player/document/state.h"
#include "player/widgets/ui_object.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class preview_area;

// The row of small read-outs at the lower edge of the preview. Their origin is the preview's lower middle,
// and lengths are pixels at 96 dpi.
class pv_infospot final : public ui_object, public ui::quiet_mouse_handler
{
  public:
    // What a spot leaves out, it doesn't do.
    struct traits {
        std::string key; // of its hint, unless it has a `hint` of its own
        std::string icon;
        double from = 0, to = 0;
        std::function<std::u16string()> text;
        bool right_aligned = false;
        lib::color color{255, 194, 197, 201};
        std::function<void(bool double_click)> left_click = {};
        std::function<void()> right_click = {};
        std::function<void(int steps)> wheel = {};
        std::function<std::shared_ptr<ui::drag_handler>()> drag = {};
        std::function<std::u16string()> hint = {};
        // In pixels, to the right of where it is otherwise.
        std::function<int(ui::point origin)> shift = {};
    };
    explicit pv_infospot(traits what) : traits_(std::move(what)) {}

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& window, ui::point origin) override;
    ui::press press_kind(int button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int button, ui::point at) override;
    void click(int button, ui::point at, bool double_click) override;
    void wheel(ui::point at, int delta, int orientation) override;
    std::u16string hint(ui::point at) override;

  private:
    int left(ui::point origin) const;
    int width() const;

    traits traits_;
};

// Where the size of the mask is typed, such as "1920x1080".
class pv_mask_edit final : public ui_object, public ui_focus_handler
{
  public:
    explicit pv_mask_edit(jiv::state& document) : document_(document) {}
    bool editing() const { return editing_; }

    ui::mouse_handler* hit_test(ui::point, ui::point, ui::point) override { return nullptr; }
    void draw(img::image& window, ui::point origin) override;
    void begin() override;
    void type_char(char16_t c) override;
    void commit() override;
    void cancel() override { editing_ = false; }

  private:
    jiv::state& document_;
    bool editing_ = false;
    std::string text_;
};

std::vector<std::shared_ptr<ui_object>> make_infospots(preview_area& area,
                                                       const std::shared_ptr<pv_mask_edit>& mask_edit);

// The menus of the spots.
void show_frame_drop_menu(jiv::state& document);
void show_memory_menu(jiv::state& document);
void show_zoom_menu(jiv::state& document);
void show_counter_menu(jiv::state::counter_type_t& counter);
std::u16string counter_hint(jiv::state::counter_type_t counter);
// True when another aspect was chosen. For images of a size, it can become what they begin with.
bool show_aspect_menu(double& aspect, int width, int height, jiv::state& document);
