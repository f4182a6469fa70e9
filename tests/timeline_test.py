"""The timeline and the rows of layers, by mouse and keyboard."""

import fcntl
import signal

from harness import ViewTest, main, wait_for

two_layers = ["--new_adjustment_layer=200,200,100"] * 2


class Timeline(ViewTest):
    # Two presses in one place are a double click when they come quickly.

    def test_axis_and_work_area(self):
        self.start()
        end = (1273, 894)
        self.drag(end, (1058, 829))  # too far above to mean it
        self.click((627, 894))
        self.expect("100 250", "global:frame", "global:wa_end")
        self.drag(end, (1058, 894))
        self.expect("200", "global:wa_end")

    def test_a_work_area_that_was_only_touched_follows_the_versions(self):
        for version, length in (1, 20), (2, 30):
            (self.folder / f"s_v{version}").mkdir()
            self.file(f"s_v{version}/s.%02d.png", "convert -size 64x48 " + "xc:red " * length)
        self.start("s_v1/s.00.png", "--layer_next_version")
        self.expect("30", "global:wa_end")
        begin, end = (197, 874), (1272, 874)
        self.click(begin)
        self.click(end)
        self.window.tool("xdotool mousemove --window WINDOW {} {} mousedown 1 mousemove --window WINDOW {} {} sleep 0.1 "
                         "key Escape mouseup 1".format(*self.place(begin), *self.place(end)))
        self.tell("--layer_previous_version")
        self.expect("0 20", "global:wa_begin", "global:wa_end")

    def test_a_version_whose_disk_hangs(self):
        make = "ffmpeg -nostdin -v error -f lavfi -i color=s=64x48:d=1 -c:v mjpeg"
        films = [self.file(f"film_v{number}.mov", make) for number in (1, 2)]
        self.start(films[0])
        # Who opens a file that is leased to somebody waits until that one has given it back.
        signal.signal(signal.SIGIO, signal.SIG_IGN)
        with open(films[1], "rb+") as leased:
            fcntl.fcntl(leased, fcntl.F_SETLEASE, fcntl.F_WRLCK)
            self.tell("--layer_next_version")
            self.player.window("^Waiting$").key("Escape")
            self.expect("v1 film_v1.mov", "version", "name")
        self.tell("--layer_next_version")
        self.expect("v2 film_v2.mov", "version", "name")

    def test_numbers_are_typed(self):
        self.start()
        for place, text, field, value in [((147, 894), "23.976", "fps", "23.98"), ((1314, 894), "5", "timeline", "10")]:
            self.type(place, text)
            self.expect(value, f"global:{field}")


class LargeInterface(ViewTest):
    screen_size, dpi = "3840x2160", 192

    def test_click_on_axis(self):
        self.start(QT_FONT_DPI=str(self.dpi))  # newer versions of Qt don't ask the display
        self.click((1254, 1788))
        self.expect("100", "global:frame")


class Rows(ViewTest):
    def test_bodies_move_and_are_trimmed(self):
        self.start(*two_layers)
        self.drag((400, 883), (508, 903))
        self.expect("10 2", "selected:begin", "global:selected")
        self.tell("--undo")
        self.expect("0 1", "selected:begin", "global:selected")
        self.drag((196, 883), (250, 883))
        self.expect("5", "selected:in_point")

    def test_ctrl_z_after_a_trim_takes_nothing_older_back(self):
        self.start(*two_layers, "--layer_shift_right")
        self.drag((207, 883), (261, 883))
        self.expect("1 5", "selected:begin", "selected:in_point")
        for answer, begin in ("Escape", "1"), ("Tab Return", "0"):
            self.window.key("ctrl+z")
            question = self.player.window("^Zantor Player$")
            question.key(*answer.split())
            self.expect(begin + " 5", "selected:begin", "selected:in_point")
        self.window.key("ctrl+z")  # its own undoing was the last change
        self.expect("1 5", "selected:begin", "selected:in_point")

    def test_a_held_key_goes_on_with_steps_alone(self):
        self.start(*two_layers * 2)
        for key, count in ("Delete", "3"), ("ctrl+d", "4"):
            self.window.tool(f"xdotool windowactivate --sync WINDOW keydown {key} sleep 0.9 keyup {key}")
            self.assertEqual(self.value("layer_count"), count, key)
        self.window.tool("xdotool keydown Right")
        wait_for(lambda: int(self.value("global:frame")) > 2, "steps")
        self.window.tool("xdotool keyup Right")

        frame = int(self.value("global:frame"))
        self.player.process.send_signal(signal.SIGSTOP)
        self.window.tool("xdotool keydown Right sleep 0.9 keyup Right")
        self.player.process.send_signal(signal.SIGCONT)
        self.expect(str(frame + 1), "global:frame")  # the key is up by now

    def test_clicks_of_a_trembling_hand_move_nothing(self):
        self.start("--new_adjustment_layer=200,200,800", "--timeline=1000", "--begin=100", "--time=500")
        fields = ("1:begin", "1:in_point", "1:out_point", "global:wa_begin", "global:wa_end", "fps", "timeline",
                  "global:frame")
        values = self.value(*fields)
        # The layer and its ends; the end of the work area, those of the timeline, the frame rate, and the playhead.
        for x, y in (600, 903), (304, 903), (1165, 903), (1057, 874), (188, 874), (1280, 874), (147, 874), (735, 874):
            self.drag((x, y), (x - 4, y + 3))
            self.assertEqual(self.value(*fields), values, f"after a click at {x}, {y}")
        self.drag((600, 903), (612, 903))
        self.expect("111", "1:begin")

    def test_a_growing_render_stays_under_its_notes(self):
        def render(first):
            self.file("s.%04d.png", f"convert -scene {first} -size 64x48 " + "xc:red " * 10)

        render(1011)
        self.start("s.1016.png", "--layer_watch_sequence", "--new_brush_sequence_layer")
        self.expect("0 0 5 10", "1:begin", "2:begin", "global:time", "timeline")
        render(1001)
        self.expect("0 0 15 20", "1:begin", "2:begin", "global:time", "timeline")
        render(1031)  # and none of those between
        self.expect("0 0 15 40", "1:begin", "2:begin", "global:time", "timeline")

    def test_layers_may_go_while_one_is_held(self):
        self.start(*two_layers)
        self.window.tool("xdotool mousemove --window WINDOW {} {} mousedown 1".format(*self.place((400, 883))))
        self.tell("--layer_delete_all", "--new_adjustment_layer=200,200,50")
        self.window.tool("xdotool mousemove --window WINDOW {} {} mouseup 1".format(*self.place((500, 883))))
        self.expect("1 50 0", "layer_count", "1:length", "1:begin")

    def test_a_click_keeps_its_ctrl_key_while_the_window_is_busy(self):
        self.start(*two_layers)
        self.player.process.send_signal(signal.SIGSTOP)
        self.window.tool("xdotool mousemove --window WINDOW {} {} keydown ctrl click 1 keyup ctrl".format(
            *self.place((400, 903))))
        self.player.process.send_signal(signal.SIGCONT)
        self.expect("1,2", "selection")

    def test_a_drag_hides_and_shows_several_layers(self):
        self.start(*["--new_adjustment_layer=200,200,100"] * 5)
        opacities = [f"{i}:opacity" for i in range(1, 6)]
        first, last = (140, 823), (140, 903)
        self.drag((140, 863), (181, 903))  # too far beside them
        self.expect("100 100 100 100 100", *opacities)
        self.drag(first, last)
        self.expect("0 0 0 0 0", *opacities)
        self.drag(last, first)
        self.expect("100 100 100 100 100", *opacities)


if __name__ == "__main__":
    main()
