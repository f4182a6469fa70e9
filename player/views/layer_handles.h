#pragma once

#include "player/document/state.h"
#include "player/widgets/handlers.h"

class preview_area;

// Where the selected layer can be grabbed in the preview while Shift is held.

// Corners and sides of a layer, which change its scale, or the size of a layer that has one of its own.
class pvm_layer_scale final : public ui::mouse_handler
{
  public:
    pvm_layer_scale(preview_area& area, bool scale_x, bool scale_y)
        : area_(area), scale_x_(scale_x), scale_y_(scale_y)
    {
    }
    ui::press press_kind(int button, ui::point, bool double_click) override
    {
        return ui::draggable_press(button, double_click);
    }
    std::shared_ptr<ui::drag_handler> start_drag(int button, ui::point at) override;
    void click(int button, ui::point at, bool double_click) override; // a double click resets them
    void wheel(ui::point, int, int) override {}
    ui::cursor cursor(ui::point at) override;
    std::u16string hint(ui::point at) override;

  private:
    preview_area& area_;
    bool scale_x_, scale_y_;
};

// The edges and corners of a layer's crop.
class pvm_layer_crop final : public ui::mouse_handler
{
  public:
    enum edge { none, first, last }; // left or top, right or bottom

    pvm_layer_crop(preview_area& area, edge edge_x, edge edge_y)
        : area_(area), edge_x_(edge_x), edge_y_(edge_y)
    {
    }
    ui::press press_kind(int button, ui::point, bool double_click) override
    {
        return ui::draggable_press(button, double_click);
    }
    std::shared_ptr<ui::drag_handler> start_drag(int button, ui::point at) override;
    void click(int button, ui::point at, bool double_click) override;
    void wheel(ui::point, int, int) override {}
    ui::cursor cursor(ui::point at) override;
    std::u16string hint(ui::point at) override;

  private:
    preview_area& area_;
    edge edge_x_, edge_y_;
};

class layer_handles
{
  public:
    explicit layer_handles(preview_area& area) : area_(area) {}

    // Null where there is none. Layers that are shown very small have no handles.
    ui::mouse_handler* hit_test(ui::point at);

  private:
    pvm_layer_scale* scale_handle_at(ui::point at, ui::point centre, track_info::size shown);
    pvm_layer_crop* crop_handle_at(ui::point at, const math::rect<std::int64_t>& crop);

    using edge = pvm_layer_crop::edge;

    preview_area& area_;
    pvm_layer_scale both_{area_, true, true}, width_{area_, true, false}, height_{area_, false, true};
    pvm_layer_crop crop_[3][3]{
        {{area_, edge::none, edge::none}, {area_, edge::none, edge::first}, {area_, edge::none, edge::last}},
        {{area_, edge::first, edge::none},
         {area_, edge::first, edge::first},
         {area_, edge::first, edge::last}},
        {{area_, edge::last, edge::none}, {area_, edge::last, edge::first}, {area_, edge::last, edge::last}}};
};
