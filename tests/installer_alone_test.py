"""Installers on machines that have nothing that was there when they were packed."""

import os
import re
import subprocess
import time

from harness import InstallerWindowTest, Window, main, programs, wait_for

samples = programs.parent / "sample_products"

# A machine that has the C library's own files and nothing else: not even a shell.
bare = r"""
PATH+=:/usr/sbin
mount -t tmpfs none "$1" && cd "$1" && mkdir dev proc tmp || exit 77
mount --rbind /dev dev && mount --rbind /proc proc || exit 77
cp -L --parents /lib64/ld-linux-x86-64.so.2 /lib/x86_64-linux-gnu/lib{c,m,dl,pthread,resolv,rt,gcc_s}.so.? .
run() { chroot . "$@" || { echo "$* ended with $?" >&2; exit 1; }; }
remove() { run "/opt/$1/installer" -auto "-uninstall=/opt/$1/install.log" "-uninstallApp=$2"; }
for name in a a-next b; do
    cp --remove-destination "$2/$name" packed # new kernels keep the old one busy for some milliseconds
    run /packed -help >help && run /packed -auto
done
DISPLAY=:0 chroot . /packed </dev/null 2>&1 | grep 'No window can be shown, as GTK 3' >/dev/null || exit
[[ $(<help) = *-auto* ]] || exit
remove sample-product-a "Sample Product A"
remove sample-product-b "Sample Product B"
[ ! -e opt ] && find tmp
"""

# One that has lost what the installer brings, unless it came with the toolkit.
without_brought = r"""
mount -t tmpfs none "$1" && cd "$1" && mkdir old new work && mount --bind /usr old || exit 77
mount -t overlay none -o lowerdir=old,upperdir=new,workdir=work /usr || exit 77
of_toolkit=$(ldd /usr/lib/x86_64-linux-gnu/libgtk-3.so.0)
for name in $(tar -tf "$2"); do
    [[ $of_toolkit = *$name* ]] || rm -f /usr/lib/x86_64-linux-gnu/"$name"*
done
cd /
exec "${@:3}"
"""


class Alone(InstallerWindowTest):
    def setUp(self):
        super().setUp()
        if not (programs.parent / "installer_windows.tar").exists():
            self.skipTest("only the release brings what it needs")
        (self.folder / "machine").mkdir()

    def start_without(self, *words):
        """Starts an installer where only the toolkit is."""
        command = [*self.mounting(), "bash", "-c", without_brought, "bash", self.folder / "machine",
                   programs.parent / "installer_windows.tar", *words]
        return self.start_program(*command, GDK_DPI_SCALE="0.794")

    def test_needs_the_c_library_alone(self):
        oldest = 34 if os.confstr("CS_GNU_LIBC_VERSION") < "glibc 2.38" else 38  # as the README says
        for name in "installer", "pack_installer":
            needed = subprocess.run(["objdump", "-p", programs / name], capture_output=True, text=True, check=True).stdout
            libraries = set(re.findall(r"NEEDED +(\S+)", needed))
            self.assertLessEqual(libraries, {"ld-linux-x86-64.so.2", "libc.so.6", "libm.so.6", "libgcc_s.so.1"}, name)
            newest = max(int(version) for version in re.findall(r"GLIBC_2\.(\d+)", needed))
            self.assertLessEqual(newest, oldest, name)

    def test_on_the_console(self):
        done = self.run_program(*self.mounting(), "bash", "-c", bare, "bash", self.folder / "machine", samples,
                                HOME="/root", TMPDIR="/tmp", ZANTOR_REGISTRY="")
        if done.returncode == 77:
            self.skipTest("no folders of one's own here")
        self.assertEqual((done.returncode, done.stderr), (0, ""))
        self.assertEqual(done.stdout.splitlines()[-1], "tmp", "something stays there")

    def test_with_its_window(self):
        place = self.folder / "b"
        for _ in range(2):  # the second one is an update
            installer = self.start_without(samples / "b", f"-VARIABLE_DIR={place}")
            self.assertEqual(installer.press_until_end(installer.window("Sample Product B"), "Return"), 0, installer.output())
            self.assertTrue((place / "product-b").exists())
        installer = self.start_without(place / "installer", f"-uninstall={place}/install.log", "-uninstallApp=Sample Product B")
        def window_of_copy():
            return self.screen.tool("xdotool search --onlyvisible --name 'Sample Product B'")
        window = Window(self.screen, wait_for(window_of_copy, "window").split()[0])
        self.assertEqual(installer.press_until_end(window, "Return"), 0, installer.output())
        self.assertFalse(place.exists())

    def test_window_needs_no_folder_for_temporary_files(self):
        full = 'mount -t tmpfs -o noexec,size=4k none "$TMPDIR" && cat /dev/zero 2>/dev/null >"$TMPDIR/full"; exec "$@"'
        self.start_program(*self.mounting(), "bash", "-c", full, "bash", samples / "b").window("Sample Product B")
        for milliseconds in 20, 50, 100, 200, 400, 800:
            installer = self.start_installer(installer=samples / "b")
            time.sleep(milliseconds / 1000)
            installer.end()
            self.assertEqual(os.listdir(self.folder / "temporary"), [], f"killed after {milliseconds} ms")


if __name__ == "__main__":
    main()
