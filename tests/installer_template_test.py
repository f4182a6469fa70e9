"""The sample product that authors copy: all that it brings is there, and goes again without a trace."""

import os

from harness import InstallerTest, main, programs

packed = programs.parent / "sample_products" / "template"


class Template(InstallerTest):
    def tree(self):
        return {str(path.relative_to(self.place)): path.read_bytes() if path.is_file() else None
                for path in self.place.rglob("*")}

    def test_is_installed_and_removed(self):
        self.place = self.folder / "place"
        host, menu, tool = self.place / "host", self.place / "menu", self.place / "product"
        for folder in host, menu:
            folder.mkdir(parents=True)
        (host / "host.ini").write_text("[Plugins]\nother=1\n")
        (host / "host.conf").write_text("# plugins\nplugin other\n")
        (host / "theme.txt").write_text("The host's theme.\n")
        before = self.tree()

        done = self.run_installer("-auto", f"-host={host}", f"-VARIABLE_DIR={tool}", f"-VARIABLE_MENU={menu}",
                                  installer=packed, USER="Ada")
        self.assertEqual(done.returncode, 0, done.stdout + done.stderr)
        self.assertEqual(self.run_program(tool / "tool").stdout, "Hello Ada\n")
        self.assertEqual(sorted(os.listdir(tool)), ["examples", "host-lines.txt", "install.backup", "install.log",
                                                    "install.xml", "installer", "settings.conf", "tool", "welcome.txt"])
        self.assertIn("Welcome, Ada.", (tool / "welcome.txt").read_text())
        self.assertEqual((host / "host.ini").read_text(), f"[Plugins]\nother=1\ntemplate={tool}/tool\n")
        self.assertEqual((host / "host.conf").read_text(), "# plugins\nplugin template\nplugin other\n")
        self.assertEqual((host / "theme.txt").read_text(), "The template's theme.\n")
        self.assertIn(f'Exec="{tool}/tool"', (menu / "Sample Template.desktop").read_text())
        self.assertIn(str(tool), (self.folder / "registry" / "zantor-installer.sh").read_text())

        done = self.run_installer("-auto", f"-uninstall={tool}/install.log", "-uninstallApp=Sample Template",
                                  installer=tool / "installer")
        self.assertEqual(done.returncode, 0, done.stdout + done.stderr)
        self.assertEqual(self.tree(), before)


if __name__ == "__main__":
    main()
