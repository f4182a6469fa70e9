/*
 * Declares a field for text that lives elsewhere and is reached through a getter and a setter. The
 * overrides plug into the typing, menu and drawing of ui_field. Hint, length and double click have
 * defaults, so a field works without the calls that change them.
 */
#pragma once

#include "player/widgets/field.h"

// A line of text. Long ones show their beginning, and while they are typed their end.
class ui_text_field : public ui_field
{
  public:
    ui_text_field(ui::point position, std::function<bool()> enabled, std::function<std::u16string()> get,
                  std::function<void(const std::u16string&)> set);

    void set_double_click_fn(std::function<void()> run) { double_click_ = std::move(run); } // not typing
    void set_hint(std::string key) { hint_key_ = std::move(key); }
    // Must not be negative: the cast would make a huge number of it, and only the width would
    // limit the text.
    void set_max_chars(int shown) { shown_ = static_cast<std::size_t>(shown); }

    std::u16string hint(ui::point at) override;

  protected:
    bool can_append(const std::u16string& typed, char16_t c) const override;
    void take(const std::u16string& typed) override { set_(typed); }
    popup_menu menu() override;
    void double_clicked() override;
    std::u16string shown_while_typing(const std::u16string& typed) const override;
    void draw_value(img::image& target, ui::point centre, const math::rect<int>& box) override;

  private:
    int room() const;

    std::function<std::u16string()> get_;
    std::function<void(const std::u16string&)> set_;
    std::function<void()> double_click_;
    // In UTF-16 units; longer texts are cut even where there is room.
    std::size_t shown_ = 16;
    std::string hint_key_ = "panel.text_field_hint";
};
