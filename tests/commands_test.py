"""The command language, as scripts on a render node use it."""

import subprocess

from harness import PlayerTest, main


class Commands(PlayerTest):
    def run_words(self, *words, **environment):
        """What the words print, line by line: on standard output, and on standard error."""
        done = self.run_player("--transient", *words, "--exit", **environment)
        self.assertEqual(done.returncode, 0, done)
        return done.stdout.splitlines(), done.stderr.splitlines()

    def prints(self, *words, out=(), err=(), **environment):
        self.assertEqual(self.run_words(*words, **environment), (list(out), list(err)), words)

    def test_fields_are_set_and_printed(self):
        set_them = ["--zoom=150", "--fps=29.97", "--back_color=50,50,50", "--mask_size=8,8"]
        fields = ["--print_field=global:" + name for name in ("zoom", "fps", "back_color", "mask_size")]
        expected = ["global:zoom=150", "global:fps=29.97", "global:back_color=dark_grey", "global:mask_size=960,540"]
        self.prints(*set_them, *fields, out=expected)

        locales = self.folder / "locales"
        locales.mkdir()
        subprocess.run(["localedef", "-i", "de_DE", "-f", "UTF-8", locales / "de_DE.UTF-8"], check=True)
        self.prints(*set_them, *fields, out=expected, LANG="de_DE.UTF-8", LC_ALL="de_DE.UTF-8", LOCPATH=str(locales))

    def test_expressions_and_references(self):
        self.prints("--zoom=7/2*10", "--print=%{zoom}", "--zoom+=5", "--print=%%{zoom} %%%{global:zoom} 50%%",
                    "--var:name=zoom", "--print=%{global:%{var:name}}",
                    out=["30", "%{zoom} %35 50%%", "35"])
        self.prints("--var:list=a,{b,c},d", "--print=%{var:list[1]}", "--var:list[0]=x,y", "--print=%{var:list}",
                    out=["b,c", "{x,y},{b,c},d"])
        self.prints("--expand_env_vars=1", "--print=%HOME% %{zoom}", "--expand_env_vars=0", "--print=%HOME% %{zoom}",
                    out=[f"{self.folder} %{{zoom}}", "%HOME% 100"])

    def test_mistakes_are_told(self):
        cases = {
            "--nonsense": ['"--nonsense": Invalid option'],
            "--nonsense=1": ['"--nonsense=1": Invalid option'],
            "--transient=2": ['"--transient=2": Invalid option'],
            "--window_size=800x600": ['"--window_size=800x600": Invalid option'],
            "--print=%{nothing}": ['"%{nothing}": Invalid field'],
            "--print=%{var:nothing": ['"%{var:nothing": Missing field closing bracket', '"%{var:nothing}": Invalid field'],
            "--nothing[0]=1": ["'global:nothing': invalid field", '"--nothing[0]=1": Invalid option'],
            "--var:a[5]=1": ["'x,y': invalid index 5", '"--var:a[5]=1": Invalid option'],
            "--zoom=1/0": ["'1/0': division by zero", 'Invalid value "1/0" for global field "zoom"'],
            "--test_eq=t,{x,y},{x,y}": [],
            "--test_eq=t,%{zoom},7": ["Test 't' failed: '100' != '7'"],
            "--test_eq=a,{x,y},x,y": ["'a,{x,y},x,y': invalid argument for --test_eq"],
            "--stdout=/nowhere/x": ['"/nowhere/x": Create error 2 (0x00000002)'],
        }
        self.assertEqual(self.run_words("--var:a=x,y", *cases)[1], sum(cases.values(), []))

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
