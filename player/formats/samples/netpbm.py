"""Reads the 8-bit PPM and PAM pictures that the sample makers turn into other formats."""


def read(path):
    """Returns width, height, values per pixel, and the pixels row after row from the top."""
    with open(path, "rb") as file:
        data = file.read()
    if data[:2] == b"P7":
        end = data.index(b"ENDHDR\n") + len(b"ENDHDR\n")
        fields = dict(line.split()[:2] for line in data[3:end].splitlines() if b" " in line)
        width, height, depth, most = (int(fields[k]) for k in (b"WIDTH", b"HEIGHT", b"DEPTH", b"MAXVAL"))
    elif data[:2] == b"P6":
        words, end = [], 2
        while len(words) < 3:
            while data[end : end + 1].isspace():
                end += 1
            start = end
            while not data[end : end + 1].isspace():
                end += 1
            words.append(int(data[start:end]))
        width, height, most, depth = *words, 3
        end += 1
    else:
        raise SystemExit(f"{path}: neither PPM nor PAM")
    pixels = data[end : end + width * height * depth]
    if most != 255 or len(pixels) != width * height * depth:
        raise SystemExit(f"{path}: not a whole 8-bit picture")
    return width, height, depth, pixels
