"""Products that an earlier installer has installed, or whose neighbours one has removed: their logs say less."""

import os
import re
import shutil

from harness import main
from product import ProductTest, removed, success


class EarlierInstallers(ProductTest):
    def forget(self, name, word):
        """As an installer would have it that didn't log these lines yet."""
        log = self.target / name / "install.log"
        log.write_text("".join(line for line in log.read_text().splitlines(True) if not line.startswith(word)))

    def remove(self, name, **environment):
        place = self.target / name
        done = self.run_installer("-auto", f"-uninstall={place}/install.log", f"-uninstallApp={name}", installer=place / "installer", **environment)
        self.assertEqual(done.stdout, removed, done.stderr)

    def test_files_that_a_neighbour_had_made(self):
        """Its uninstaller has left them to this product, as if that had replaced somebody's."""
        menu = self.target / "menu"
        menu.mkdir()
        packed = self.pack(f"<FN Dest='{menu}'>common</FN><FN Dest='{menu}' BackupExisting='1'>theme</FN>", {"common": "", "theme": ""},
                           changes=f"<Shortcuts><Add Type='File' Dest='{menu}' Target='[DIR]/installer'>P.desktop</Add></Shortcuts>")
        self.assertEqual(self.install(packed).stdout, success)
        log = self.place / "install.log"
        log.write_text(re.sub("CREATE(?=.*/menu/)", "OVER", log.read_text()))
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), ["menu", "menu/theme"])

    def test_file_that_the_newer_version_leaves_out(self):
        """The old backup lacks its details."""
        theme = self.target / "theme"
        theme.write_text("the user's")
        self.assertEqual(self.install(self.pack(f"<FN Dest='{self.target}' BackupExisting='1'>theme</FN>", {"theme": "new"})).stdout, success)
        backup = self.place / "install.backup"
        os.truncate(backup, backup.stat().st_size - 28)
        self.assertEqual(self.install(self.pack("", {})).stdout, success)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(theme.read_text(), "the user's")

    def test_lines_without_a_time(self):
        """They were added before a newer version has replaced the file."""
        conf = self.target / "host.conf"
        conf.write_text("# plugins\n")
        adds = f"<ModifyFiles><File Path='{conf}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>"
        older = self.pack("<FN Dest='[DIR]'>lines</FN>", {"lines": "1\n# plugins\n1\nline"}, changes=adds)
        self.assertEqual(self.install(older).stdout, success)
        log = self.place / "install.log"
        log.write_text(re.sub(r"\nADDED\t.*", "", log.read_text()))
        newer = self.pack(f"<FN Dest='{self.target}' BackupExisting='1'>host.conf</FN>", {"host.conf": "new"})
        for _ in range(2):
            self.assertEqual(self.install(newer).stdout, success)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(conf.read_text(), "# plugins\n")

    def test_files_that_two_products_have_replaced(self):
        """The logs don't say which of them came later."""
        theme, menu = self.target / "theme", self.target / "menu"
        menu.mkdir()
        theme.write_text("the user's")
        for order in ("AB", "BA"):
            for name in "AB":
                packed = self.pack(f"<FN Dest='{self.target}' BackupExisting='1'>theme</FN>", {"theme": f"of {name}"}, name=name,
                                   after="<RegisterApplication Special='AutoNext'/>", last="<UnregisterApplication Special='AutoNext'/>",
                                   changes=f"<Shortcuts><Add Type='File' Dest='{menu}' Target='[DIR]/installer'>P.desktop</Add></Shortcuts>")
                self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/{name}", installer=packed)
                self.forget(name, "WROTE")
            for name, left in zip(order, (f"of {order[1]}", "the user's")):
                self.remove(name)
                self.assertEqual(theme.read_text(), left)
            self.assertEqual(self.left(), ["menu", "theme"])

    def test_settings_that_two_products_have_changed(self):
        """Both are updated before they go."""
        ini, key = self.target / "host.ini", "Place='HKEY_LOCAL_MACHINE' Path='Software/Host' Value='Home'"
        ini.write_text("[Host]\nHome=the user's\n")

        def add(name, version, replaces):
            text = f"of {name}{version}"
            packed = self.pack("", {}, name=name, after="<RegisterApplication Special='AutoNext'/>",
                               last="<UnregisterApplication Special='AutoNext'/>", changes=f"""
              <InstallerControlVariables>{"<ShouldUninstall>SHOULD</ShouldUninstall>" * replaces}</InstallerControlVariables>
              <IniFiles><Add FileName='{ini}' Section='Host' Key='Home'>{text}</Add></IniFiles>
              <Environment><Replace VarName='HOST'>{text}</Replace></Environment>
              <AdditionalInstall><Registry><AddValue {key}>{text}</AddValue></Registry></AdditionalInstall>""")
            done = self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/{name}", installer=packed)
            self.assertEqual(done.stdout, success, done.stderr)

        for replaces, order in ((False, "AB"), (False, "BA"), (True, "AB"), (True, "BA")):
            with self.subTest(replaces=replaces, order=order):
                for name in "AB":
                    add(name, 1, replaces)
                    self.forget(name, "WROTE")
                for name in "AB":
                    add(name, 2, replaces)
                for name in order:
                    self.remove(name)
                    if name == order[0]:
                        registry = (self.folder / "registry/machine.registry").read_text()
                        self.assertIn(f"of {order[1]}2", ini.read_text())
                        self.assertEqual(registry.count(f'"of {order[1]}2"'), 2, registry)
                self.assertEqual(ini.read_text(), "[Host]\nHome=the user's\n")
                self.assertEqual(self.left(), ["host.ini"])

    def test_port_that_two_products_have_opened(self):
        """Each log says so where both rules have the same name."""
        rules, path = self.firewall()
        for name in "AB":
            packed = self.pack("", {}, name=name, after="<RegisterApplication Special='AutoNext'/>", changes="<Firewall><Port Port='80' Protocol='TCP'>Web</Port></Firewall>")
            self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/{name}", installer=packed, **path)
            log = self.target / name / "install.log"
            log.write_text(re.sub(r"(PORT\t80\t)(\tWeb)\s+WROTE.*", r"\1TCP\2", log.read_text()))
            self.assertIn("PORT\t80\tTCP\tWeb", log.read_text())
        for name, is_open in (("A", True), ("B", False)):
            self.remove(name, **path)
            self.assertEqual("80/tcp" in rules.read_text(), is_open)

    def test_newer_version_has_what_the_older_one_left_for_a_cleanup(self):
        """Somebody else's cleanup leaves it, also where the older log doesn't name it or the product has a new name."""
        should = "<InstallerControlVariables><ShouldUninstall>SHOULD</ShouldUninstall></InstallerControlVariables>"

        def add(name, version, folder=None, about="", changes=""):
            packed = self.pack(f"<FN Dest='[DIR]/data' Log='Cleanup'>notes{version}</FN>", {f"notes{version}": ""}, name=name, changes=changes,
                               product=f"<MajorVersion>{version}</MajorVersion><MinorVersion>0</MinorVersion>{about}", after="<RegisterApplication Special='AutoNext'/>",
                               last="<InstallationCleanup Special='AutoNext'/><UnregisterApplication Special='AutoNext'/>")
            done = self.run_installer("-auto", f"-VARIABLE_DIR={self.target}/{folder or name}", installer=packed)
            self.assertEqual(done.stdout, success, done.stderr)
            return self.target / (folder or name)

        for case in ({"name": "A"}, {"name": "A", "changes": should}, {"name": "A", "changes": should, "folder": "moved"},
                     {"name": "New A", "changes": should, "about": "<LegacyApplication>A</LegacyApplication>"}):
            with self.subTest(case):
                shutil.rmtree(self.target)
                shutil.rmtree(self.folder / "registry", ignore_errors=True)
                old = add("A", 1)
                self.forget("A", "CLEANUP")
                other = add("B", 1)
                add(version=2, **case)
                self.remove("B")
                self.assertFalse((other / "data/notes1").exists())
                self.assertTrue((old / "data/notes1").exists())

    def test_answers_for_another_machine(self):
        """They say where the other one had a file."""
        packed = self.pack("", {}, values=f"<Value Name='HOST' DataType='checkfile'>{self.target}/host</Value>")
        answers = self.folder / "answers.xml"
        answers.write_text(f"<DefValues><Value Name='HOST' DataType='value' Literal='1'>{self.target}/host</Value></DefValues>")
        for found in ("0", f"{self.target}/host"):
            self.assertEqual(self.install(packed, f"-configFile={answers}").stdout, success)
            self.assertIn(["VAR", "HOST", found], self.log())
            (self.target / "host").touch()


if __name__ == "__main__":
    main()
