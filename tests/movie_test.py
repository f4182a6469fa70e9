"""Movies, sounds and renderers' pictures as layers."""

import os
import struct
import subprocess

from harness import PlayerTest, main, programs


class Movies(PlayerTest):
    def grey(self, name):
        printed = subprocess.run(["convert", str(self.folder / name), "-format", "%[fx:int(255*mean+.5)]", "info:"],
                                 capture_output=True, check=True).stdout
        return int(printed)

    def test_frames_in_any_order(self):
        movie = self.file("movie.mp4", "ffmpeg -nostdin -v error -f lavfi -i color=black:s=64x48:r=24000/1001,"
                          "geq=lum='16+5*mod(N\\,40)':cb=128:cr=128 -frames:v 1200 -pix_fmt yuv420p -c:v libx264 "
                          "-bf 3 -g 250 -keyint_min 250 -sc_threshold 0 -qp 10")
        frames = {1199: 227, 1000: 0, 7: 41, 1001: 6}
        words = [word for frame in frames for word in (f"--time={frame}", f"--save_frame_as={frame}.png")]
        done = self.run_player(movie, "--print=%{selected:frames}", *words, "--exit")
        self.assertEqual((done.returncode, done.stdout, done.stderr), (0, "1200\n", ""))
        for frame, grey in frames.items():
            self.assertAlmostEqual(self.grey(f"{frame}.png"), grey, delta=2)

    def test_a_sound_file(self):
        sound = self.file("tone.wav", "ffmpeg -nostdin -v error -f lavfi -i aevalsrc=0.5*sin(440*2*PI*t):s=48000:d=2.5")
        done = self.run_player("--fps=25", sound, "--print=%{selected:frames} %{selected:peak_audio_level}", "--exit")
        self.assertEqual((done.returncode, done.stderr), (0, ""))
        frames, peak = done.stdout.split()
        self.assertEqual(frames, "62")
        self.assertAlmostEqual(float(peak), 0.5, delta=0.001)

    def test_sound_is_as_long_as_the_film_it_was_made_for(self):
        sound = self.file("film.wav", "ffmpeg -nostdin -v error -f lavfi -i anullsrc=r=8000:cl=mono -t 500.5 -c:a pcm_u8")
        done = self.run_player("--fps=23.98", sound, "--print=%{selected:frames}", "--exit")
        self.assertEqual(done.stdout, "12000\n")  # of 24000/1001 in a second

    def test_the_next_version_is_heard_unless_somebody_has_muted_it(self):
        make = "ffmpeg -nostdin -v error -f lavfi -i color=s=64x48:d=1 {} -c:v mjpeg"
        silent = self.file("film_v1.mov", make.format(""))
        self.file("film_v2.mov", make.format("-f lavfi -i sine=d=1"))
        volume = "--print=%{selected:volume}"
        done = self.run_player(silent, "--version=v2", volume, "--selected:volume=0", "--layer_delete_selected", "--undo",
                               "--version=v1", "--version=v2", volume, "--exit")
        self.assertEqual((done.stdout, done.stderr), ("100\n0\n", ""))

    def test_both_eyes_of_a_film_sound_once(self):
        make = "ffmpeg -nostdin -v error -f lavfi -i color=s=64x48:d=1 {} -c:v mjpeg -c:a pcm_s16le"
        for eye in ("left", "right"):
            self.file(f"film_{eye}_v1.mov", make.format(""))
            self.file(f"film_{eye}_v2.mov", make.format("-f lavfi -i sine=d=1"))
        next_versions = ("--selected=1", "--version=v2", "--selected=2", "--version=v2")
        for words in (("film_left_v2.mov", "--add_other_stereo_view"),
                      ("film_left_v1.mov", "--add_other_stereo_view", *next_versions)):
            done = self.run_player(*words, "--print=%{1:volume} %{2:volume}", "--exit")
            self.assertEqual((done.stdout, done.stderr), ("0 100\n", ""), words)

    def test_a_renderers_picture(self):
        path = f"/dev/shm/zantor-test-{os.getpid()}"
        self.addCleanup(os.unlink, path)

        def publish(red, green, blue):
            pixel = struct.pack("<I", red << 22 | green << 12 | blue << 2)
            with open(path, "wb") as block:
                block.write(struct.pack("<8I", 0xFC7D001A, 0, 32, 4, 4, 32, 0, 0) + pixel * 16)

        publish(445, 685, 95)
        done = self.run_player("shm:/" + os.path.basename(path), "--save_frame_as=a.png", "--exit")
        self.assertEqual((done.returncode, done.stderr), (0, ""))
        color = subprocess.run(["convert", str(self.folder / "a.png"), "-format", "%[pixel:p{1,1}]", "info:"],
                               capture_output=True, text=True).stdout
        self.assertIn("(108,255,0", color)

    def test_what_is_no_movie(self):
        for name in "text.txt", "text.wav":
            path = self.folder / name
            path.write_text("Nothing moves in a list of words.\n" * 400)
            done = self.run_player(path, "--exit")
            self.assertEqual(done.stderr.count("\n"), 1, done.stderr)

    def test_quicktime_programs_are_there(self):
        for name in ("qt_read.exe", "qt_write.exe"):
            self.assertTrue(os.access(programs / name, os.X_OK))


if __name__ == "__main__":
    main()
