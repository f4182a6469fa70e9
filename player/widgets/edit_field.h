#pragma once

#include "player/widgets/field.h"

#include <cstdint>
#include <vector>

// A number. Drags change it, evenly or by factors, and so do wheel and keyboard; its menu copies, pastes and
// resets it, and undoes the reset. A bar below the number shows where it stands in its usual range.
//
//   auto exposure = std::make_shared<ui_edit_field>(ui::point{100, 20}, enabled, get, set);
//   exposure->set_range(-5, 5);
//   exposure->set_format("%.1f");
class ui_edit_field : public ui_field
{
  public:
    enum scale { linear, logarithmic };

    ui_edit_field(ui::point position, std::function<bool()> enabled, std::function<double()> get,
                  std::function<void(double)> set);

    // What a reset sets. Both forget the last reset.
    void set_default(double value);
    void set_default_fn(std::function<double()> value);
    void set_scale_mode(scale mode); // with it the default: 0, or 1 for a logarithmic field

    // Whose value it is, for a field that turns to another layer with the selection. A reset is taken back
    // only where it was made.
    void set_owner_fn(std::function<std::uint64_t()> owner) { owner_ = std::move(owner); }
    // For a setter that changes more than what the field shows: all that it changes, in the order in which it
    // can be set again. Escape in a drag and the way back from a reset bring back each of them, and every
    // step of a drag begins with them as they were.
    struct part {
        std::function<double()> get;
        std::function<void(double)> set;
    };
    void set_parts(std::vector<part> parts) { parts_ = std::move(parts); }
    // The same for a field that stands for several values and sets them all alike: where they differ, it
    // shows each of them.
    void set_joined(std::vector<part> values);

    // Change for each pixel, or its power of ten in a logarithmic field. The fine one is for drags with Alt
    // and becomes a fifth of the other.
    void set_drag_step(double step);
    void set_fine_drag_step(double step) { fine_drag_step_ = step; }
    void set_wheel_step(double step) { wheel_step_ = step; }

    // Formats are printf's for a double, and constants.
    void set_format(const char* format) { display_format_ = copy_format_ = format; }
    void set_copy_format(const char* format) { copy_format_ = format; }
    void set_label(std::u16string label) { label_ = std::move(label); }  // left of the box
    void set_meaning(std::string key) { meaning_key_ = std::move(key); } // a text for the hint
    // Of the bar, in powers of ten in a logarithmic field. Without a range there is no bar.
    void set_range(double minimum, double maximum);
    void set_bar_color(lib::color color) { bar_color_ = color; }

    bool is_modified() const;
    bool can_reset() const; // or undo the last reset
    void reset(bool undo);
    void add_context_menu(popup_menu& menu);

    void draw(img::image& target, ui::point origin) override;
    void type_char(char16_t c) override;
    ui::press press_kind(int mouse_button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int mouse_button, ui::point at) override;
    void wheel(ui::point at, int delta, int orientation) override;
    std::u16string hint(ui::point at) override;

  protected:
    bool can_append(const std::u16string& typed, char16_t c) const override;
    void take(const std::u16string& typed) override;
    popup_menu menu() override;
    void double_clicked() override;
    void draw_value(img::image& target, ui::point centre, const math::rect<int>& box) override;

  private:
    std::vector<double> present() const;
    std::u16string value_text(const char* format) const;
    std::vector<double> pasted_values() const;
    static void bring_back(const std::vector<part>& parts, const std::vector<double>& values);
    bool would_undo() const;
    void toggle_reset();
    void draw_bar(img::image& target, const math::rect<int>& box) const;

    std::function<double()> get_;
    std::function<void(double)> set_;
    std::function<double()> default_;
    std::function<std::uint64_t()> owner_ = [] { return 0; };
    std::vector<part> parts_;
    bool joined_ = false;
    std::vector<double> before_reset_, after_reset_; // the parts
    std::uint64_t owner_of_reset_ = 0;
    const char* display_format_ = "%.2f";
    const char* copy_format_ = "%.2f";
    double wheel_step_ = 0.1, drag_step_ = 0.05, fine_drag_step_ = 0.01;
    double minimum_ = 0, maximum_ = 10;
    scale scale_ = linear;
    lib::color bar_color_ = ui::colors::highlight;
    std::u16string label_;
    std::string meaning_key_;
};
