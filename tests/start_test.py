"""The player starts, shows its window and ends."""

from harness import PlayerTest, main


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

    def test_ends_properly_when_told_to_from_outside(self):
        player = self.start_player()
        player.window()
        player.process.terminate()
        self.assertEqual((player.wait(), player.output()), (0, ""))


if __name__ == "__main__":
    main()
