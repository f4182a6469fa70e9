#!/usr/bin/env python3
"""Makes the player's tiled movie files from PPM pictures, with cjpeg for the tiles.

    qivf.py OUT.qivf FRAME.ppm...            tiles of 480 x 288 or the picture's size
    qivf.py --tile 32x16 --fields OUT.qivf FRAME.ppm...
    qivf.py --magic MRPS --entries 31 --sound 8 OUT.qivf FRAME.ppm...

--entries sets the size of the index blocks. --sound gives frame n that many bytes of the value n. The word
"none" stands for a frame without a picture.
"""
import argparse
import struct
import subprocess

import netpbm

HEADER, INDEX, FRAME, TILE, AUDIO, TEXTS, TEXT = 1, 2, 3, 4, 5, 6, 8


def record(kind, data):
    return struct.pack("<II", kind, len(data)) + data


def text(words):
    return record(TEXT, words.encode())


def coded_tile(picture, left, right, lines, quality):
    width, _, _, pixels = picture
    rows = [pixels[(y * width + left) * 3 : (y * width + right) * 3] for y in lines]
    if not rows:
        return b""
    ppm = b"P6 %d %d 255\n" % (right - left, len(rows)) + b"".join(rows)
    return subprocess.run(["cjpeg", "-quality", str(quality), "-sample", "1x1"], input=ppm, capture_output=True, check=True).stdout


def tiles(picture, tile_width, tile_height, fields):
    """The columns and lines of each tile, in the order of the file."""
    width, height = picture[:2]
    step = 2 if fields else 1
    for top in range(0, height, tile_height * step):
        for left in range(0, width, tile_width):
            for field in range(step):
                lines = range(top + field, min(height, top + tile_height * step), step)
                yield left, min(width, left + tile_width), lines


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("--tile", default="480x288")
    parser.add_argument("--fields", action="store_true")
    parser.add_argument("--magic", default="QIVF")
    parser.add_argument("--entries", type=int, default=511)
    parser.add_argument("--quality", type=int, default=95)
    parser.add_argument("--sound", type=int, default=0)
    parser.add_argument("output")
    parser.add_argument("frames", nargs="+")
    args = parser.parse_args()

    pictures = [None if name == "none" else netpbm.read(name) for name in args.frames]
    width, height = next(p for p in pictures if p)[:2]
    tile_width, tile_height = (min(int(a), b) for a, b in zip(args.tile.split("x"), (width, height)))
    texts = record(TEXTS, text("creator=qivf.py") + text("quality=%d" % args.quality))
    index = 200 + len(texts)
    sound = (1, 48000, 16, 2) if args.sound else (0, 0, 0, 0)
    header = struct.pack("<4sIQII", args.magic.encode(), 1, index, 0, 0)
    header += struct.pack("<8I", width, height, tile_width, tile_height, args.fields, 1, args.quality, 0)
    header += struct.pack("<9I100x", *sound, 2500, 100, 1, 1, 0)

    # The blocks of the index come first, all of them, and the frames in reverse: readers must follow the offsets.
    blocks = -(-len(pictures) // args.entries)
    block_size = 16 + 16 * args.entries
    body, entries = bytearray(), [(0, 0)] * (blocks * args.entries)
    start = index + blocks * block_size
    for number in reversed(range(len(pictures))):
        picture, audio = 0, 0
        if args.sound:
            audio = start + len(body)
            body += record(AUDIO, bytes([number % 256]) * args.sound)
        if pictures[number]:
            picture = start + len(body)
            body += record(FRAME, text("source_frame=%d" % number))
            for left, right, lines in tiles(pictures[number], tile_width, tile_height, args.fields):
                body += record(TILE, coded_tile(pictures[number], left, right, lines, args.quality))
        entries[number] = (picture, audio)

    with open(args.output, "wb") as file:
        file.write(record(HEADER, header) + texts)
        for block in range(blocks):
            following = index + (block + 1) * block_size if block + 1 < blocks else 0
            own = entries[block * args.entries : (block + 1) * args.entries]
            file.write(record(INDEX, struct.pack("<Q", following) + b"".join(struct.pack("<QQ", *e) for e in own)))
        file.write(body)


main()
