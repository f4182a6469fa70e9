"""What the window shows, and how it answers."""

import fcntl
import os
import resource
import signal
import time

from harness import PlayerTest, main, programs, wait_for


class Window(PlayerTest):
    def shown(self, window, color, at=(680, 400), seconds=30):
        wait_for(lambda: window.picture().pixel(*at) == color, f"pixel {color}", seconds)

    def test_a_file_from_the_command_line(self):
        frame = self.file("frame.png", "convert -size 320x200 xc:rgb(200,100,50)")
        for driver in ("mesa", "indirect"):
            (self.folder / f"libGLX_{driver}.so.0").write_text("no library")
        pictures = []
        for words, environment in ([], {}), (["--enable_cpu_render"], {}), ([], {"LD_LIBRARY_PATH": str(self.folder)}):
            window = self.start_player("--transient", "--pp_visible=0", "--infobar_visible=0", frame, *words,
                                       **environment).window()
            self.shown(window, (200, 100, 50))
            pictures.append(window.picture())
        self.assertEqual(pictures[0].rgb, pictures[1].rgb, "with OpenGL and without")
        self.assertEqual(pictures[0].rgb, pictures[2].rgb, "with a broken OpenGL")

    def test_a_larger_interface(self):
        frame = self.file("frame.png", "convert -size 320x200 xc:rgb(200,100,50)")
        for larger in ({"QT_FONT_DPI": "120"}, {"QT_SCALE_FACTOR": "1.25"}):
            window = self.start_player("--transient", "--pp_visible=0", frame, **larger).window()
            self.assertEqual(window.size[0], 1360 * 5 // 4)
            self.shown(window, (200, 100, 50), at=(850, 400))

    def test_opens_as_its_first_words_say(self):
        frame = self.file("frame.png", "convert -size 320x200 xc:rgb(200,100,50)")
        words = ("--transient", "--pp_visible=0", "--infobar_visible=0", frame)
        self.shown(self.start_player(*words, "--reset_pan_and_zoom").window(), (200, 100, 50), at=(60, 30))
        window = self.start_player(*words, "--toggle_fullscreen").window()
        self.shown(window, (200, 100, 50), at=(110, 10))
        self.assertEqual(window.size, (1920, 1080))

    def test_ends_while_a_file_hangs(self):
        signal.signal(signal.SIGIO, signal.SIG_IGN)
        late = (self.folder / "frame.0002.png").open("wb")  # leased to us: whoever opens it waits until it is given back
        self.addCleanup(late.close)
        fcntl.fcntl(late, fcntl.F_SETLEASE, fcntl.F_WRLCK)
        frame = self.file("frame.0001.png", "convert -size 320x200 xc:rgb(200,100,50)")
        player = self.start_player("--transient", "--pp_visible=0", frame, "--playing=1")
        window = player.window()
        self.shown(window, (200, 100, 50))
        window.close()
        self.assertEqual((player.wait(), player.output()), (0, ""))

    def test_plays_more_frames_than_its_memory_holds(self):
        if b"__asan_init" in (programs / "zantorplayer").read_bytes():
            self.skipTest("a sanitized program takes terabytes of address space")
        large = self.file("frame.0000.png", "convert -size 4096x2160 xc:rgb(200,100,50)")
        for i in range(1, 60):
            os.link(large, self.folder / f"frame.{i:04}.png")
        self.file("frame.0060.png", "convert -size 4096x2160 xc:rgb(0,100,200)")
        player = self.start_player("--transient", "--pp_visible=0", "--infobar_visible=0", large, "--repeat_type=none",
                                   "--playing=1")
        resource.prlimit(player.process.pid, resource.RLIMIT_AS, (2_500_000_000, 2_500_000_000))
        window = player.window()
        self.shown(window, (0, 100, 200), seconds=120)  # busy machines read two of these frames a second
        window.close()
        self.assertEqual((player.wait(), player.output()), (0, ""))

    def test_opens_where_it_was(self):
        def corner(window):
            return [int(line[2:]) for line in window.tool("xdotool getwindowgeometry --shell WINDOW").split()[1:3]]

        player = self.start_player()
        window = player.window()
        window.tool("xdotool windowsize --sync WINDOW 900 700")
        window.tool("xdotool windowmove --sync WINDOW 300 200")
        x, y = corner(window)
        window.close()
        self.assertEqual((player.wait(), player.output()), (0, ""))

        for words, size, place in ([], (900, 700), [x, y]), (["--window_size=800,600"], (800, 600), [x + 50, y + 50]):
            player = self.start_player(*words)
            window = player.window()
            wait_for(lambda: window.size == size, "size")
            wait_for(lambda: corner(window) == place, "place", 10)
            window.close()
            player.wait()
        self.assertEqual(sorted(os.listdir(self.folder / ".zantorplayer")),
                         ["zantorplayer.settings.dat", "zantorplayer.window.dat"])

    def test_keeps_its_own_size_below_the_whole_screen(self):
        player = self.start_player("--window_size=900,700")
        window = player.window()
        wait_for(lambda: window.size == (900, 700), "size")
        time.sleep(0.4)  # nobody is quicker
        def double_click_title():
            window.tool("xdotool mousemove --window WINDOW -- 300 -10 click --repeat 2 --delay 50 1")
        double_click_title()
        wait_for(lambda: window.size[0] == 1920, "maximised window")
        maximised = window.size
        window.key("F11")
        wait_for(lambda: window.size == (1920, 1080), "full screen")
        window.key("F11")
        wait_for(lambda: window.size == maximised, "maximised window")
        window.close()
        player.wait()

        window = self.start_player().window()
        wait_for(lambda: window.size == maximised, "maximised window")
        double_click_title()
        wait_for(lambda: window.size == (900, 700), "own size")

    def test_becomes_no_larger_than_the_screen(self):
        frame = self.file("frame.png", "convert -size 2048x1080 xc:rgb(200,100,50)")
        player = self.start_player("--window_size=3000,900")
        window = player.window()
        wait_for(lambda: window.size == (3000, 900), "size that was asked for")
        window.close()
        player.wait()
        window = self.start_player(frame).window()
        wait_for(lambda: window.size[0] <= 1920, "size that fits")
        window.key("shift+f")
        wait_for(lambda: window.size[1] > 1000, "higher window")
        self.assertLessEqual(window.size[0], 1920)
        self.assertLess(window.size[1], 1080)

    def test_other_sizes_leave_the_window_on_the_screen(self):
        window = self.start_player("--transient").window()
        for height in 3800, 500:
            self.run_player("--attach", f"--window_size=900,{height}")
            wait_for(lambda: window.size == (900, height), "size")
        top = lambda: int(window.tool("xdotool getwindowgeometry --shell WINDOW").split("Y=")[1].split()[0])
        wait_for(lambda: top() < 700, "window on the screen", 5)


class WindowOf16Bits(PlayerTest):
    depth = 16

    def test_shows_its_picture(self):
        frame = self.file("frame.png", "convert -size 320x200 xc:white")
        window = self.start_player("--transient", "--pp_visible=0", "--infobar_visible=0", frame).window()
        wait_for(lambda: window.picture().pixel(680, 400) == (255, 255, 255), "white pixel")


if __name__ == "__main__":
    main()
