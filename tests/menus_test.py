"""The menu bar, keys and the windows that they open."""

from harness import ViewTest, main, wait_for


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


if __name__ == "__main__":
    main()
