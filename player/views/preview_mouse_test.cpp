/*
 * Plays mouse input into a preview_area of fixed size and checks what becomes of the document. The
 * fixture's press() takes the route of a real press, from hit test to press kind to drag, and
 * drag() adds the moves and the release. Modifier keys come from a set that the tests fill, read
 * through a hook in jiv::shell. Within a test the steps build on each other, so the order of the
 * drags matters.
 */
#include "player/views/preview_area.h"

#include "player/document/shell_services.h"
#include "player/views/composition_testing.h"
#include "player/views/info_bar.h"
#include "player/views/preview_drags.h"

#include <gtest/gtest.h>

#include <set>

namespace views {
namespace {

using jiv::modifier_key;

// Stands in for the keyboard. It outlives a test, which is why SetUp() empties it.
std::set<modifier_key> held;

// Cuts each unit down to a char, which is enough for the plain ASCII names and input used here.
std::string narrow(const std::u16string& text)
{
    return {text.begin(), text.end()};
}

// A preview of 600 x 400, so its middle is at 300, 200.
class preview_mouse : public testing::Test
{
  protected:
    void SetUp() override
    {
        held.clear();
        jiv::shell.key_held = [](modifier_key key) { return held.contains(key); };
        // Otherwise the lowest strip of the preview would belong to the info bar.
        document.infobar_visible_ = false;
    }
    // Drops the hooks a test has set, so that they don't carry over into the next one.
    void TearDown() override { jiv::shell = {}; }

    track_info& add(track_info layer)
    {
        document.tracks_.push_back(std::move(layer));
        document.select_layer(document.layer_count() - 1);
        return document.tracks_.back();
    }
    // The origin is the middle of the bottom edge: 300 across, 400 down.
    ui::mouse_handler* under(ui::point at) { return area.hit_test(at, {300, 400}, {600, 500}); }
    // Null when no drag begins.
    drag_ptr press(ui::point at, int button = ui::left_button)
    {
        ui::mouse_handler* const handler = under(at);
        // An undecided press goes on as a drag here, which is how a plain left press comes to
        // scrub.
        if (!handler || handler->press_kind(button, at, false) == ui::press::click) return {};
        const drag_ptr drag = handler->start_drag(button, at);
        if (drag) drag->begin(at);
        return drag;
    }
    void drag(ui::point from, ui::point by, int button = ui::left_button)
    {
        const drag_ptr drag = press(from, button);
        ASSERT_TRUE(drag);
        const ui::point to{from.x + by.x, from.y + by.y};
        // The stop half way shows up handlers that would add each move to the last instead of
        // counting from the press.
        drag->move({from.x + by.x / 2, from.y + by.y / 2});
        drag->move(to);
        drag->end(to);
    }

    jiv::state document;
    preview_area area{document};
};

TEST_F(preview_mouse, drags_pan_zoom_and_scrub)
{
    drag({100, 100}, {80, 0});
    EXPECT_EQ(document.time(), 10);

    document.set_zoom(2);
    drag({100, 100}, {10, -4}, ui::middle_button);
    EXPECT_EQ(document.pan(), (jiv::state::point{5, -2}));
    document.reset_pan();
    document.set_aspect(2);
    drag({100, 100}, {10, 0}, ui::middle_button);
    // The horizontal scale is zoom times aspect, 4 here, so 10 pixels are 2.5 image pixels, which
    // pan() gives as 3.
    EXPECT_EQ(document.pan().x, 3);

    // What lies under the pointer stays there.
    document.set_aspect(1);
    document.reset_pan();
    held = {modifier_key::ctrl, modifier_key::alt};
    // 200 pixels take the zoom from 2 to 4. The press is 100 right of the middle, so the pan
    // changes by 100 * (1/4 - 1/2) = -25.
    drag({400, 200}, {200, 0}, ui::middle_button);
    EXPECT_EQ(document.zoom(), 4);
    EXPECT_EQ(document.pan_position().x, -25);
    // Giving up has to restore the pan along with the zoom, since the move to a zoom of 5 has
    // changed both.
    const drag_ptr given_up = press({400, 200}, ui::middle_button);
    given_up->move({500, 200});
    given_up->cancel();
    EXPECT_EQ(document.zoom(), 4);
    EXPECT_EQ(document.pan_position().x, -25);
}

TEST_F(preview_mouse, flicks_start_and_stop_playback)
{
    drag({100, 100}, {3, -30});
    EXPECT_TRUE(document.playing_forward());
    // The same flick again, now during forward playback, stops it.
    drag({100, 100}, {3, -30});
    EXPECT_FALSE(document.playing());
    drag({100, 100}, {0, 30});
    EXPECT_TRUE(document.playing_backward());
    drag({100, 100}, {40, 30}); // that was no flick
    EXPECT_FALSE(document.playing());
    // With this set, a scrub picks playback up again where the drag above left it stopped.
    document.continue_playback_after_drag_ = true;
    document.toggle_play_forward();
    drag({100, 100}, {40, 0});
    EXPECT_TRUE(document.playing_forward());
}

TEST_F(preview_mouse, finds_the_handles_of_the_selected_layer)
{
    // At a zoom of 1 the layer covers 200, 100 to 400, 300.
    add(plain_layer(200, 200, red)).crop = true;
    document.layer_at(0).crop_wh = {100, 80}; // from 250, 160 to 350, 240
    const struct {
        ui::point at;
        std::string hint;
        ui::cursor cursor;
    } places[] = {
        {{200, 100}, "pvm_layer_scale_xy", ui::cursor::size_forward_diagonal},
        {{400, 100}, "pvm_layer_scale_xy", ui::cursor::size_backward_diagonal},
        {{200, 300}, "pvm_layer_scale_xy", ui::cursor::size_backward_diagonal},
        {{200, 200}, "pvm_layer_scale_x", ui::cursor::size_horizontal},
        {{300, 300}, "pvm_layer_scale_y", ui::cursor::size_vertical},
        {{250, 160}, "pvm_layer_crop", ui::cursor::size_forward_diagonal},
        {{250, 240}, "pvm_layer_crop", ui::cursor::size_backward_diagonal},
        {{351, 200}, "pvm_layer_crop", ui::cursor::size_horizontal},
        {{300, 158}, "pvm_layer_crop", ui::cursor::size_vertical},
        {{300, 200}, "", ui::cursor::arrow},
        {{200, 150}, "", ui::cursor::arrow},
    };
    // Each place belongs to the area itself until shift is held. The points at 351 and 158 lie
    // just off the crop's edges and still count; the last two are the inside of the crop and a
    // stretch of the layer's edge between two handles.
    for (const auto& place : places) {
        EXPECT_EQ(under(place.at), &area);
        held = {modifier_key::shift};
        EXPECT_EQ(narrow(under(place.at)->hint(place.at)), place.hint) << place.at.x << ", " << place.at.y;
        EXPECT_EQ(under(place.at)->cursor(place.at), place.cursor) << place.at.x << ", " << place.at.y;
        held.clear();
    }
    held = {modifier_key::shift};
    document.set_zoom(0.07); // now it's too small
    // The layer is now 14 pixels wide, so this is its corner, yet no handle answers.
    EXPECT_EQ(under({293, 193}), &area);
}

TEST_F(preview_mouse, shift_moves_layers)
{
    add(plain_layer(100, 100, red));
    add(plain_layer(200, 200, blue));
    held = {modifier_key::shift};
    document.clear_selection();
    // Neither layer reaches this point and nothing is selected, so no drag begins.
    EXPECT_FALSE(press({10, 10}));
    // Both layers lie under the middle; the one with the lower index is taken and becomes
    // selected.
    drag({300, 200}, {40, 10});
    EXPECT_EQ(document.layer_at(0).pos, (jiv::state::point{40, 10}));
    EXPECT_TRUE(document.is_selected(0));
    drag({300, 200}, {0, 0}); // leaves no record of its own
    // A single undo reaches the real move only if the drag without travel has recorded nothing.
    document.undo();
    EXPECT_EQ(document.layer_at(0).pos, jiv::state::point());

    const drag_ptr locked = press({300, 200});
    locked->move({310, 230});
    held.insert(modifier_key::ctrl);
    locked->move({340, 230});
    // Ctrl holds the move to its longer axis: 40 across beats 30 down, so y returns to 0.
    EXPECT_EQ(document.layer_at(0).pos, (jiv::state::point{40, 0}));
    // With the dragged layer gone, the other one takes index 0. Neither the next move nor the
    // cancel may shift it.
    document.layer_delete_selected();
    locked->move({350, 230});
    locked->cancel();
    EXPECT_EQ(document.layer_at(0).pos, jiv::state::point());
}

TEST_F(preview_mouse, handles_scale_and_crop)
{
    track_info& layer = add(plain_layer(200, 200, red));
    held = {modifier_key::shift};
    drag({400, 300}, {50, 50});
    // The layer grows about its middle: the corner goes from 100 to 150 pixels away, so the scale
    // is 150.
    EXPECT_EQ(layer.scale_x, 150);
    EXPECT_EQ(layer.scale_y, 150);
    const drag_ptr across = press({450, 350});
    across->move({200, 100});
    // The pointer has gone past the middle, and the scale stops at 1 instead of turning negative.
    EXPECT_EQ(layer.scale_x, 1);
    across->cancel();
    EXPECT_EQ(layer.scale_x, 150);
    under({400, 200})->click(ui::left_button, {400, 200}, true);

    layer.scale_x = layer.scale_y = 100;
    layer.crop = true;
    layer.crop_wh = {100, 80};
    // The left edge of the crop halts one pixel before the right edge at 350. The remaining pixel
    // has its middle at 349.5, which is 49 from the centre once cut to a whole number.
    drag({250, 180}, {500, 0}); // stops before the other edge
    EXPECT_EQ(layer.crop_wh, (jiv::state::point{1, 80}));
    EXPECT_EQ(layer.crop_xy.x, 49);
    document.undo();
    EXPECT_EQ(layer.crop_wh, (jiv::state::point{100, 80}));
    // A press inside the crop moves the window alone; the layer's own position has to stay.
    drag({300, 200}, {10, 20});
    EXPECT_EQ(layer.crop_xy, (jiv::state::point{10, 20}));
    EXPECT_EQ(layer.pos, jiv::state::point());
    document.undo();
    EXPECT_EQ(layer.crop_xy, jiv::state::point());
}

// The crop follows the size, and comes back with it.
TEST_F(preview_mouse, resizing_does_not_wear_out_the_crop)
{
    document.add_adjustment_layer(200, 200, 100);
    track_info& layer = document.layer_at(0);
    layer.crop_wh = {33, 33};
    held = {modifier_key::shift};
    const drag_ptr drag = press({400, 200});
    // These give widths of 100, 0, 66, 142 and 200. A crop scaled from the previous step would be
    // lost at 0, so it has to be worked out from the size at the press.
    for (const int x : {350, 300, 333, 371, 400})
        drag->move({x, 200});
    EXPECT_EQ(layer.crop_wh, (jiv::state::point{33, 33}));
    drag->move({300, 200});
    EXPECT_EQ(layer.width, 0);
    drag->cancel();
    EXPECT_EQ(layer.width, 200);
    EXPECT_EQ(layer.crop_wh, (jiv::state::point{33, 33}));
}

TEST_F(preview_mouse, strokes_are_unbroken_lines)
{
    // The canvas is centred, so its corner is at 100, 50 in the view, and the press at 150, 200
    // lands on 50, 150 of the canvas.
    document.add_brush_layer(400, 300, 100);
    document.set_brush_size(20);
    const auto alpha_at = [&](int x, int y) {
        const img::image& canvas = *document.layer_at(0).brush_image_at(0);
        return int{canvas.planes[3][y * canvas.width + x]};
    };
    drag({150, 200}, {200, 0}); // in two moves
    for (int x = 50; x <= 250; ++x)
        ASSERT_GE(alpha_at(x, 150), 254) << x;
    // 15 pixels off the line, beyond the brush's radius of 10.
    EXPECT_EQ(alpha_at(100, 165), 0);
    // The right button erases: the press is at 100, 150 of the canvas, and 70 is too far away to
    // be touched.
    drag({200, 200}, {0, 2}, ui::right_button);
    EXPECT_EQ(alpha_at(100, 150), 0);
    EXPECT_EQ(alpha_at(70, 150), 255);
    document.undo();
    EXPECT_EQ(alpha_at(100, 150), 255);

    held = {modifier_key::ctrl};
    drag({200, 200}, {10, 30});
    // Ten to the right make the brush of 20 ten larger, while thirty down set the softness.
    EXPECT_EQ(document.brush_size(), 30);
    EXPECT_EQ(document.brush_softness(), 30);
    held.insert(modifier_key::alt);
    // The colour carries the x of the pixel asked for, so 70 below shows that the one under the
    // release was picked.
    jiv::shell.window_pixel = [](ui::point at) { return lib::color{255, std::uint8_t(at.x), 2, 3}; };
    drag({50, 50}, {20, 0});
    EXPECT_EQ(document.brush_color(), (lib::color{255, 70, 2, 3}));
}

TEST_F(preview_mouse, wipes_stay_on_the_picture)
{
    document.set_mask_size(200, 100);
    // Placed by hand around the middle, so the bar can be gripped there however far the split has
    // moved.
    document.horizontal_wipe_bar_rect_ = {299, 150, 301, 250};
    document.set_comparison_state(jiv::img_comparison::state_t::ab_horizontal, true);
    drag({300, 200}, {30, 30});
    EXPECT_EQ(document.comparison_split(), (jiv::state::point{30, 0}));
    drag({300, 200}, {-400, 0});
    // From 30 the pull would reach -370; half of the 200 wide picture is the limit.
    EXPECT_EQ(document.comparison_split().x, -100);
    // Away from the bar the same button scrubs, 8 pixels to a frame.
    drag({100, 100}, {8, 0});
    EXPECT_EQ(document.time(), 1);
}

TEST_F(preview_mouse, info_bar_changes_what_it_shows)
{
    document.infobar_visible_ = true;
    EXPECT_EQ(under({100, 390}), nullptr); // between two spots
    const auto spot = [&](int x) { return under({300 + x, 390}); };
    document.set_volume(80);
    const drag_ptr volume = press({325, 390});
    volume->move({475, 390});
    EXPECT_EQ(document.volume(), 100);
    // Back at the press point the volume is the one before the drag, though it was held at 100 in
    // between.
    volume->move({325, 390});
    EXPECT_EQ(document.volume(), 80);
    // Two notches of the wheel, 120 each, take off ten percent apiece.
    spot(25)->wheel({}, -240, ui::vertical_wheel);
    EXPECT_EQ(document.volume(), 60);
    drag({520, 390}, {50, 0});
    EXPECT_EQ(document.zoom(), 1.5);

    // Static, so the hook can fill it without a capture and the entry can be run after the click.
    static popup_menu shown;
    jiv::shell.show_menu = [](const popup_menu& menu) { shown = menu; };
    spot(220)->click(ui::right_button, {}, false);
    ASSERT_EQ(shown.size(), 14u);
    shown[3].action();
    EXPECT_EQ(document.zoom(), 2);
    double aspect = 1.2;
    jiv::shell.show_menu = [](const popup_menu& menu) {
        // The entry for the present aspect, 1.2, has to be ticked; running another one writes 1.5
        // into the variable.
        EXPECT_TRUE(menu[7].checked.value());
        menu[10].action();
    };
    EXPECT_TRUE(show_aspect_menu(aspect, 720, 576, document));
    EXPECT_EQ(aspect, 1.5);

    // The second counter makes room for a first one that is long.
    ui::mouse_handler* const second = spot(481);
    EXPECT_NE(second, nullptr);
    document.counter_type_ = jiv::state::counter_type_t::embedded_keycode;
    EXPECT_EQ(spot(481), nullptr);
    // The same handler, found 50 pixels further right.
    EXPECT_EQ(spot(531), second);
}

TEST_F(preview_mouse, mask_size_can_be_typed)
{
    // The typing takes place in the info bar, which has to be visible for the press to find it.
    document.infobar_visible_ = true;
    const struct {
        std::u16string typed;
        jiv::state::size size;
    } cases[] = {
        {u"1920x1080", {1920, 1080}}, {u"640/480", {640, 480}},
        {u"720X576", {640, 480}}, // is 720576
        {u"0x100", {640, 480}},       {u"99999999999x100", {640, 480}},
        {u"100x", {640, 480}},        {u"", {640, 480}},
        {u"32;7\b64", {32, 64}},
    };
    // Input that is refused leaves the size from the case before, so the order of the cases
    // matters: 640 by 480 stands until the last. There the backspace removes the 7, and the
    // semicolon parts 32 from 64.
    for (const auto& [typed, size] : cases) {
        under({300, 390})->click(ui::left_button, {}, true);
        ASSERT_TRUE(ui::has_focus());
        for (const char16_t c : typed)
            ui::focus_type_char(c);
        ui::commit_focus();
        EXPECT_EQ(document.mask_size(), size) << narrow(typed);
    }
}

} // namespace
} // namespace views
