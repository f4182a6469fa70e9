#!/usr/bin/env python3
"""Writes a PPM or PAM picture as one of the renderer's multi-channel files.

    tvimg.py IN.ppm OUT.tvimg             the colours as floats, 255 becomes 1
    tvimg.py --pack IN.pam OUT.tvimg      with compressed blocks
    tvimg.py --bytes IN.ppm OUT.tvimg     packed 8-bit colour

The picture is cut into blocks of 16 rows. Alpha, when there is any, is a channel of its own. A second layer
"inverted" holds the colours turned round, and a depth channel the number of the row.
"""
import argparse
import struct
import zlib

import netpbm

COLOR, ALPHA, INVERTED, DEPTH = 11, 12, 13, 14  # ids


def block(kind, fields=b"", payload=b""):
    return struct.pack("<II", kind, 40 + len(payload)) + fields.ljust(32, b"\0") + payload


def channel(number, data, role, name):
    return struct.pack("<IIII64s", number, data, role, 0, name)


def interleaved_bits(red, green, blue):
    word = 0
    for k in range(8):
        for place, value in enumerate((red, green, blue)):
            word |= (value >> (7 - k) & 1) << (3 * k + place)
    return word


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("--pack", action="store_true")
    parser.add_argument("--bytes", action="store_true")
    parser.add_argument("input")
    parser.add_argument("output")
    args = parser.parse_args()
    width, height, depth, pixels = netpbm.read(args.input)

    def rows(kind, number, make):
        """Blocks of 16 rows with the values that make(x, y) returns."""
        for top in range(0, height, 16):
            lines = range(top, min(height, top + 16))
            data = b"".join(make(x, y) for y in lines for x in range(width))
            place = struct.pack("<i4iII", 0, 0, top, width, len(lines), 0, 0) + struct.pack("<I", number)
            yield block(kind, place, zlib.compress(data) if args.pack else data)

    def pixel(x, y):
        at = (y * width + x) * depth
        return pixels[at : at + depth]

    channels = [channel(COLOR, 4 if args.bytes else 1, 126, b"main"), channel(INVERTED, 1, 0, b"inverted")]
    if depth == 4:
        channels.append(channel(ALPHA, 1, 125, b"alpha"))
    channels.append(channel(DEPTH, 1, 117, b"depth"))

    with open(args.output, "wb") as file:
        file.write(struct.pack("<4s16xI8x", b"PMTV", args.pack))
        file.write(block(256, struct.pack("<ii", width, height)))
        file.write(block(278, struct.pack("<I", 42)))
        file.write(block(262, struct.pack("<II", len(channels), 80), b"".join(channels)))
        file.write(block(999, payload=b"of a kind that nobody knows"))
        if args.bytes:
            file.writelines(rows(261, COLOR, lambda x, y: struct.pack("<I", interleaved_bits(*pixel(x, y)[:3]))))
        else:
            file.writelines(rows(258, COLOR, lambda x, y: struct.pack("<3f", *(v / 255 for v in pixel(x, y)[:3]))))
        file.writelines(rows(258, INVERTED, lambda x, y: struct.pack("<3f", *(1 - v / 255 for v in pixel(x, y)[:3]))))
        if depth == 4:
            file.writelines(rows(260, ALPHA, lambda x, y: struct.pack("<f", pixel(x, y)[3] / 255)))
        file.writelines(rows(260, DEPTH, lambda x, y: struct.pack("<f", y)))
        file.write(block(264, payload=struct.pack("<16fi9f", *range(16), 1, *range(9))))
        file.write(block(267, struct.pack("<II", 0, 8), struct.pack("<i", 3723400) + b"scene" + b"/project"))
        file.write(block(268, payload=b"a stamp") + block(269, payload=b"a note"))
        file.write(block(275, payload=b"version\0" b"5.1\0" b"threads\0" b"8\0"))
        file.write(block(279, payload=b"artist=me;shot=12") + block(263))


main()
