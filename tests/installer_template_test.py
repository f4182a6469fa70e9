"""The products that authors copy: all that they bring is there, and goes again without a trace."""

import os
import re
import shutil

from harness import InstallerTest, main, programs, source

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
        self.assertEqual([name for name in os.listdir(self.folder / "registry") if not name.endswith(".lock")], [])

    def test_the_guide_names_a_folder_to_copy(self):
        guide = (source / "installer" / "DESCRIPTION.md").read_text()
        folder = re.search("To begin, copy `build/(.*?)`", guide)[1]
        shutil.copytree(programs.parent / folder, self.folder / "mine")
        done = self.run_program(programs / "pack_installer", "mine/description", "mine/files", "packed")
        self.assertEqual((done.returncode, done.stderr), (0, ""))

    def test_settings_of_its_user_stay(self):
        self.place = self.folder / "place"
        tools = [self.place / name for name in ("one", "two")]
        menu = f"-VARIABLE_MENU={self.folder}/menu"
        owner = os.geteuid() or 65534  # only root gives files away
        for tool in tools[0], tools[0], tools[1]:
            done = self.run_installer("-auto", menu, f"-VARIABLE_DIR={tool}", installer=packed)
            self.assertEqual(done.returncode, 0, done.stdout + done.stderr)
            with open(tool / "settings.conf", "a") as settings:
                settings.write("mine\n")
            os.chown(tool / "settings.conf", owner, -1)
        self.assertEqual((tools[1] / "settings.conf").read_text().count("mine"), 3)
        self.assertEqual((tools[1] / "settings.conf").stat().st_uid, owner)
        self.assertFalse(tools[0].exists())
        self.run_installer("-auto", f"-uninstall={tools[1]}/install.log", "-uninstallApp=Sample Template",
                           installer=tools[1] / "installer")
        self.assertEqual(self.tree(), {})

    def test_an_update_to_another_folder_that_was_cut_off(self):
        """The next one goes on there, with the user's answers and settings."""
        shutil.copytree(programs.parent / "resources" / "sample_products" / "template", self.folder / "cut")
        description = self.folder / "cut" / "description" / "install.xml"
        kill = "<RunProgram Wait='1' Arguments='-c &quot;kill -9 $PPID&quot;'>/bin/sh</RunProgram>"
        right = description.read_text()
        before_registration = "<Cut><Trigger EvaluateOn='Start' Type='RunActions' Value='Kill'/></Cut><RegisterApplication "
        for changed in (right.replace("<AdditionalInstall>", "<AdditionalInstall>" + kill),
                        right.replace("<RegisterApplication ", before_registration).replace("<PreUninstall>", f"<Kill>{kill}</Kill><PreUninstall>")):
            description.write_text(changed)
            self.go_on_after(self.folder / "cut.run")

    def go_on_after(self, cut):
        self.assertEqual(self.run_program(programs / "pack_installer", "cut/description", "cut/files", cut).returncode, 0)
        self.place = self.folder / "place"
        one, two = self.place / "one", self.place / "two"
        menu = f"-VARIABLE_MENU={self.folder}/menu"
        self.run_installer("-auto", menu, f"-VARIABLE_DIR={one}", installer=packed, USER="Ada")
        (one / "settings.conf").write_text("mine")
        self.assertNotEqual(self.run_installer("-auto", f"-VARIABLE_DIR={two}", installer=cut).returncode, 0)
        self.assertEqual(self.run_installer("-auto", installer=packed).returncode, 0)
        self.assertEqual((two / "settings.conf").read_text(), "mine")
        self.assertIn("Welcome, Ada.", (two / "welcome.txt").read_text())
        self.assertFalse(one.exists())
        self.run_installer("-auto", f"-uninstall={two}/install.log", "-uninstallApp=Sample Template", installer=two / "installer")
        self.assertFalse(two.exists())

    def test_the_guide_begins_with_a_whole_product(self):
        for folder in "description", "files":
            (self.folder / folder).mkdir()
        guide = (source / "installer" / "DESCRIPTION.md").read_text()
        (self.folder / "description" / "install.xml").write_text(re.search("```xml\n(.*?)```", guide, re.DOTALL)[1])
        (self.folder / "files" / "hello").write_text("#!/bin/sh\necho Hello\n")
        shutil.copy(programs / "installer", self.folder / "files")
        done = self.run_program(programs / "pack_installer", "description", "files", "packed")
        self.assertEqual((done.returncode, done.stderr), (0, ""))
        place = self.folder / "place"
        self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={place}", installer=self.folder / "packed").returncode, 0)
        self.assertEqual(self.run_program(place / "hello").stdout, "Hello\n")
        done = self.run_installer("-auto", f"-uninstall={place}/install.log", "-uninstallApp=Hello", installer=place / "installer")
        self.assertEqual((done.returncode, place.exists()), (0, False))


if __name__ == "__main__":
    main()
