"""The property panel and the metadata viewer. Places are those of the first window, without its menu bar."""

import re

from harness import ViewTest, main, wait_for


class Panel(ViewTest):
    def start(self, *words):
        super().start("--new_adjustment_layer=200,200,100", *words)

    def expect(self, **values):
        for field, value in values.items():
            super().expect(value, f"selected:{field}")

    def test_fields_change_the_selected_layer(self):
        self.start()
        places = {(1153, 2): 48, (1160, 9): 36, (1161, 36): 44}
        wait_for(lambda: all(self.area(x, y, x + 1, y + 1) == [(grey,) * 3] for (x, y), grey in places.items()), "panel")
        wait_for(lambda: len(set(self.area(1178, 56, 1317, 76))) == 2, "name without grey edges")
        self.type((1248, 66), "hero")
        self.expect(name="hero")
        self.double_click((1248, 19))
        self.double_click((1248, 45))
        self.drag((1239, 244), (1259, 244))
        self.expect(exposure="1")
        self.click((1307, 244))
        self.expect(exposure="0")
        self.click((1307, 244))
        self.expect(exposure="1")
        self.type((1239, 626), "190")
        self.type((1239, 650), "-150")
        self.expect(hue="-170", saturation="-100")

    def test_what_is_typed_is_for_the_layer_that_was_selected(self):
        self.start("--new_adjustment_layer=100,100,100")
        written = lambda: self.area(1178, 56, 1317, 76).count((90, 202, 193))
        self.double_click((1248, 66))
        nothing = wait_for(written, "frame of the open field")
        self.window.tool("xdotool key x")
        wait_for(lambda: written() != nothing, "letter")
        self.tell("--layer_select_down")
        self.window.key("Return")
        self.expect(name="Adjustment 1")

    def test_values_follow_commands(self):
        self.start()
        self.window.move(300, 300)
        exposure = (1178, 594, 1300, 614)
        before = wait_for(lambda: self.area(*exposure), "picture")
        self.tell("--selected:exposure=2")
        wait_for(lambda: self.area(*exposure) != before, "another exposure in the panel", 2)

    def test_a_menu_outlives_its_layer(self):
        self.start()
        self.click((1248, 304), button=3)  # the chooser of channels
        wait_for(lambda: self.screen.tool("xdotool search --onlyvisible --class zantorplayer").count("\n"), "menu")
        self.tell("--layer_delete_all")
        self.window.tool("xdotool key Down Return")
        wait_for(lambda: self.value("global:layer_count") == "0", "end of the layers")


class Metadata(ViewTest):
    button = (1116, 845)
    title, row = (341, 276), (341, 476)  # where the viewer first opens

    def has_viewer(self, title):
        x, y = title
        return self.area(x + 200, y, x + 201, y + 1) == [(36, 36, 36)]

    def copied_row(self, place):
        clipboard = lambda: self.screen.tool("timeout 1 xclip -o -selection clipboard")
        before = clipboard()
        self.click(place, button=3)
        wait_for(lambda: self.screen.tool("xdotool search --onlyvisible --class zantorplayer").count("\n"), "menu")
        self.window.tool("xdotool key Down Down Down Return")
        row = wait_for(lambda: (copied := clipboard()) != before and copied, "copied row")
        return int(re.fullmatch(r"note0*(\d+)=(\d+)", row)[2])

    def test_viewer_lists_what_the_frame_says(self):
        attributes = " ".join(f"--attrib note{i:02} {i}" for i in range(80))
        self.start(self.file("a.exr", f"oiiotool --create 64x64 3 {attributes} -d half -o"))
        self.click(self.button)
        wait_for(lambda: self.has_viewer(self.title), "viewer")
        row = self.copied_row(self.row)
        self.click(self.row, button=5)  # the wheel
        self.assertEqual(self.copied_row(self.row), row + 4)
        few = attributes.split("--attrib note08")[0]
        self.tell("--layer_delete_all", self.file("b.exr", f"oiiotool --create 64x64 3 {few} -d half -o"))
        self.assertEqual(self.copied_row(self.row), row, "all rows fit")

        self.drag(self.title, (441, 176))
        wait_for(lambda: self.has_viewer((441, 176)), "viewer in another place")
        self.assertFalse(self.has_viewer((300, 700)))
        self.drag((500, 676), (500, 776))  # the lower edge
        wait_for(lambda: self.has_viewer((300, 775)), "larger viewer")
        self.click(self.button)
        wait_for(lambda: not self.has_viewer((441, 176)), "end of the viewer")
        self.click(self.button)
        wait_for(lambda: self.has_viewer((441, 176)), "viewer where it was")


if __name__ == "__main__":
    main()
