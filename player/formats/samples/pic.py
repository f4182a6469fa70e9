#!/usr/bin/env python3
"""Writes a PPM (red, green, blue) or PAM (with alpha) picture as a Softimage PIC file.

    pic.py IN.ppm OUT.pic             mixed run-length packets, the three colours together
    pic.py --raw IN.pam OUT.pic       uncompressed packets
    pic.py --apart IN.pam OUT.pic     a packet for each colour
"""
import argparse
import struct

import netpbm

RED, GREEN, BLUE, ALPHA = 0x80, 0x40, 0x20, 0x10


def pack(values):
    """Mixed run-length code: runs of 2 and more equal values, literals for the rest."""
    out, literal, at = bytearray(), [], 0

    def flush():
        while literal:
            part = literal[:128]
            del literal[:128]
            out.append(len(part) - 1)
            out.extend(b"".join(part))

    while at < len(values):
        run = 1
        while at + run < len(values) and values[at + run] == values[at] and run < 65535:
            run += 1
        if run == 1:
            literal.append(values[at])
        else:
            flush()
            out += struct.pack(">BH", 128, run) if run > 128 else struct.pack("B", run + 127)
            out += values[at]
        at += run
    flush()
    return bytes(out)


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("--raw", action="store_true")
    parser.add_argument("--apart", action="store_true")
    parser.add_argument("input")
    parser.add_argument("output")
    args = parser.parse_args()

    width, height, depth, pixels = netpbm.read(args.input)
    # Each packet: its channel code, and where its bytes stand in a pixel.
    packets = [(RED, 0, 1), (GREEN, 1, 2), (BLUE, 2, 3)] if args.apart else [(RED | GREEN | BLUE, 0, 3)]
    if depth == 4:
        packets.append((ALPHA, 3, 4))

    with open(args.output, "wb") as file:
        file.write(struct.pack(">If80s4s", 0x5380F634, 3.71, b"made for a test", b"PICT"))
        file.write(struct.pack(">HHfHH", width, height, 1.0, 3, 0))
        for i, (code, _, _) in enumerate(packets):
            file.write(struct.pack("4B", i + 1 < len(packets), 8, 0 if args.raw else 2, code))
        for y in range(height):
            row = pixels[y * width * depth : (y + 1) * width * depth]
            for _, first, last in packets:
                values = [row[x + first : x + last] for x in range(0, len(row), depth)]
                file.write(b"".join(values) if args.raw else pack(values))


main()
