"""What somebody has put together, as texts for this player and for other programs."""

import subprocess

from harness import PlayerTest, ViewTest, main, programs, wait_for


class Exports(PlayerTest):
    def frames(self, folder, first, last):
        (self.folder / folder).mkdir()
        return [self.file(f"{folder}/shot.{i:04}.png", f"convert -size 64x48 gradient:red -rotate {i}")
                for i in range(first, last + 1)]

    def run_quietly(self, *words):
        done = self.run_player(*words, "--exit")
        self.assertEqual((done.returncode, done.stderr), (0, ""))
        return done.stdout

    def test_a_command_file_builds_the_composition_again(self):
        frames = self.frames("a %{x}", 1, 20)
        still = self.file("still.png", "convert -size 90x70 plasma:green-white")
        movie = self.file("movie.mp4", "ffmpeg -v error -f lavfi -i testsrc=s=64x48:d=2")
        self.run_quietly(
            frames[4].replace("%", "%%"), '--name=a "b" \\c\\', "--retime=2", "--in_point=3", "--out_point=30", "--layer_safe_area=1",
            "--primary_color_key=0,0,255,6,48", still, "--still_image", "--length=77", "--opacity=60",
            "--crop=10,0,50,50", movie, "--begin=4", "--exposure=0.5", "--new_text_layer=90,60,300",
            "--text=0,0,say \\qhi\\q\\nat %%{global:time}\\\\", "--alpha_source=2", "--2:alpha_source=4", "--timeline=40",
            "--wa_begin=3", "--wa_end=33", "--time=7", "--export_composition_as=a.zplcmd", "--save_mask_as_image=a.png")
        (self.folder / "other").mkdir()
        self.run_quietly("a.zplcmd", "--export_composition_as=b.JIVCMD", "--save_mask_as_image=b.png")
        for a, b in (("a.zplcmd", "b.JIVCMD"), ("a.png", "b.png")):
            self.assertEqual((self.folder / a).read_bytes(), (self.folder / b).read_bytes())

    def test_what_fails_leaves_old_files_and_other_layers(self):
        names = ["a.zplcmd", "a.nk", "a.jsx"]
        for name in names:
            (self.folder / name).write_text("precious")
        exports = [f"--export_composition_as={name}" for name in names]
        done = self.run_program("sh", "-c", 'ulimit -f 0; exec "$0" "$@"', programs / "zantorplayer", *exports, "--exit")
        self.assertEqual(done.stderr, "".join(f'"{name}": io::write_error: File too large\n' for name in names))
        self.assertEqual((done.returncode, [(self.folder / name).read_text() for name in names]), (1, ["precious"] * 3))
        done = self.run_player("--export_composition_as=none/a.nk", "--export_composition_as=a.txt", "--exit")
        self.assertEqual(done.stderr, '"none/a.nk": Create error 2 (0x00000002): No such file or directory\n'
                                      '"--export_composition_as=a.txt": Invalid option\n')
        self.assertEqual(done.returncode, 1)
        done = self.run_player("--new_text_layer=9,9,25", "--new_video_layer=x", "--opacity=20", "--new_text_layer=0,0,0",
                               "--opacity=30", "--print=%{1:opacity}", "--exit")
        self.assertEqual(done.stdout, "100\n")

    def test_sequences_keep_their_numbers(self):
        frame = self.frames("s", 1001, 1003)[0]
        self.run_quietly(frame, "--export_composition_as=o.NK")
        lines = (self.folder / "o.NK").read_bytes().decode().split("\r\n")
        for line in (" first_frame 1001", " first 1001", " last 1003", f' file "{self.folder}/s/shot.%04d.png"'):
            self.assertIn(line, lines)
        self.assertNotIn("TimeOffset {", lines)

    def test_what_has_no_place_is_told(self):
        frame = self.frames("s", 1, 5)[0]
        movie = self.file("m.mp4", "ffmpeg -v error -f lavfi -i testsrc=s=64x48:d=2 -f lavfi -i sine=d=2")
        done = self.run_player(
            movie, "--global:fps=24", "--name=movie", "--in_point=3", "--out_point=60", "--begin=10", frame, "--name=shot", "--retime=2", "--flip_x=1",
            "--crop=left_half", "--new_text_layer=9,9,25", "--name=title", "--new_brush_layer=9,9,25",
            "--export_composition_as=a.nk", "--export_composition_as=a.jsx", "--export_composition_as=a.zplcmd", "--exit")
        left_out = 'Left out: layer "Brush 4"; layer "title"; speed, crop of "shot"; repetition'
        self.assertEqual((done.returncode, done.stderr), (0, f'"a.nk": {left_out} of "movie"\n'
                                                             f'"a.jsx": {left_out}, synchronous sound of "movie"\n'))
        script = (self.folder / "a.nk").read_bytes().decode().replace("\r", "")
        self.assertIn(" first 1\n last 5\n", script)  # at its own speed, and no file beyond the last one
        self.assertIn("scale {-1.00 1.00}", script)
        self.assertRegex(script, r'm.mp4"\n(.*\n)* first 4\n last 50\n(.*\n)* time_offset 10\n')  # frames of movies count from 1
        script = (self.folder / "a.jsx").read_text()
        self.assertRegex(script, r'm.mp4" \);\n(.*\n)* +source.conformFrameRate = 24.0+;\n +source.alphaMode')
        self.assertIn("scale.setValue( [ -100, 100 ] );", script)

    def test_lookup_tables(self):
        picture = self.file("a.png", "convert -size 16x8 xc:white ( -size 16x8 xc:black ) +append")
        corners = [f"{1 - i % 2} {1 - i // 2 % 2} {1 - i // 4}" for i in range(8)]
        (self.folder / "inverted.cube").write_text("\n".join(["LUT_3D_SIZE 2", *corners]))
        (self.folder / "both.cube").write_text("LUT_3D_SIZE 2\nLUT_1D_SIZE 2\n0 0 0\n")
        done = self.run_player("--global:disable_caching=1", picture, "--lookup_table=inverted.cube", "--lookup_table=both.cube",
                               "--save_frame_as=b.png", "--exit")
        self.assertTrue(done.stderr.endswith("3D+1D tables are not supported\n"), done.stderr)
        pixels = subprocess.run(["convert", self.folder / "b.png", "-depth", "8", "gray:-"], capture_output=True).stdout
        self.assertAlmostEqual(pixels[2], 84, delta=1)
        self.assertAlmostEqual(pixels[30], 231, delta=1)


class Window(ViewTest):
    def clipboard(self):
        return subprocess.run(["xclip", "-selection", "clipboard", "-o"], env=self.screen.environment(),
                              capture_output=True, text=True).stdout

    def test_layers_go_through_the_clipboard(self):
        self.start(self.file("a.png", "convert -size 64x48 xc:red"), "--exposure=1")
        self.tell("--clipboard_copy_layer", "--clipboard_paste")
        self.expect("2 1 1", "layer_count", "1:exposure", "2:exposure")
        self.tell("--clipboard_copy_cc", "--exposure=3", "--clipboard_paste")
        self.expect("1", "1:exposure")
        self.tell("--clipboard_copy_layer_as_nk")
        wait_for(lambda: self.clipboard().startswith("Read {\n"), "script on the clipboard")

    def test_exports_by_dialog(self):
        self.start("--new_text_layer=64,64,25")
        self.tell("--export_composition_as")
        dialog = self.player.window("Export for another program")
        dialog.tool(f"xdotool type --window WINDOW {self.folder}/a.nk")
        dialog.key("Return")
        wait_for((self.folder / "a.nk").exists, "script")


if __name__ == "__main__":
    main()
