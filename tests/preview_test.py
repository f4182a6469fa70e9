"""Clicks and drags in the preview and its info bar."""

import math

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

    def test_clicks_of_a_trembling_hand_change_nothing(self):
        frame = self.file("frame.png", "convert -size 200x200 xc:red")
        self.start(frame, frame, "--time=10", "--toggle_ab_wipe")
        self.drag((300, 300), (297, 300))
        self.expect("10", "global:frame")
        self.tell("--toggle_ab_wipe")
        self.xdotool("keydown shift")
        self.drag((676, 512), (679, 513))  # a handle
        self.xdotool("keyup shift")
        self.expect("100,100", "selected:scale")

    def test_fast_strokes_are_unbroken(self):
        self.start("--new_brush_layer=400,400,100", "--brush_size=20")
        self.xdotool((426, 412), "mousedown 1", (526, 412), (626, 412), (726, 412), "mouseup 1", (426, 600))

        def painted():
            picture = self.window.picture()
            return all(picture.pixel(*self.place((x, 412))) == (255, 255, 255) for x in range(426, 716))
        wait_for(painted, "unbroken line")
        self.tell("--undo")
        wait_for(lambda: self.window.picture().pixel(*self.place((576, 412))) == (0, 0, 0), "empty canvas")

    def test_quick_circles_stay_round_on_large_frames(self):
        frame = self.file("frame.png", "convert -size 4096x2160 xc:red")
        self.start(frame, frame, frame, "--new_brush_layer=4096,2160,100", "--brush_size=40", "--zoom=25")
        self.expect("4", "layer_count")

        def circle(x, radius, points=25):
            turns = [2 * math.pi * i / points for i in range(points + 1)]
            return [(x + round(radius * math.cos(turn)), 412 + round(radius * math.sin(turn))) for turn in turns]

        middles = range(176, 976, 100)
        for x in middles:  # a turn in 0.2 s, and the next one at once
            start, *way = circle(x, 36)
            self.xdotool(start, "mousedown 1", *(step for at in way for step in ("sleep 0.008", at)), "mouseup 1")

        def are_round():
            picture = self.window.picture()
            colours = lambda radius: {picture.pixel(*self.place(at)) for x in middles for at in circle(x, radius, 72)}
            return colours(36) == {(255, 255, 255)} and colours(28) == colours(44) == {(255, 0, 0)}
        wait_for(are_round, "round circles", 10)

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
