#!/usr/bin/env python3
"""Walks through one of the player's tiled movie files and prints what it holds, one line for each thing.

    qivf_index.py MOVIE.qivf                     the header, the texts, the index blocks and the frames
    qivf_index.py MOVIE.qivf --frame 3 OUT.ppm   writes a picture, decoded by djpeg

It fails when a byte of the file belongs to no record, or an offset leads to the wrong one.
"""
import struct
import subprocess
import sys

HEADER, INDEX, FRAME, TILE, AUDIO, TEXTS = range(1, 7)


class Movie:
    def __init__(self, path):
        with open(path, "rb") as file:
            self.data = file.read()
        self.records, at = {}, 0  # offset: kind, payload, offset of the next
        while at < len(self.data):
            kind, length = struct.unpack_from("<II", self.data, at)
            end = at + 8 + length
            assert HEADER <= kind <= TEXTS and end <= len(self.data), f"no whole record at {at}"
            self.records[at] = kind, self.data[at + 8 : end], end
            at = end
        fields = struct.unpack_from("<4sIQ17I", self.payload(0, HEADER))
        (self.magic, _, self.index, self.stored_frames, _, self.width, self.height) = fields[:7]
        self.tile_width, self.tile_height, self.fields, _, self.quality, self.entropy = fields[7:13]
        self.sound, self.rate = fields[13:17], fields[17:19]
        self.blocks, at = [], self.index
        while at:
            block = self.payload(at, INDEX)
            (at,) = struct.unpack_from("<Q", block)
            self.blocks.append(list(struct.iter_unpack("<QQ", block[8:])))
        self.entries = [entry for block in self.blocks for entry in block]
        while self.entries and self.entries[-1] == (0, 0):
            self.entries.pop()

    def payload(self, offset, kind):
        assert self.records[offset][0] == kind, f"record of kind {self.records[offset][0]} at {offset}, not {kind}"
        return self.records[offset][1]

    def tiles(self, offset):
        at = self.records[offset][2]
        while at in self.records and self.records[at][0] == TILE:
            yield self.records[at][1]
            at = self.records[at][2]

    def picture(self, number):
        """The pixels, tile by tile."""
        rows = [bytearray(self.width * 3) for _ in range(self.height)]
        tiles = self.tiles(self.entries[number][0])
        step = 1 + self.fields
        for top in range(0, self.height, self.tile_height * step):
            for left in range(0, self.width, self.tile_width):
                for field in range(step):
                    stream = next(tiles)
                    lines = rows[top + field : top + self.tile_height * step : step]
                    if not lines:
                        continue
                    ppm = subprocess.run(["djpeg", "-ppm"], input=stream, capture_output=True, check=True).stdout
                    size = min(self.tile_width, self.width - left) * 3
                    pixels = ppm[-size * len(lines) :]
                    for i, line in enumerate(lines):
                        line[left * 3 : left * 3 + size] = pixels[i * size : (i + 1) * size]
        return b"P6\n%d %d\n255\n" % (self.width, self.height) + b"".join(rows)


def parts(data):
    while data:
        kind, length = struct.unpack_from("<II", data)
        part, data = data[8 : 8 + length], data[8 + length :]
        yield "timecode %08x %08x %d/%d" % struct.unpack("<4I", part) if kind == 7 else part.decode()


def main():
    movie = Movie(sys.argv[1])
    if sys.argv[2:3] == ["--frame"]:
        with open(sys.argv[4], "wb") as out:
            out.write(movie.picture(int(sys.argv[3])))
        return
    print(f"{movie.magic.decode()} {movie.width}x{movie.height} tiles {movie.tile_width}x{movie.tile_height}")
    print("sound", *movie.sound, "rate", *movie.rate, "frames", movie.stored_frames)
    print("texts", *parts(movie.payload(movie.records[0][2], TEXTS)))
    for block in movie.blocks:
        print("block", len(block), "used", sum(entry != (0, 0) for entry in block))
    for number, (picture, sound) in enumerate(movie.entries):
        print("frame", number, "tiles", len(list(movie.tiles(picture))) if picture else 0, "sound",
              len(movie.payload(sound, AUDIO)) if sound else 0, *(parts(movie.payload(picture, FRAME)) if picture else ()))


main()
