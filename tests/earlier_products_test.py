"""A product over its earlier version, and others that bring or replace products."""

import os
import subprocess

from harness import main
from product import ProductTest, removed, success

failed = "The automatic installer has encountered an ERROR!\n"


class EarlierProducts(ProductTest):
    def version(self, minor, names, minest="", files=None, **more):
        """Registers itself, and goes back when it fails."""
        sets = "".join(f"<FN Dest='[DIR]' {'BackupExisting=%r' % '1' if 'conf' in name else ''}>{name}</FN>" for name in names)
        return self.pack(
            sets, {name: f"{name} of 3.{minor}" for name in names} | (files or {}),
            product=f"<MajorVersion>3</MajorVersion><MinorVersion>{minor}</MinorVersion>" +
                    (f"<MinestVersion>{minest}</MinestVersion>" if minest else ""),
            values="<Value Name='ERROR' DataType='value' Flags='temporary'>0</Value>",
            changes=f"""<InstallerControlVariables><ShouldUninstall>SHOULD</ShouldUninstall>
                <InstallError>ERROR</InstallError></InstallerControlVariables>
              <Environment><Append VarName='PATH'>{self.target}/tools{minor}</Append></Environment>
              <IniFiles><Add FileName='{self.target}/app.ini' Section='S' Key='Version'>3.{minor}</Add></IniFiles>""",
            after="""<RevertInstallation Special='AutoNext' Condition="'[ERROR]'=='1'"/>
              <RegisterApplication Special='AutoNext' Condition="'[ERROR]'!='1'"/>""", **more)

    def registry(self):
        return (self.folder / "registry" / "machine.registry").read_text()

    def state(self):
        """All that a product may change: its files, others' files, the registry."""
        files = {path: (path.read_bytes(), path.stat().st_mode) for path in self.target.rglob("*") if path.is_file()}
        return files, self.left(), self.registry()

    def test_newer_version_replaces_the_older_one(self):
        (self.place).mkdir(parents=True)
        (self.place / "a.conf").write_text("the user's")
        self.assertEqual(self.install(self.version(5, ["a.conf", "only-old", "both"])).stdout, success)
        done = self.install(self.version(6, ["a.conf", "both", "only-new"], minest="02"))
        self.assertEqual((done.stdout, done.stderr), (success, ""))
        self.assertEqual(sorted(os.listdir(self.place)),
                         ["a.conf", "both", "install.backup", "install.log", "install.xml", "installer", "only-new"])
        self.assertEqual((self.place / "both").read_text(), "both of 3.6")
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
        self.assertEqual(self.install(self.version(5, ["a.conf", "both", "old"])).stdout, success)
        (self.place / "old").chmod(0o640)
        before = self.state()
        size = sum(path.stat().st_size for path in self.place.iterdir()) * 2
        packed = self.version(6, ["new.conf", "both", "big"], files={"big": os.urandom(size)})
        for blocks, reason in ((size * 3 // 4 // 1024, f"FAILED to Create {self.place}/big"),
                               (100, "ERROR: P could not be saved")):
            done = self.run_program(*self.as_root, "bash", "-c", 'ulimit -f "$0"; "$@"', str(blocks), packed, "-auto",
                                    f"-VARIABLE_DIR={self.place}")
            self.assertNotEqual(done.returncode, 0)
            self.assertIn(reason, done.stderr)
            self.assertEqual(self.state(), before, done.stderr)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual((self.place / "a.conf").read_text(), "the user's")
        self.assertEqual((self.target / "app.ini").read_text(), "[S]\nVersion=0\n")


if __name__ == "__main__":
    main()
