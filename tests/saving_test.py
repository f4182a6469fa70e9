"""Saving a layer or the mask, as scripts do it and in the window."""

import re
import signal
import struct
import subprocess

from harness import PlayerTest, ViewTest, main, programs, wait_for


class SavingTest(PlayerTest):
    def frames(self, name, count, size="64x48", start=1):
        """Frames that differ; the number follows the name."""
        for i in range(count):
            self.file(f"{name}.{start + i:04}.png", f"convert -size {size} -depth 8 xc:rgb({10 + i * 10},80,90)")
        return f"{name}.{start:04}.png"

    def files(self, pattern):
        return sorted(path.name for path in self.folder.glob(pattern))

    def probe(self, name, *fields):
        done = subprocess.run(["ffprobe", "-v", "error", "-show_entries", "stream=" + ",".join(fields), "-of",
                               "csv=p=0", self.folder / name], capture_output=True, text=True, check=True)
        return done.stdout.split()


class Commands(SavingTest):
    def save(self, *words, status=0, **environment):
        """Returns what is reported."""
        done = self.run_player("--transient", *words, "--exit", **environment)
        self.assertEqual(done.returncode, status, done)
        return done.stderr.splitlines()

    def red(self, name):
        """That of a middle pixel."""
        return subprocess.run(["convert", self.folder / name, "-format", "%[fx:round(255*p{9,9}.r)]", "info:"],
                              capture_output=True, text=True, check=True).stdout

    def test_a_layer_becomes_a_sequence(self):
        self.assertEqual(self.save(self.frames("s", 5), "--save_layer_as=f.98.png", "--crop=left_half",
                                   "--save_layer_as=half.tga"), [])
        self.assertEqual(self.files("f.*"), [f"f.{i:03}.png" for i in range(98, 103)])
        self.assertEqual([self.red(name) for name in self.files("f.*")], ["10", "20", "30", "40", "50"])
        self.assertEqual(self.probe("half.00004.tga", "width", "height"), ["32,48"])

        (self.folder / "s.0003.png").write_bytes(b"no picture")
        told = self.save("s.0001.png", "--save_layer_as=g.jpg,,best", status=1)
        self.assertIn("s.0003.png", told[0])
        self.assertEqual(len(told), 1)
        self.assertEqual(self.files("g.*"), [f"g.0000{i}.jpg" for i in (0, 1, 3, 4)])

    def test_a_view_that_came_with_the_composition_is_told_of(self):
        self.save(self.frames("s", 2), "--save_composition_as=whole.zplcomp", "--zoom=30", "--pan=4,0",
                  "--save_composition_as=view.zplcomp")
        mask = ["--save_mask_as_image=a.png"]
        whole, view = (f"--open_composition={name}.zplcomp" for name in ("whole", "view"))
        cases = {(whole,): 0, (view,): 1, (view, "--zoom=30"): 1, (view, "--zoom=30", "--pan=4,0"): 0,
                 (view, "--zoom=100", "--pan=0,0"): 0, (view, "--zoom=100", "--apply_transforms_to_mask=1"): 0}
        for words, told in cases.items():
            self.assertEqual(len(self.save(*words, *mask, *mask)), told, words)

    def test_light_above_white_is_kept(self):
        """In every kind of file that has room for it, under all its names."""
        picture = self.file("a.exr", "oiiotool --pattern constant:color=4,4,4 32x32 3 -d half -o")
        names = {"exr": "exr", "sxr": "exr", "ftif": "tif"}
        self.assertEqual(self.save(picture, *(f"--save_layer_as=o.{name}" for name in names)), [])
        for name, real in names.items():
            (self.folder / f"o.00000.{name}").rename(self.folder / f"{name}_copy.{real}")
            told = subprocess.run(["oiiotool", "--stats", self.folder / f"{name}_copy.{real}"], capture_output=True, text=True)
            self.assertRegex(told.stdout, r"Stats Max: +4\.", name)

    def test_a_broken_first_frame_costs_nothing_but_itself(self):
        self.frames("s", 5)
        (self.folder / "s.0001.png").write_bytes(b"")
        self.assertIn("s.0001.png", self.save("s.0001.png", status=1)[0])
        self.assertEqual(len(self.save("s.0002.png")), 1)  # this one can be read
        for word in ("--save_layer_as=f.png", "--save_layer_as=f.mov,raw", "--save_mask_as_sequence=m.png",
                     "--save_mask_as_sequence=m.mov,raw"):
            told = self.save("s.0002.png", "--mask_size=layer", word, status=1)
            self.assertTrue(all("s.0001.png" in line for line in told), told)
        self.assertEqual(self.files("f.*"), [f"f.0000{i}.png" for i in range(1, 5)] + ["f.mov"])
        self.assertEqual(len(self.files("m.*")), 6)
        self.assertEqual(self.probe("f.mov", "width", "height", "nb_frames"), ["64,48,4"])
        self.assertEqual(self.probe("m.mov", "width", "height", "nb_frames"), ["64,48,5"])

    def test_a_layer_keeps_the_colours_of_the_composition(self):
        self.file("a.png", "convert -size 64x48 gradient:orange-blue -swirl 90 ( -size 64x48 xc:lime ) +append -depth 8")
        looks = (["--saturation=-40"], ["--hue=70", "--crop=left_half"], ["--hue=20", "--exposure=1"],
                 ["--primary_color_key=0,255,0,3,100", "--saturation=150"], ["--exposure=-1", "--gamma=1.5"])
        for look in looks:
            self.assertEqual(self.save("a.png", *look, "--save_frame_as=f.png", "--save_layer_as=l.png"), [])
            frame, layer = (subprocess.run(["convert", self.folder / name, "-depth", "8", "rgba:-"], check=True,
                                           capture_output=True).stdout for name in ("f.png", "l.00000.png"))
            self.assertEqual(len(frame), len(layer), look)
            self.assertLessEqual(max(abs(a - b) for a, b in zip(frame, layer)), 1, look)

    def test_a_layer_hides_what_the_composition_hides(self):
        """The colours under its transparent parts, in files that would show them."""
        self.file("title.png", "convert -size 64x48 xc:orange ( gradient: -rotate 180 ) -alpha off -compose CopyOpacity "
                               "-composite -depth 8")
        self.file("screen.png", "convert -size 32x48 xc:orange xc:lime +append -depth 8")
        self.file("render.exr", "oiiotool --pattern constant:color=.4,.2,.1,.5 64x48 4 -d half -o")
        kinds = "exr", "jpg"
        def colours(name):
            self.file("colours.ppm", f"oiiotool --no-autopremult {self.folder / name} --ch R,G,B -d uint8 -o")
            return (self.folder / "colours.ppm").read_bytes()
        for words in (["title.png", "--alpha=normal"], ["title.png", "--alpha=ignore"],
                      ["screen.png", "--alpha=normal", "--primary_color_key=0,255,0,3,100"],
                      ["render.exr", "--alpha=normal"]):
            saves = [f"--save_{what}.{kind}" for what in ("layer_as=l", "frame_as=f") for kind in kinds]
            # Such renders hold multiplied colours, whatever counts for new layers.
            shown = ["--alpha=pm"] if words[0] == "render.exr" else []
            self.assertEqual(self.save(*words, *saves, "--save_layer_as=l.png", "--mask_size=layer", *shown,
                                       *(f"--save_mask_as_image=m.{kind}" for kind in kinds)), [])
            for kind in kinds:
                for name in f"l.00000.{kind}", f"f.{kind}":
                    difference = max(abs(a - b) for a, b in zip(colours(name), colours(f"m.{kind}")))
                    self.assertLessEqual(difference, 2, (words, name))
            opaque = words[1] == "--alpha=ignore"
            self.assertEqual(self.probe("l.00000.png", "pix_fmt"), ["rgb24" if opaque else "rgba"], words)

    def test_the_mask_becomes_a_sequence(self):
        self.save(self.frames("s", 20), "--mask_size=64,48", "--frame_base=1", "--wa_begin=10", "--wa_end=13",
                  "--save_mask_as_sequence=m.####.png", "--time=11", "--save_mask_as_image=one.png")
        self.assertEqual(self.files("m.*"), ["m.0011.png", "m.0012.png", "m.0013.png"])
        self.assertEqual((self.folder / "m.0012.png").read_bytes(), (self.folder / "one.png").read_bytes())

    def test_frames_that_are_still_needed_stay(self):
        self.frames("s", 5)
        before = [self.red(name) for name in self.files("s.*")]
        (self.folder / "link").symlink_to(self.folder)
        for word in ("--save_layer_as=s.0002.png", "--save_layer_as=link/s.0002.png", "--save_mask_as_sequence=s.0000.png"):
            self.assertIn("still need", self.save("s.0001.png", word, status=1)[0])
        self.assertEqual(self.files("s.*"), [f"s.000{i}.png" for i in range(1, 6)])
        self.assertEqual([self.red(name) for name in self.files("s.*")], before)
        self.save("s.0001.png", "--exposure=1", "--save_layer_as=s.0001.png")
        self.assertEqual([self.red(name) for name in self.files("s.*")], ["18", "31", "44", "58", "71"])

    def test_the_sound_goes_with_the_pictures(self):
        movie = self.file("a.mp4", "ffmpeg -v error -f lavfi -i testsrc2=s=480x288:r=24000/1001 -f lavfi -i sine -t 2")
        self.assertEqual(self.save(movie, "--save_layer_as=b.qivf,,150", "--save_layer_as=b.mov,jpeg,high,pcm",
                                   "--save_mask_as_sequence=m.wav", "--in_point=20", "--save_layer_as=c.qivf"), [])
        header = (self.folder / "b.qivf").read_bytes()[8:200]
        self.assertEqual(struct.unpack_from("<I", header, 16)[0], 48)
        self.assertEqual(struct.unpack_from("<8I", header, 48), (90, 0, 1, 48000, 16, 2, 2398, 100))
        self.assertEqual(self.probe("b.mov", "codec_name", "nb_frames")[0], "mjpeg,48")
        self.save("b.qivf", "--save_layer_as=b.wav", "c.qivf", "--save_layer_as=c.wav")
        wave = (self.folder / "b.wav").read_bytes()
        self.assertEqual(wave, (self.folder / "c.wav").read_bytes())  # the in point cuts off nothing
        samples = struct.unpack(f"<{(len(wave) - 44) // 2}h", wave[44:])
        self.assertAlmostEqual(len(samples) / 2, 48 / 23.98 * 48000, delta=2)
        # One whole tone: no gap between the blocks of two frames.
        self.assertTrue(all(max(map(abs, samples[i:i + 400])) > 1000 for i in range(0, 190000, 200)))

    def test_a_codec_holds_what_it_is_named_for(self):
        formats = {"ap4h": "prores,yuv444p12le", "apch": "prores,yuv422p10le", "2vuy": "rawvideo,uyvy422", "raw": "rawvideo,rgb24"}
        self.assertEqual(self.save(self.frames("s", 1), *(f"--save_layer_as={codec}.mov,{codec}" for codec in formats)), [])
        self.assertEqual({codec: self.probe(f"{codec}.mov", "codec_name", "pix_fmt")[0] for codec in formats}, formats)

    def test_an_odd_row_ends_in_its_own_colours(self):
        picture = self.file("a.png", "convert -size 32x21 xc:red -size 33x21 xc:blue +append")
        codecs = ("jpeg", "2vuy", "yuv2")
        self.assertEqual(self.save(picture, *(f"--save_layer_as={codec}.mov,{codec}" for codec in codecs)), [])
        for codec in codecs:
            rgb = subprocess.run(["ffmpeg", "-v", "error", "-i", self.folder / f"{codec}.mov", "-f", "rawvideo", "-pix_fmt", "rgb24", "-"],
                                 capture_output=True, check=True).stdout
            self.assertLess(max(rgb[64 * 3::65 * 3]), 10, codec)

    def beeps(self, name):
        """Where they begin, in samples at 48 kHz."""
        sound = subprocess.run(["ffmpeg", "-v", "error", "-i", self.folder / name, "-ac", "1", "-ar", "48000", "-f", "u8", "-"],
                               capture_output=True, check=True).stdout
        return [beep.start() for beep in re.finditer(rb"(?<=[\x70-\x90])[\xa0-\xff]{999}", sound)]

    def test_sound_stays_in_step_with_film(self):
        """What is called 23.98 frames in a second are 24000/1001 in files, and only QIVF movies take it literally."""
        beeps = """ffmpeg -v error -f lavfi -i "aevalsrc='0.5*gte(t,1)*lt(mod(t,1),0.1)':s=48000:d=20" """
        film = self.file("a.mov", f"{beeps} -f lavfi -i color=s=480x288:r=24000/1001:d=20 -c:a pcm_s16le")
        sound = self.file("a.wav", beeps)
        self.assertEqual(self.save(film, "--save_layer_as=layer.mov,jpeg,low,pcm", "--save_layer_as=layer.qivf",
                                   "--mask_size=480,288", "--save_mask_as_sequence=all.mov,jpeg,low,pcm",
                                   "--save_mask_as_sequence=all.wav", "--save_mask_as_sequence=all.qivf"), [])
        self.assertEqual(self.save("--fps=23.98", sound, "--save_mask_as_sequence=sound.wav"), [])
        self.save("layer.qivf", "--save_layer_as=layer_qivf.wav", "--save_mask_as_sequence=again.wav")
        self.save("all.qivf", "--save_layer_as=all_qivf.wav")
        seconds = {"layer_qivf.wav": 24000 / 1001 / 23.98, "all_qivf.wav": 24000 / 1001 / 23.98}
        for name in "layer.mov", "all.mov", "all.wav", "sound.wav", "again.wav", *seconds:
            found = self.beeps(name)
            self.assertEqual(len(found), 19, name)
            self.assertAlmostEqual(found[-1], 19 * 48000 * seconds.get(name, 1), delta=3, msg=name)

    def test_a_movie_without_room_for_its_sound_replaces_nothing(self):
        movie = self.file("a.mp4", "ffmpeg -v error -f lavfi -i color=s=64x48 -f lavfi -i sine -t 2")
        word = "--save_layer_as=b.mov,jpeg,high,pcm"
        self.save(movie, word)
        blocks = (self.folder / "b.mov").stat().st_size // 512 - 200
        (self.folder / "b.mov").write_text("old")
        done = self.run_program("sh", "-c", f'ulimit -f {blocks}; exec "$0" "$@"', programs / "zantorplayer", "--transient",
                                movie, word, "--exit")
        self.assertEqual((done.returncode, done.stderr.splitlines()), (1, ['"b.mov": File too large']))
        self.assertEqual((self.folder / "b.mov").read_text(), "old")
        self.assertEqual(self.files(".zantor-tmp*"), [])

    def test_what_cannot_be_saved_is_told(self):
        old = {name: self.folder / name for name in ("o.00000.png", "o.qivf")}
        for path in old.values():
            path.write_text("old")
        frame = self.frames("s", 1, "480x288")
        words = {
            "--save_layer_as=clip.avi": '"clip.avi": Create error -1610612735 (0xA0000001): This system can\'t write AVI movies',
            "--save_layer_as=clip.mp4": '"clip.mp4": Invalid file type',
            "--save_layer_as=a.WAV": '"a.WAV": Layer "s.0001.png" has no audio',
            "--save_layer_as=c.exr,piz": '"c.exr": Unknown codec "piz"',
            "--save_layer_as=o.qivf,,lowest": '"o.qivf": Create error 19 (0x00000013): Invalid quality',
        }
        self.assertEqual(self.save(frame, *words, status=1), list(words.values()))
        self.assertEqual(self.files("clip*"), [])
        self.assertIn("requires a selected layer", self.save("--save_layer_as=o.png", status=1)[0])
        self.assertEqual(self.save(frame, "--new_adjustment_layer=480,288,1", "--save_layer_as=o.png", status=1),
                         ['"o.png": An adjustment layer has no picture of its own'])

        done = self.run_program("sh", "-c", 'ulimit -f 0; exec "$0" "$@"', programs / "zantorplayer", "--transient", frame,
                                "--save_layer_as=o.png", "--save_layer_as=o.qivf", "--exit")
        self.assertEqual((done.returncode, len(done.stderr.splitlines())), (1, 2), done)
        self.assertEqual({path.read_text() for path in old.values()}, {"old"})
        self.assertEqual(self.files(".zantor-tmp*"), [])


class Dialogs(SavingTest, ViewTest):
    def save_as(self, word, name, seconds=0):
        """Names the file in the dialog that the command opens. Return may be held for a while."""
        self.tell(f"--{word}")
        self.name_file(name, seconds=seconds)

    def name_file(self, name, title="Save the", seconds=0):
        dialog = self.player.window(title)
        dialog.tool(f"xdotool type --window WINDOW {self.folder}/{name}")
        dialog.tool(f"xdotool windowactivate --sync WINDOW keydown Return sleep {seconds} keyup Return")

    def test_a_movie_is_saved_while_the_player_goes_on(self):
        self.start(self.frames("s", 40, "1921x1081"), "--fps=29.97")
        self.save_as("save_layer_as", "a.MP4")
        self.player.window("Video compression").key("Return")
        self.player.window("Saving the layer")
        self.tell("--layer_delete_all")
        movie = self.folder / "a.MP4"
        wait_for(movie.exists, "movie", 60)
        self.expect("0", "layer_count")
        self.assertEqual(self.probe("a.MP4", "codec_type", "width", "height", "r_frame_rate", "nb_frames"),
                         ["video,1920,1080,30000/1001,40"])

    def test_a_save_can_be_given_up(self):
        self.start(self.frames("s", 60, "1920x1080"), "--mask_size=layer", "--play_forward")
        self.expect("1", "playing")
        self.save_as("save_mask_as_sequence", "m.webm", seconds=0.9)
        self.player.window("Video compression").key("Return")  # one press has answered one dialog
        progress = self.player.window("Saving the composition")
        self.expect("0", "playing")
        progress.key("space")
        wait_for(lambda: progress.title.startswith("Paused at "), "pause")
        progress.key("Escape")
        self.expect("1", "playing")
        wait_for(lambda: not self.files(".zantor-tmp*"), "end of the save")
        self.assertEqual(self.files("m*"), [])

    def test_closing_asks_before_it_gives_a_save_up(self):
        self.start(self.frames("s", 60, "1920x1080"), "--mask_size=layer")
        self.save_as("save_mask_as_sequence", "m.webm")
        self.player.window("Video compression").key("Return")
        progress = self.player.window("Saving the composition")
        progress.key("space")
        wait_for(lambda: progress.title.startswith("Paused at "), "pause")  # a new window takes the focus once more
        self.window.close()
        self.player.window("^Zantor Player$").key("Escape")
        self.assertEqual(len(self.files(".zantor-tmp*")), 1)
        self.window.close()
        self.player.window("^Zantor Player$")
        self.player.process.send_signal(signal.SIGTERM)  # the end of the session doesn't wait for an answer
        self.assertEqual(self.player.wait(), 0)
        self.assertEqual(self.files(".zantor-tmp*") + self.files("m*"), [])

    def test_the_whole_picture_is_saved_unless_its_user_wants_less(self):
        self.start(self.frames("s", 2, "1300x700"))
        for key, size in ("Return", "1300x700"), ("Right Return", "960x540"):
            self.tell("--save_mask_as_image")
            question = self.player.window("^Zantor Player$")
            question.key(*key.split())
            self.name_file(f"{size}.png", f"Save the composition, {size[:4].strip('x')} ")
            wait_for((self.folder / f"{size}.png").exists, "picture")
            self.expect("960,540", "mask_size")
            self.assertEqual(self.probe(f"{size}.png", "width", "height"), [size.replace("x", ",")])
        self.tell("--export_composition_as")
        self.name_file("a.nk", "Export for another program")
        self.player.window("^Zantor Player$").key("Return")
        script = self.folder / "a.nk"
        wait_for(script.exists, "script")
        self.assertIn(' format "1300 700 ', script.read_text().split("}")[0])

    def test_notes_are_saved_as_a_film_of_their_own(self):
        """Frames without any are transparent, in bytes and in floats."""
        self.start("--new_brush_sequence_layer=400,400,4", "--time=2", "--brush_size=20")
        self.drag((526, 412), (626, 412))
        wait_for(lambda: self.area(576, 412, 577, 413) == [(255, 255, 255)], "note")
        self.tell("--save_layer_as=n.tif", "--save_layer_as=n.exr", "--save_layer_as=n.mov,png")
        wait_for((self.folder / "n.mov").exists, "movie")
        self.assertEqual(self.probe("n.mov", "nb_frames"), ["4"])
        for kind in "tif", "exr":
            marks = [subprocess.run(["oiiotool", self.folder / name, "--ch", "A", "--printstats"], capture_output=True,
                                    text=True, check=True).stdout for name in self.files(f"n.*.{kind}")]
            self.assertEqual(["Max: 1.0" in one or "Max: 255" in one for one in marks], [False, False, True, False], marks)

    def test_a_layer_shows_what_is_saved_over_its_file(self):
        """Whatever path leads to it, and without memory for frames, too."""
        for i, words in enumerate(([], ["--disable_caching=1"])):
            self.frames("s", 2, "1300x700")
            (self.folder / f"link{i}").symlink_to(".")
            self.start(f"link{i}/s.0001.png", *words)
            middle = lambda: self.area(500, 400, 501, 401)[0]
            wait_for(lambda: middle() == (10, 80, 90), "picture")
            self.tell("--exposure=1", "--save_frame_as=s.0001.png", "--exposure=0")
            wait_for(lambda: middle() > (10, 100, 100), "brighter picture", 5)
            self.player.end()

    def test_missing_frames_are_told_and_old_ones_are_asked_about(self):
        self.frames("s", 5)
        (self.folder / "s.0003.png").write_bytes(b"no picture")
        self.start("s.0001.png")
        self.save_as("save_layer_as", "f.png")
        box = self.player.window("^Zantor Player$")
        self.assertEqual(self.files("f*"), [f"f.0000{i}.png" for i in (0, 1, 3, 4)])
        box.key("Return")
        # Only once, although the player goes on while the box is open.
        wait_for(lambda: not self.screen.tool("xdotool search --onlyvisible --name '^Zantor Player$'"), "end of the boxes", 5)

        old = self.folder / "f.00000.png"
        old.write_text("old")
        self.save_as("save_layer_as", "f.png")
        self.player.window("^Zantor Player$").key("Escape")
        self.expect("1", "layer_count")
        self.assertEqual(old.read_text(), "old")

        (self.folder / "f.00001.png").write_text("old")
        self.save_as("save_layer_as", "f.00000.png")
        self.player.window("^Save the").tool("xdotool key alt+y")  # replace this one
        self.player.window("^Zantor Player$").key("Escape")  # and the others?
        self.expect("1", "layer_count")
        self.assertEqual(old.read_text(), "old")


if __name__ == "__main__":
    main()
