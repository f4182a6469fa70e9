"""The player starts, shows its window and ends."""

import ctypes
import time

from harness import PlayerTest, Window, main, wait_for


class WithoutDisplay(PlayerTest):
    def test_exit(self):
        for restored in [], ["-session", "1_2"]:  # as desktops bring back what ran at the last logout
            done = self.run_player(*restored, "--exit")
            self.assertEqual((done.returncode, done.stdout, done.stderr), (0, "", ""))

    def test_a_display_that_does_not_answer(self):
        self.assertEqual(self.run_player("--exit", DISPLAY=":987").returncode, 0)


class WithDisplay(PlayerTest):
    def test_exit(self):
        player = self.start_player("--exit")
        self.assertEqual((player.wait(), player.output()), (0, ""))

    def test_files_that_cannot_be_opened_get_one_box(self):
        """Nobody who double-clicks a file sees what the console says."""
        for name in "broken.mp4", "text.mov":
            (self.folder / name).write_text("nothing")
        self.file("good.png", "convert -size 320x200 xc:red")
        player = self.start_player("--transient", "broken.mp4", "good.png", "text.mov", "--pp_visible=0")
        player.window("^Zantor Player$")
        for name in "broken.mp4", "text.mov":
            self.assertIn(f'{name}": ', player.output())
        self.assertEqual(self.run_player("--attach", "--exit").returncode, 0)  # the box holds up nobody
        self.assertEqual(player.wait(), 1)

    def test_window_opens_and_closes(self):
        player = self.start_player()
        window = player.window()
        self.assertEqual(window.title, "Zantor Player ")
        self.assertEqual(window.size, (1360, 920))
        self.assertIn('"zantorplayer"', window.tool("xprop -id WINDOW WM_CLASS"), "desktops group windows by it")
        window.close()
        self.assertEqual((player.wait(), player.output()), (0, ""))

    def test_menus_have_texts_after_a_night_without_monitors(self):
        """Such a display names no size that makes sense, and Qt takes its resolution from that."""
        self.screen_size = "1280x1000"  # a screen that nobody else needs
        window = self.start_player("--transient").window()
        menus = lambda: set(window.tool("xdotool search --onlyvisible --class zantorplayer").split()) - {window.number}

        def open_menu():
            window.click(20, 10)
            return Window(self.screen, wait_for(menus, "menu").pop())
        menu = open_menu()
        time.sleep(0.5)  # until it's drawn
        picture = menu.picture().rgb
        window.tool("xdotool key Escape Escape")
        wait_for(lambda: not menus(), "end of the menu")

        x, randr = ctypes.CDLL("libX11.so.6"), ctypes.CDLL("libXrandr.so.2")
        x.XOpenDisplay.restype = ctypes.c_void_p
        display = ctypes.c_void_p(x.XOpenDisplay(self.screen.name.encode()))
        randr.XRRSetScreenSize(display, ctypes.c_ulong(x.XDefaultRootWindow(display)), 1280, 1000, 1, 1)  # millimetres
        x.XCloseDisplay(display)
        menu = open_menu()
        wait_for(lambda: menu.picture().rgb == picture, "same menu", seconds=5)

    def test_ends_properly_when_told_to_from_outside(self):
        player = self.start_player()
        player.window()
        player.process.terminate()
        self.assertEqual((player.wait(), player.output()), (0, ""))


if __name__ == "__main__":
    main()
