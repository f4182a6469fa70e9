#pragma once

#include "player/document/popup_menu.h"
#include "player/document/state.h"
#include "player/widgets/handlers.h"

#include <string>

// The two numbers at the ends of the timeline. A double click begins to type: Return takes what was typed,
// Escape and a press anywhere drop it.
class tm_edit_base : public ui::quiet_mouse_handler, public ui_focus_handler
{
  public:
    explicit tm_edit_base(jiv::state& document) : document_(document) {}
    tm_edit_base(const tm_edit_base&) = delete;
    tm_edit_base& operator=(const tm_edit_base&) = delete;

    static math::rect<int> box_around(ui::point centre);
    void draw(img::image& target, ui::point centre) const;

    ui::press press_kind(int button, ui::point at, bool double_click) override;
    void click(int button, ui::point at, bool double_click) override;

    void begin() override;
    void type_char(char16_t c) override;
    void commit() override;
    void cancel() override;

  protected:
    virtual std::string value_text() const = 0;
    virtual void commit_text(const std::u16string& typed) = 0;
    virtual bool accepts_char(const std::u16string& typed, char16_t c) const = 0;
    virtual popup_menu menu() = 0;

    jiv::state& document_;

  private:
    bool editing_ = false;
    std::u16string text_;
    const std::shared_ptr<ui_focus_handler> self_{this, [](ui_focus_handler*) {}}; // what the focus refers to
};

// The frame rate. It's dragged, too.
class tm_fps_edit final : public tm_edit_base
{
  public:
    using tm_edit_base::tm_edit_base;
    std::shared_ptr<ui::drag_handler> start_drag(int button, ui::point at) override;
    void wheel(ui::point at, int delta, int orientation) override;
    void type_char(char16_t c) override;
    std::u16string hint(ui::point at) override;

  private:
    std::string value_text() const override;
    void commit_text(const std::u16string& typed) override;
    bool accepts_char(const std::u16string& typed, char16_t c) const override;
    popup_menu menu() override;
};

// The length in frames.
class tm_n_edit final : public tm_edit_base
{
  public:
    using tm_edit_base::tm_edit_base;
    std::u16string hint(ui::point at) override;

  private:
    std::string value_text() const override;
    void commit_text(const std::u16string& typed) override;
    bool accepts_char(const std::u16string& typed, char16_t c) const override;
    popup_menu menu() override;
};
