#pragma once

#include "player/document/copied_layers.h"
#include "player/document/state.h"
#include "player/widgets/chooser.h"
#include "player/widgets/edit_field.h"
#include "player/widgets/scaled.h"
#include "player/widgets/text_field.h"
#include "player/widgets/toggles.h"

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

// What a control shows and changes. It is asked again for every paint.
template <class Value>
struct bound_value {
    std::function<Value()> get;
    std::function<void(Value)> set;
    std::function<std::uint64_t()> owner = {}; // the layer, for values of layers
};

// The contents of a section of the property panel. A tab's constructor is its table: each line adds a control
// or a group of them, from top to bottom. Controls begin with how far their middle lies below the one before,
// in pixels at 96 dpi.
//
//   add_label(12, "panel.color_mode");
//   add_chooser(20, of_layer<int>(&track_info::blend_type), {{0, "blend_normal"}, {1, "blend_add"}});
//   end(20);
class pp_group : public ui_group
{
  public:
    void draw(img::image& target, ui::point origin) override; // centred below the origin
    int height() const { return y_; }

  protected:
    explicit pp_group(jiv::state& document);
    ~pp_group() = default;

    // --- Where things are: pixels, from the tab's middle.

    struct span {
        int x;
        int width;
    };
    int edge(double distance) const; // so far right of the column's end
    span column{0, scaled(140)};     // of the labels, fields and choosers that follow
    int box_x() const;               // of check boxes: at the column's beginning

    // --- When the controls that follow can be used. At first while a single layer is selected.
    std::function<bool()> enabled;
    std::function<bool()> layer_is(bool (*what)(const track_info&)) const; // false without a selected layer

    // --- Controls. Each returns what it has added, for settings that few need.

    struct range { // of the bar
        double least, most;
    };
    struct steps {
        double wheel, drag;
        double fine_drag = 0; // 0: a fifth of the other
    };
    struct number {
        const char* format; // as ui_edit_field knows it
        range bar;
        steps change;
        double reset_to = 0;
        const char* copy_format = nullptr; // without the unit
        ui_edit_field::scale scale = ui_edit_field::linear;
        std::function<double()> reset_fn = {}; // instead, for a value that varies
        const char* meaning_key = "";          // for the hint of a field without a label
    };
    using field_ptr = std::shared_ptr<ui_edit_field>;

    void add_label(double down, const char* text_key);
    std::shared_ptr<ui_text_field> add_text_field(double down, bound_value<std::u16string> value);
    field_ptr add_number(double down, bound_value<double> value, const number& look);
    field_ptr add_number(double down, bound_value<double> value, const number& look, span place);
    // For a field that sets all of these; see ui_edit_field.
    static void set_parts(ui_edit_field& field, const std::vector<bound_value<double>>& values);
    static void set_joined(ui_edit_field& field, const std::vector<bound_value<double>>& values);
    void add_chooser(double down, bound_value<int> value,
                     std::initializer_list<std::pair<int, const char*>> items, const char* meaning_key = "");
    void add_check_box(double down, const char* text_key, bound_value<bool> value);
    void add_check_box(double down, const char* text_key, bound_value<bool> value, int x);
    // A swatch and the numbers beside it.
    void add_color_row(double down, bound_value<lib::color> value, lib::color reset_to);
    // Right of the last fields; see reset_button.h.
    void add_reset_button(std::vector<field_ptr> fields, std::function<void()> turn_to = {});
    // Right of that, for values that are one or several.
    void add_split_box(const char* image, bound_value<bool> value);
    int down(double distance) { return y_ += scaled(distance); } // for other controls
    void end(double below) { down(below); }

    // --- Values of the selected layer. Without one they are `none`, and setting them does nothing.

    template <class Value, class Read, class Write>
    bound_value<Value> of_layer(Read read, Write write, Value none = {}) const
    {
        jiv::state& document = document_;
        return {[&document, read, none] {
                    const track_info* const layer = std::as_const(document).selected_layer();
                    return layer ? static_cast<Value>(std::invoke(read, *layer)) : none;
                },
                [&document, write](Value value) {
                    if (track_info* const layer = document.selected_layer())
                        std::invoke(write, *layer, value);
                },
                [&document] {
                    const track_info* const layer = std::as_const(document).selected_layer();
                    // Layers of another composition may have the same ids.
                    return layer ? std::uint64_t{jiv::composition_number} << 32 | std::uint32_t(layer->id)
                                 : 0;
                }};
    }
    // A member that can be assigned.
    template <class Value, class Member>
    bound_value<Value> of_layer(Member layer_record::*member, Value none = {}) const
    {
        return of_layer<Value>(
            member,
            [member](track_info& layer, Value value) {
                if constexpr (std::is_same_v<Value, double> && std::is_integral_v<Member>)
                    layer.*member = math::nearest(value);
                else
                    layer.*member = static_cast<Member>(value);
            },
            none);
    }

    jiv::state& document_;

  private:
    int y_ = 0;
};
