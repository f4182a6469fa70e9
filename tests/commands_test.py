"""The command language, as scripts on a render node use it."""

import subprocess

from harness import PlayerTest, main


class Commands(PlayerTest):
    def run_words(self, *words, status=0, **environment):
        """What the words print, line by line: on standard output, and on standard error."""
        done = self.run_player("--transient", *words, "--exit", **environment)
        self.assertEqual(done.returncode, status, done)
        return done.stdout.splitlines(), done.stderr.splitlines()

    def prints(self, *words, out=(), err=(), **options):
        self.assertEqual(self.run_words(*words, **options), (list(out), list(err)), words)

    def test_fields_are_set_and_printed(self):
        set_them = ["--zoom=150", "--fps=29.97", "--back_color=50,50,50", "--mask_size=8,8"]
        fields = ["--print_field=global:" + name for name in ("zoom", "fps", "back_color", "mask_size")]
        expected = ["global:zoom=150", "global:fps=29.97", "global:back_color=dark_grey", "global:mask_size=960,540"]
        self.prints(*set_them, *fields, out=expected)

        locales = self.folder / "locales"
        locales.mkdir()
        subprocess.run(["localedef", "-i", "de_DE", "-f", "UTF-8", locales / "de_DE.UTF-8"], check=True)
        self.prints(*set_them, *fields, out=expected, LANG="de_DE.UTF-8", LC_ALL="de_DE.UTF-8", LOCPATH=str(locales))

    def test_workspaces(self):
        shown = "--print=%{pp_visible} %{infobar_visible}"
        self.prints("--playback-workspace", shown, "--classic-workspace", shown, out=["0 0", "1 1"])

    def test_expressions_and_references(self):
        self.prints("--zoom=7/2*10", "--print=%{zoom}", "--zoom+=5", "--print=%%{zoom} %%%{global:zoom} 50%%",
                    "--var:name=zoom", "--print=%{global:%{var:name}}",
                    out=["30", "%{zoom} %35 50%%", "35"])
        self.prints("--var:list=a,{b,c},d", "--print=%{var:list[1]}", "--var:list[0]=x,y", "--print=%{var:list}",
                    out=["b,c", "{x,y},{b,c},d"])
        out, _ = self.run_words("--var:a=1", "--print_fields=var", "--var:zoom=2", "--print_field=zoom", "--print_fields")
        self.assertEqual(out[:3], ["var:a=1", "global:zoom=100", "var:zoom=2"])
        self.assertIn(f"env:HOME={self.folder}", out[3:])
        self.prints("--expand_env_vars=1", "--print=%HOME% %{zoom}", "--expand_env_vars=0", "--print=%HOME% %{zoom}",
                    out=[f"{self.folder} %{{zoom}}", "%HOME% 100"])

    def test_mistakes_are_told(self):
        deep = "%{" * 200
        cases = {
            "--nonsense": ['"--nonsense": Invalid option'],
            "--nonsense=1": ['"--nonsense=1": Invalid option'],
            "--transient=2": ['"--transient=2": Invalid option'],
            "--window_size=800x600": ['"--window_size=800x600": Invalid option'],
            "--print=%{nothing}": ['"%{nothing}": Invalid field'],
            "--print=%{var:nothing": ['"%{var:nothing": Missing field closing bracket', '"%{var:nothing}": Invalid field'],
            f"--print={deep}": [f'"{deep}": Missing field closing bracket', f'"{deep}}}": Invalid field'],
            "--print_field=nothing": ['"nothing": Invalid field'],
            "--print_fields=nothing": ['"--print_fields=nothing": Invalid option'],
            "--nothing[0]=1": ["'global:nothing': invalid field", '"--nothing[0]=1": Invalid option'],
            "--var:a[5]=1": ["'x,y': invalid index 5", '"--var:a[5]=1": Invalid option'],
            "--zoom=1/0": ["'1/0': division by zero", 'Invalid value "1/0" for global field "zoom"'],
            "--test_eq=t,{x,y},{x,y}": [],
            "--test_eq=t,%{zoom},7": ["Test 't' failed: '100' != '7'"],
            "--test_eq=a,{x,y},x,y": ["'a,{x,y},x,y': invalid argument for --test_eq"],
            "nothing.mov": [f'"{self.folder}/nothing.mov": Open error: No such file or directory'],
            "--stdout=/nowhere/x": ['"/nowhere/x": Create error 2 (0x00000002)'],
        }
        self.assertEqual(self.run_words("--var:a=x,y", *cases, status=1)[1], sum(cases.values(), []))

    def test_layers(self):
        self.prints(*["--new_text_layer=100,100,25"] * 3, "--selection=1..-1!2", "--1,3:opacity=10,20",
                    "--print_field=global:selection", "--print_field=1..3:opacity", "--layer_align_to_mask=left",
                    out=["global:selection=1,3", "1..3:opacity=10,100,20"],
                    err=['"--layer_align_to_mask=left": Option requires a selected layer'])
        self.prints("--mask_size=1920,1080", "--new_adjustment_layer=100,50,25", "--layer_align_to_mask=right,-4",
                    "--print=%{selected:position}", "--layer_align_to_mask=bottom", "--print=%{position}",
                    "--layer_align_to_mask=centre", "--new_text_layer=640,0,25", "--new_brush_layer=100000,100000,1",
                    out=["906,0", "906,515"],
                    err=[f'"--{word}": Invalid option' for word in (
                        "layer_align_to_mask=centre", "new_text_layer=640,0,25", "new_brush_layer=100000,100000,1")])

    def test_files_become_layers(self):
        self.file("a.%04d.png", "convert -size 8x8 xc:red xc:red xc:red xc:red -scene 1")
        frames = [f"a.{i:04}.png" for i in range(1, 5)]
        cases = {  # what is opened: layers, length and current time
            (frames[2],): "1 4 2",
            (frames[2], "--still_image"): "1 25 0",
            (frames[2], "--range=2-3"): "1 2 0",
            ("a.#.png", "--fcheck", "--range=1-8"): "1 8 0",
            (frames[2], "--force_sequence"): "1 4 0",
            (".",): "1 4 0",
            (frames[0], frames[1]): "2 4 0",
            tuple(frames): "1 4 0",  # as a shell writes a.*.png
            (*frames, "--range=1-2"): "1 2 0",
        }
        for words, expected in cases.items():
            self.prints(*words, "--print=%{layer_count} %{1:length} %{time}", out=[expected])
        self.file("only.0007.png", "convert -size 8x8 xc:red")
        for name, told in ("only", []), ("coming", ["io::open_error: No such file or directory"]):
            self.prints(f"{name}.0007.png", "--force_sequence",  # the first frame of a running render
                        "--print=%{selected:type} %{selected:frames} %{length} %{selected:name}",
                        out=[f"sequence 1 1 {name}.####.png"],
                        err=[f'"{self.folder}/{name}.0007.png": {text}' for text in told])
        self.file("still.png", "convert -size 8x8 xc:red")
        self.prints("still.png", "--range=1-5", frames[0], "--range=x", "still.png", "--force_sequence", status=1,
                    err=[f'"--{word}": Invalid option' for word in ("range=1-5", "range=x", "force_sequence")])
        self.prints(frames[0], "--still_image", "--opacity=50", f"--layer_replace_with={frames[1]}",
                    "--print=%{1:path} %{1:frames} %{opacity}", f"--layer_replace_with_image={frames[2]}",
                    "--print=%{1:path} %{1:frames}",
                    out=[f"{self.folder}/{frames[0]} 4 50", f"{self.folder}/{frames[2]} 1"])

    def test_the_mask_is_saved_with_all_layers_in_it(self):
        self.file("a.png", "convert -size 100x50 xc:rgb(200,100,50)")
        self.prints("a.png", "--mask_size=320,200", "--position=110,0", "--new_text_layer=8,8,1", "--selected:text=",
                    "--save_mask_as_image=mask.png")
        box = subprocess.run(["convert", "mask.png", "-format", "%wx%h %@ %[pixel:p{300,100}]", "info:"],
                             cwd=self.folder, capture_output=True, text=True).stdout
        self.assertEqual(box, "320x200 100x50+220+75 srgba(200,100,50,1)")

    def test_a_file_that_fails_is_the_exit_status(self):
        picture = self.file("a.png", "convert -size 8x8 xc:red")
        cases = {
            (picture, "--save_frame_as=b.png"): (0, ""),
            (picture, "--save_frame_as=none/b.png", "--print=1"):
                (1, '"none/b.png": io::open_error: No such file or directory\n'),
            (picture, "--save_frame_as=b.txt"): (1, '"b.txt": io::invalid_format: Unrecognized file type\n'),
            (picture, "none.mov", "--save_frame_as=b.png"):
                (1, f'"{self.folder}/none.mov": Open error: No such file or directory\n'
                    '"--save_frame_as=b.png": Option requires a selected layer\n'),
            ("--save_frame_as=b.png",): (1, '"--save_frame_as=b.png": Option requires a selected layer\n'),
            ("--new_adjustment_layer=8,8,1", "--save_frame_as=b.png"):
                (1, '"--save_frame_as=b.png": There is no frame to save\n'),
        }
        for words, expected in cases.items():
            done = self.run_player(*words, "--exit")
            self.assertEqual((done.returncode, done.stderr), expected, words)

    def test_exit_ends_the_command_line(self):
        done = self.run_player("--print=1", "--exit", "--print=2")
        self.assertEqual((done.returncode, done.stdout, done.stderr), (0, "1\n", ""))

    def test_command_files(self):
        (self.folder / "a.zplcmd").write_text("\ufeff// a note\r\n--print=1 a.zplcmd\r\n\r\n--print=\"2 3\"\n")
        self.prints("a.zplcmd", "--print=4", out=["1", "2 3", "4"],
                    err=[f'"{self.folder}/a.zplcmd": File includes itself'])
        (self.folder / "b.zplcmd").write_text("--exit --print=1")
        self.prints("--cmdfile=b.zplcmd", "--print=2")
        self.prints("none.zplcmd", err=[f'"{self.folder}/none.zplcmd": Open error'])

    def test_streams_go_to_files(self):
        self.prints("--print=1", "--stdout=out.txt", "--stderr=err.txt", "--print=2", "--nonsense", out=["1"])
        self.assertEqual((self.folder / "out.txt").read_text(), "2\n")
        self.assertEqual((self.folder / "err.txt").read_text(), '"--nonsense": Invalid option\n')

    def test_all_commands_are_listed(self):
        lines, _ = self.run_words("--print_commands")
        self.assertEqual(lines[lines.index("--window_size=W,H"):][:4],
                         ["--window_size=W,H", "", "  Set window size to W,H", ""])


if __name__ == "__main__":
    main()
