"""A product over its earlier version, and others that bring or replace products."""

import os
import re
import signal
import subprocess
import unittest

from harness import main, wait_for
from product import ProductTest, removed, success

failed = "The automatic installer has encountered an ERROR!\n"


class EarlierProducts(ProductTest):
    def version(self, minor, names, minest="", files=None, control="<ShouldUninstall>SHOULD</ShouldUninstall>", **more):
        """Registers itself, and goes back when it fails."""
        files = {"lines": f"1\nline\n1\nof 3.{minor}\n"} | (files or {})
        sets = "<FN Dest='[DIR]'>lines</FN>" + "".join(f"<FN Dest='[DIR]' {'BackupExisting=%r' % '1' if 'conf' in name else ''}>{name}</FN>" for name in names)
        return self.pack(
            sets, {name: f"{name} of 3.{minor}" for name in names} | files,
            product=f"<LegacyApplication>Old P</LegacyApplication><MajorVersion>3</MajorVersion><MinorVersion>{minor}</MinorVersion>" +
                    (f"<MinestVersion>{minest}</MinestVersion>" if minest else ""),
            values="<Value Name='ERROR' DataType='value' Flags='temporary'>0</Value>",
            changes=f"""<InstallerControlVariables>{control}
                <InstallError>ERROR</InstallError></InstallerControlVariables>
              <Environment><Append VarName='PATH'>{self.target}/tools{minor}</Append></Environment>
              <IniFiles><Add FileName='{self.target}/app.ini' Section='S' Key='Version'>3.{minor}</Add></IniFiles>
              <ModifyFiles><File Path='{self.target}/host.conf' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>
              <Shortcuts><Add Type='File' Dest='{self.target}/menu{minor}' Target='[DIR]/both'>P.desktop</Add></Shortcuts>
              <AdditionalInstall><Registry><AddValue Place='HKEY_LOCAL_MACHINE' Path='Software/P{minor}/Now'
                Value='V'>{minor}</AddValue></Registry></AdditionalInstall>""",
            **{"after": """<RevertInstallation Special='AutoNext' Condition="'[ERROR]'=='1'"/>
              <RegisterApplication Special='AutoNext' Condition="'[ERROR]'!='1'"/>"""} | more)

    def registry(self):
        store = self.folder / "registry" / "machine.registry"
        return store.read_text() if store.exists() else ""

    def state(self):
        """All that a product may change: its files, others' files, the registry."""
        files = {path: (re.sub(rb"(WROTE|ADDED)\t\d+", b"", path.read_bytes()), path.stat().st_mode)
                 for path in self.target.rglob("*") if path.is_file()}
        return files, self.left(), self.registry()

    def test_newer_version_replaces_the_older_one(self):
        self.place.mkdir(parents=True)
        (self.place / "a.conf").write_text("the user's")
        (self.target / "host.conf").write_text("line\n")
        way = self.folder / "way"
        way.symlink_to(self.target)
        older = self.version(5, ["a.conf", "only-old", "both"])  # in the same folder, by another of its names
        self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={way}/V/P", installer=older).stdout, success)
        newer, states = self.version(6, ["a.conf", "both", "only-new"], minest="02"), []
        for _ in range(2):
            done = self.install(newer)
            self.assertEqual((done.stdout, done.stderr), (success, ""))
            states.append(self.state())
        self.assertEqual(*states)
        self.assertEqual(sorted(os.listdir(self.place)),
                         ["a.conf", "both", "install.backup", "install.log", "install.xml", "installer", "lines", "only-new"])
        self.assertEqual((self.place / "both").read_text(), "both of 3.6")
        self.assertEqual((self.target / "host.conf").read_text(), "line\nof 3.6\n")
        self.assertIn("3.6.02", self.registry())
        self.assertNotIn("3.5", self.registry())
        self.assertNotIn("tools5", self.registry())
        self.assertEqual(os.listdir(self.folder / "temporary"), [])
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual((self.place / "a.conf").read_text(), "the user's")

    def test_older_version_returns_when_the_newer_one_fails(self):
        self.place.mkdir(parents=True)
        (self.place / "a.conf").write_text("the user's")
        (self.target / "app.ini").write_text("[S]\r\nVersion=0\r\n")
        (self.target / "host.conf").write_text("line\n")
        self.assertEqual(self.install(self.version(5, ["a.conf", "both", "old"])).stdout, success)
        (self.place / "old").chmod(0o640)
        legacy = self.pack("<FN Dest='[DIR]'>old</FN>", {"old": "1"}, name="Old P", after="<RegisterApplication Special='AutoNext'/>",
                           changes=f"<Environment><Append VarName='PATH'>{self.target}/old</Append></Environment>")
        self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/legacy", installer=legacy).stdout, success)
        before = self.state()
        size = sum(path.stat().st_size for path in self.place.iterdir()) * 2
        big = os.urandom(size)
        large, over = size * 3 // 4 // 1024, {"control": ""}  # files that are put over the old ones
        for blocks, reason, more in ((large, f"FAILED to Create {self.place}/big", {}),
                                     (large, f"FAILED to Create {self.place}/big", over),
                                     (100, "P could not be saved", {}),
                                     (100, f"FAILED to Create {self.place}/big", over),  # the old files get a second name
                                     (100, "P could not be saved", {"dialogs": "<Uninstall Special='AutoNext'/>"})):
            packed = self.version(6, ["new.conf", "both", "big"], files={"big": big}, **more)
            done = self.run_program(*self.as_root, "bash", "-c", 'ulimit -f "$0"; "$@"', str(blocks), packed, "-auto",
                                    f"-VARIABLE_DIR={self.place}")
            self.assertNotEqual(done.returncode, 0)
            self.assertIn(reason, done.stderr)
            self.assertEqual(self.state(), before, done.stderr)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual((self.place / "a.conf").read_text(), "the user's")
        self.assertEqual((self.target / "app.ini").read_text(), "[S]\nVersion=0\n")
        self.assertEqual((self.target / "host.conf").read_text(), "line\n")

    def test_older_version_stays_on_a_read_only_disk(self):
        (self.target / "host.conf").write_text("line\n")
        self.assertEqual(self.install(self.version(5, ["both"])).stdout, success)
        before = self.state()
        done = self.run_program(*self.mounting(), "sh", "-c", f"""
          mount --bind {self.place} {self.place} && mount -o remount,ro,bind {self.place} && {self.version(6, ["both"])} -auto""")
        self.assertNotEqual(done.returncode, 0)
        self.assertIn(f"FAILED to delete {self.place}/both", done.stderr)
        for lie in ("keep these files", "FAILED to bring"):
            self.assertNotIn(lie, done.stderr)
        self.assertEqual(self.state(), before)
        self.assertEqual(self.uninstall(), removed)

    question = "<Ask><Field Type='EditBox'>ERROR</Field></Ask>"

    def start(self, packed):
        """Until it asks something."""
        asking = subprocess.Popen([*self.as_root, packed, "-gui=0"], stdin=subprocess.PIPE, stdout=subprocess.PIPE, env=self.environment())
        while b"[0]" not in asking.stdout.readline() + asking.stdout.peek():
            pass
        return asking

    def ask(self):
        """The next version asks something when the older one has gone."""
        asking = self.start(self.version(6, ["both"], dialogs="<Uninstall Special='AutoNext'/>" + self.question))
        self.assertFalse((self.place / "both").exists())
        return asking

    def stop(self, asking, sent=signal.SIGINT):
        asking.send_signal(sent)
        self.assertNotEqual(asking.wait(60), 0)
        asking.communicate()

    def test_newer_version_refuses_when_the_older_one_has_gone(self):
        (self.target / "host.conf").write_text("line\n")
        self.assertEqual(self.install(self.version(5, ["both"])).stdout, success)
        before = self.state()
        refused = "<Uninstall Special='AutoNext'/><Refused Special='BadFinish;Finish'/>"
        self.assertEqual(self.install(self.version(6, ["both"], dialogs=refused)).returncode, 255)
        self.assertEqual(self.state(), before)

    def test_page_that_removes_the_older_version_comes_late(self):
        """By then the new one is there, or the older one again."""
        (self.target / "host.conf").write_text("line\n")
        pages = """<RevertInstallation Special='AutoNext' Condition="'[ERROR]'=='1'"/><Uninstall Special='AutoNext'/>
          <RegisterApplication Special='AutoNext' Condition="'[ERROR]'!='1'"/>"""
        for minor in (5, 6):
            self.assertEqual(self.install(self.version(minor, ["both"], after=pages)).stdout, success)
            self.assertEqual((self.place / "both").read_text(), f"both of 3.{minor}")
        (self.place / "folder").mkdir()
        self.assertEqual(self.install(self.version(7, ["both", "folder"], after=pages)).stdout, failed)
        self.assertEqual((self.place / "both").read_text(), "both of 3.6")
        (self.place / "folder").rmdir()
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), ["host.conf"])

    def test_user_stops_between_two_versions(self):
        (self.target / "host.conf").write_text("line\n")
        for place, signals in ((self.place, (signal.SIGINT, signal.SIGKILL)), (self.target / "moved", (signal.SIGKILL,))):
            self.assertEqual(self.install(self.version(5, ["both"])).stdout, success)
            before = self.state()
            for sent in signals:
                self.assertEqual(self.state(), before)
                self.stop(self.ask(), sent)
            self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={place}", installer=self.folder / "packed").stdout, success)
            self.assertEqual((place / "both").read_text(), "both of 3.6")
            self.assertEqual(self.uninstall(place=place), removed)
            self.assertEqual(self.left(), ["host.conf"])

    def test_changes_of_a_user_between_two_versions_stay(self):
        def files():
            return [path.read_text() for path in (self.target / "app.ini", self.target / "host.conf", self.place / "a.conf")]

        self.place.mkdir(parents=True)
        (self.target / "app.ini").write_text("[S]\nVersion=0\nUser=1\n")
        (self.target / "host.conf").write_text("line\n")
        (self.place / "a.conf").write_text("old")
        self.assertEqual(self.install(self.version(5, ["both", "a.conf"])).stdout, success)
        asking = self.ask()
        self.assertEqual(files(), ["[S]\nVersion=0\nUser=1\n", "line\n", "old"])
        (self.target / "app.ini").write_text("[S]\nVersion=0\nUser=2\n")
        (self.target / "host.conf").write_text("mine\nline\n")
        (self.place / "a.conf").write_text("new")
        self.stop(asking)
        self.assertEqual(files(), ["[S]\nVersion=3.5\nUser=2\n", "mine\nline\nof 3.5\n", "new"])
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(files(), ["[S]\nVersion=0\nUser=2\n", "mine\nline\n", "new"])

    def test_host_saves_its_settings_while_an_update_fails(self):
        ini = self.target / "app.ini"
        ini.write_text("[S]\nVersion=0\nUser=1\n")
        (self.target / "host.conf").write_text("line\n")
        self.assertEqual(self.install(self.version(5, ["both"])).stdout, success)
        packed = self.version(6, [f"f{i}" for i in range(200)], after="<RevertInstallation Special='AutoNext'/>")
        slowly = ["strace", "-f", "-qqq", "-o", "/dev/null", "-e", "inject=renameat:delay_enter=5000"]
        running = subprocess.Popen([*self.as_root, *slowly, packed, "-auto"], env=self.environment(), stderr=subprocess.DEVNULL)
        wait_for((self.place / "f199").exists, "first new file")
        ini.write_text("[S]\nVersion=3.5\nUser=2\n")  # as it has read them
        self.assertFalse((self.place / "f0").exists(), "it was too fast")
        self.assertNotEqual(running.wait(60), 0)
        self.assertEqual(ini.read_text(), "[S]\nVersion=3.5\nUser=2\n")
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(ini.read_text(), "[S]\nVersion=0\nUser=2\n")

    def test_neighbour_goes_before_the_older_version_returns(self):
        self.place.mkdir(parents=True)
        shared, other = self.place / "a.conf", self.target / "Q"
        shared.write_text("the user's")
        (self.target / "host.conf").write_text("line\n")
        packed = self.pack(f"<FN Dest='{self.place}' BackupExisting='1'>a.conf</FN>", {"a.conf": "of Q"}, name="Q",
                           changes=f"<Environment><Append VarName='PATH'>{other}/tools</Append></Environment>",
                           after="<RegisterApplication Special='AutoNext'/>")
        self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={other}", installer=packed).stdout, success)
        self.assertEqual(self.install(self.version(5, ["a.conf"])).stdout, success)
        asking = self.start(self.version(6, ["a.conf"], after=self.question + "<RevertInstallation Special='AutoNext'/>"))
        self.assertEqual(shared.read_text(), "a.conf of 3.6")
        done = self.run_installer("-auto", f"-uninstall={other}/install.log", "-uninstallApp=Q", installer=other / "installer",
                                  ZANTOR_PRODUCT_CHANGE="1")  # it doesn't wait for the other one
        self.assertEqual(done.stdout, removed, done.stderr)
        asking.communicate(b"\n" * 5, 60)
        self.assertEqual(shared.read_text(), "a.conf of 3.5")
        self.assertNotIn(str(other), self.registry())
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(shared.read_text(), "the user's")
        self.assertNotIn("tools", self.registry())

    def test_newer_version_has_its_log_elsewhere(self):
        entry = {"after": "<RegisterApplication Special='AutoNext'/>"}
        copy = self.target / "copy"
        for place, stays in ((copy, True), (self.place, False)):
            old = self.pack("<FN Dest='[DIR]'>old</FN>", {"old": ""}, **entry)
            self.assertEqual(self.install(old).stdout, success)
            packed = self.pack("", {}, log="[DIR]/log/install.log", **entry)
            self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={place}", installer=packed).stdout, success)
            self.assertEqual((self.place / "install.log").exists(), stays)
        for place in (self.place, copy):
            self.assertEqual(self.uninstall(log=place / "log/install.log", place=place), removed)
        self.assertEqual(self.left(), [])

    def test_newer_version_goes_on_where_it_was_cut_off(self):
        self.place.mkdir(parents=True)
        (self.place / "a.conf").write_text("the user's")
        (self.target / "host.conf").write_text("line\n")
        self.assertEqual(self.install(self.version(5, ["a.conf"])).stdout, success)
        packed = self.version(6, ["a.conf", "new"])
        killed = "strace -f -qqq -o /dev/null -P host.conf -e inject=renameat:signal=KILL:when=2".split()  # first the old one's line goes
        self.assertEqual(self.run_program(*self.as_root, *killed, packed, "-auto").returncode, -signal.SIGKILL)
        self.assertTrue((self.place / "new").exists())
        self.assertFalse((self.place / "install.log").exists())
        self.assertEqual(self.run_installer("-auto", installer=packed).stdout, success)
        self.assertEqual((self.place / "a.conf").read_text(), "a.conf of 3.6")
        self.assertEqual(os.listdir(self.folder / "temporary"), [])
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual((os.listdir(self.place), (self.place / "a.conf").read_text()), (["a.conf"], "the user's"))

    def test_entry_is_that_of_the_last_copy(self):
        packed = self.pack("", {}, dialogs="<UnregisterApplication Special='AutoNext'/>",
                           after="<RegisterApplication Special='AutoNext'/>")
        places = [self.target / name for name in "ab"]
        for place in places:
            self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={place}", installer=packed).stdout, success)
        for place, stays in zip(places, (True, False)):
            self.assertEqual(self.uninstall(place=place), removed)
            self.assertEqual("Uninstall\\P" in self.registry(), stays)

    def test_first_installation_goes_without_a_trace(self):
        (self.target / "a.conf").write_text("the user's")
        packed = self.pack("<FN Dest='[DIR]' BackupExisting='1'>b.conf</FN><FN Dest='[DIR]/..' BackupExisting='1' Log='Cleanup'>a.conf</FN>",
                           {"a.conf": "new", "b.conf": "new"},
                           after="<RegisterApplication Special='AutoNext'/><RevertInstallation Special='AutoNext'/>")
        done = self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/P", installer=packed)
        self.assertEqual((done.returncode, done.stderr), (255, "The installation was taken back.\n"))
        self.assertEqual((self.left(), (self.target / "a.conf").read_text()), (["a.conf"], "the user's"))
        self.assertNotIn("Uninstall\\P", self.registry())
        self.assertFalse((self.folder / "registry/ZantorGroup").exists(), "a cleanup would delete the user's file")

    def test_failed_installation_gives_the_registry_back(self):
        place = "Place='HKEY_LOCAL_MACHINE' Path='Software/S"
        other = self.pack("", {}, changes=f"""<Environment><Replace VarName='OTHERS'>1</Replace><Replace VarName='FREE' Log='None'>1</Replace></Environment>
          <AdditionalInstall><Registry><AddValue {place}' Value='A'>old</AddValue><AddValue {place}' Value='B'>old</AddValue>
            <AddValue {place}/K' Value='C'>old</AddValue></Registry></AdditionalInstall>""")
        self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/other", installer=other).stdout, success)
        script = self.folder / "registry/zantor-installer.sh"
        before = self.registry(), script.read_text()
        packed = self.pack("", {}, name="Q", after="<RevertInstallation Special='AutoNext'/>", changes=f"""
          <Environment><Remove VarName='OTHERS'>1</Remove><Replace VarName='OWN'>1</Replace><Remove VarName='OWN'/>
            <Remove VarName='FREE'/><Replace VarName='FREE'>1</Replace></Environment>
          <AdditionalInstall><Registry><AddValue {place}' Value='A'>new</AddValue><RemoveValue {place}' Value='B'/>
            <RemoveKey {place}/K'/></Registry></AdditionalInstall>
          <IniFiles><Add FileName='{self.target}/none/x.ini' Section='S' Key='K'>1</Add></IniFiles>""")
        self.assertNotEqual(self.install(packed).returncode, 0)
        self.assertEqual((self.registry(), script.read_text()), before)
    @unittest.skipUnless(os.geteuid() == 0, "only root gives files away")
    def test_root_does_nothing_that_the_files_of_others_say(self):
        nobody = 65534
        victim = self.target / "victim"
        victim.write_text("")
        self.place.mkdir(parents=True)
        planted = {"install.log": f"{self.place}/install.xml\n\nFILE\tCREATE\t{victim}\n", "install.xml": "<ZantorGroupInstallation/>"}
        for name, text in planted.items():
            (self.place / name).write_text(text)
            os.chown(self.place / name, nobody, nobody)
        packed = self.pack("", {}, after="<RegisterApplication Special='AutoNext'/>",
                           changes="<InstallerControlVariables><ShouldUninstall>SHOULD</ShouldUninstall></InstallerControlVariables>")
        self.assertEqual(self.install(packed).stdout, success)
        self.assertTrue(victim.exists())
        self.assertEqual((self.place / "old-install.log").read_text(), planted["install.log"])
        self.assertEqual([(self.place / name).stat().st_uid for name in planted], [0, 0])

        for name in ("install.log", "install.xml", "install.backup"):
            os.chown(self.place / name, nobody, nobody)
            before = self.state()
            for done in (self.install(packed), self.run_installer("-auto", f"-uninstall={self.place}/install.log", "-uninstallApp=P")):
                self.assertNotEqual(done.returncode, 0)
                self.assertIn(f"{self.place}/{name} belongs to nobody", done.stdout + done.stderr)
                self.assertEqual(self.state(), before)
            os.chown(self.place / name, 0, 0)
        self.assertEqual(self.uninstall(), removed)

    def test_product_in_the_folder_of_another_one(self):
        entry = {"after": "<RegisterApplication Special='AutoNext'/>"}
        self.assertEqual(self.install(self.pack("<FN Dest='[DIR]'>elm</FN>", {"elm": ""}, name="Elm", **entry)).stdout, success)
        before = self.state()
        packed = self.pack("", {}, values="<Value Name='DIR' DataType='cmdlinearg' ArgName='to'>/opt/p</Value>")
        for word in ("-VARIABLE_DIR", "-to"):
            done = self.run_installer("-auto", f"{word}={self.place}", installer=packed)
            self.assertIn("Elm is installed in this folder.", done.stderr)
            self.assertEqual(self.state(), before)
        self.assertEqual(self.run_program(*self.as_root, "sh", "-c", f"yes yes | {packed} -gui=0 -VARIABLE_DIR={self.place}").returncode, 0)
        self.assertFalse((self.place / "elm").exists())
        self.assertNotIn("Elm", self.registry())

    def test_products_of_others_go_first(self):
        old = self.pack("<FN Dest='[DIR]'>old</FN>", {"old": "1"}, name="Old P",
                        after="<RegisterApplication Special='AutoNext'/>", changes=f"""
                          <UninstallWildcards><File Dest="{self.target}" Condition="'[KEEP]'!='1'">cache</File>
                            <File Dest="[DIR]" DeleteParentDirs="1">install.*</File></UninstallWildcards>""")
        (self.target / "cache").write_text("")
        older = self.target / "old"
        self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={older}", installer=old).stdout, success)
        packed = self.pack(
            "", {}, product="<LegacyApplication>Old P</LegacyApplication><MajorVersion>1</MajorVersion><MinorVersion>0</MinorVersion>",
            changes="""<InstallerControlVariables><ShouldUninstall>SHOULD</ShouldUninstall>
              <LegacyInstallation>LEGACY</LegacyInstallation></InstallerControlVariables>
              <Installation><UninstallOverrides><Variable AppList="x;old p" From="YES">KEEP</Variable>
                <Variable From="NONE">DIR</Variable></UninstallOverrides></Installation>""",
            values="<Value Name='YES' DataType='value'>1</Value>")
        self.assertEqual(self.install(packed).stdout, success)
        self.assertIn("cache", self.left())
        self.assertFalse(older.exists())
        self.assertNotIn("Old P", self.registry())
        self.assertIn(["VAR", "LEGACY", "1"], self.log())

    def test_folders_with_files_of_a_user_go_with_the_new_name(self):
        new = "<LegacyApplication>Old P</LegacyApplication><MajorVersion>2</MajorVersion><MinorVersion>0</MinorVersion>"
        for name, product, place in ("Old P", "", "old"), ("P", new, "old"), ("P", new, "V/P"):
            packed = self.pack("<FN Dest='[DIR]/etc' Log='None'>conf</FN>", {"conf": ""}, name=name, product=product,
                               after="<RegisterApplication Special='AutoNext'/>",
                               changes="<InstallerControlVariables><ShouldUninstall>SHOULD</ShouldUninstall></InstallerControlVariables>")
            done = self.run_installer("-auto", f"-VARIABLE_DIR={self.target / place}", installer=packed)
            self.assertEqual(done.stdout, success)
        for conf in self.target.rglob("conf"):
            conf.unlink()
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), [])

    def test_products_that_only_left_their_files(self):
        (self.target / "very old").write_text("")
        changes = f"""<InstallerControlVariables><ShouldUninstall>SHOULD</ShouldUninstall></InstallerControlVariables>
          <Installation><Uninstall><ManualUninstall Condition="'[DIR]'!=''">ByHand</ManualUninstall></Uninstall></Installation>
          <ByHand><RemoveFile>{self.target}/very old</RemoveFile></ByHand>"""
        for name in "ab":
            packed = self.pack(f"<FN Dest='[DIR]'>{name}</FN>", {name: name}, changes=changes)
            self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual(sorted(os.listdir(self.place)), ["b", "install.backup", "install.log", "install.xml", "installer"])
        self.assertFalse((self.target / "very old").exists())

    def test_uninstallers_of_others(self):
        store, tool = self.folder / "registry/machine.registry", self.target / "remove tool"
        store.parent.mkdir()
        entry = "[HKEY_LOCAL_MACHINE\\Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\{}]\n"
        store.write_text(entry.format("Tool 2") + f'"Publisher"="Others"\n"UninstallString"="\\"{tool}\\" --all"\n\n' +
                         entry.format("Tool 3") + '"Publisher"="Else"\n')
        tool.write_text(f"""#!/bin/sh
            echo "$*" >{self.target}/words
            sed -i '/Tool 2/,/^$/d' {store}""")
        tool.chmod(0o755)
        packed = self.pack("", {}, dialogs="""<ExternalUninstall><ExternalLegacyApplication Details="substring"
            Publisher="Others" Arguments="-q [DIR]">Tool</ExternalLegacyApplication></ExternalUninstall>""")
        self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual((self.target / "words").read_text(), f"--all -q {self.place}\n")
        self.assertNotIn("Tool 2", self.registry())

    def test_product_inside_another_one(self):
        text = "What the part does"
        inner = self.pack("<FN Dest='[DIR]'>part</FN>", {"part": text}, name="Part", archive=True).read_bytes()
        packed = self.pack("", {"part.bin": inner},
                           values=f"<Value Name='inner/DIR' DataType='value'>{self.target}/part</Value>",
                           changes="<InstallationBinary Alias='inner'>part.bin</InstallationBinary>",
                           dialogs="<Ask><PlainEditText>inner/part</PlainEditText><Field Type='Directory' Label='Part'>inner/DIR</Field></Ask>",
                           after="<EmbeddedInstall InstallerAlias='inner' Special='AutoNext'/><PostInstall Special='AutoNext'/>")
        place = self.target / "chosen"
        for words in ("-gui=0", "-configFile=config.xml"):
            done = subprocess.run([*self.as_root, packed, words, f"-VARIABLE_DIR={self.place}"], input=f"\n{place}\n", text=True,
                                  capture_output=True, cwd=self.folder, env=self.environment(), timeout=60)
            self.assertEqual((done.returncode, done.stderr), (0, ""))
            self.assertEqual((place / "part").read_text(), text)
            self.assertEqual(text in done.stdout, words == "-gui=0")
            self.assertIn("Part", self.registry())
            self.assertEqual(self.uninstall(), removed)
            self.assertEqual(self.uninstall(place=place), removed)
        self.assertEqual(self.left(), [])

    def test_product_inside_another_one_is_updated_as_if_it_came_alone(self):
        def install(name, *words):
            plugin = "<FN Dest='[APP]' Condition=\"'[APP_FOUND]'!='0'\">plugin</FN>"
            inner = self.pack(f"<FN Dest='[CACHE]'>{name}</FN>{plugin}", {name: "", "plugin": ""}, name="Part", archive=True,
                              changes="<InstallerControlVariables><ShouldUninstall>SHOULD</ShouldUninstall></InstallerControlVariables>",
                              values="""<Value Name='HOST' DataType='cmdlinearg' ArgName='host'>usual</Value>
                                <Value Name='APP' DataType='value'>/none</Value><Value Name='APP_FOUND' DataType='checkfile'>$APP/app</Value>
                                <Value Name='CACHE' DataType='value' Flags='recalculate'>$DIR/$HOST</Value>""").read_bytes()
            suite = self.pack("", {"part.bin": inner}, changes="<InstallationBinary Alias='inner'>part.bin</InstallationBinary>",
                              after="<EmbeddedInstall InstallerAlias='inner' Special='AutoNext'/>")
            self.assertEqual(self.install(suite, *words).stdout, success)
            files = {str(path.relative_to(self.target)) for path in self.target.rglob("*") if path.is_file()}
            return sorted(path for path in files if not path.startswith("V/P/") and "install" not in path)

        place = f"-VARIABLE_inner/DIR={self.target}/part"
        self.assertEqual(install("one", place, "-host=given"), ["part/given/one"])
        self.assertEqual(install("two"), ["part/usual/two"])
        self.assertEqual(install("three", place + "2"), ["part2/usual/three"])
        (self.target / "app").write_text("")
        self.assertEqual(install("four", f"-VARIABLE_inner/APP={self.target}"), ["app", "part2/usual/four", "plugin"])

    def test_product_inside_another_one_keeps_what_its_user_changes(self):
        part = self.target / "part"
        page = """<CopyProgress Condition='0'><Trigger EvaluateOn='Start' Type='FileCheck' Variable='FOUND' Value='[DIR]/conf'/>
          <Trigger EvaluateOn='Start' Type='VarChange' Variable='FOUND' Value='other triggers'/></CopyProgress>"""
        once = "Log='None' Condition=\"'[FOUND]'=='0'\""
        for attributes, text, expected in ("", "logged", "logged"), (once, "new", "new"), (once, "newer", "mine"):
            inner = self.pack(f"<FN Dest='[DIR]' {attributes}>conf</FN>", {"conf": text}, name="Part", archive=True, dialogs=page,
                              changes="<InstallerControlVariables><ShouldUninstall>SHOULD</ShouldUninstall></InstallerControlVariables>",
                              values="<Value Name='FOUND' DataType='checkfile' Flags='temporary'>$DIR/conf</Value>").read_bytes()
            suite = self.pack("", {"part.bin": inner}, changes="<InstallationBinary Alias='inner'>part.bin</InstallationBinary>",
                              after="<EmbeddedInstall InstallerAlias='inner' Special='AutoNext'/>")
            self.assertEqual(self.install(suite, f"-VARIABLE_inner/DIR={part}").stdout, success)
            self.assertEqual((part / "conf").read_text(), expected)
            (part / "conf").write_text("mine")

    def test_product_inside_another_one_for_its_user_alone(self):
        inner = self.pack("", {}, name="Part", archive=True, dialogs="<UnregisterApplication Special='AutoNext'/>",
                          changes=f"""<Environment><Replace VarName='PART'>[DIR]</Replace></Environment>
                            <Shortcuts><Add Type='Uninstall' Dest='{self.target}'>Remove.desktop</Add></Shortcuts>""").read_bytes()
        store, session = (self.folder / "registry" / name for name in ("user.registry", "zantor-installer.conf"))
        (self.folder / "way").symlink_to(self.target)
        for is_everybodys, folder in (1, self.folder / "way"), (0, self.target):  # the next version is for the user alone
            packed = self.pack("", {"part.bin": inner}, after="<EmbeddedInstall InstallerAlias='inner' Special='AutoNext'/>",
                               values=f"<Value Name='inner/DIR' DataType='value'>{folder}/part</Value>",
                               changes=f"<InstallationBinary Alias='inner' WithElevatedPrivileges='{is_everybodys}'>part.bin</InstallationBinary>")
            self.assertEqual(self.install(packed).stdout, success)
            self.assertEqual("PART" in self.registry(), is_everybodys == 1)
            self.assertEqual("Uninstall\\Part]" in self.registry(), is_everybodys == 1)
        self.assertIn('"PART"=', store.read_text())
        self.assertIn("Uninstall\\Part]", store.read_text())
        self.assertIn("PART=", session.read_text())
        self.assertIn("pkexec", (self.target / "Remove.desktop").read_text())
        self.assertEqual(self.uninstall(place=self.target / "part"), removed)
        self.assertEqual([store.exists(), session.exists()], [False, False])

    def test_product_inside_another_one_goes_back_by_itself(self):
        part = self.target / "part"
        for size, blocks in ((1, "unlimited"), (24 << 20, "20000")):
            inner = self.pack("<FN Dest='[DIR]'>big</FN><FN Dest='[DIR]'>part</FN>", {"part": str(size), "big": os.urandom(size)},
                              name="Part", archive=True).read_bytes()
            packed = self.pack("", {"part.bin": inner}, changes="<InstallationBinary Alias='inner'>part.bin</InstallationBinary>",
                               values=f"<Value Name='inner/DIR' DataType='value'>{part}</Value>",
                               after="<EmbeddedInstall InstallerAlias='inner' Special='AutoNext'/>")
            before = {path: path.read_bytes() for path in part.rglob("*")}
            done = self.run_program(*self.as_root, "bash", "-c", 'ulimit -f "$0"; "$@"', blocks, packed, "-auto", f"-VARIABLE_DIR={self.place}")
            self.assertEqual(done.returncode == 0, size == 1, done.stderr)
        self.assertIn(f"FAILED to Overwrite {part}/big", done.stderr)
        self.assertEqual({path: path.read_bytes() for path in part.rglob("*")}, before)
        self.assertEqual(os.listdir(self.folder / "temporary"), [])

    def test_cleanup(self):
        left = [self.target / name for name in ("cache", "kept", "data/x")]
        (self.target / "data").mkdir()
        for path in left:
            path.write_text("")
        log = self.folder / "registry/ZantorGroup/zantor_installs_cleanup.log"
        log.parent.mkdir(parents=True)
        log.write_text(f"FILE\t{self.target}/gone\nLATER\tx\nFILE\t{self.target}/kept\n")
        packed = self.pack("<FN Dest='[DIR]' Log='Cleanup'>a</FN>", {"a": "1"}, changes=f"""
            <Installation><Cleanup><Add><File>{self.target}/cache</File><Dir>{self.target}/data</Dir></Add>
              <Remove><File>{self.target}/kept</File></Remove></Cleanup></Installation>
            <Environment><Replace VarName='LEFT' Log='Cleanup'>1</Replace></Environment>""")
        self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual(log.read_text().splitlines(), [
            f"FILE\t{self.place}/a", f"FILE\t{self.target}/cache", f"FILE\t{self.target}/gone",
            f"DIR\t{log.parent}", f"DIR\t{self.target}/data", "ENV\tLEFT", "LATER\tx"])
        self.assertEqual(self.uninstall(), removed)
        self.assertIn("LEFT", self.registry())
        cleaner = self.pack("", {}, after="<CleanupDetails Special='AutoNext'/><InstallationCleanup Special='AutoNext'/>")
        done = self.run_installer("-gui=0", f"-VARIABLE_DIR={self.place}", installer=cleaner)
        for line in ("Files:", f"Delete {self.target}/cache", f"Missing {self.target}/gone", "Unknown action LATER\tx",
                     f"FAILED to remove {self.target}/data"):
            self.assertIn(line, done.stdout.splitlines())
        self.assertEqual(log.read_text().splitlines(), [f"DIR\t{log.parent}", f"DIR\t{self.target}/data", "LATER\tx"])
        self.assertNotIn("LEFT", self.registry())

    def test_values_from_another_product(self):
        kind = "<Value Name='KIND' DataType='value'>fine</Value>"
        other = self.pack("", {}, values=kind, after="<RegisterApplication Special='AutoNext'/>")
        self.assertEqual(self.install(other).stdout, success)
        self.as_root = [*self.as_root, "sh", "-c", 'sleep 600 & "$@"; kill $!', "sh"]
        cases = [("installvar", "AppName='P'", "KIND", "fine"), ("installvar", "AppName='Q' Default='none'", "KIND", "none"),
                 ("install_app", "", "P", "1"), ("install_app", "", "Q", "0"),
                 ("install_xml_data", "AppName='P'", "ZantorGroupInstallation/ProductDesc/Fullname", "P"),
                 ("checkproc", "", "sleep", "1"), ("checkproc", "Directory='/none'", "sleep", "0")]
        values = "".join(f"<Value Name='V{i}' DataType='{type}' {more}>{text}</Value>"
                         for i, (type, more, text, _) in enumerate(cases))
        self.place = self.target / "V" / "Q"
        self.assertEqual(self.install(self.pack("", {}, values=values)).stdout, success)
        found = {line[1]: line[2] for line in self.log() if line[0] == "VAR"}
        self.assertEqual([found[f"V{i}"] for i in range(len(cases))], [case[3] for case in cases])


if __name__ == "__main__":
    main()
