"""Three products that share files, settings, a menu entry and lines come, change and go in any order: what is installed works
at each step, and in the end the machine is as it was.

The sequences follow from their numbers. SEQUENCES=100-300 tries others than the usual ones."""

import ctypes
import fcntl
import os
import random
import re
import shutil
import struct
import subprocess
from concurrent.futures import ThreadPoolExecutor
from contextlib import contextmanager

from harness import main
from product import ProductTest, removed, success

failed = "The automatic installer has encountered an ERROR!\n"
waiting = re.compile(r"\[.* Information\]\n.* for up to a minute\.\n")  # for others, while a machine is busy
lines = {"A": ["enable plugins"], "B": ["enable plugins", "plugin B"], "C": ["enable plugins", "plugin B", "plugin C"]}


class ProductSequences(ProductTest):
    temporary = "temporary"

    def product(self, name, version, replaces, fails=False, dies=False, new_name=""):
        """With `replaces` the older version goes first; else the new files are put over the old ones. Second versions
        know the folder that all share by another name."""
        shared, text = (self.folder / "link" if version == 2 else self.target) / "studio", f"of {name}{version}"
        files = {"theme": f"theme {text}", "common": f"common {text}", "own": text, f"only{version}": "",
                 "skin.ini": f"[Skin]\nlook={'new' * version}\n", "lines": "\n".join(["1", "# plugins", str(len(lines[name])), *lines[name]])}
        sets = "".join(f"<FN Dest='{shared}' BackupExisting='1'>{file}</FN>" for file in ("theme", "skin.ini"))
        sets += f"<FN Dest='{shared}'>common</FN>"
        sets += "".join(f"<FN Dest='[DIR]'>{file}</FN>" for file in ("own", "lines", f"only{version}"))
        if fails:
            files["folder"] = ""
            sets += f"<FN Dest='{self.target}'>folder</FN>"  # there is one
        value = "<AddValue Place='HKEY_LOCAL_MACHINE' Path='Software/Studio' Value="
        self.pack(
            sets, files, name=new_name or name, last="<UnregisterApplication Special='AutoNext'/>",
            values="<Value Name='ERROR' DataType='value' Flags='temporary'>0</Value>",
            product=f"<LegacyApplication>{name}</LegacyApplication>" * bool(new_name) + f"<MajorVersion>{version}</MajorVersion><MinorVersion>0</MinorVersion>",
            after="""<RevertInstallation Special='AutoNext' Condition="'[ERROR]'=='1'"/>
              <RegisterApplication Special='AutoNext' Condition="'[ERROR]'!='1'"/>""",
            changes=f"""<InstallerControlVariables>{"<ShouldUninstall>SHOULD</ShouldUninstall>" * replaces}<InstallError>ERROR</InstallError></InstallerControlVariables>
              <Environment><Append VarName='PATH' IsPath='1'>{self.target}/studio</Append><Replace VarName='STUDIO'>{text}</Replace></Environment>
              <IniFiles><Add FileName='{shared}/host.ini' Section='Studio' Key='Home'>{text}</Add>
                <Add FileName='{shared}/host.ini' Section='Studio' Key='{name}'>{text}</Add>
                <Add FileName='{shared}/skin.ini' Section='Skin' Key='{name}'>{text}</Add></IniFiles>
              <ModifyFiles><File Path='{shared}/host.conf' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>
              <Shortcuts><Add Type='File' Dest='{self.target}/menu' Target='[DIR]/own'>Studio.desktop</Add></Shortcuts>
              <AdditionalInstall><Registry>{value}'Home'>{text}</AddValue>{value}'{name}'>{text}</AddValue></Registry>{"<RunProgram Wait='1' Arguments='-c &quot;kill -9 $PPID&quot;'>/bin/sh</RunProgram>" * dies}</AdditionalInstall>""",
        ).rename(self.installer(name, version, replaces))

    def mount(self, *words):
        """For this process alone."""
        if os.geteuid() or ctypes.CDLL(None).unshare(0x20000):  # CLONE_NEWNS
            self.skipTest("no mounts of one's own here")
        # In a changed root this fails, as that is no mount point: then it's for whoever has made it.
        subprocess.run(["mount", "--make-rprivate", "/"], stderr=subprocess.DEVNULL)
        subprocess.run(["mount", *words], check=True)

    @contextmanager
    def small_disk(self):
        """For the products alone, as long as this lasts."""
        self.mount("-t", "tmpfs", "-o", "size=100m", "tmpfs", self.target)
        try:
            yield
        finally:
            subprocess.run(["umount", "--lazy", self.target], check=True)

    def environment(self, **more):
        (self.folder / self.temporary).mkdir(exist_ok=True)
        return super().environment(**{"TMPDIR": str(self.folder / self.temporary), **more})

    def installer(self, name, version, replaces):
        return self.folder / f"{name}{version}{replaces}.run"

    def setUp(self):
        super().setUp()
        (self.folder / "link").symlink_to(self.target)
        for name in "ABC":
            for replaces in (False, True):
                for version in (1, 2):
                    self.product(name, version, replaces)
                self.product(name, 3, replaces, fails=True)
                self.product(name, 5, replaces, dies=True)
            self.product(name, 4, True, new_name=f"New {name}")

    def start_again(self):
        """The machine as its user has it."""
        for folder in (*self.target.iterdir(), self.folder / "registry", self.folder / "temporary"):
            shutil.rmtree(folder, ignore_errors=True)
        (self.target / "studio").mkdir()
        (self.target / "folder").mkdir()
        for name, text in (("theme", "the user's"), ("host.ini", "[Studio]\nHome=the user's\n"),
                           ("skin.ini", "[Skin]\nlook=the user's\n"), ("host.conf", "# plugins\nend\n")):
            (self.target / "studio" / name).write_text(text)
        self.installed = {}  # name: version and folder
        self.cut_off = {}  # the same of those that were killed and are to be repeated
        self.add("A", 1, False, "A")  # so that the registry has been written to
        self.remove("A", "A")

    def state(self):
        files = [path for path in sorted(self.target.rglob("*")) if self.target / "temporary" not in (path, *path.parents)]
        return files, {path: path.read_text() for path in files if path.is_file()}, self.registry()

    def shared_texts(self):
        return {path.name: path.read_text() for path in (self.target / "studio").iterdir()}

    def registry(self):
        store = self.folder / "registry/machine.registry"
        return store.read_text() if store.exists() else ""

    def remove(self, name, place):
        place = self.target / place
        done = self.run_installer("-auto", f"-uninstall={place}/install.log", f"-uninstallApp={name}", installer=place / "installer")
        self.assertEqual((waiting.sub("", done.stdout), done.stderr), (removed, ""))

    def add(self, name, version, replaces, place, expected=success):
        done = self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/{place}", installer=self.installer(name, version, replaces))
        self.assertEqual(waiting.sub("", done.stdout), expected, done.stderr)

    def step(self, chance):
        """Does something with a product and returns what."""
        name = chance.choice([name for name in "ABC" if name not in self.cut_off])
        version, place = self.installed.get(name, (0, name))
        if not version:
            kind = chance.choice(("install", "install", "install", "fail", "kill"))
        else:
            kind = chance.choice(("install", "install", "remove", "remove", "fail", "kill", "move", "rename"))
        if version == 4:
            kind = chance.choice(("remove", "rename"))  # older installers don't know its new name
        replaces, wanted = chance.random() < 0.5, chance.choice((1, 2))
        yield f"{kind} {name}{wanted} {replaces} in {place}"
        if kind == "remove":
            self.remove(f"New {name}" if version == 4 else name, place)
            del self.installed[name]
        elif kind == "fail":
            before = self.shared_texts()
            self.add(name, 3, replaces, place, failed)
            if not self.cut_off:  # what those had replaced comes back
                self.assertEqual(self.shared_texts(), before)
        elif kind == "kill":
            self.add(name, 5, replaces, place, "")
            self.add(name, wanted, replaces, place)
            self.installed[name] = (wanted, place)
        elif kind == "rename":
            self.add(name, 4, True, place)
            self.installed[name] = (4, place)
        else:
            if kind == "move":
                replaces, place = True, place + "x"
            self.add(name, wanted, replaces, place)
            self.installed[name] = (wanted, place)

    def disturb(self, chance, fills):
        """Ends an installation or a removal at one of its system calls, or fills the disk meanwhile, and leaves it so."""
        names = [name for name in "ABC" if name not in self.cut_off and self.installed.get(name, "1")[0] != 4]
        if not names:
            return
        name = chance.choice(names)
        version, place = self.installed.get(name, (0, name))
        wanted, replaces = chance.choice((1, 2)), chance.random() < 0.5
        program, words = self.installer(name, wanted, replaces), [f"-VARIABLE_DIR={self.target}/{place}"]
        if version and chance.random() < 0.35:
            wanted, program = 0, self.target / place / "installer"
            words = [f"-uninstall={self.target}/{place}/install.log", f"-uninstallApp={name}"]
        call, count = chance.choice((("rename,renameat,renameat2", 30), ("unlinkat", 30), ("mkdirat", 12), ("write", 200),
                                     ("fsync,fdatasync,syncfs", 12), ("openat", 400)))
        call = f"{call}:signal=KILL:when={chance.randrange(1, count)}"
        room = int(10 ** chance.uniform(3, 7.3))
        yield f"disturb {name}{wanted} {replaces} in {place} " + (f"with {room} bytes free" if fills else f"at {call}")
        if fills:
            with open(self.target / "full", "wb") as file:
                os.posix_fallocate(file.fileno(), 0, max(1, shutil.disk_usage(self.target).free - room))
            done = self.run_program(program, "-auto", *words)
            (self.target / "full").unlink()
        else:
            done = self.run_program("strace", "-f", "-qqq", "-o", "/dev/null", "-e", "inject=" + call, program, "-auto", *words)
        self.installed.pop(name, None)
        if done.stdout not in (success, removed):
            self.cut_off[name] = (version, place)
        elif wanted:
            self.installed[name] = (wanted, place)

    def repeat(self, name, chance):
        version, place = self.cut_off.pop(name)
        wanted, replaces = chance.choice((1, 2)), chance.random() < 0.5
        yield f"repeat {name}{wanted} {replaces} in {place}"
        self.add(name, wanted, replaces, place)
        self.installed[name] = (wanted, place)

    def assert_others_work(self):
        """While some were killed."""
        registry, ini, conf = self.registry(), *((self.target / "studio" / name).read_text() for name in ("host.ini", "host.conf"))
        known = [f"of {name}{version}" for name in [*self.installed, *self.cut_off] for version in range(6)]
        self.assertIn((self.target / "studio/theme").read_text().removeprefix("theme "), known)
        self.assertIn(re.search("Home=(.*)", ini)[1], known)
        self.assertIn(f"{self.target}/studio", re.search('"PATH"=(.*)', registry)[1])
        for path in ("studio/common", "menu/Studio.desktop"):
            self.assertTrue((self.target / path).exists(), path)
        for name, (version, place) in self.installed.items():
            self.assertEqual((self.target / place / "own").read_text(), f"of {name}{version}")
            self.assertIn(f"\n{name}=of {name}{version}\n", ini)
            self.assertIn(f'"{name}"="of {name}{version}"', registry)
            self.assertIn("\n".join(lines[name]), conf)

    def assert_works(self):
        studio, registry = self.target / "studio", self.registry()
        ini = (studio / "host.ini").read_text()
        texts = [f"of {name}{version}" for name, (version, _) in self.installed.items()]
        shared = {"theme": (studio / "theme").read_text().removeprefix("theme "), "INI": re.search("Home=(.*)", ini)[1],
                  "entry": re.search("(?m)^(?:Exec|Icon)=.*?([^/]*)/own", (self.target / "menu/Studio.desktop").read_text())[1]}
        for name in ("STUDIO", "Home"):
            shared[name] = re.search(f'"{name}"="(.*?)"', registry)[1]
        self.assertIn(shared.pop("entry"), [place for _, place in self.installed.values()])
        for what, text in shared.items():
            self.assertIn(text, texts, what)
        self.assertEqual(sorted((studio / "host.conf").read_text().splitlines()),
                         sorted(["# plugins", "end", *(line for name in self.installed for line in lines[name])]))
        self.assertTrue((studio / "common").exists())
        self.assertEqual(re.search('"PATH"=(.*)', registry)[1].count(str(studio)), 1)
        for name, (version, place) in self.installed.items():
            self.assertEqual((self.target / place / "own").read_text(), f"of {name}{version}")
            self.assertTrue((self.target / place / f"only{version}").exists())
            self.assertIn(f"\n{name}=of {name}{version}\n", ini)
            self.assertIn(f'"{name}"="of {name}{version}"', registry)
            self.assertIn("\n".join(lines[name]), (studio / "host.conf").read_text())

    def next_step(self, chance, kills, fills):
        if not (kills or fills) or chance.random() < 0.3 and len(self.cut_off) < 3:
            return self.step(chance)
        if len(self.cut_off) == 3 or self.cut_off and chance.random() < 0.4:
            return self.repeat(chance.choice(sorted(self.cut_off)), chance)
        return self.disturb(chance, fills and not (kills and chance.random() < 0.3))

    def go_through(self, number, steps, kills, fills):
        """Adds what it does to `steps`."""
        chance = random.Random(number)
        self.start_again()
        before = self.state()
        for _ in range(12):
            steps.extend(self.next_step(chance, kills, fills))
            if self.installed:
                self.assert_others_work() if self.cut_off else self.assert_works()
        for name in sorted(self.cut_off):
            steps.extend(self.repeat(name, chance))
        for name in chance.sample(sorted(self.installed), len(self.installed)):
            version, place = self.installed[name]
            steps.append(f"remove {name}")
            self.remove(f"New {name}" if version == 4 else name, place)
        self.assertEqual(self.state(), before)
        if not fills:  # then some keep the only records there
            self.assertEqual(os.listdir(self.folder / self.temporary), [])

    def numbers(self, usual):
        first, _, last = os.environ.get("SEQUENCES", usual).partition("-")
        return range(int(first), int(last or first) + 1)

    def go_through_all(self, usual, kills=False, fills=False):
        for number in self.numbers(usual):
            steps = []
            with self.subTest(sequence=number, steps=steps):
                self.go_through(number, steps, kills=kills, fills=fills)

    def test_sequences(self):
        self.go_through_all("2-4")

    def test_sequences_with_runs_that_are_killed(self):
        """Others come and go before these are repeated."""
        self.go_through_all("1-5", kills=True)

    def test_sequences_on_full_disks(self):
        """The folder for temporary files is on the same disk, and elsewhere."""
        with self.small_disk():
            for self.temporary in ("temporary", "t/temporary"):
                self.go_through_all("43", kills=True, fills=True)

    def test_an_update_while_a_full_disk_keeps_old_files_away(self):
        """They return afterwards, and not what a run that was cut off had put in their place."""
        with self.small_disk():
            self.start_again()
            before = self.state()
            self.add("A", 1, False, "A")
            self.add("B", 5, False, "B", "")
            with open(self.target / "full", "wb") as file:
                os.posix_fallocate(file.fileno(), 0, shutil.disk_usage(self.target).free)
            self.add("A", 3, True, "A", failed)
            (self.target / "full").unlink()
            for name in "BA":
                self.remove(name, name)
            self.assertEqual(self.state(), before)

    def test_power_failures_right_after_success(self):
        """What a run has said to be done is on the disk, with the list of products."""
        registry, disk = self.folder / "registry", self.folder / "disk"
        disk.write_bytes(b"")
        os.truncate(disk, 100 << 20)
        subprocess.run(["/sbin/mkfs.ext4", "-q", disk], check=True)
        try:
            self.mount("-o", "loop", disk, self.target)
        except subprocess.CalledProcessError:
            self.skipTest("no disks of one's own here")
        self.addCleanup(subprocess.run, ["umount", "--lazy", registry, self.target])
        self.start_again()
        shutil.copytree(registry, self.target / "temporary")
        self.mount("--bind", self.target / "temporary", registry)
        before = self.state()
        os.sync()
        for step in ("A1", "B1", "A2", "C1", "B", "A", "C"):
            name, version = step[0], int(step[1:] or 0)
            if version:
                self.add(name, version, True, name)
                self.installed[name] = (version, name)
            else:
                self.remove(name, name)
                del self.installed[name]
            folder = os.open(self.target, os.O_RDONLY)
            fcntl.ioctl(folder, 0x8004587D, struct.pack("I", 2))  # EXT4_IOC_SHUTDOWN, without writing anything
            os.close(folder)
            subprocess.run(["umount", registry, self.target], check=True)
            self.mount("-o", "loop", disk, self.target)
            self.mount("--bind", self.target / "temporary", registry)
            with self.subTest(step=step):
                self.assert_works() if self.installed else self.assertEqual(self.state(), before)

    def test_an_installation_that_fails_after_one_that_was_killed(self):
        """What that one had changed goes with it, or with the older version that comes back."""
        for older, replaces in (("A", False), ("A", True), ("B", False)):
            with self.subTest(older=older, replaces=replaces):
                self.start_again()
                before = self.state()
                self.add(older, 1, False, older)
                self.add("A", 5, False, "A", "")
                self.add("A", 3, replaces, "A", failed)
                self.remove(older, older)
                self.assertEqual(self.state(), before)

    def test_side_by_side(self):
        """All come, are updated and go at the same time."""
        for number in self.numbers("1-2"):
            chance = random.Random(number)
            self.start_again()
            before = self.state()
            with self.subTest(sequence=number), ThreadPoolExecutor() as pool:
                for fails in ("", *chance.sample("ABC", 2)):  # the older version of that one comes back
                    self.installed.update({name: (chance.choice((1, 2)), name) for name in "ABC" if name != fails})
                    wanted = [(name, version, chance.random() < 0.3, name) for name, (version, _) in self.installed.items() if name != fails]
                    wanted += [(fails, 3, chance.random() < 0.5, fails, failed)] * bool(fails)
                    list(pool.map(lambda words: self.add(*words), wanted))
                    self.assert_works()
                list(pool.map(lambda name: self.remove(name, name), "ABC"))
                self.assertEqual(self.state(), before)


if __name__ == "__main__":
    main()
