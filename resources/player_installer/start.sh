#!/bin/sh
# The installer of Zantor Player: this text, a packed folder with the program that installs and its libraries, and the
# player. Start it as root; -help tells what it understands.
start=@START@
packed=@PACKED@
sum=@SUM@
self=$(readlink -f "$0")

if [ "$(tail -c "+$start" "$self" | sha256sum)" != "$sum  -" ]; then
    echo "This installer is damaged. Its download may be incomplete." >&2
    exit 1
fi
folder=
trap 'rm -rf "$folder"' EXIT
trap : HUP INT TERM # the program below hears of them, too, and decides
# Some machines let no programs run in their folder for temporary files.
for place in "${TMPDIR:-/tmp}" "$HOME"; do
    rm -rf "$folder"
    folder=$(mktemp -d "$place/zantorplayer.XXXXXX") || exit 1
    tail -c "+$start" "$self" | head -c "$packed" | tar -xz -C "$folder" || exit 1
    "$folder/installer" -testRun 2>/dev/null && break
done
# Without settings of its own the window that asks for a folder ends the program.
export XDG_DATA_DIRS="${XDG_DATA_DIRS:-/usr/local/share:/usr/share}:$folder/share"
"$folder/installer" "-bin=$self" "-binaryOffset=$((start - 1 + packed))" "$@"
exit $?
