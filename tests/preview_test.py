"""Clicks and drags in the preview and its info bar."""

from harness import ViewTest, main, wait_for


class Preview(ViewTest):
    def xdotool(self, *steps):
        """Steps such as (400, 300), a place to go to, and "mousedown 1"."""
        self.window.tool("xdotool " + " ".join(
            step if isinstance(step, str) else "mousemove --window WINDOW {} {}".format(*self.place(step))
            for step in steps))

    def test_scrubs_and_plays(self):
        self.start()
        self.drag((300, 300), (380, 300))
        self.expect("10", "global:frame")
        self.drag((300, 300), (300, 270))
        self.expect("1", "global:playing_forward")

    def test_mask_size_is_typed(self):
        self.start()
        self.double_click((520, 837))
        self.window.tool("xdotool type --window WINDOW 1920x1080")
        self.window.key("Return")
        self.expect("1920,1080", "global:mask_size")

    def test_shift_moves_layers(self):
        self.start(self.file("frame.png", "convert -size 200x200 xc:red"))
        self.window.tool("xdotool windowactivate --sync WINDOW")
        self.expect("0,0", "selected:position")
        self.xdotool("keydown shift")
        self.drag((576, 412), (616, 412))
        self.expect("40,0", "selected:position")
        self.tell("--undo")
        self.expect("0,0", "selected:position")
        self.xdotool((576, 412), "mousedown 1", (600, 412), (616, 412))
        wait_for(lambda: self.window.picture().pixel(*self.place((700, 350))) == (255, 0, 0), "moved layer")
        self.xdotool("key Escape", "mouseup 1", "keyup shift")
        self.expect("0,0", "selected:position")

    def test_fast_strokes_are_unbroken(self):
        self.start("--new_brush_layer=400,400,100", "--brush_size=20")
        self.xdotool((426, 412), "mousedown 1", (526, 412), (626, 412), (726, 412), "mouseup 1")
        self.xdotool((426, 600))

        def painted():
            picture = self.window.picture()
            return all(picture.pixel(*self.place((x, 412))) == (255, 255, 255) for x in range(426, 716))
        wait_for(painted, "unbroken line")
        self.tell("--undo")
        wait_for(lambda: self.window.picture().pixel(*self.place((576, 412))) == (0, 0, 0), "empty canvas")

    def test_commands_wait_for_the_end_of_a_drag(self):
        first, second = (self.file(f"{name}.png", f"convert -size 200x200 xc:{name}") for name in ("red", "blue"))
        self.start(first)
        self.expect("1", "global:layer_count")
        self.window.tool("xdotool windowactivate --sync WINDOW")
        self.xdotool("keydown shift", (676, 512), "mousedown 1", (686, 522))
        self.tell(second)
        self.xdotool((696, 532), "mouseup 1")
        self.expect("100,100 120,120", "1:scale", "2:scale")
        self.xdotool((676, 502), "mousedown 1", (686, 512))
        self.tell("--layer_delete_all")
        self.xdotool((696, 522), "mouseup 1")
        self.expect("0", "global:layer_count")
        self.xdotool("keyup shift")


if __name__ == "__main__":
    main()
