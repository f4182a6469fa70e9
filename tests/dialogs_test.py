"""Dialogs and what they save, as somebody at a desk uses them."""

import os
import signal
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
        self.open_dialog("--save_frame_as", "Save the layer.s frame").key("Return")
        wait_for(saved.exists, "saved frame")
        self.expect("1", "layer_count")
        saved.write_text("precious")
        self.open_dialog("--save_frame_as", "Save the layer.s frame").key("Return")
        self.player.window("^Zantor Player$").key("Escape")
        self.expect("1", "layer_count")
        self.assertEqual(saved.read_text(), "precious")

    def test_a_text_is_not_lost_by_a_slip(self):
        self.start()
        self.window.key("ctrl+t")
        editor = self.player.window("^Text$")
        editor.tool("xdotool type hello")
        editor.key("shift+Tab", "Return")
        self.player.window("^Zantor Player$").tool("xdotool key Return")
        editor.key("ctrl+Return")
        self.expect("hello", "1:text")

    def test_a_dialog_that_opens_files_deletes_none(self):
        (self.folder / "renders").mkdir()
        self.start()
        dialog = self.open_dialog("--add_layer", "Add layer")
        dialog.click(140, 75)  # the only folder
        dialog.key("Delete", "Escape")
        self.expect("0", "layer_count")  # a question would still stand before the dialog

    def program(self, name):
        """A program in PATH that notes its words, a line for each. Returns the environment and the notes."""
        notes, path = self.folder / f"{name}.txt", self.folder / "bin" / name
        path.parent.mkdir(exist_ok=True)
        path.write_text(f'#!/bin/sh\nprintf "%s\\n" "$@" >>"{notes}"\n')
        path.chmod(0o755)
        return {"PATH": f"{path.parent}:{os.environ['PATH']}"}, notes

    def clipboard(self, *words, **options):
        return subprocess.run(["xclip", "-selection", "clipboard", *words], env=self.screen.environment(),
                              stdout=None if "input" in options else subprocess.PIPE, **options).stdout

    def test_a_fault_after_a_dialog_is_told_in_a_dark_box_above_the_window(self):
        (self.folder / "bad.png").write_text("no picture")
        self.start()
        self.window.key("ctrl+o")
        dialog = self.player.window("Add layer")
        dialog.tool(f"xdotool type --window WINDOW {self.folder}/bad.png")
        dialog.key("Return")
        box = self.player.window("^Zantor Player$")
        wait_for(lambda: box.picture().pixel(4, 4) == (48, 48, 48), "dark box")

    def test_selected_layers_move_to_another_folder(self):
        (self.folder / "new").mkdir()
        for name, size in (("a.png", "64x48"), ("b.png", "64x48"), ("new/a.png", "128x96")):
            self.file(name, f"convert -size {size} xc:red")
        self.start("a.png", "b.png")
        self.tell("--layer_select_all")
        dialog = self.open_dialog("--layer_replace_with", "Replace layers")
        dialog.tool(f"xdotool type --window WINDOW {self.folder}/new")
        dialog.key("Return")
        self.expect(f"{self.folder}/b.png {self.folder}/new/a.png 128", "1:path", "2:path", "2:width")
        self.assertIn(f"{self.folder}/new/b.png", self.player.output())

    def test_a_mail_gets_the_frame(self):
        home = self.folder / "a b"
        home.mkdir()
        path, notes = self.program("xdg-email")
        words = ["--mail_frame_as_png"] * 2
        self.assertEqual(self.run_player("red.png", *words, "--exit", HOME=str(home), **path).returncode, 0)
        mails = wait_for(lambda: notes.exists() and len(notes.read_text().splitlines()) == 2 and notes.read_text(), "mails")
        sent = sorted((home / ".zantorplayer/sent").iterdir())
        self.assertEqual(len(sent), 2)
        for file in sent:
            self.assertRegex(file.name, r"^zantorplayer_frame_\d{8}_\d{6}(_2)?\.png$")
            attached = str(file).replace(" ", "%20")
            self.assertIn(f"mailto:?subject={file.name}&attach={attached}\n", mails)
            self.assertRegex(self.color(file), r"(red|srgb\(255,0,0\)) 64x48")

    def test_the_folder_of_a_frame_is_shown(self):
        (self.folder / "a b").mkdir()
        os.rename(self.red, self.folder / "a b/red.png")
        path, notes = self.program("xdg-open")
        self.start("a b/red.png", **path)
        self.tell("--locate_in_explorer")
        wait_for(notes.exists, "folder")
        self.expect("1", "layer_count")
        self.assertEqual(notes.read_text(), f"file://{self.folder}/a%20b/\n")

    def test_the_clipboard_takes_pictures_and_gives_layers(self):
        self.start()
        self.tell("--clipboard_copy_screen")
        self.expect("0", "layer_count")
        picture = self.folder / "screen.png"
        picture.write_bytes(self.clipboard("-t", "image/png", "-o"))
        shown = subprocess.run(["identify", "-format", "%w %h %[opaque]", picture], capture_output=True, text=True).stdout
        self.assertEqual(shown.lower(), f"1360 {self.window.size[1] - self.top} true")

        self.clipboard(input=b"--zplcmd --new_text_layer=100,100,25")
        self.tell("--clipboard_paste")
        self.expect("1", "layer_count")
        self.clipboard("-t", "image/png", "-i", self.red, input=b"")
        self.tell("--clipboard_paste")
        self.expect("2", "layer_count")
        os.mkfifo(self.folder / "pipe.png")
        files = "".join(f"file://{self.folder}/{name}\r\n" for name in ("red.png", "gone.png", "pipe.png"))
        self.clipboard("-t", "text/uri-list", "-i", input=files.encode())
        self.tell("--clipboard_paste")
        self.expect("3", "layer_count")

    def test_pictures_go_from_player_to_player(self):
        self.start(self.red, "--still_image", "--embed_layer")
        self.window.key("ctrl+c")
        os.remove(self.red)
        window = self.start_player("--transient", "--pp_visible=0").window()
        window.key("ctrl+v")
        wait_for(lambda: window.picture().pixel(680, 420) == (255, 0, 0), "picture in the other player")

    def test_programs_that_answer_slowly_are_pasted_from(self):
        self.start()
        text = self.folder / "text"
        text.write_text("--zplcmd --new_text_layer=100,100,25")
        slowly = "strace -o /dev/null -e inject=poll:delay_exit=200000:when=20+"  # twice for each question
        self.start_program(*slowly.split(), "xclip", "-quiet", "-selection", "clipboard", text)
        wait_for(lambda: self.clipboard("-o", stderr=subprocess.DEVNULL), "clipboard")
        self.window.key("ctrl+v")
        self.expect("1", "layer_count")

    def test_menus_open_while_the_owner_of_the_clipboard_is_busy(self):
        self.start()
        owner = subprocess.Popen(["xclip", "-quiet", "-selection", "clipboard"], env=self.screen.environment(),
                                 stdin=subprocess.PIPE, stderr=subprocess.DEVNULL)
        self.addCleanup(owner.wait)
        self.addCleanup(owner.kill)
        owner.stdin.write(b"--zplcmd --new_text_layer=100,100,25")
        owner.stdin.close()
        wait_for(lambda: self.clipboard("-o"), "clipboard")
        owner.send_signal(signal.SIGSTOP)
        self.click((500, 400), button=3)
        menus = lambda: self.screen.tool("xdotool search --onlyvisible --class zantorplayer").count("\n")
        wait_for(menus, "menu", seconds=15)
        self.window.key("Escape")
        self.window.key("ctrl+v")
        self.player.window("^Zantor Player$").key("Escape")
        owner.send_signal(signal.SIGCONT)
        self.window.key("ctrl+v")
        self.expect("1", "layer_count")

    def test_the_clipboard_takes_grey_frames(self):
        for color in "gray(100)", "graya(0,0.5)":
            frame = self.file("grey.png", f"convert -size 4x4 xc:{color}")
            self.start(frame)
            self.tell("--clipboard_copy_frame")
            copied = self.folder / "copied.png"
            wait_for(lambda: copied.write_bytes(self.clipboard("-t", "image/png", "-o")), "picture on the clipboard")
            colors = [subprocess.run(["convert", path, "-colorspace", "sRGB", "-format", "%[pixel:p{1,1}]", "info:"],
                                     capture_output=True, text=True).stdout for path in (frame, copied)]
            self.assertEqual(colors[0], colors[1])
            self.player.end()

    def test_nobody_answers_without_a_display(self):
        for word in ("--save_frame_as", "--add_layer", "--new_text_layer"):
            done = self.run_player("red.png", word, "--exit", seconds=10)
            self.assertEqual(done.returncode, 1)
            self.assertIn("There is no display", done.stderr)


if __name__ == "__main__":
    main()
