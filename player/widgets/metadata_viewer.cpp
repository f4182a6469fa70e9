#include "player/widgets/metadata_viewer.h"

#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/text_drawing.h"
#include "player/widgets/clipboard.h"
#include "player/widgets/scaled.h"
#include "player/widgets/ui_colors.h"
#include "player/widgets/window_layout.h"

#include <algorithm>

namespace {

constexpr lib::color frame_color{255, 36, 36, 36}, list_color{255, 24, 24, 24}, hover_color{255, 64, 64, 64};
constexpr lib::color name_color = ui::colors::disabled_text, thumb_color = name_color;
constexpr lib::color value_color{255, 194, 197, 201};

constexpr int row_pitch = 16;

// As much of it as could be seen. Files hold whole documents in their attributes.
std::u16string shown(const std::string& text)
{
    constexpr std::size_t most = 400;
    std::u16string line = utf8_to_wide(std::string_view(text).substr(0, most));
    std::ranges::replace_if(
        line, [](char16_t c) { return c < u' '; }, u' ');
    return line;
}

class mv_drag_handler final : public ui::drag_handler
{
  public:
    mv_drag_handler(std::function<void(ui::point moved)> move, std::function<void()> cancel,
                    ui::cursor cursor = ui::cursor::arrow)
        : move_(std::move(move)), cancel_(std::move(cancel)), cursor_(cursor)
    {
    }
    void begin(ui::point at) override { from_ = at; }
    void move(ui::point at) override { move_({at.x - from_.x, at.y - from_.y}); }
    void end(ui::point at) override { move(at); }
    void cancel() override { cancel_(); }
    ui::cursor cursor(ui::point) override { return cursor_; }
    void draw(ui::point, img::image&) override {}

  private:
    std::function<void(ui::point moved)> move_;
    std::function<void()> cancel_;
    ui::cursor cursor_;
    ui::point from_;
};

} // namespace

metadata_viewer::metadata_viewer(jiv::state& document)
    : document_(document),
      close_button_(
          scaled(-10), scaled(9), scaled(11), scaled(11), "button_x", "metadata_viewer.hint_close",
          [] { return true; }, [&] { document.set_metadata_visible(false); })
{
}

// --- Where it is

ui::point metadata_viewer::room() const
{
    const int info_bar = document_.infobar_visible() ? 17 : 0;
    return {window_.x - document_.metadata_width(),
            window_layout_point().y - document_.metadata_height() - info_bar};
}

void metadata_viewer::lay_out(ui::point window)
{
    window_ = window;
    if (document_.metadata_width() > window.x) document_.set_metadata_width(window.x);
    if (document_.metadata_height() > window.y) document_.set_metadata_height(window.y);
    const auto [x, y] = room();
    const auto at = document_.metadata_pos();
    const int left = x > 0 ? math::nearest(x * at.x) : 0, top = y > 0 ? math::nearest(y * at.y) : 0;
    box_ = {left, top, left + document_.metadata_width(), top + document_.metadata_height()};
}

void metadata_viewer::set_place(ui::point corner)
{
    const auto share = [](int at, int of) { return of > 0 ? std::min(1., std::max(at, 0) / double(of)) : 0; };
    document_.set_metadata_pos(share(corner.x, room().x), share(corner.y, room().y));
    lay_out(window_);
}

math::rect<int> metadata_viewer::rows_box() const
{
    const double s = scale();
    const int left = box_.left + scaled(7), top = box_.top + scaled(27);
    const int right = left + math::truncated(box_.width() - 14 * s);
    const int bottom = top + math::truncated(box_.height() - 34 * s);
    return {math::truncated(left + s), math::truncated(top + s), math::truncated(right - 13 * s), bottom - 1};
}

int metadata_viewer::visible_rows() const
{
    return math::truncated(rows_box().height() / (row_pitch * scale()));
}

int metadata_viewer::total_rows() const
{
    return std::max(static_cast<int>(rows_.size()), first_row_ + visible_rows());
}

math::rect<int> metadata_viewer::thumb() const
{
    const math::rect<int> rows = rows_box();
    const int visible = visible_rows(), total = total_rows();
    if (total <= 0 || (first_row_ == 0 && visible == total)) return {};
    const auto y = [&](int row) { return rows.top + 1 + row * (rows.height() - 2) / total; };
    return {math::truncated(rows.right + scale()), y(first_row_), math::truncated(rows.right + 11 * scale()),
            y(first_row_ + visible)};
}

void metadata_viewer::scroll_to(int row)
{
    first_row_ = std::max(0, std::min(row, static_cast<int>(rows_.size()) - visible_rows()));
}

metadata_viewer::edges metadata_viewer::edges_at(ui::point at) const
{
    if (!box_.contains(at)) return {};
    const double s = scale(), band = 5 * s;
    edges grabbed{at.x >= box_.right - band ? 1
                  : at.x < box_.left + band ? -1
                                            : 0,
                  at.y >= box_.bottom - band ? 1
                  : at.y < box_.top + band   ? -1
                                             : 0,
                  false};
    const bool in_title = at.y >= box_.top + 3 * s && at.y < box_.top + 19 * s;
    if (grabbed.x == 0 && grabbed.y != 1 && in_title) return {0, 0, true};
    return grabbed;
}

// --- What it shows

void metadata_viewer::draw(img::image& target, ui::point)
{
    if (!document_.metadata_visible()) return;
    lay_out({target.width, target.height});
    rows_.clear();
    if (const track_info* const layer = std::as_const(document_).selected_layer())
        for (auto& [name, value] : layer->frame_metadata(document_.context()))
            rows_.emplace_back(name, value);
    if (!rows_.empty()) scroll_to(first_row_); // the last frame may have said more

    img::fill_rect(target, box_, frame_color);
    img::draw_text(translate("metadata_viewer.title"), 0, "panel.default", target,
                   {box_.left + box_.width() / 2, box_.top + scaled(10)}, name_color, 1, 1);
    const math::rect<int> rows = rows_box();
    img::fill_rect(target,
                   {box_.left + scaled(7), box_.top + scaled(27), math::truncated(rows.right + 13 * scale()),
                    rows.bottom + 1},
                   list_color);
    draw_rows(target);
    img::fill_rect(target, thumb(), thumb_color);
    close_button_.draw(target, {box_.right, box_.top});
}

void metadata_viewer::draw_rows(img::image& target)
{
    const math::rect<int> area = rows_box();
    const int width = area.width() / 2;
    if (width <= 0 || area.height() <= 0) return;
    const double pitch = row_pitch * scale();
    const int hovered = area.contains(hover_) ? math::truncated((hover_.y - area.top) / pitch) : -1;
    const std::size_t first = static_cast<std::size_t>(first_row_);
    const std::size_t end =
        std::min(rows_.size(), first + static_cast<std::size_t>(area.height() / pitch) + 1);

    // Each column is drawn by itself: that cuts its texts.
    const auto draw_column = [&](int left, std::string std::pair<std::string, std::string>::*part,
                                 lib::color color) {
        img::image column = img::construct_image("BGRA", 8, width, area.height());
        for (std::size_t row = first; row < end; ++row) {
            const int i = static_cast<int>(row - first), y = math::truncated(i * pitch);
            if (i == hovered) img::fill_rect(column, {0, y, width, math::truncated(y + pitch)}, hover_color);
            img::draw_text(shown(rows_[row].*part), 0, "panel.text", column, {scaled(4), y}, color, 0, 0);
        }
        img::composite_image(target, column, {left, area.top}, &area);
    };
    draw_column(area.left, &std::pair<std::string, std::string>::first, name_color);
    draw_column(area.left + width, &std::pair<std::string, std::string>::second, value_color);
}

// --- What the mouse does

ui::mouse_handler* metadata_viewer::hit_test(ui::point at, ui::point, ui::point size)
{
    if (!document_.metadata_visible()) return nullptr;
    lay_out(size);
    const bool inside = box_.contains(at);
    hover_ = inside ? at : ui::point{-1, -1};
    ui::mouse_handler* const close = close_button_.hit_test(at, {box_.right, box_.top}, size);
    return close ? close : inside ? this : nullptr;
}

ui::press metadata_viewer::press_kind(int mouse_button, ui::point, bool double_click)
{
    return ui::draggable_press(mouse_button, double_click);
}

std::shared_ptr<ui::drag_handler> metadata_viewer::start_drag(int, ui::point at)
{
    const ui::point corner{box_.left, box_.top};
    const edges grabbed = edges_at(at);
    if (grabbed.moves_all)
        return std::make_shared<mv_drag_handler>(
            [=, this](ui::point moved) {
                set_place({corner.x + moved.x, corner.y + moved.y});
            },
            [=, this] { set_place(corner); });
    if (grabbed.x != 0 || grabbed.y != 0) return start_resizing(grabbed, cursor(at));
    if (!thumb().contains(at)) return {};
    const int first = first_row_, total = total_rows();
    const int track = std::max(1, math::truncated(rows_box().height() - 2 * scale()));
    return std::make_shared<mv_drag_handler>(
        [=, this](ui::point moved) { scroll_to(first + moved.y * total / track); },
        [=, this] { first_row_ = first; });
}

std::shared_ptr<ui::drag_handler> metadata_viewer::start_resizing(const edges& grabbed, ui::cursor shape)
{
    const math::rect<int> before = box_;
    const auto move = [=, this](ui::point moved) {
        document_.set_metadata_width(before.width() + moved.x * grabbed.x);
        document_.set_metadata_height(before.height() + moved.y * grabbed.y);
        // The other edges stay, also when it can't become smaller.
        set_place({grabbed.x < 0 ? before.right - document_.metadata_width() : before.left,
                   grabbed.y < 0 ? before.bottom - document_.metadata_height() : before.top});
    };
    const auto cancel = [=, this] { // it stays where it is
        document_.set_metadata_width(before.width());
        document_.set_metadata_height(before.height());
    };
    return std::make_shared<mv_drag_handler>(move, cancel, shape);
}

ui::cursor metadata_viewer::cursor(ui::point at)
{
    const edges grabbed = edges_at(at);
    const int diagonal = grabbed.x * grabbed.y;
    return diagonal > 0     ? ui::cursor::size_forward_diagonal
           : diagonal < 0   ? ui::cursor::size_backward_diagonal
           : grabbed.x != 0 ? ui::cursor::size_horizontal
           : grabbed.y != 0 ? ui::cursor::size_vertical
                            : ui::cursor::arrow;
}

std::u16string metadata_viewer::hint(ui::point at)
{
    const edges grabbed = edges_at(at);
    if (grabbed.moves_all) return translate("metadata_viewer.hint_move");
    if (grabbed.x > 0 || grabbed.y > 0) return translate("metadata_viewer.hint_size_2");
    return grabbed.x < 0 || grabbed.y < 0 ? translate("metadata_viewer.hint_size_1") : u"";
}

void metadata_viewer::wheel(ui::point, int delta, int)
{
    scroll_to(first_row_ - delta / 30);
}

void metadata_viewer::click(int mouse_button, ui::point at, bool double_click)
{
    if (mouse_button == ui::left_button && double_click) {
        const edges grabbed = edges_at(at);
        if (grabbed.x > 0) fit_width();
        if (grabbed.y > 0) fit_height();
    }
    const math::rect<int> rows = rows_box();
    if (mouse_button == ui::right_button && rows.contains(at) && !rows_.empty())
        show_copy_menu(static_cast<std::size_t>(first_row_ +
                                                math::truncated((at.y - rows.top) / (row_pitch * scale()))));
}

void metadata_viewer::fit_width()
{
    int widest = 0;
    for (const auto& [name, value] : rows_)
        widest = std::max({widest, img::measure_text(shown(name), 0, "panel.text").x + 4,
                           img::measure_text(shown(value), 0, "panel.text").x + 8});
    const ui::point corner{box_.left, box_.top};
    document_.set_metadata_width(math::truncated(2 * widest + 12 + 16 * scale()));
    set_place(corner);
}

void metadata_viewer::fit_height()
{
    const int rows = math::truncated(row_pitch * scale() * static_cast<double>(rows_.size()));
    if (rows == 0) return;
    first_row_ = 0;
    const ui::point corner{box_.left, box_.top};
    document_.set_metadata_height(math::truncated(rows + 36 * scale()));
    set_place(corner);
}

void metadata_viewer::show_copy_menu(std::size_t row)
{
    using writer = std::string (*)(const std::string& name, const std::string& value);
    constexpr writer name = [](const std::string& name, const std::string&) { return name; };
    constexpr writer value = [](const std::string&, const std::string& value) { return value; };
    constexpr writer both = [](const std::string& name, const std::string& value) {
        return name + "=" + value;
    };
    constexpr writer quoted = [](const std::string& name, const std::string& value) {
        return "\"" + name + "\",\"" + value + "\"";
    };
    popup_menu menu;
    const auto add = [&](const char* text_key, writer write, bool all) {
        const auto copy = [this, write, all, row] {
            std::string text;
            for (std::size_t i = all ? 0 : row; i < (all ? rows_.size() : std::min(row + 1, rows_.size()));
                 ++i)
                text += write(rows_[i].first, rows_[i].second) + (all ? "\r\n" : "");
            if (!text.empty()) clipboard_put_text(utf8_to_wide(text));
        };
        menu.push_back({.text = translate(text_key), .action = copy, .enabled = all || row < rows_.size()});
    };
    add("metadata_viewer.copy_name", name, false);
    add("metadata_viewer.copy_value", value, false);
    add("metadata_viewer.copy_name_eq_value", both, false);
    menu.push_back({});
    add("metadata_viewer.copy_all_names", name, true);
    add("metadata_viewer.copy_all_values", value, true);
    add("metadata_viewer.copy_all_as_name_eq_value", both, true);
    add("metadata_viewer.copy_all_as_name_comma_value", quoted, true);
    jiv::shell.show_menu(menu);
}
