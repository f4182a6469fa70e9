"""Compositions come back as they were, whatever came in between; settings and recent files last."""

import os
import resource
import signal
import subprocess
import time
import zlib

from harness import PlayerTest, main, programs


class Compositions(PlayerTest):
    def read(self, name):
        return (self.folder / name).read_bytes()

    def unsaved(self):
        return sorted((self.folder / ".zantorplayer/unsaved").glob("*.zplcomp"))

    def run_quietly(self, *words):
        done = self.run_player(*words, "--exit")
        self.assertEqual((done.returncode, done.stderr), (0, ""))
        return done.stdout

    def test_saved_again_it_is_the_same(self):
        frames = [self.file(f"f.{i}.png", "convert -size 64x48 gradient:blue") for i in range(1, 6)]
        still = self.file("still.png", "convert -size 64x48 xc:red")
        self.run_quietly(frames[0], still, "--exposure=0.5", "--new_text_layer=9,9,25", "--save_composition_as=a.xml",
                         "--new_brush_layer=64,64,25", still, "--embed_layer", "--save_composition_as=a.zplcomp")
        for suffix in ("xml", "zplcomp"):
            self.run_quietly(f"--open_composition=a.{suffix}", f"--save_composition_as=b.{suffix}")
            self.assertTrue(self.read(f"a.{suffix}") == self.read(f"b.{suffix}"), suffix)

    def test_finds_its_files_where_its_folder_is_now(self):
        (self.folder / "old").mkdir()
        frames = [self.file(f"old/f.{i}.png", "convert -size 64x48 xc:red") for i in range(1, 6)]
        self.run_quietly(frames[0], "--save_composition_as=old/a.zplcomp")
        (self.folder / "old").rename(self.folder / "new")
        self.assertEqual(self.run_quietly("new/a.zplcomp", "--print=%{1:frames} %{1:path}"),
                         f"5 {self.folder}/new/f.1.png\n")

    def test_shots_follow_a_movie_that_was_exported_anew(self):
        def export(frames):
            return self.file("a.mov", f"ffmpeg -nostdin -y -v error -f lavfi -i color=s=64x48 -c:v mjpeg -frames:v {frames}")
        still = self.file("b.png", "convert -size 64x48 xc:red")
        self.run_quietly(export(20), still, "--begin=20", "--timeline_fit_all_layers", "--workarea_set_to_selection",
                         "--wa_begin=0", "--save_composition_as=a.zplcomp")
        for frames in (20, 30, 15):
            export(frames)
            self.assertEqual(self.run_quietly("a.zplcomp", "--print=%{1:begin} %{global:wa_end}"),
                             f"{frames} {frames + 25}\n")

    def test_a_full_disk_leaves_the_old_file(self):
        self.run_quietly("--new_text_layer=9,9,25", "--save_composition_as=a.zplcomp")
        before = self.read("a.zplcomp")
        program = ["sh", "-c", 'ulimit -f 0; exec "$0" "$@"']
        done = subprocess.run([*program, programs / "zantorplayer", "a.zplcomp", "--zoom=50", "--save_composition",
                               "--exit"], cwd=self.folder, env=self.environment(), stderr=subprocess.PIPE, text=True)
        self.assertEqual(done.stderr, f'"{self.folder}/a.zplcomp": io::write_error: File too large\n')
        self.assertEqual(done.returncode, 1)
        self.assertEqual(self.read("a.zplcomp"), before)

    def test_a_damaged_file_costs_nothing_but_a_message(self):
        self.run_quietly("--new_text_layer=9,9,25", "--save_composition_as=a.zplcomp")
        data = zlib.decompress(self.read("a.zplcomp"))
        (self.folder / "bad.zplcomp").write_bytes(zlib.compress(data[:97] + b"\xff\xff\xff\x7f" + data[101:]))
        done = self.run_player("a.zplcomp", "--open_composition=bad.zplcomp", "--print=%{layer_count}",
                               "--exit")
        self.assertIn("bad.zplcomp", done.stderr)
        self.assertEqual((done.returncode, done.stdout), (1, "1\n"))

    def test_what_nobody_saved_is_kept(self):
        words = [[f"--new_text_layer=8,8,{length}", "--new_composition"] for length in range(1, 31)]
        self.run_quietly(*sum(words, []))
        names = [path.name for path in self.unsaved()]
        self.assertEqual(self.run_quietly(str(self.unsaved()[-1]), "--print=%{length}"), "30\n")
        self.assertEqual(len(names), 24)
        self.assertRegex(names[-1], r"^\d{8}_\d{6}_unnamed.*\.zplcomp$")

    def test_looks_push_out_no_work(self):
        for number in range(1, 6):
            shot = self.file(f"s.{number}.png", "convert -size 8x8 xc:red")
        self.run_quietly(shot, "--out_point=3", "--new_composition", *["--new_text_layer=8,8,7", "--new_composition"] * 2)
        self.run_quietly(*[shot, "--time=2", "--zoom=300", "--new_composition"] * 30)
        self.assertEqual(len(self.unsaved()), 24)
        kept = [self.run_quietly(str(path), "--print=%{length} %{out_point}") for path in self.unsaved()[:4]]
        self.assertEqual(kept, ["5 3\n", "7 7\n", "7 7\n", "5 5\n"])

    def test_players_that_end_together_keep_all_work(self):
        self.run_quietly(*["--new_text_layer=8,8,25", "--new_composition"] * 24)
        words = ["--new_text_layer=8,8,25", "--new_composition"] * 20 + ["--exit"]
        players = [subprocess.Popen([programs / "zantorplayer", *words], cwd=self.folder, env=self.environment(),
                                    stderr=subprocess.PIPE, text=True) for _ in range(4)]
        self.assertEqual([player.communicate()[1] for player in players], [""] * 4)

    def test_xml_says_what_it_lacks(self):
        done = self.run_player("--new_brush_layer=64,64,25", "--save_composition_as=a.xml", "--new_composition", "--exit")
        self.assertIn("Brush 1", done.stderr)
        self.assertEqual(done.returncode, 1)
        self.assertEqual(self.run_quietly(str(self.unsaved()[0]), "--print=%{1:type}"), "brush\n")


class Window(PlayerTest):
    def test_closing_keeps_settings_and_work(self):
        player = self.start_player("--global_volume=40", "--new_text_layer=9,9,25")
        player.window().close()
        self.assertEqual((player.wait(), player.output()), (0, ""))
        self.assertEqual(len(list((self.folder / ".zantorplayer/unsaved").glob("*_unnamed.zplcomp"))), 1)
        self.assertEqual(self.run_player("--print=%{global:volume}", "--exit").stdout, "40\n")

        settings = self.folder / ".zantorplayer/zantorplayer.settings.dat"
        half = settings.read_bytes()[:settings.stat().st_size // 2]
        settings.write_bytes(half)
        done = self.run_player("--print=%{global:volume}", "--exit")
        self.assertEqual(done.stdout, "100\n")
        self.assertIn("zantorplayer.settings.dat", done.stderr)
        player = self.start_player()
        player.window().close()
        self.assertEqual(player.wait(), 0)
        self.assertEqual((settings.parent / "zantorplayer.settings.damaged.dat").read_bytes(), half)
        self.assertNotEqual(settings.read_bytes(), half)

    def test_what_the_disk_did_not_give_away_is_not_replaced(self):
        lost = {self.folder / f".zantorplayer/zantorplayer.{name}": None for name in ("settings.dat", "recent.xml")}
        player = self.start_player("--global_volume=40", self.file("a.png", "convert -size 8x8 xc:red"))
        player.window().close()
        player.wait()
        for path in lost:
            lost[path] = path.read_bytes()
            path.unlink()
            path.symlink_to(path)  # an error for everybody who reads it
        player = self.start_player(self.file("b.png", "convert -size 8x8 xc:red"))
        window = player.window()
        for path, content in lost.items():
            path.unlink()
            path.write_bytes(content)
        window.close()
        player.wait()
        self.assertEqual({path: path.read_bytes() for path in lost}, lost)

    def test_a_new_composition_also_where_the_old_one_cannot_be_kept(self):
        (self.folder / ".zantorplayer").mkdir()
        (self.folder / ".zantorplayer/unsaved").touch()
        player = self.start_player("--new_text_layer=9,9,25")
        window = player.window()
        window.key("ctrl+n")
        player.window("^Zantor Player$").key("Tab", "Return")  # lose the changes
        window.close()  # nobody asks once more
        self.assertEqual(player.wait(), 0)

    def test_a_save_that_fails_keeps_the_window_open(self):
        self.run_player("--new_text_layer=9,9,25", "--save_composition_as=a.zplcomp", "--exit")
        player = self.start_player("a.zplcomp", "--zoom=50", "--transient")
        window = player.window()
        no_limit = resource.prlimit(player.process.pid, resource.RLIMIT_FSIZE, (0, resource.RLIM_INFINITY))
        player.process.send_signal(signal.SIGSTOP)  # it will find both keys at once
        window.key("ctrl+s", "alt+F4")
        player.process.send_signal(signal.SIGCONT)
        player.window("^Zantor Player$").key("Return")
        resource.prlimit(player.process.pid, resource.RLIMIT_FSIZE, no_limit)
        window.close()
        self.assertEqual(player.wait(), 0)
        self.assertEqual(len(list((self.folder / ".zantorplayer/unsaved").glob("*_a.zplcomp"))), 1)

    def test_a_disk_that_hangs_costs_no_work(self):
        # Pipes keep everybody waiting: one has no room, the other one brings nothing.
        for name in ("full.zplcomp", "empty.zplcomp"):
            os.mkfifo(self.folder / name)
        full = os.open(self.folder / "full.zplcomp", os.O_RDWR | os.O_NONBLOCK)
        self.addCleanup(os.close, full)
        os.write(full, bytes(1 << 20))
        player = self.start_player("--new_text_layer=9,9,25", "--transient")
        window = player.window()
        for command in ("--save_composition_as=full.zplcomp", "--open_composition=empty.zplcomp"):
            self.run_player("--attach", command)
            player.window("^Waiting$").key("Escape")
        window.close()
        self.assertEqual(player.wait(), 0)
        self.assertEqual(len(list((self.folder / ".zantorplayer/unsaved").glob("*_unnamed.zplcomp"))), 1)

    def test_work_outlives_the_display(self):
        self.screen_size = "1280x800"  # a screen that nobody else needs
        # GNOME's theme brings GTK, which has its own way to end.
        player = self.start_player("--new_brush_layer=64,64,25", QT_QPA_PLATFORMTHEME="gtk3")
        player.window()
        time.sleep(0.5)  # in a player at rest GTK is the first to notice
        self.screen.end()
        self.assertEqual(player.wait(), 1)
        self.assertEqual(len(list((self.folder / ".zantorplayer/unsaved").glob("*_unnamed.zplcomp"))), 1)


if __name__ == "__main__":
    main()
