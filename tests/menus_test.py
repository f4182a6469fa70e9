"""The menu bar, keys and the windows that they open."""

import os
import re
import signal

from harness import ViewTest, main, programs, wait_for


class Menus(ViewTest):
    def choose(self, menu, *keys):
        """Opens the menu at that place in the bar and presses keys in it."""
        self.window.click(menu, 10)
        wait_for(lambda: self.screen.tool("xdotool search --onlyvisible --class zantorplayer").count("\n"), "menu")
        self.screen.tool("xdotool key " + " ".join(keys))

    def test_entries_run_commands_and_show_their_state(self):
        self.start("--new_adjustment_layer=64,64,25")
        self.choose(95, "Down", "Down", "Return")  # View, Timeline
        self.expect("0", "timeline_visible")
        self.choose(20, "Up", "Return")  # File, Exit
        self.assertEqual(self.player.wait(), 0)

    def test_menus_open_by_keyboard(self):
        self.start("--new_adjustment_layer=64,64,25")
        menus = lambda: self.screen.tool("xdotool search --onlyvisible --class zantorplayer").count("\n")
        for keys, shown in (("alt+v", "0"), ("F10 Right Right", "1")):
            self.window.key(*keys.split())
            wait_for(menus, "menu")
            self.screen.tool("xdotool key Down Return")  # View, Timeline
            self.expect(shown, "timeline_visible")

    def test_keys_run_what_their_files_say(self):
        (self.folder / ".zantorplayer").mkdir()
        keys = self.folder / ".zantorplayer/keydefs.txt"
        keys.write_text('f5 "--print=a b" --next_frame\nshift+1 --print=one\nshift+tab print=back\n# no key\nx\n'
                        'f6 new_adjustment_layer=8,8,25\nf7 zoom+=1\n')
        self.assertIn("--toggle_pause (Space)\n", self.run_player("--print_commands", "--exit").stdout)
        self.start("--new_adjustment_layer=64,64,25")
        self.window.key("F5")
        wait_for(lambda: self.player.output() == "a b\n", "text")
        self.expect("1", "time")
        self.window.key("shift+1", "shift+Tab")
        wait_for(lambda: self.player.output().endswith("one\nback\n"), "texts of keys with Shift")
        self.window.tool("xdotool keydown F6 sleep 0.9 keyup F6 keydown F7")  # a held key goes on with fields alone
        wait_for(lambda: int(self.value("zoom")) > 102, "steps")
        self.window.tool("xdotool keyup F7")
        self.expect("2", "layer_count")

    def test_a_new_composition_is_saved_under_a_name(self):
        self.start("--new_adjustment_layer=64,64,25")
        for _ in range(2):  # before a menu has found out that its entry can't be used, and after
            self.window.key("ctrl+s")
            self.player.window("Save composition as").key("Escape")
            self.choose(20, "Escape", "Escape")
        self.tell("--save_composition")
        self.expect("1", "layer_count")
        self.assertEqual(self.screen.tool("xdotool search --onlyvisible --name 'Save composition as'"), "")

    def test_a_busy_player_loses_no_key_behind_a_menu(self):
        (self.folder / ".zantorplayer").mkdir()
        (self.folder / ".zantorplayer/keydefs.txt").write_text("f5 --print=a\n")
        self.start()
        self.window.key("F5")
        for count, (x, y, button, keys) in enumerate(
                ((20, 10, 1, "Escape"), (500, 400, 3, "Escape"), (95, 10, 1, "Down Down Return"), (500, 400, 3, "Down Return")), 2):
            self.window.click(x, y, button)
            wait_for(lambda: self.screen.tool("xdotool search --onlyvisible --class zantorplayer").count("\n"), "menu")
            self.player.process.send_signal(signal.SIGSTOP)
            self.screen.tool(f"xdotool key {keys} F5")
            self.player.process.send_signal(signal.SIGCONT)
            wait_for(lambda: self.player.output() == "a\n" * count, f"text behind {keys}")

    def test_full_screen_has_no_menus(self):
        self.start()
        top = lambda: self.window.picture().pixel(600, 5)
        wait_for(lambda: top() != (0, 0, 0), "menu bar")
        self.window.key("F11")
        wait_for(lambda: top() == (0, 0, 0), "picture at the top")
        self.window.key("F1")
        self.player.window("About").tool("xdotool windowactivate --sync WINDOW keydown Escape sleep 0.9 keyup Escape")
        self.value("frame")
        self.assertEqual(top(), (0, 0, 0), "a key that was held for the dialog")
        self.window.key("Escape")
        wait_for(lambda: top() != (0, 0, 0), "menu bar again")

    def test_a_desktop_shows_the_menus_in_its_panel(self):
        bus = self.start_program("dbus-daemon", "--session", "--nofork", "--print-address")
        address = wait_for(lambda: re.search("^unix:.+", bus.output(), re.M), "bus")[0]
        panel = self.start_program(programs.parent / "tests/menu_panel", DBUS_SESSION_BUS_ADDRESS=address)
        wait_for(panel.output, "panel")
        self.start(DBUS_SESSION_BUS_ADDRESS=address)
        edge = (85, 85, 85)  # of the workspaces, which stay where they are
        wait_for(lambda: self.window.picture().pixel(1300, 0) == edge, "workspaces")
        self.assertNotEqual(self.window.picture().pixel(1000, 0), edge)

    def test_a_key_with_ctrl_leaves_the_menu_bar(self):
        self.start("--new_adjustment_layer=64,64,25")
        self.window.key("Alt_L")
        self.window.tool("xdotool keydown ctrl+d sleep 0.9 keyup ctrl+d")  # the bar would take each repetition for a press
        self.expect("2", "layer_count")

    def test_about_is_one_window(self):
        self.start()
        for _ in range(2):
            self.tell("--help_about", "--help_about")
            about = self.player.window("About Zantor Player")
            self.assertEqual(len(self.screen.tool("xdotool search --onlyvisible --name About").split()), 1)
            about.close()
            wait_for(lambda: not self.screen.tool("xdotool search --onlyvisible --name About"), "end of the window")

    def test_the_playback_workspace_keeps_the_classic_one(self):
        shown = "--print=%{pp_visible} %{infobar_visible}"
        player = self.start_player("--playback-workspace")
        player.window().close()
        player.wait()
        player = self.start_player(shown, "--classic-workspace", shown)
        player.window()
        self.assertEqual(player.output(), "0 0\n1 1\n")

    def test_a_frame_s_folder(self):
        opener = self.folder / "bin/xdg-open"
        opener.parent.mkdir()
        opener.write_text(f'#!/bin/sh\necho "$#:$1" >> {self.folder}/opened\n')
        opener.chmod(0o755)
        (self.folder / "a b").mkdir()
        self.start(self.file("a b/a.png", "convert -size 8x8 xc:red"), PATH=f"{opener.parent}:{os.environ['PATH']}")
        self.tell("--locate_in_explorer")
        opened = self.folder / "opened"
        wait_for(lambda: opened.exists() and opened.read_text().endswith("\n"), "folder")
        self.assertEqual(opened.read_text(), f"1:file://{self.folder}/a%20b/\n")


if __name__ == "__main__":
    main()
