"""Starts the built programs as a user would, and looks at what they do.

Every file tests/NAME_test.py is one test for ctest (`./check -R tests.NAME`); while you work on it,
`python3 tests/NAME_test.py [Class.test_name]` does the same with the programs in build/bin.

    from harness import PlayerTest, main

    class Export(PlayerTest):
        def test_writes_what_it_is_told_to(self):
            frame = self.file("a.png", "convert -size 64x64 xc:red")   # made by a public tool
            done = self.run_player(frame, "--exit")                    # no display, waits for the end
            self.assertEqual((done.returncode, done.stderr), (0, ""))

    class Window(PlayerTest):
        def test_close(self):
            player = self.start_player("--transient")                  # on a screen, goes on running
            window = player.window()                                   # waits until it is shown
            window.key("ctrl+o")
            window.click(100, 200)
            self.assertEqual(window.picture().pixel(100, 200), (48, 48, 48))
            window.close()
            self.assertEqual(player.wait(), 0)

Each test has a folder of its own (self.folder) that is the programs' home folder and their current one, so that
nobody's settings are read or changed. Windows live on a screen of this test file's own: 1920 x 1080 at 96 dpi unless
the class says otherwise, with a window manager. When a test fails, a picture of that screen is left in build/failed/.
"""

import atexit
import os
import re
import shlex
import shutil
import signal
import subprocess
import sys
import tempfile
import time
import unittest
from pathlib import Path

source = Path(__file__).resolve().parent.parent
programs = Path(os.environ.get("ZANTOR_PROGRAMS", source / "build/bin"))

# Whatever is started here sees nothing of the desktop that the tests are started from, and no fonts but ours. Unit tests
# have tests/main.cpp for that.
kept = {name: value for name, value in os.environ.items()
        if re.fullmatch("PATH|HOME|TMPDIR|SEQUENCES|ZANTOR_(ALONE|PROGRAMS)|.+SAN_OPTIONS", name)}
os.environ.clear()
os.environ.update(kept, LANG="C.UTF-8", FONTCONFIG_FILE=str(source / "tests/fonts.conf"),
                  DBUS_SESSION_BUS_ADDRESS="disabled:")  # windows would start one that stays
os.umask(0o022)  # some tests run programs as other users


def main():
    """Runs the file's tests in a network of their own: whoever else runs a player on this machine gets none of our
    words, and we get none of theirs."""
    signal.signal(signal.SIGINT, signal.default_int_handler)  # a shell's background jobs and their programs ignore it
    as_oneself = ["--map-current-user", "--keep-caps"] if os.geteuid() else []  # it would leave root no other users
    alone = ["unshare", *as_oneself, "--net", "sh", "-c",
             'ip link set lo up && exec setpriv --ambient-caps=-all "$@"', "sh"]
    if "ZANTOR_ALONE" not in os.environ and subprocess.run([*alone, "true"], capture_output=True).returncode == 0:
        os.environ["ZANTOR_ALONE"] = "1"
        os.execvp(alone[0], [*alone, sys.executable, *sys.argv])
    unittest.main()


def wait_for(condition, what, seconds=30):
    """Asks until condition() gives something true, and returns that."""
    end = time.monotonic() + seconds
    while time.monotonic() < end:
        if result := condition():
            return result
        time.sleep(0.02)
    raise AssertionError(f"no {what} within {seconds} s")


class Screen:
    """An X server with a window manager, ended with this process however that ends."""

    # It only knows of the mouse in title bars. If it looked at each press before the program gets it, as it usually does,
    # that would hold up the pointer. When it was late then, the display handed on no moves but the last, and had the button
    # released wherever the pointer was by then.
    window_manager = """<openbox_config xmlns="http://openbox.org/3.4/rc"><mouse><context name="Titlebar">
        <mousebind button="Left" action="DoubleClick"><action name="ToggleMaximize"/></mousebind>
      </context></mouse></openbox_config>"""

    def __init__(self, size, dpi, depth):
        number, report = os.pipe()
        self.home = tempfile.TemporaryDirectory(prefix="zantor-screen-")
        settings = Path(self.home.name, "openbox.xml")
        settings.write_text(self.window_manager)
        # Its process number is its name: in networks of their own all servers would take :0, and with it the same
        # socket and keymap files.
        self.processes = [self._start("sh", "-c", 'exec Xvfb ":$$" "$@"', "sh", "-displayfd", str(report), "-screen", "0",
                                      f"{size}x{depth}", "-dpi", str(dpi), "-nolisten", "tcp", "-noreset", pass_fds=[report])]
        os.close(report)
        with os.fdopen(number) as pipe:
            self.name = ":" + pipe.readline().strip()
        assert self.name != ":", "Xvfb didn't start"
        self.processes.append(self._start("openbox", "--sm-disable", "--config-file", str(settings),
                                          env=self.environment()))
        wait_for(lambda: "window id" in self.tool("xprop -root _NET_SUPPORTING_WM_CHECK"), "window manager")
        # At a screen's first key the window manager lets go of its own keys and takes them anew. An Alt+F4 that
        # comes in between would be lost.
        self.tool("xdotool key Shift_L")
        atexit.register(self.end)

    def _start(self, *command, **options):
        return subprocess.Popen(["setpriv", "--pdeathsig", "TERM", *command], stdin=subprocess.DEVNULL,
                                stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL, **options)

    def environment(self):
        return {**os.environ, "DISPLAY": self.name, "HOME": self.home.name}

    def tool(self, command):
        """Runs one of the X tools and returns what it prints."""
        return subprocess.run(shlex.split(command), env=self.environment(), text=True, stdout=subprocess.PIPE,
                              stderr=subprocess.DEVNULL, timeout=60).stdout.strip()

    def end(self):
        for process in reversed(self.processes):
            process.terminate()
            process.wait()
        self.home.cleanup()


class Picture:
    """What a window shows."""

    def __init__(self, ppm):
        header = re.match(rb"P6\s+(\d+)\s+(\d+)\s+255\s", ppm)
        self.width, self.height = int(header[1]), int(header[2])
        self.ppm, self.rgb = ppm, ppm[header.end():]

    def pixel(self, x, y):
        at = (y * self.width + x) * 3
        return tuple(self.rgb[at:at + 3])

    def save(self, path):
        Path(path).parent.mkdir(parents=True, exist_ok=True)
        subprocess.run(["convert", "ppm:-", str(path)], input=self.ppm, check=True)


class Window:
    def __init__(self, screen, number):
        self.screen, self.number = screen, number

    def tool(self, command):
        return self.screen.tool(command.replace("WINDOW", self.number))

    @property
    def title(self):
        # Not trimmed: xprop shows the text between quotes.
        return re.search(r'= "(.*)"$', self.tool("xprop -id WINDOW _NET_WM_NAME"))[1]

    @property
    def size(self):
        words = self.tool("xdotool getwindowgeometry --shell WINDOW")
        return tuple(int(re.search(f"{name}=(\\d+)", words)[1]) for name in ("WIDTH", "HEIGHT"))

    def key(self, *keys):
        """Keys such as "a", "ctrl+z" or "F5", pressed while the window has the focus."""
        self.tool("xdotool windowactivate --sync WINDOW key --clearmodifiers " + " ".join(keys))

    def move(self, x, y):
        self.tool(f"xdotool mousemove --window WINDOW {x} {y}")

    def click(self, x, y, button=1):
        self.tool(f"xdotool mousemove --window WINDOW {x} {y} click {button}")

    def drag(self, start, end, button=1):
        middle = [(a + b) // 2 for a, b in zip(start, end)]
        moves = " ".join("mousemove --window WINDOW {} {}".format(*at) for at in (middle, end))
        self.tool("xdotool mousemove --window WINDOW {} {} ".format(*start) +
                  f"mousedown {button} {moves} mouseup {button}")

    def picture(self):
        return Picture(subprocess.run(["import", "-window", self.number, "-depth", "8", "ppm:-"], check=True,
                                      env=self.screen.environment(), stdout=subprocess.PIPE, timeout=60).stdout)

    def close(self):
        """Asks the window to close, as its title bar's button does."""
        self.key("alt+F4")


class Program:
    """A program on the screen. Its output so far is in .output()."""

    def __init__(self, screen, command, folder, environment):
        self.screen, self.log = screen, tempfile.TemporaryFile()
        self.process = subprocess.Popen(command, cwd=folder, env=environment, stdin=subprocess.DEVNULL,
                                        stdout=self.log, stderr=subprocess.STDOUT)

    def output(self):
        # It writes where our file is at: a seek would have it write over what it has said.
        return os.pread(self.log.fileno(), os.fstat(self.log.fileno()).st_size, 0).decode()

    def window(self, title=""):
        """The program's window whose title matches the pattern."""
        def find():
            assert self.process.poll() is None, f"ended with {self.process.returncode}: {self.output()}"
            found = self.screen.tool(f"xdotool search --all --onlyvisible --pid {self.process.pid} --name '{title}'")
            return found.split()
        return Window(self.screen, wait_for(find, f"window '{title}'")[0])

    def wait(self, seconds=30):
        """The exit status, once the program has ended."""
        return self.process.wait(seconds)

    def press_until_end(self, window, key):
        """For the key that closes the last page, whenever that comes. Returns the exit status."""
        def has_ended():
            if self.process.poll() is None:
                window.key(key)
            return self.process.poll() is not None
        wait_for(has_ended, "end")
        return self.process.returncode

    def end(self):
        if self.process.poll() is None:
            self.process.kill()
            self.process.wait()
        self.log.close()


class ProgramTest(unittest.TestCase):
    """What tests of both programs need."""

    def setUp(self):
        self.folder = Path(tempfile.mkdtemp(prefix="zantor-test-"))
        self.addCleanup(shutil.rmtree, self.folder, ignore_errors=True)

    def environment(self, **more):
        return {**os.environ, "HOME": str(self.folder), "XDG_RUNTIME_DIR": str(self.folder), **more}

    def file(self, name, command):
        """Makes a file with a tool that takes its name as the last word, and returns its path."""
        path = self.folder / name
        subprocess.run([*shlex.split(command), str(path)], check=True)
        return str(path)

    def run_program(self, *command, seconds=60, **environment):
        """Runs a program without a display to its end: .returncode, .stdout and .stderr. Line ends stay."""
        done = subprocess.run(command, cwd=self.folder, timeout=seconds, env=self.environment(**environment),
                              stdin=subprocess.DEVNULL, capture_output=True)
        done.stdout, done.stderr = done.stdout.decode(), done.stderr.decode()
        return done


class InstallerTest(ProgramTest):
    """Installers run as root, or as somebody whom the files take for root. Their registry and their temporary files
    are in the test's folder."""

    as_root = [] if os.geteuid() == 0 else ["unshare", "--map-root-user"]

    def environment(self, **more):
        temporary = self.folder / "temporary"
        temporary.mkdir(exist_ok=True)
        return super().environment(**{"TMPDIR": str(temporary), "ZANTOR_REGISTRY": str(self.folder / "registry"), **more})

    def mounting(self):
        """The beginning of a command that mounts folders for itself alone. Skips the test where that isn't allowed."""
        words = ["unshare", *self.as_root[1:], "--mount"]
        if subprocess.run([*words, "true"], capture_output=True).returncode != 0:
            self.skipTest("no mounts of one's own here")
        return words

    def run_installer(self, *words, installer=programs / "installer", **environment):
        return self.run_program(*self.as_root, installer, *words, **environment)


class ScreenTest(ProgramTest):
    """Tests that look at windows."""

    screens = {}  # one of each kind for the whole file, made when a test first needs it
    screen_size, dpi, depth = "1920x1080", 96, 24  # for tests that need another one

    def run(self, result=None):
        self.result = result
        super().run(result)

    def setUp(self):
        super().setUp()
        self.faults = self._faults()

    def start_program(self, *command, **environment):
        """Starts a program on the screen; the test's end ends it."""
        kind = self.screen_size, self.dpi, self.depth
        if kind not in self.screens:
            self.screens[kind] = Screen(*kind)
        self.screen = self.screens[kind]
        program = Program(self.screen, command, self.folder, self.environment(DISPLAY=self.screen.name, **environment))
        self.addCleanup(program.end)
        self.addCleanup(self._keep_picture_of_failure)
        return program

    def _faults(self):
        return len(self.result.failures) + len(self.result.errors)

    def _keep_picture_of_failure(self):
        if self._faults() > self.faults:
            self.faults = self._faults()  # what is left once this program has ended would replace it
            path = programs.parent / "failed" / f"{self.id()}.png"
            Window(self.screen, "root").picture().save(path)
            print(f"The screen when {self.id()} failed: {path}", flush=True)


class InstallerWindowTest(InstallerTest, ScreenTest):
    """Installers in a window, at the scale of their descriptions."""

    def setUp(self):
        super().setUp()
        settings = self.folder / ".config/gtk-3.0/settings.ini"  # counts more than the machine's in /etc
        settings.parent.mkdir(parents=True)
        settings.write_text("[Settings]\ngtk-font-name=Sans 10\n"
                            "gtk-theme-name=Adwaita\ngtk-application-prefer-dark-theme=0\n")

    def start_installer(self, *words, installer=programs / "installer", **environment):
        return self.start_program(*self.as_root, installer, *words, **{"GDK_DPI_SCALE": "0.794", **environment})

    def pack(self, dialogs, settings="", values=None, **files):
        """The installer of a product with these dialogs and values of variables. Files of the test's folder "description"
        come with it, and go to "product"."""
        description, content = self.folder / "description", self.folder / "files"
        for folder in (description, content):
            folder.mkdir(exist_ok=True)
        for name, text in files.items():
            (content / name).write_text(text)
        sets = "".join(f'<FN Dest="[DIR]">{name}</FN>' for name in files)
        values = "".join(f'<Value Name="{name}" DataType="value">{value}</Value>'
                         for name, value in {"DIR": self.folder / "product", **(values or {})}.items())
        (description / "install.xml").write_text(f"""<ZantorGroupInstallation>
          <ProductDesc><Fullname>P</Fullname><Title>P</Title>
            <MajorVersion>1</MajorVersion><MinorVersion>0</MinorVersion></ProductDesc>
          <Installation><Uninstall><InstallLogFile>[DIR]/log</InstallLogFile>
            <InstallBackupFile>[DIR]/backup</InstallBackupFile></Uninstall></Installation>
          <DefValues>{values}</DefValues>
          <FileSet Name="all">{sets}<FN Dest="[DIR]" Condition="0">install.xml</FN></FileSet>
          {settings}<Dialogs>{dialogs}</Dialogs>
        </ZantorGroupInstallation>""")
        packed = self.folder / "packed"
        done = self.run_program(programs / "pack_installer", description, content, packed)
        self.assertEqual(done.returncode, 0, done.stderr)
        return packed

    def expect(self, window, **pixels):
        """Waits until the window has these colours at its points, named x_Y."""
        points = {tuple(map(int, name[1:].split("_"))): colour for name, colour in pixels.items()}
        shown = {}
        def is_shown():
            picture = window.picture()
            shown.update({point: picture.pixel(*point) for point in points})
            return shown == points
        try:
            wait_for(is_shown, "colours")
        except AssertionError:
            self.assertEqual(shown, points)


class PlayerTest(ScreenTest):
    def run_player(self, *words, **environment):
        """Runs the player without a display to its end."""
        return self.run_program(programs / "zantorplayer", *words, **environment)

    def start_player(self, *words, tracer=(), **environment):
        """Starts the player on the screen; the test's end ends it. A tracer is a command that runs it."""
        # It draws with OpenGL, as on people's desktops. One thread is enough for that, and leaves the others to other tests.
        opengl = {"LIBGL_ALWAYS_SOFTWARE": "1", "LP_NUM_THREADS": "1"}
        return self.start_program(*tracer, programs / "zantorplayer", *words, **{**opengl, **environment})


class ViewTest(PlayerTest):
    """A player on the screen. Places are those of its view, which has 1360 x 920 at 96 dpi below the menu bar."""

    def start(self, *words, **environment):
        self.top = 6 + 14 * self.dpi // 96  # the menu bar's height
        size = f"{1360 * self.dpi // 96},{920 * self.dpi // 96 + self.top}"
        self.player = self.start_player("--transient", f"--window_size={size}", *words, **environment)
        self.window = self.player.window()

    def tell(self, *words):
        self.run_player("--attach", *words)

    def value(self, *fields):
        """What the running player prints for the fields, with blanks between them."""
        known = len(self.player.output())
        self.tell("--print=" + " ".join(f"%{{{field}}}" for field in fields))
        return wait_for(lambda: self.player.output()[known:], f"answer for {fields}").strip()

    def expect(self, value, *fields):
        wait_for(lambda: self.value(*fields) == value, f"{value} for {fields}, but {self.value(*fields)},", seconds=10)

    def place(self, at):
        return at[0], at[1] + self.top

    def click(self, at, button=1):
        self.window.click(*self.place(at), button)

    def double_click(self, at):
        self.window.tool("xdotool mousemove --window WINDOW {} {} click --repeat 2 --delay 50 1".format(*self.place(at)))

    def drag(self, start, end, button=1):
        self.window.drag(self.place(start), self.place(end), button)

    def type(self, at, text):
        """Into a field that a double click opens."""
        self.double_click(at)
        self.window.tool(f"xdotool type --window WINDOW -- '{text}'")
        self.window.key("Return")

    def area(self, left, top, right, bottom):
        """The colours of a part of the view, row by row."""
        picture = self.window.picture()
        return [picture.pixel(x, y + self.top) for y in range(top, bottom) for x in range(left, right)]
