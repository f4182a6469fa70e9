"""Products that share things: whatever is installed works, and the last one leaves the machine as the first found it."""

import os
import re
import shutil
import time
from concurrent.futures import ThreadPoolExecutor

from harness import main, wait_for
from product import ProductTest, removed, removed_with_errors, success

key = "Software/Studio/Plugins"


class Neighbours(ProductTest):
    def setUp(self):
        super().setUp()
        self.shared = self.target / "studio/shared"
        self.ini = self.target / "studio.ini"
        self.store = self.folder / "registry/machine.registry"

    def product(self, name, backup="", action=""):
        """All of them have the same folder in PATH, INI key, registry key, variable and file."""
        text = f"of {name}"
        value = f"<AddValue Place='HKEY_LOCAL_MACHINE' Path='{key}' Value="
        packed = self.pack(
            f"<FN Dest='{self.shared}' {backup}>common</FN><FN Dest='[DIR]'>own</FN>", {"common": text, "own": name},
            name=name, dialogs="<UnregisterApplication Special='AutoNext'/>", after="<RegisterApplication Special='AutoNext'/>",
            changes=f"""
              <Environment><Append VarName='PATH' IsPath='1'>{self.shared}</Append><Replace VarName='STUDIO'>{text}</Replace></Environment>
              <IniFiles><Add FileName='{self.ini}' Section='Studio' Key='Home'>{text}</Add>
                <Add FileName='{self.ini}' Section='Studio' Key='{name}'>1</Add></IniFiles>
              <AdditionalInstall>{action}<Registry>{value}'Home'>{text}</AddValue>{value}'{name}'>1</AddValue></Registry></AdditionalInstall>""")
        return packed.rename(self.folder / f"{name}.run")

    def add(self, name, **environment):
        done = self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/{name}", installer=self.folder / f"{name}.run", **environment)
        self.assertEqual((done.stdout, done.stderr), (success, ""))

    def remove(self, name, **environment):
        place = self.target / name
        done = self.run_installer("-auto", f"-uninstall={place}/install.log", f"-uninstallApp={name}", installer=place / "installer", **environment)
        self.assertEqual((done.stdout, done.stderr), (removed, ""))

    def come_and_go(self, steps, old, killed=""):
        """The user's INI file is as before after "+A+A2-A", for example, where A2 is another version of A."""
        self.ini.write_text(old)
        for step, name in re.findall("([+-])([A-Z][2-9]?)", steps):
            if step == "-":
                self.remove(name)
                continue
            done = self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/{name[0]}", installer=self.folder / f"{name}.run")
            self.assertEqual(done.stdout, "" if name == killed else success, done.stderr)
        self.assertEqual(self.ini.read_text(), old, steps)

    def state(self):
        texts = {str(path.relative_to(self.target)): path.read_text() for path in self.target.rglob("*") if path.is_file()}
        return self.left(), texts, self.store.read_text() if self.store.exists() else ""

    def assert_works(self, names):
        registry, ini = self.store.read_text(), self.ini.read_text()
        self.assertEqual(registry.partition('"PATH"=')[2].partition("\n")[0].count(str(self.shared)), 1, registry)
        texts = [f"of {name}" for name in names]
        self.assertTrue((self.shared / "common").exists())
        self.assertIn(ini.partition("Home=")[2].partition("\n")[0], texts)
        for value in ("STUDIO", "Home"):
            self.assertIn(registry.partition(f'"{value}"="')[2].partition('"')[0], texts)
        for name in names:
            self.assertIn(f"\n{name}=1\n", ini)
            self.assertIn(f'"{name}"="1"', registry)

    def test_any_order(self):
        steps = ("+A+B+C+D+E+F-A-B-C-D-E-F", "+A+B+C+D+E+F-F-E-D-C-B-A", "+C+A-C+F+B+E-B+D+C-E-A-D-C-F", "+A+B+C-B+D-A+E+B+F-D-F-C+A-E-A-B")
        for order, saves_old in zip(steps, ("", "BackupExisting='1' Log='None'", "BackupExisting='1'", "")):
            for name in "ABCDEF":
                # It would keep a new file. The others save what they replace without it, too.
                self.product(name, saves_old if name == order[1] else "")
            if saves_old:
                self.shared.mkdir(parents=True)
                (self.shared / "common").write_text("the user's")
                self.ini.write_text("[Studio]\nHome=the user's\n")
            self.add(order[1])  # so that the registry has been written to
            self.remove(order[1])
            before, installed = self.state(), []
            for step, name in zip(order[::2], order[1::2]):
                with self.subTest(order=order, step=step + name):
                    if step == "+":
                        self.add(name)
                        installed.append(name)
                    else:
                        self.remove(name)
                        installed.remove(name)
                    if installed:
                        self.assert_works(installed)
            self.assertEqual(self.state(), before, order)
            shutil.rmtree(self.target)
            self.target.mkdir()

    def test_folder_deleted_by_hand(self):
        """The product is installed again. It and the other one take along what they have set, and no more."""
        old = {"studio.ini": "[Studio]\nHome=the user's\n", "studio/shared/common": "the user's"}
        for order, files in (("+A+B!A-A-B", {}), ("+A+B!A-B-A", {}), ("+A+B+B+A!A-A-B", {}), ("+B+A!A-A-B", old), ("+B+A!A-B-A", old)):
            with self.subTest(order=order):
                for path, text in files.items():
                    (self.target / path).parent.mkdir(parents=True, exist_ok=True)
                    (self.target / path).write_text(text)
                for name in "AB":
                    self.product(name, "BackupExisting='1'" if files else "")  # it would keep a new file
                installed = set()
                for step, name in zip(order[::2], order[1::2]):
                    if step == "!":
                        shutil.rmtree(self.target / name)
                    (self.remove if step == "-" else self.add)(name)
                    installed = installed - {name} if step == "-" else installed | {name}
                    if installed:
                        self.assert_works(installed)
                self.assertEqual(self.state()[1], files)
                self.assertNotIn("=", self.store.read_text())

    def pack_theme(self, name, text):
        self.pack(f"<FN Dest='{self.target}' BackupExisting='1'>theme</FN>", {"theme": text}, name=name,
                  after="<RegisterApplication Special='AutoNext'/>").rename(self.folder / f"{name}.run")

    def test_file_that_several_bring(self):
        """Only what its user has edited isn't replaced by the old one."""
        theme = self.target / "theme"
        for texts, order, edited in (("xx", "+A+B-A-B", False), ("xx", "+A+B-A-B", True), ("xyz", "+A+B+C!C!B-A-C-B", False)):
            with self.subTest(order=order, edited=edited):
                theme.write_text("the user's")
                for name, text in zip("ABC", texts):
                    self.pack_theme(name, text)
                for step, name in zip(order[::2], order[1::2]):
                    if step == "!":
                        shutil.rmtree(self.target / name)
                    if step == "-" and edited:
                        theme.write_text("edited")
                    (self.remove if step == "-" else self.add)(name)
                self.assertEqual(theme.read_text(), "edited" if edited else "the user's")

    def test_link_to_the_host_moves(self):
        """What counts is the folder that the last installation has named."""
        link, old, new = (self.target / name for name in ("current", "2026", "2027"))
        old.mkdir(), new.mkdir(), link.symlink_to(old)
        for host in (old, new):
            (host / "conf").write_text("# plugins\n")
        for name in "AB":
            self.pack("<FN Dest='[HOST]'>common</FN><FN Dest='[DIR]'>lines</FN>", {"common": name, "lines": f"1\n# plugins\n1\n{name}"}, name=name,
                      values="<Value Name='HOST' DataType='value'>/opt</Value>",
                      changes="""<IniFiles><Add FileName='[HOST]/ini' Section='Studio' Key='Home'>1</Add></IniFiles>
                        <ModifyFiles><File Path='[HOST]/conf' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>
                        <Shortcuts><Add Type='File' Dest='[HOST]' Target='/bin/echo'>Menu.desktop</Add></Shortcuts>""",
                      after="<RegisterApplication Special='AutoNext'/>").rename(self.folder / f"{name}.run")
        for name, host in ("A", link), ("A", old), ("B", new):
            if host == new:
                link.unlink(), link.symlink_to(new)
            done = self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/{name}", f"-VARIABLE_HOST={host}", installer=self.folder / f"{name}.run")
            self.assertEqual(done.stdout, success)
        for name, left in ("B", [["conf"], ["Menu.desktop", "common", "conf", "ini"]]), ("A", [["conf"], ["conf"]]):
            self.remove(name)
            self.assertEqual([sorted(os.listdir(folder)) for folder in (new, old)], left)
        self.assertEqual([(host / "conf").read_text() for host in (old, new)], ["# plugins\n"] * 2)

    def test_other_product_on_a_read_only_disk(self):
        """It can't take over the user's file. So that isn't lost, this product can be removed once more."""
        theme, disk = self.target / "theme", self.target / "B"
        theme.write_text("the user's")
        disk.mkdir()
        for name in "AB":
            self.pack_theme(name, f"of {name}")
        remove = "{0}/installer -auto -uninstall={0}/install.log -uninstallApp={1}".format
        remove_a, remove_b = remove(self.target / "A", "A"), remove(disk, "B")
        done = self.run_program(*self.mounting(), "sh", "-c", f"""
          mount -t tmpfs none {disk} || exit
          for name in A B; do {self.folder}/$name.run -auto -VARIABLE_DIR={self.target}/$name; done
          mount -o remount,ro none {disk}; {remove_a}
          mount -o remount,rw none {disk}; {remove_a}; {remove_b}""")
        self.assertEqual(done.stdout, success * 2 + removed_with_errors + removed * 2, done.stderr)
        self.assertEqual(theme.read_text(), "the user's")

    def test_side_by_side(self):
        for name in "ABCDEF":
            self.product(name)
        self.add("A")
        self.remove("A")
        before, installed = self.state(), set()
        with ThreadPoolExecutor() as threads:
            for steps in ("+A+B+C", "-A-B+D+E", "-C+A-D+F", "+B+C+D-E-A", "-B-C-D-F"):
                with self.subTest(steps=steps):
                    changes = list(zip(steps[::2], steps[1::2]))
                    list(threads.map(lambda change: (self.add if change[0] == "+" else self.remove)(change[1]), changes))
                    installed = installed - {name for step, name in changes if step == "-"} | {name for step, name in changes if step == "+"}
                    if installed:
                        self.assert_works(installed)
        self.assertEqual(self.state(), before)

    def test_two_installations_go_back_at_the_same_time(self):
        """The second one has found the first one's value."""
        waits, old = self.folder / "waits", "[Studio]\nHome=the user's\n"
        os.mkfifo(waits)
        self.ini.write_text(old)
        for name, action in ("A", f"<AdditionalInstall><RunProgram Wait='1' Arguments='{waits}'>/bin/cat</RunProgram></AdditionalInstall>"), ("B", ""):
            self.pack("", {}, name=name, after="<RevertInstallation Special='AutoNext'/>", changes=f"""{action}
              <IniFiles><Add FileName='{self.ini}' Section='Studio' Key='Home'>{name}</Add></IniFiles>""").rename(self.folder / f"{name}.run")
        with ThreadPoolExecutor() as threads:
            running = [threads.submit(self.run_installer, "-auto", f"-VARIABLE_DIR={self.target}/A", installer=self.folder / "A.run")]
            with open(waits, "w"):
                running.append(threads.submit(self.run_installer, "-auto", f"-VARIABLE_DIR={self.target}/B", installer=self.folder / "B.run"))
                wait_for((self.target / "B/install.log").exists, "log of B")
            for one in running:
                one.result()
        self.assertEqual((self.ini.read_text(), self.left()), (old, ["studio.ini"]))

    def test_clock_was_set_back(self):
        self.shared.mkdir(parents=True)
        (self.shared / "common").write_text("the user's")
        self.ini.write_text("[Studio]\nHome=the user's\n")
        for order in ("AB", "BA"):
            for name in "AB":
                self.product(name, "BackupExisting='1'")
                self.add(name)
                log = self.target / name / "install.log"  # it comes from next year
                log.write_text(re.sub(r"WROTE\t(\d+)", lambda time: f"WROTE\t{int(time[1]) + 30_000_000_000_000}", log.read_text()))
            for name in order:
                self.remove(name)
            self.assertEqual((self.shared / "common").read_text(), "the user's", order)
            self.assertEqual(self.ini.read_text(), "[Studio]\nHome=the user's\n", order)

    def test_cleanup_leaves_what_others_need(self):
        """Also what nobody names, while a product with an older log is there."""
        def names():
            return sorted(path.name for path in self.shared.iterdir())

        kept = f"<FN Dest='{self.shared}' Log='Cleanup'>"
        for name in "AB":
            self.pack(f"{kept}{name}</FN>{kept}both</FN>", {name: "", "both": ""}, name=name, after="<RegisterApplication Special='AutoNext'/>",
                      last="<InstallationCleanup Special='AutoNext'/><UnregisterApplication Special='AutoNext'/>").rename(self.folder / f"{name}.run")
        for is_older in (False, True):
            for name in "ABA":
                self.add(name)
            self.remove("B")
            self.assertEqual(names(), ["A", "both"])
            self.add("B")
            if is_older:
                log = self.target / "A/install.log"
                log.write_text("".join(line for line in log.read_text().splitlines(True) if not line.startswith("CLEANUP")))
            self.remove("B")
            self.assertEqual(names(), ["A"] if is_older else ["A", "both"])
            self.remove("A")
            self.assertFalse(self.shared.exists() and names())

    def test_removal_waits_for_an_installation(self):
        waits = self.folder / "waits"
        os.mkfifo(waits)
        self.product("A")
        self.product("B", action=f"<RunProgram Wait='1' Arguments='{waits}'>/bin/cat</RunProgram>")
        self.add("A")
        with ThreadPoolExecutor() as threads:
            running = [threads.submit(self.add, "B")]
            with open(waits, "w"):  # B has found the others' things and goes on when this is closed
                running.append(threads.submit(self.remove, "A"))
                time.sleep(2)
            for one in running:
                one.result()
        self.assert_works("B")

    def test_ports_stay_open_for_others(self):
        rules, path = self.firewall()
        for name, rule in (("A", "Web"), ("B", "of B"), ("C", "of C"), ("D", "Web")):
            self.pack("", {}, name=name, dialogs="<UnregisterApplication Special='AutoNext'/>", after="<RegisterApplication Special='AutoNext'/>",
                      changes=f"<Firewall><Port Port='80' Protocol='TCP'>{rule}</Port></Firewall>").rename(self.folder / f"{name}.run")
            self.add(name, **path)
        for name, left in (("A", True), ("C", True), ("B", True), ("D", False)):
            self.remove(name, **path)
            self.assertEqual("80/tcp" in rules.read_text(), left, name)

    def test_host_goes_before_its_plugins(self):
        places = {name: self.target / path for name, path in (("Host", "host"), ("One", "host/plugins/one"), ("Two", "host/plugins/two"))}
        for name, place in places.items():
            packed = self.pack("", {}, name=name, after="<RegisterApplication Special='AutoNext'/>", changes=f"""<AdditionalInstall><Registry>
              <AddValue Place='HKEY_LOCAL_MACHINE' Path='Software/{place.relative_to(self.target)}' Value='V'>1</AddValue></Registry></AdditionalInstall>""")
            self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={place}", installer=packed).stdout, success)
        for place in places.values():
            self.assertEqual(self.uninstall(place=place), removed)
        self.assertEqual((self.left(), self.store.exists() and self.store.read_text()), ([], False))

    def test_variable_that_one_sets_and_another_adds_to(self):
        both = "<Replace VarName='X'>of C</Replace><Append VarName='X'>of B</Append>"
        for name, change in (("U", "<Replace VarName='X' Log='None'>of U</Replace>"), ("A", "<Replace VarName='X'>of A</Replace>"),
                             ("B", "<Append VarName='X'>of B</Append>"), ("C", both)):
            self.pack("", {}, name=name, after="<RegisterApplication Special='AutoNext'/>",
                      changes=f"<Environment>{change}</Environment>").rename(self.folder / f"{name}.run")
        self.add("U")
        self.remove("U")
        before = self.store.read_text()
        for steps in ("+A+B-A-B", "+A+B+A-B-A", "+B+A-B-A", "+B+A-A-B", "+B+A+B-A-B", "+B+C-B-C", "+B+C+A-C-B-A"):
            for step, name in zip(steps[::2], steps[1::2]):
                (self.add if step == "+" else self.remove)(name)
            self.assertEqual(self.store.read_text(), before, steps)
        self.add("B")
        value = re.search('"X"=.*', self.store.read_text())[0]
        self.add("C")
        self.remove("C")  # it brings back what it has replaced, and B needs no more
        self.assertIn(value + "\n", self.store.read_text())

    def test_file_that_some_replace_and_others_change(self):
        """The user's file returns with the changes of those who stay, and in the end without any. They share a folder. What
        somebody has edited stays, without their changes."""
        old, ends = "[Studio]\nHome=the user's\n# plugins\n", "<UnregisterApplication Special='AutoNext'/>"
        replaces = f"<FN Dest='{self.target}' BackupExisting='1'>studio.ini</FN><FN Dest='{self.shared}'>studio.ini</FN>"
        sets_home = f"<IniFiles><Add FileName='{self.ini}' Section='Studio' Key='Home'>{{}}</Add></IniFiles>"
        dies = "<AdditionalInstall><RunProgram Wait='1' Arguments='-c &quot;kill -9 $PPID&quot;'>/bin/sh</RunProgram></AdditionalInstall>"
        of_r, of_s = ({"studio.ini": f"[Studio]\nHome=of {name}\n# plugins\n{name}=1\n"} for name in "RS")
        lines, adds = f"<FN Dest='[DIR]'>lines</FN><FN Dest='{self.shared}'>lines</FN>", f"<ModifyFiles><File Path='{self.ini}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>"
        line, other = ({"lines": f"1\n# plugins\n1\n{text}"} for text in ("line", "other"))
        for name, sets, files, changes in (
                ("R", replaces, of_r, ""), ("R2", replaces, of_r, sets_home.format("of R2")), ("R3", replaces, of_r, sets_home.format("of R3") + dies),
                ("R4", "", {}, sets_home.format("of R2")), ("R6", "", {}, sets_home.format("of R2") + dies), ("R7", replaces, of_r, sets_home.format("of R2") + dies),
                ("R5", replaces + lines, {**of_r, **line}, adds), ("R8", lines, other, adds), ("R9", replaces, of_s, ""),
                ("S", replaces, of_s, ""), ("A", "", {}, sets_home.format("of A")), ("B", lines, {"lines": "1\n# plugins\n1\nB"}, adds),
                ("B2", lines, {"lines": "1\n# plugins\n2\nB\nmore"}, adds),
                ("G", lines, line, adds), ("G2", replaces + lines, {**of_r, **other}, adds),
                ("E", replaces, of_r, sets_home.format("of E")), ("E2", replaces, of_r, ""), ("F", replaces, of_s, sets_home.format("of A")), ("H", "", {}, sets_home.format("of A"))):
            self.pack(sets, files, name=name[0], changes=changes, dialogs=ends, after="<RegisterApplication Special='AutoNext'/>").rename(self.folder / f"{name}.run")
        edited = {**dict.fromkeys(("+R2~+R-R", "+R2~+S-R-S"), "; mine\n" + of_r["studio.ini"]), "+S+R4~+R9-S-R": "; mine\n" + of_s["studio.ini"],
                  "+A=+H-H-A": old.replace("the user's", "mine")}
        for steps in ("+R+A+B-R-A-B", "+R+A+R+B-R-B-A", "+A+B+R-A-R-B", "+A+B+R+A+B-B-R-A", "+R+R2-R", "+R+B+R2-B-R", "+R+R3-R", "+R+R3+R2-R",
                      "+R2+S-R-S", "+R+A+B+S-R-S-A-B", "+R+A+B+S-R-A-B-S", "+R2+A+S-R-A-S", "+R+S+R4-S-R", "+R5+S+R4-S-R", "+R5+S+R8-S-R",
                      "+R4+R2-R", "+S+R4+R2-R-S", "+S+R4+R2-S-R", "+R4+R+S-R-S", "+R4+R+A-R-A", "+S+R6-S+R4-R", "+R+R3+A+R-R-A", "+R4+R7+R-R", "+R+R6+S-R-S", "+B+R+B2-R-B", "+B+R+B2-B-R",
                      "+R+E+E-R-E", "+R+E+S-E-R-S", "+R+E+S+E-R-E-S", "+R+E+R9-E-R", "+R+E2+R8-R-E", "+R4+R+E2-R-E",  # E finds what it brings itself
                      "+A+F+R-A-F-R", "+G+G2-G", "+R+G+G2-R-G", "+A+R+A+R9-R-A", *edited):
            self.ini.write_text(old)
            for step, name in re.findall("([+~=-])([A-Z]?[2-9]?)", steps):
                if step in "~=":
                    text = self.ini.read_text()
                    self.ini.write_text("; mine\n" + text if step == "~" else re.sub("Home=.*", "Home=mine", text))
                    continue
                if step == "-":
                    self.remove(name)
                else:
                    done = self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/{name[0]}", installer=self.folder / f"{name}.run")
                    self.assertEqual(done.stdout == success, name not in ("R3", "R6", "R7"), done.stderr)
                left = steps.partition(step + name)[2]
                if step == "-" and name in "RS" and "-R" not in left and "-S" not in left:
                    self.assertEqual("\nB\n" in self.ini.read_text(), "-B" in left, steps)
            self.assertEqual(self.ini.read_text(), edited.get(steps, old), steps)

    def test_lines_that_the_user_has_too(self):
        """Each product takes back its own, from the file that it has added them to."""
        old = "[Studio]\nline\n"
        brings, adds = f"<FN Dest='{self.target}' BackupExisting='1'>studio.ini</FN>", f"<ModifyFiles><File Path='{self.ini}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>"
        dies = "<AdditionalInstall><RunProgram Wait='1' Arguments='-c &quot;kill -9 $PPID&quot;'>/bin/sh</RunProgram></AdditionalInstall>"
        for name, file, line in ("A", "", "line"), ("A2", brings, "line"), ("A3", brings, "other"), ("B", brings, ""), ("B2", brings, "line"), ("C", brings, ""), ("C2", "", "line"), ("C3", "", ""):
            self.pack(file + "<FN Dest='[DIR]'>lines</FN>", {"studio.ini": f"[Studio]\nof {name}\n", "lines": f"1\n[Studio]\n1\n{line}"}, name=name[0],
                      changes=adds * bool(line) + dies * (name == "C2"), after="<RegisterApplication Special='AutoNext'/>").rename(self.folder / f"{name}.run")
        for steps in ("+A2-A", "+A+A2-A", "+A+A2+A3-A", "+B+A-A-B", "+B+A-B-A", "+A+B-A-B", "+A+B+A-A-B", "+A+B+A-B-A", "+A+B2-A-B", "+B2+A3+B-B-A", "+A+B+A+C-B-A-C", "+B+A+B-B-A", "+A+B+C2+C3-C-A-B", "+A2+B+A+C+A3-A-B-C"):
            self.come_and_go(steps, old, killed="C2")

    def test_same_value_in_a_file_that_goes(self):
        """Some set it in the user's file, others in the one that replaces it for a while."""
        old = "[Studio]\nHome=the user's\n"
        for name, value in ("A", 1), ("A2", 1), ("B", 1), ("C", 1), ("C2", 2):
            brings = f"<FN Dest='{self.target}' BackupExisting='1'>studio.ini</FN>" * (name == "A2")
            self.pack(brings, {"studio.ini": "[Studio]\nHome=new\nmore=1\n"}, name=name[0], after="<RegisterApplication Special='AutoNext'/>",
                      changes=f"<IniFiles><Add FileName='{self.ini}' Section='Studio' Key='Home'>{value}</Add></IniFiles>").rename(self.folder / f"{name}.run")
        for steps in ("+A+A2+B-A-B", "+B+A2+C-A-C-B", "+B+A2+C2-B-A-C"):
            self.come_and_go(steps, old)

    def test_value_that_a_cut_off_removal_has_taken_back(self):
        """Its log may still say otherwise."""
        old = "[Studio]\nHome=the user's\n"
        self.ini.write_text(old)
        for name in "AB":
            self.product(name)
            self.add(name)
        self.ini.write_text(self.ini.read_text().replace("of B", "of A"))
        self.remove("A")
        self.remove("B")
        self.assertEqual(self.ini.read_text(), old)

    def test_repeated_installation_logs_nothing_new(self):
        self.product("A")
        logs = []
        for _ in range(2):
            self.add("A")
            logs.append(sorted((self.target / "A/install.log").read_text().splitlines()))
        self.assertEqual(*logs)

    def test_user_changes_stay(self):
        self.product("A")
        self.add("A")
        self.ini.write_text(self.ini.read_text().replace("of A", "mine"))
        self.store.write_text(self.store.read_text().replace("of A", "mine"))
        self.remove("A")
        self.assertEqual(self.ini.read_text(), "[Studio]\nHome=mine\n")
        self.assertEqual(self.store.read_text().count("mine"), 2)


if __name__ == "__main__":
    main()
