"""Root's installer at work for others: for whoever called sudo, and in folders that strangers may write to."""

import os
import subprocess
import unittest

from harness import main
from product import ProductTest, removed, success

ann = 4242


@unittest.skipIf(os.geteuid() != 0, "needs other users")
class Caller(ProductTest):
    """The machine's own folders are the test's, and root is careful about new files."""

    as_root = ["unshare", "--mount", "sh", "-c", """for folder in /etc /usr/local/lib; do
        mount --bind "$HOME/machine$folder" $folder || exit; done; umask 077; HOME=$HOME/machine/root exec "$@" """, "sh"]

    def setUp(self):
        super().setUp()
        if subprocess.run(["unshare", "--mount", "true"], capture_output=True).returncode != 0:
            self.skipTest("no mounts of one's own here")
        for folder in ("etc", "usr/local/lib", "root"):
            (self.folder / "machine" / folder).mkdir(parents=True)
        self.home = self.target / "ann"
        for folder in (self.home, self.home / ".config"):
            folder.mkdir()
            os.chown(folder, ann, ann)
        (self.folder / "machine/etc/passwd").write_text(f"root:x:0:0::/root:/bin/sh\nann:x:{ann}:{ann}::{self.home}:/bin/sh\n")
        self.folder.chmod(0o755)

    def environment(self, **more):
        words = super().environment(**more)
        del words["ZANTOR_REGISTRY"]
        return words

    def access(self, folder):
        """Who owns what is in the folder, and its mode."""
        return {str(path.relative_to(folder)): (path.lstat().st_uid, path.stat().st_mode & 0o777)
                for path in folder.rglob("*")}

    def test_what_is_the_callers_own(self):
        packed = self.pack("<FN Dest='[DIR]/lib'>a</FN>", {"a": "text"}, changes="""
          <IniFiles><Add FileName='[SHELL/APPDATA]/host.ini' Section='S' Key='K'>1</Add></IniFiles>
          <Shortcuts><Add Type='File' Dest='[$HOME]/menu' Target='[DIR]/installer'>P.desktop</Add></Shortcuts>
          <AdditionalInstall><CopyFile Dest='[$HOME]/copy'>[DIR]/lib/a</CopyFile>
            <Registry><AddValue Place='HKEY_CURRENT_USER' Path='Software/P' Value='V'>1</AddValue></Registry>
          </AdditionalInstall>""")
        store = self.home / ".config/zantor/user.registry"
        root_store = self.folder / "machine/root/.config/zantor/user.registry"
        self.place = "~/apps/p"
        self.assertEqual(self.install(packed, SUDO_UID=str(ann)).stdout, success)
        self.place = self.home / "apps/p"
        folder, text, program, private = (ann, 0o755), (ann, 0o644), (ann, 0o755), (0, 0o600)
        self.assertEqual(self.access(self.home), {
            "apps": folder, "apps/p": folder, "apps/p/lib": folder, "apps/p/lib/a": text, "apps/p/installer": program,
            "apps/p/install.xml": (0, 0o644), "apps/p/install.log": private, "apps/p/install.backup": private,
            "menu": folder, "menu/P.desktop": program, "copy": text, ".config": folder, ".config/host.ini": text,
            ".config/zantor": folder, ".config/zantor/user.registry": text, ".config/zantor/user.registry.lock": (ann, 0o600)})
        self.assertIn('"V"="1"', store.read_text())
        self.assertFalse(root_store.exists())

        # Earlier installers have left such values in root's store.
        root_store.parent.mkdir(parents=True)
        store.rename(root_store)
        self.assertEqual(self.uninstall(SUDO_UID=str(ann)), removed)
        self.assertFalse(root_store.exists())

    def test_a_part_for_the_caller_alone_leaves_their_home_as_it_was(self):
        before = self.access(self.home)
        part = self.pack("", {}, name="Part", archive=True, dialogs="<UnregisterApplication Special='AutoNext'/>",
                         changes="<Environment><Replace VarName='PART'>[DIR]</Replace></Environment>").read_bytes()
        packed = self.pack("", {"part.bin": part}, after="<EmbeddedInstall InstallerAlias='inner' Special='AutoNext'/>",
                           values=f"<Value Name='inner/DIR' DataType='value'>{self.target}/part</Value>",
                           changes="<InstallationBinary Alias='inner' WithElevatedPrivileges='0'>part.bin</InstallationBinary>")
        self.assertEqual(self.install(packed, SUDO_UID=str(ann)).stdout, success)
        self.assertIn(".config/environment.d/zantor-installer.conf", self.access(self.home))
        self.assertEqual(self.uninstall(place=self.target / "part", SUDO_UID=str(ann)), removed)
        self.assertEqual(self.access(self.home), before)

    def test_links_of_strangers(self):
        packed = self.pack("<FN Dest='[DIR]'>a</FN>", {"a": "text"})
        shared, secret = self.target / "shared", self.target / "secret"
        for folder in (shared, secret):
            folder.mkdir()
        shared.chmod(0o777)
        (secret / "a").write_text("secret")
        for link, target in (("a", secret / "a"), ("way", secret)):
            (shared / link).symlink_to(target)
            os.lchown(shared / link, ann, ann)
        self.place = shared / "way/p"
        self.assertNotEqual(self.install(packed, "-sharedFolder").returncode, 0)
        self.assertEqual(list(self.access(secret)), ["a"])
        self.place = shared
        self.assertEqual(self.install(packed, "-sharedFolder").stdout, success)
        self.assertEqual(((shared / "a").read_text(), (secret / "a").read_text()), ("text", "secret"))
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(sorted(os.listdir(shared)), ["way"])

    def test_links_to_settings(self):
        """Root reads behind them what everybody may read, and changes the user's file. It leaves the others."""
        add = "<Add FileName='[$HOME]/{}.ini' Section='S' Key='K'>1</Add>".format
        for name, mode, expected in ("managed", 0o644, "[S]\nA=1\nK=1\n"), ("secret", 0o600, "[S]\nA=1\n"):
            with self.subTest(name):
                settings, link = self.target / name, self.home / f"{name}.ini"
                settings.write_text("[S]\nA=1\n")
                settings.chmod(mode)
                link.symlink_to(settings)
                os.lchown(link, ann, ann)
                packed = self.pack("", {}, changes=f"<IniFiles>{add(name)}</IniFiles>")
                self.place = self.target / f"p-{name}"
                done = self.install(packed, SUDO_UID=str(ann))
                is_open = mode == 0o644
                self.assertEqual((done.returncode == 0, link.is_symlink()), (is_open, not is_open), done.stdout)
                self.assertEqual(f"({link} is a link that ann has made)" in done.stderr, not is_open, done.stderr)
                self.assertEqual((link.read_text(), settings.read_text()), (expected, "[S]\nA=1\n"))

    def test_roots_links_in_a_namespace_of_a_users_own(self):
        self.as_root = ["setpriv", f"--reuid={ann}", f"--regid={ann}", "--clear-groups", "unshare", "--map-root-user"]
        if subprocess.run([*self.as_root, "true"], capture_output=True).returncode != 0:
            self.skipTest("no namespaces for users here")
        packed, link = self.pack("", {}), self.target / "link"
        packed.chmod(0o755)
        link.symlink_to(self.home)
        self.place = link / "p"
        own = {"TMPDIR": str(self.home), "ZANTOR_REGISTRY": str(self.home / "registry")}
        done = self.install(packed, **own)
        self.assertEqual(done.stdout, success, done.stderr)
        self.assertEqual(self.uninstall(**own), removed)

    def test_where_others_can_change_what_root_runs(self):
        conf, projects = self.target / "host.conf", self.target / "projects"
        conf.write_text("# plugins\nsecure=yes\n")
        projects.mkdir()
        packed = self.pack("<FN Dest='[DIR]'>lines</FN>", {"lines": "1\n# plugins\n1\nplugin p\n"}, changes=f"""
          <ModifyFiles><File Path='{conf}' Command='AddAfter'>[DIR]/lines</File></ModifyFiles>""")
        self.assertEqual(self.install(packed).stdout, success)
        before, lines = self.left(), conf.read_text()

        os.chown(projects, ann, ann)
        self.place = projects / "a/p"
        for words in ([], ["-ignoreErrors"], ["-quiet=0"]):
            with self.subTest(words):
                done = self.install(packed, *words, PKEXEC_UID=str(ann))
                said = done.stdout + done.stderr
                self.assertIn(f"ann can change {projects}, and with it what runs as root here.", said)
                self.assertIn("-sharedFolder", said)
                self.assertEqual(self.left(), before)

        self.assertEqual(self.install(packed, "-sharedFolder").stdout, success)
        theirs = self.place / "lines"
        theirs.unlink()
        theirs.write_text("1\n# plugins\n1\nsecure=yes\n")
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(conf.read_text(), lines)
        self.assertEqual(self.install(packed, SUDO_UID=str(ann)).stdout, success)
        self.assertEqual(self.uninstall(), removed)

        # The uninstaller is root's own, but root would also run these.
        self.place = self.target / "p"
        for changes in (f"""<PostInstall><RunProgram Arguments='"{projects}/a"'>/bin/sh</RunProgram></PostInstall>""",
                        f"<Environment><Insert VarName='PATH'>{projects}</Insert></Environment>",
                        f"""<Shortcuts><Add Type='File' Details='ElevateUser' Dest='{self.target}'
                              Target='{projects}/a'>a</Add></Shortcuts>"""):
            with self.subTest(changes):
                packed = self.pack(f"<FN Dest='{projects}'>a</FN>", {"a": "exit"}, changes=changes)
                self.assertIn(f"ann can change {projects}", self.install(packed).stderr)


if __name__ == "__main__":
    main()
