"""Pictures go through the player unharmed: in from one file, out to another."""

import subprocess
from struct import pack, unpack

from harness import PlayerTest, main, programs


class Formats(PlayerTest):
    def convert(self, picture, target):
        """Opens the picture, saves its frame, and returns the new file's bytes."""
        done = self.run_player(str(picture), "--still_image", f"--save_frame_as={target}", "--exit")
        self.assertEqual((done.returncode, done.stderr), (0, ""))
        return (self.folder / target).read_bytes()

    def test_every_value_of_eight_bits(self):
        values = bytes(value for y in range(256) for x in range(256) for value in (x, y, x ^ y))
        picture = self.folder / "all.ppm"
        picture.write_bytes(b"P6 256 256 255\n" + values)
        png = self.file("all.png", f"convert {picture} -alpha on -channel A -fx i/255")
        for target in ("out.png", "out.tga", "out.psd", "out.sgi", "out.bmp"):
            self.convert(png, target)
            read = subprocess.run(["convert", target, "-alpha", "off", "-depth", "8", "rgb:-"], cwd=self.folder,
                                  capture_output=True, check=True)
            self.assertTrue(read.stdout == values, target)

    def test_every_code_of_a_film_scan(self):
        pixels = [code << 22 | code << 12 | code << 2 for code in range(1024)]
        header = bytearray(2048)
        header[0:12] = b"SDPX" + pack(">I4s", 2048, b"V1.0")
        header[768:780] = pack(">HHII", 0, 1, 1024, 1)
        header[800:812] = pack(">BBBBHHI", 50, 2, 2, 10, 1, 0, 2048)  # RGB, printing density, filled to 32 bits
        (self.folder / "0.dpx").write_bytes(header + pack(">1024I", *pixels))

        words = [word for i in range(10) for word in (f"{i}.dpx", "--still_image", f"--save_frame_as={i + 1}.dpx")]
        self.assertEqual(self.run_player(*words, "--exit").returncode, 0)
        saved = (self.folder / "10.dpx").read_bytes()
        self.assertEqual((len(saved), saved[:4]), (6144, b"XPDS"))
        self.assertEqual(list(unpack("<1024I", saved[2048:])), pixels)

    def test_raw_video_frames_tell_their_size_by_their_length(self):
        (self.folder / "a.yuv").write_bytes(b"\x80\x7e" * 414720)
        (self.folder / "b.yuv").write_bytes(b"\x80\x7e" * 414720 + b"\0")
        done = self.run_player("a.yuv", "--print=%{1:width}x%{1:height}", "b.yuv", "--exit")
        self.assertEqual(done.stdout, "720x576\n")
        self.assertIn("Unrecognized YUV resolution or format", done.stderr)

    def test_half_written_frames_are_told(self):
        self.file("a.png", "convert -size 64x48 gradient: -colorspace sRGB -type truecolor -depth 8")
        for kind in ("bmp", "dpx", "jpg", "psd", "sgi", "tga"):
            self.convert("a.png", f"a.{kind}")
            whole = (self.folder / f"a.{kind}").read_bytes()
            (self.folder / f"b.{kind}").write_bytes(whole[:len(whole) * 2 // 3])
            for name, status in ((f"a.{kind}", 0), (f"b.{kind}", 1)):
                for word in ("--save_frame_as=o.png", "--save_layer_as=o.png", "--save_mask_as_image=o.png"):
                    done = self.run_player(name, "--still_image", word, "--exit")
                    self.assertEqual((done.returncode, name in done.stderr), (status, status == 1), (name, word, done))

    def test_frames_that_are_written_anew_while_they_are_read_are_told(self):
        self.file("a.png", "convert -size 256x192 xc: +noise Random -depth 8")
        self.file("a.dds", f"convert {self.folder}/a.png -define dds:compression=none")
        for kind in ("bmp", "dds", "dpx", "exr", "psd", "tga", "tif"):  # others are read in one piece
            name = f"a.{kind}"
            if not (self.folder / name).exists():
                self.convert("a.png", name)
            # The file ends behind the first piece that is read of it, though it was longer when it was opened.
            done = self.run_program("strace", "-f", "-qqq", "-o", "/dev/null", "-P", self.folder / name,
                                    "-e", "inject=pread64:retval=0:when=2+", programs / "zantorplayer", name,
                                    "--still_image", "--save_frame_as=o.png", "--exit")
            self.assertEqual((done.returncode, name in done.stderr), (1, True), (name, done))

    def test_a_full_disk_is_an_error(self):
        noise = self.file("noise.png", "convert -size 512x512 xc: +noise Random -depth 8")
        targets = [f"n.{kind}" for kind in ("bmp", "cin", "dpx", "exr", "jpg", "png", "psd", "sgi", "tga", "tif")]
        done = subprocess.run(["bash", "-c", 'ulimit -f 8; exec "$@"', "", programs / "zantorplayer", noise,
                               "--still_image", *(f"--save_frame_as={target}" for target in targets), "--exit"],
                              cwd=self.folder, env=self.environment(), capture_output=True, text=True)
        self.assertEqual(done.returncode, 1)
        self.assertEqual([line.split('"')[1] for line in done.stderr.splitlines()], targets)
        self.assertEqual([path.name for path in self.folder.iterdir() if path.is_file()], ["noise.png"])


if __name__ == "__main__":
    main()
