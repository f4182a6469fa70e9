"""What a product's description does with the options of its installer."""

import re

from harness import InstallerTest, main, programs, source

OVERRIDES = """
<Filter><Arg>auto</Arg><Arg>gui</Arg></Filter>
<Filter Condition="0"><Arg>foo</Arg></Filter>
<Argument Name="version" ShortName="v" Action="print" ExitCode="3">Version [XML/ProductDesc/MajorVersion]</Argument>
<Argument Name="note" Action="print">Noted</Argument>
<Argument Name="mode" Action="verify" Values="slow;fast" ExitCode="4"><Body>Slow or fast?</Body></Argument>
<Argument Name="key" Action="print" Details="untitled;required" Condition="[?$NEEDS_KEY]" ExitCode="5">No key</Argument>
<Static/>"""


class Options(InstallerTest):
    def test_the_guide_has_those_that_the_help_tells(self):
        guide = (source / "installer" / "DESCRIPTION.md").read_text()
        told = re.findall("^    -(\\w+)", self.run_installer("-help", "-gui=0").stdout, re.MULTILINE)
        self.assertIn("auto", told)
        self.assertEqual([name for name in told if name != "help" and f"`-{name}" not in guide], [])

    def test_the_description_decides(self):
        description, files = self.folder / "description", self.folder / "files"
        description.mkdir()
        files.mkdir()
        (files / "a").touch()
        (description / "install.xml").write_text(
            "<ZantorGroupInstallation><ProductDesc><Fullname>P</Fullname><MajorVersion>7</MajorVersion><MinorVersion>0</MinorVersion></ProductDesc>"
            "<FileSet Name='all'><FN Dest='/nowhere'>a</FN></FileSet><Dialogs><CopyProgress/></Dialogs>"
            f"<CommandLineOverrides>{OVERRIDES}</CommandLineOverrides></ZantorGroupInstallation>")
        packed = self.folder / "packed"
        done = self.run_program(programs / "pack_installer", description, files, packed)
        self.assertEqual(done.returncode, 0, done.stderr)
        self.assertEqual(self.run_installer("-auto", "-gui=0", installer=packed, NEEDS_KEY="1").returncode, 5)
        for words, status, lines in [
                (["-version", "-foo"], 3, ["Version 7"]),
                (["-V"], 3, ["Version 7"]),
                (["-mode=quick"], 4, ["Slow or fast?"]),
                (["-mode", "-sharedFolder"], 4, ["Slow or fast?"]),
                (["-mode=FAST", "-note", "-foo", "-bar=1"], 254,
                 ["Noted", "Unrecognized command line arguments: ", "  foo, bar"]),
                (["-foo"], 254, ["Unrecognized command line arguments: ", "  foo"])]:
            with self.subTest(words):
                done = self.run_installer("-auto", "-gui=0", *words, installer=packed)
                self.assertEqual(done.returncode, status, done.stdout)
                printed = done.stdout.splitlines()
                self.assertEqual([line for line in printed if line in lines], lines, done.stdout)


if __name__ == "__main__":
    main()
