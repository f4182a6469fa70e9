"""Dialogs and what they save, as somebody at a desk uses them."""

import subprocess

from harness import ViewTest, main, wait_for


class Dialogs(ViewTest):
    def setUp(self):
        super().setUp()
        self.red = self.file("red.png", "convert -size 64x48 xc:red")

    def color(self, path):
        return subprocess.run(["convert", path, "-format", "%[pixel:p{9,9}] %wx%h", "info:"], capture_output=True,
                              text=True).stdout

    def open_dialog(self, word, title):
        """Runs the command in the player that runs, and returns its dialog."""
        self.tell(word)
        return self.player.window(title)

    def test_a_frame_gets_its_type_and_replaces_nothing_unasked(self):
        for k in (1, 2):
            self.file(f"f.000{k}.png", "convert -size 64x48 xc:red")
        self.start("f.0001.png")
        saved = self.folder / "f.0001.jpg"
        self.open_dialog("--save_frame_as", "Save frame as").key("Return")
        wait_for(saved.exists, "saved frame")
        self.expect("1", "layer_count")
        saved.write_text("precious")
        self.open_dialog("--save_frame_as", "Save frame as").key("Return")
        self.player.window("^Zantor Player$").key("Escape")
        self.expect("1", "layer_count")
        self.assertEqual(saved.read_text(), "precious")

    def test_nobody_answers_without_a_display(self):
        for word in ("--save_frame_as", "--add_layer", "--new_text_layer"):
            done = self.run_player("red.png", word, "--exit", seconds=10)
            self.assertEqual(done.returncode, 1)
            self.assertIn("There is no display", done.stderr)


if __name__ == "__main__":
    main()
