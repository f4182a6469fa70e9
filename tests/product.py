"""For tests that install a product of their own."""

import os
import subprocess

from harness import InstallerTest, programs

success = "Automatic installation was successful!\n"
removed = "Automatic uninstallation was successful!\n"
removed_with_errors = "The automatic uninstaller has encountered an ERROR!\n"


class ProductTest(InstallerTest):
    def setUp(self):
        super().setUp()
        self.target = self.folder / "t"
        self.target.mkdir()
        self.place = self.target / "V" / "P"

    def pack(self, sets, files, values="", log="[DIR]/install.log", dialogs="", changes="", product="", after="",
             name="P", archive=False, last=""):
        """An installer for these files, with the uninstaller and the description among them."""
        description, content = self.folder / "description", self.folder / "content"
        for folder in (description, content):
            subprocess.run(["rm", "-rf", folder], check=True)
            folder.mkdir()
        for path, data in {**files, "installer": (programs / "installer").read_bytes()}.items():
            (content / path).parent.mkdir(exist_ok=True)
            (content / path).write_bytes(data if isinstance(data, bytes) else data.encode())
        one = "<MajorVersion>1</MajorVersion><MinorVersion>0</MinorVersion>"
        walk = "<CopyProgress Special='AutoNext'/>{}<Finish Special='Finish'/>"
        if not last and "<RegisterApplication" in dialogs + after:
            last = "<UnregisterApplication Special='AutoNext'/>"
        text = f"""<ZantorGroupInstallation>
          <ProductDesc><Fullname>{name}</Fullname>{product or one}</ProductDesc>
          <Installation><Uninstall><UninstallXmlFile>[DIR]/install.xml</UninstallXmlFile>
            <UninstallCmd>[DIR]/installer</UninstallCmd>
            <InstallLogFile>{log}</InstallLogFile><InstallBackupFile>[DIR]/install.backup</InstallBackupFile>
          </Uninstall></Installation>
          <DefValues><Value Name="DIR" DataType="value" UseOld="1">/opt/p</Value>{values}</DefValues>
          <FileSet Name="all">{sets}<FN Dest="[DIR]" Executable="1">installer</FN><FN Dest="[DIR]">install.xml</FN></FileSet>
          {changes}
          <UninstallWildcards><File Dest="[DIR]">install.log</File>
            <File Dest="[DIR]" DeleteParentDirs="1">install.backup</File></UninstallWildcards>
          <Dialogs>{dialogs}{walk.format(after)}</Dialogs>
          <UninstallDialogs>{dialogs}{walk.format(last)}</UninstallDialogs></ZantorGroupInstallation>"""
        for folder in (description, content):
            (folder / "install.xml").write_text(text)
        done = self.run_program(programs / "pack_installer", *["--archive"] * archive, description, content, "packed")
        self.assertEqual(done.returncode, 0, done.stderr)
        return self.folder / "packed"

    def firewall(self):
        """A firewall's program with these rules, and the environment that finds it."""
        rules, folder = self.folder / "rules", self.folder / "bin"
        folder.mkdir()
        for path in (rules, self.folder / "rules.broken"):
            path.write_text("")
        (folder / "ufw").write_text(f"""#!/bin/sh
            case "$1" in
            status) echo 'Status: active'; cat {rules};;
            allow) [ "$2" != "$(cat {rules}.broken)" ] && echo "$2  ALLOW IN  Anywhere  # $4" >>{rules};;
            delete) sed -i "\\:^$3 :d" {rules};;
            esac""")
        (folder / "ufw").chmod(0o755)
        return rules, {"PATH": f"{folder}:{os.environ['PATH']}"}

    def install(self, packed, *words, **environment):
        return self.run_installer("-auto", f"-VARIABLE_DIR={self.place}", *words, installer=packed, **environment)

    def uninstall(self, log=None, place=None, **environment):
        place = place or self.place
        done = self.run_installer("-auto", f"-uninstall={log or place / 'install.log'}", "-uninstallApp=P",
                                  installer=place / "installer", **environment)
        self.assertEqual(done.returncode == 0, done.stdout == removed, done.stderr)
        return done.stdout

    def log(self, place=None):
        return [line.split("\t") for line in ((place or self.place) / "install.log").read_text().splitlines()]

    def left(self):
        return sorted(str(path.relative_to(self.target)) for path in self.target.rglob("*"))
