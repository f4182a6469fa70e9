"""The buttons below the preview. Their places are those of the first window, without its menu bar."""

from harness import ViewTest, main, wait_for

play_forward, repeat_mode, red, safe_area, panel = (680, 865), (914, 865), (295, 865), (980, 865), (1246, 865)
comparison, add_layer = (315, 895), (355, 895)  # in the playback workspace


class Bars(ViewTest):
    def has_button(self, place):
        x, y = place
        return len(set(self.area(x - 10, y - 10, x + 11, y + 11))) > 1

    def test_buttons_change_the_composition(self):
        self.start()
        for place, field, after_clicks in [(play_forward, "global:playing_forward", ["1", "0"]),
                                           (repeat_mode, "global:repeat_type", ["none"]),
                                           (red, "global:view_type", ["r_grayscale"]),
                                           (safe_area, "global:safe_area", ["blue"]),
                                           (panel, "global:pp_visible", ["0"])]:
            for value in after_clicks:
                self.click(place)
                wait_for(lambda: self.value(field) == value, f"{field} {value}")

    def test_workspaces_have_buttons_of_their_own(self):
        self.start("--playback-workspace")
        wait_for(lambda: self.has_button(comparison) and self.has_button(add_layer), "buttons for playback")
        self.assertFalse(self.has_button((1246, 895)))
        self.tell("--classic-workspace")
        wait_for(lambda: self.has_button(panel) and self.has_button(red), "all buttons")

    def test_a_narrow_window_has_all_buttons(self):
        for width in 1360, 1250:
            self.start(f"--window_size={width},{920 + 20}")
            wait_for(lambda: self.has_button((15, 865)) and self.has_button((width - 114, 865)), "first and last button")
            self.player.end()

    def test_full_screen_has_a_way_out(self):
        self.start("--zoom=150", "--pan=20,30")
        size = self.window.size
        self.tell("--toggle_fullscreen")
        wait_for(lambda: self.window.size == (1920, 1080), "full screen")
        self.window.move(900, 1050)
        self.window.click(1920 - 35, 1080 - 26)
        wait_for(lambda: self.window.size == size, "window of its old size")
        self.expect("150 20,30", "zoom", "pan")

    def test_full_screen_from_the_start_shows_what_is_asked_for(self):
        self.start("--toggle_fullscreen", "--zoom=150", "--pan=20,30")
        wait_for(lambda: self.window.size == (1920, 1080), "full screen")
        self.expect("150 20,30", "zoom", "pan")


if __name__ == "__main__":
    main()
