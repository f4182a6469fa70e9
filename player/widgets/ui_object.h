#pragma once

#include "player/image/color.h"
#include "player/widgets/handlers.h"

#include <string>
#include <string_view>
#include <vector>

// Something that the program draws itself: an area of the window or a control in one.
class ui_object
{
  public:
    // Who answers for a point, or null. `origin` is the window position of the object's parent, `size` that
    // of the window or area. The test lays the object out too: objects remember what they were last tested
    // with. The handler is good until the next test.
    virtual ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) = 0;
    // Into the window image: 8-bit "BGRA", as large as the window.
    virtual void draw(img::image& target, ui::point origin) = 0;

  protected:
    ~ui_object() = default;
};

// Objects one above the other, the last added on top.
class ui_group : public ui_object
{
  public:
    void add(std::shared_ptr<ui_object> child) { children.push_back(std::move(child)); }
    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;

  protected:
    ~ui_group() = default;
    void draw_children(img::image& target, ui::point origin);

    std::vector<std::shared_ptr<ui_object>> children;
};

// A frame of one pixel inside the rectangle, right and bottom exclusive.
void draw_rect_outline(img::image& target, const math::rect<int>& r, lib::color color);
// The same with other colours at the right and the lower edge, as if the rectangle stood out.
void draw_bevel_frame(img::image& target, const math::rect<int>& r, lib::color upper_left,
                      lib::color lower_right);
void draw_panel_box(img::image& target, const math::rect<int>& r, lib::color fill, lib::color border);

// A hint for a control that has others like it beside it: what it's for, and below that how it's used. Both
// are keys of texts; the first may be empty.
std::u16string hint_with_meaning(const std::string& meaning_key, const std::string& hint_key);

// Puts a picture of the interface there; `name` without ".tga". One that doesn't exist draws nothing.
void draw_skin_image(img::image& target, ui::point at, std::string_view name, int opacity = 255);
