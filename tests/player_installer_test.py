"""The player's own installer, on a machine that has lost what the player was built with."""

import re
import subprocess

from harness import InstallerTest, main, programs

machine = r"""
mount -t tmpfs none "$1" && cd "$1" || exit 77
for part in usr etc; do
    mkdir -p old/$part new/$part work/$part
    mount --bind /$part old/$part
    mount -t overlay none -o lowerdir=old/$part,upperdir=new/$part,workdir=work/$part /$part || exit 77
done
rm /usr/lib/*/lib{Qt5,av,sw,wx_,gtk-3,OpenEXR}*.so* /usr/share/glib-2.0/schemas/* || exit 77

set -eux
"$2" -auto "-VARIABLE_DIR=$1/player"
. /etc/profile.d/zantor-installer.sh
zantorplayer "$3" "--save_frame_as=$4" --exit
desktop-file-validate /usr/share/applications/zantorplayer.desktop
grep 'Exec="'"$1"'/player/zantorplayer" %F' /usr/share/applications/zantorplayer.desktop
player/lib/uninstall -auto
[ ! -e player ]
cd new
find usr etc -type f | while read -r file; do cmp "$file" "../old/$file" || exit 1; done
"""


class PlayerInstaller(InstallerTest):
    def test_brings_what_the_player_needs_and_takes_it_away(self):
        if not (programs / "installer-licences.txt").exists():
            self.skipTest("only a release's installer brings its windows")
        build = programs.parent
        subprocess.run(["flock", build / "setup.lock", "cmake", "--build", build, "--target", "player_installer"],
                       check=True, capture_output=True)  # somebody may be building for the next tests
        frame = self.file("a.png", "convert -size 64x64 xc:red")
        saved, folder = self.folder / "b.png", self.folder / "machine"
        folder.mkdir()
        done = self.run_program(*self.mounting(), "bash", "-c", machine, "bash", folder,
                                build / "install-zantorplayer", frame, saved, seconds=300, ZANTOR_REGISTRY="")
        if done.returncode == 77:
            self.skipTest("no folders of one's own here")
        self.assertEqual(done.returncode, 0, done.stdout + done.stderr)
        self.assertEqual(subprocess.run(["compare", "-metric", "AE", frame, saved, "null:"]).returncode, 0)

    def test_desktops_open_files_with_what_cmake_installs(self):
        build, own, system = programs.parent, self.folder / "own folder", self.folder / "system"
        subprocess.run(["flock", build / "setup.lock", "cmake", "--install", build, "--prefix", own],
                       check=True, capture_output=True)
        (system / "applications").mkdir(parents=True)
        (system / "applications/viewer.desktop").write_text(
            "[Desktop Entry]\nType=Application\nName=Viewer\nExec=true %F\nMimeType=image/png;\n")
        subprocess.run(["update-desktop-database", system / "applications"], check=True)

        def gio(*words):
            return self.run_program("gio", *words, XDG_DATA_HOME=own / "share", XDG_DATA_DIRS=f"{system}:/usr/share").stdout

        # What a double click starts comes first.
        for name, programs_for_it in (("a.zplcomp", "zantorplayer"), ("a.dpx", "zantorplayer"),
                                      ("a.png", "viewer zantorplayer")):
            (self.folder / name).write_text("empty files have no type")
            file_type = gio("info", "-a", "standard::content-type", name).split()[-1]
            known = dict.fromkeys(re.findall(r"(viewer|zantorplayer)\.desktop", gio("mime", file_type)))
            self.assertEqual(" ".join(known), programs_for_it, file_type)
        self.assertEqual(self.run_program(own / "bin/zantorplayer", "--exit").returncode, 0)


if __name__ == "__main__":
    main()
