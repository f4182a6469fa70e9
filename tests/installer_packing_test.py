"""Products packed into one file: what it holds, and that the installer tells when it isn't whole."""

import hashlib
import os
import shutil
import struct
import unittest
import zlib

from harness import InstallerTest, main, programs, source


class Packing(InstallerTest):
    def setUp(self):
        super().setUp()
        self.description = self.folder / "description"
        self.files = self.folder / "files"
        for folder in (self.description, self.files):
            folder.mkdir()
        self.describe("<FN Dest='[DIR]'>a.txt</FN><FN Dest='[DIR]'>e</FN>")
        (self.files / "a.txt").write_text("hello\n")
        (self.files / "e").touch()

    def describe(self, files, more="<Dialogs><CopyProgress/></Dialogs>", values=""):
        (self.description / "install.xml").write_text(
            "<ZantorGroupInstallation><ProductDesc><Fullname>P</Fullname><MajorVersion>1</MajorVersion>"
            f"<MinorVersion>0</MinorVersion></ProductDesc><DefValues><Value Name='DIR' DataType='value'>/p</Value>{values}</DefValues>"
            f'<FileSet Name="all">{files}</FileSet>{more}</ZantorGroupInstallation>')

    def pack(self, *words, output="packed", **environment):
        done = self.run_program(programs / "pack_installer", *words, self.description, self.files, output, **environment)
        self.assertEqual(done.returncode, 0, done.stderr)
        return self.folder / output

    def read_archive(self, data):
        """The header's numbers, and the files of both blobs by their alias."""
        magic = data[:12]
        self.assertEqual(magic.hex(), "ab721f32adb19e4812f3da6b")
        raw_size, stored_size, count, flags, desc_raw, desc_stored, desc_count, installations = struct.unpack(
            "<qqiIiiiq", data[12:56])
        description = dict(self.read_entries(data[72:72 + desc_stored], zlib.decompress))
        solid = data[72 + desc_stored:72 + desc_stored + stored_size]
        self.assertEqual(solid[:16], b"SolidHD\0" + struct.pack("<II", 100, 0x20121111))
        blob = b""
        for i in range(struct.unpack("<I", solid[16:20])[0]):
            at, size, stored_at, stored = struct.unpack("<4q", solid[20 + 32 * i:52 + 32 * i])
            self.assertEqual(at, len(blob))
            blob += zlib.decompress(solid[stored_at:stored_at + stored])
            self.assertEqual(at + size, len(blob))
        self.assertEqual(len(blob), raw_size)
        return (count, raw_size, flags, desc_count), description, dict(self.read_entries(blob, bytes))

    def read_entries(self, blob, unpack):
        text = lambda start, size: blob[at + start:at + start + size].split(b"\0")[0].decode()
        at = 0
        while blob[at:at + 4] == struct.pack("<I", 0x63280020):
            raw_size, size, flags = struct.unpack("<qqI", blob[at + 4:at + 24])
            data = unpack(blob[at + 616:at + 616 + size])
            if flags:
                yield text(340, 276), (text(40, 300), None)
            else:
                self.assertEqual((len(data), hashlib.md5(data).digest()), (raw_size, blob[at + 24:at + 40]))
                yield text(340, 276), (text(40, 300), data)
            at += 616 + size
        self.assertEqual(blob[at:], struct.pack("<I", 0x63280013) + bytes(612))

    def test_other_programs_can_read_it(self):
        packed = self.pack().read_bytes()
        self.assertEqual(packed[-24:], b"MD5SUM: " + hashlib.md5(packed[:-24]).digest())
        archive = self.pack("--archive", output="archive").read_bytes()
        self.assertEqual(packed[(programs / "installer").stat().st_size:-24], archive)
        numbers, description, files = self.read_archive(archive)
        self.assertEqual(numbers, (2, 1854, 1, 1))
        self.assertEqual(description, {"install.xml": ("install.xml", (self.description / "install.xml").read_bytes())})
        self.assertEqual(files, {"a.txt": ("a.txt", b"hello\n"), "e": ("e", b"")})

    def test_aliases_and_equal_files(self):
        (self.files / "b").mkdir()
        (self.files / "b" / "a.txt").write_text("hello\n")
        (self.files / "b" / "ä b").write_text("hello\n")
        self.describe("<FN>a.txt</FN><FN>b\\a.txt</FN><FN Alias='x'>b/ä b</FN><FN OkIfMissing='1'>no</FN><FN>a.txt</FN>")
        _, _, files = self.read_archive(self.pack("--archive").read_bytes())
        self.assertEqual(files, {"a.txt": ("a.txt", b"hello\n"), "ba.txt": ("a.txt", None), "x": ("ä b", b"hello\n")})

    def test_brings_the_description_that_it_is_packed_with(self):
        self.describe("<FN Dest='[DIR]'>install.xml</FN>")
        for stale in False, True:
            if stale:
                (self.files / "install.xml").write_text("older")
            _, description, files = self.read_archive(self.pack("--archive").read_bytes())
            self.assertEqual(files, description)

    def test_holds_the_program_once(self):
        """The installer is among the files, under whichever name, and stands in front of them anyway."""
        program = (programs / "installer").read_bytes()
        names = "installer", "setup"
        for name in names:
            (self.files / name).write_bytes(program)
        self.describe("".join(f"<FN Dest='[DIR]'>{name}</FN>" for name in names))
        packed = self.pack("--override=config=1 => backup=0")
        self.assertLess(packed.stat().st_size, len(program) + 10000)
        for installer, *words in [packed], [programs / "installer", f"-bin={packed}", f"-binaryOffset={len(program)}"]:
            place = self.folder / f"place{len(words)}"
            done = self.run_installer("-auto", f"-VARIABLE_DIR={place}", *words, installer=installer)
            self.assertEqual(done.returncode, 0, done.stdout)
            for name in names:
                self.assertTrue((place / name).read_bytes() == program, name)

    def test_same_bytes_from_any_number_of_threads(self):
        with open(self.files / "a.txt", "wb") as file:
            for i in range(40):
                file.write(os.urandom(1 << 20) if i % 2 else bytes(1 << 20))
        one, many = (self.pack(output=threads, TAVRO_NUM_THREADS=threads).read_bytes() for threads in ("1", "8"))
        self.assertTrue(one == many)

    def test_refuses_what_cannot_be_installed(self):
        (self.files / "a").mkdir()
        (self.files / "ab").mkdir()
        (self.files / "a" / "bc").write_text("1")
        (self.files / "ab" / "c").write_text("1")
        (self.files / "a\\b").write_text("1")
        with open(self.files / "large", "wb") as file:
            file.truncate(1 << 31)
        for files, message in [("<FN>missing</FN>", "The description names a file that is missing: "),
                               ("<FN>a/bc</FN><FN>ab/c</FN>", 'Two files have the alias "abc": '),
                               ("<FN Alias='install.xml'>a.txt</FN>", 'Two files have the alias "install.xml": '),
                               ("<FN>large</FN>", "A file has 2 GiB or more: "),
                               (f"<FN Alias='{'x' * 259}'>a.txt</FN>", "A name has more than 258 bytes: "),
                               ("<InstallationBinary Alias='A'>a.txt</InstallationBinary>", "Not an archive"),
                               ("<FN>a.txt</FN>", "The file a.txt is never installed: "),
                               ("<FN Dest='[DIR]'>a\\b</FN>", "No file can be installed with a backslash in its name: "),
                               ("<FN OkIfMissing='1'>no</FN></FileSet><Installation><Uninstall/></Installation><FileSet Name='b'>",
                                "The product installs nothing: "),
                               ("</FileSet><FileSet><FN>a.txt</FN>", "A FileSet has no Name"),
                               ("<FN>a.txt</FM>", "doesn't match last opening tag (<FN>)")]:
            with self.subTest(message):
                self.describe(files)
                self.refuse(message)

    def refuse(self, message, *words):
        done = self.run_program(programs / "pack_installer", *words, self.description, self.files, "packed")
        self.assertEqual(done.returncode, 1)
        self.assertIn(message, done.stderr)
        self.assertFalse((self.folder / "packed").exists())

    def test_refuses_pages_that_lack_what_they_name(self):
        (self.description / "s0").write_text("no picture")
        for shown, missing in [("<HtmlEditText>licence.html</HtmlEditText>", "licence.html"),
                               ("<Image>inner/a.png</Image>", "inner/a.png"),
                               ("<SlideShow Name='s'>2</SlideShow>", "s1")]:
            with self.subTest(missing):
                self.describe("<FN>a.txt</FN>", f"<Dialogs><Welcome>{shown}</Welcome></Dialogs>")
                self.refuse(f'The page Welcome shows "{missing}", which is missing: ')
        self.describe("<FN Dest='[DIR]'>a.txt</FN>", "<Dialogs><EmbeddedInstall InstallerAlias='x'/></Dialogs>")
        self.refuse('The page EmbeddedInstall installs "x", but no InstallationBinary has this alias')

    def test_warns_of_what_pages_cannot_use(self):
        (self.description / "a.gif").write_text("GIF89a, no picture for a page")
        (self.description / "empty.txt").write_text("\n")
        (self.description / "wide.txt").write_text("Licence", "utf-16")
        self.describe("<FN Dest='[DIR]'>a.txt</FN><FN Dest='[DIR]'>e</FN>", "<Dialogs><Welcome BkgColour='#ffe0e0'><Image>a.gif</Image><Txt>Hello</Txt>"
                      "<PlainEditText w='9' h='9'>empty.txt</PlainEditText><HtmlEditText w='9' h='9'>wide.txt</HtmlEditText>"
                      "<Field Type='Chekbox'>DIR</Field></Welcome></Dialogs><PostInstall><RunProgram>ls</RunProgram></PostInstall>")
        done = self.run_program(programs / "pack_installer", self.description, self.files, "packed")
        warnings = [line.removeprefix("pack_installer: WARNING: ") for line in done.stderr.splitlines()]
        self.assertEqual((done.returncode, len(warnings)), (0, 8), done.stderr)
        for words in "Nobody can remove the product", "there is no page PostInstall", "/empty.txt: it is empty", "/wide.txt: texts are in UTF-8", '"#ffe0e0" isn\'t six', "no element Txt", 'type "Chekbox"', "/a.gif: pictures are PNG or JPEG":
            self.assertTrue(any(words in line for line in warnings), done.stderr)

    def test_speaks_of_misspelt_names(self):
        """The template packs without a word, and not with one wrong letter."""
        template = source / "resources" / "sample_products" / "template"
        shutil.copytree(template / "files", self.files, dirs_exist_ok=True)
        shutil.copy(template / "description" / "licence.md", self.description)
        (self.files / "installer").touch()
        for unused in "a.txt", "e":
            (self.files / unused).unlink()
        right = (template / "description" / "install.xml").read_text().replace('<Image x="25" y="25" w="96" h="96">logo.png</Image>', "")
        for old, new, words in [
                ("Environment>", "Enviroment>", 'Nothing reads <Enviroment>. Is "Environment" meant?'),
                ("<PostInstall Spec", "<PostInstal Spec", 'PostInstal does nothing by itself. Is "PostInstall"'),
                ('"Examples" Condition', '"Examples" Conditon', "<FileSet> has no attribute Conditon"),
                ('DataType="envvar"', 'DataType="envar"', 'Is "envvar" meant?'),
                ('DataType="envvar"', "", "<Value> needs DataType"),
                ('Type="File" D', 'Type="Symlink" D', "A Symlink can't be installed"),
                ('Type="Uninstall"', 'Type="uninstall"', '"uninstall" means nothing as Type of <Add>'),
                ('Button Name="Next" Dis', 'Button Name="Nxet" Dis', 'Is "Next" meant?'),
                ('Button Name="Next" Dis', 'Button Action="Run:Setup" Dis', "no element <Setup> with actions"),
                ('Button Name="Next" Dis', 'Button Action="ConfirmExit" Dis', "ExitConfirmation, which is missing"),
                ("<PostInstall Spec", '<Shown><Field Type="InstallParameter" Content="Directry">DIR</Field></Shown><PostInstall Spec',
                 'Is "Directory" meant?'),
                ("<PostInstall Spec", '<Shown><Trigger EvaluateOn="Start" Type="UI" Value="updte"/></Shown><PostInstall Spec',
                 'Is "update" meant?'),
                ('Text x="145" y="90"', 'Text HAlign="center" x="145" y="90"', '"center" means nothing as HAlign of <Text>'),
                ('Text x="145" y="90"', 'Text Details="center;bold" x="145" y="90"', ""),
                ("'[ACCEPTED]'=='1'", "'[ACCEPTD]'=='1'", "Nobody sets the variable ACCEPTD"),
                ("'[ACCEPTED]'=='1'", "[ACCEPTED]=1", "EnableCondition of <Button> is no condition"),
                ("'[ACCEPTED]'=='1'", "1==1" + " " * 508, "EnableCondition of <Button> has more than 511 bytes"),
                ('"[DIR]/examples"', '"[DRI]/examples"', 'DRI, which <FN> names. Is "DIR" meant?'),
                ("<InstallLogFile>[DIR]", "<InstallLogFile>$DIR", "where variables are [NAME]"),
                ('FileName="[HOST_INI]"', 'FileName="~/host.ini"', "The user's folder is [$HOME]"),
                ('<Add Type="Uninstall" Dest="[MENU]"', '<Add Type="Uninstall" Dest="menu"', "begins neither with / nor"),
                ('"[MENU]">Remove Sample Template.desktop', '"[MENU]">Remove it', 'Menus don\'t show "Remove it"'),
                ('Target="[DIR]/tool" D', 'Target="$DIR/tool" D', "where variables are [NAME]"),
                ('Value="[DIR]/settings.conf"', 'Value="$DIR/settings.conf"', "where variables are [NAME]"),
                ('Port="8123"', 'Port="876500"', "no number from 1 to 65535"),
                ('Default="somebody"', f'Default="{"x" * 1560}"', "Default of <Value> has more than 1559 bytes"),
                ("</DefValues>", f"<Trigger Type='VarChange' Variable='DIR' Value='{'x' * 1024}'/></DefValues>", "Value of <Trigger> has more than 1023"),
                (">DIR</Field>", ">DRI</Field>", "The variable DRI of <Field> has no value"),
                (">ARTIST</Field>", ">NICKNAME</Field>", "The variable NICKNAME of <Field> has no value"),
                ('<FN Dest="[DIR]/examples">examples/first.txt</FN>', "", "No FN names examples/first.txt"),
                ('<FN Dest="[DIR]">host', '<FN Dest="[DIR]">host-lines.txt</FN><FN Dest="[DIR]/">host', "Two FN bring [DIR]/host-lines.txt"),
                ("Hello $ARTIST", "Hello $ARTSIT", "Nobody sets the variable ARTSIT"),
                ("<DefValues>", "<DefValues><Value Name='EARLY' DataType='value'>$DIR/x</Value>", "The variable DIR is still empty"),
                ("<ShouldUninstall>SHOULD_UNINSTALL</ShouldUninstall>", "", "The page Uninstall removes no older version"),
                ("<UnregisterApp", "<UnregistreApp", "have no page UnregisterApplication"),
                ("<UninstallCmd>[DIR]/installer", "<UninstallCmd>[DIR]/instaler", "which no FN brings"),
                ('Executable="1">installer', ">installer", "whose FN isn't Executable"),
                ('Executable="1">tool', ">tool", "[DIR]/tool can't be started"),
                ("<DefValues>", "<DefValues><Value Name='A' DataType='cmdlinearg' ArgName='Log'/>", "-Log is an option of the installer itself"),
                ("</Dialogs>", "<Parts Special='HasSubDialogs'><SubDialogs><A Condition='1==2'><Button Name='Next' x='1' y='1'/></A></SubDialogs></Parts></Dialogs>",
                 "comes whatever its Condition says"),
                ('<File Dest="[DIR]">install.log', "<File>install.log", "<File> needs Dest"),
                ('Value="Folder" Expand="1"', 'Value="Folder"', "The variables of <AddValue> stay as they are"),
                ('Arguments="--check"', "Arguments=\"-c 'a b'\"", "' is no quote in Arguments"),
                (">[DIR]/tool</Run", ">[DIR]/bin/tool</Run", 'No FN brings [DIR]/bin/tool. Is "[DIR]/tool" meant?'),
                (">[DIR]/host-lines.txt<", ">[DIR]/lines/host-lines.txt<", "No FN brings [DIR]/lines/host-lines.txt"),
                ('Target="[DIR]/tool" D', 'Target="[DIR]/tol" D', 'No FN brings [DIR]/tol. Is "[DIR]/tool" meant?'),
                ('BackupExisting="1"', 'BackupExisting="0"', 'BackupExisting="0" counts as well'),
                ('Details="ZantorMarkdown" ', "", 'markdown needs Details="ZantorMarkdown"'),
                ('Button Name="Back"', 'Button Name="Help"', "Help opens nothing"),
                ("Sample Template</Text>", "[XML/ProductDesc/Name]</Text>", "Nobody sets the variable XML/ProductDesc/Name"),
                ("'[ACCEPTED]'=='1'", "[ACCEPTED]>0", "In attributes > is &gt;"),
                ("</IniFiles>", "</IniFile>", f"line {right[:right.index('</IniFiles>')].count(chr(10)) + 1}: "),
                ("", "", "")]:
            with self.subTest(new):
                self.assertIn(old, right)
                (self.description / "install.xml").write_text(right.replace(old, new) if old else right)
                done = self.run_program(programs / "pack_installer", "--archive", self.description, self.files, "files/packed")
                self.assertIn(words, done.stderr)
                self.assertEqual(bool(words), bool(done.stderr), done.stderr)

    def test_speaks_of_what_some_answers_leave(self):
        """Nothing in place of the older version."""
        control = ("<InstallerControlVariables><ShouldUninstall>OLD</ShouldUninstall></InstallerControlVariables>"
                   "<DefValues><Value Name='YES' DataType='value'>0</Value></DefValues><Dialogs>{}<Finish Special='Finish'/></Dialogs>")
        yes, no = "Condition=\"'[YES]'=='1'\"", "Condition=\"'[YES]'!='1'\""
        for pages, is_spoken_of in [
                (f"<Uninstall/><CopyProgress {yes}/>", True), (f"<Uninstall {yes}/><CopyProgress {yes}/>", False),
                (f"<Uninstall Condition='[YES]==2'/><CopyProgress {yes}/>", False), (f"<Uninstall {yes}/><CopyProgress/>", False),
                (f"<Uninstall/><A Special='HasSubDialogs' {yes}><SubDialogs><CopyProgress/></SubDialogs></A>", True),
                (f"<Uninstall/><CopyProgress {yes}/><Sorry Special='BadFinish;Finish' {no}/>", False),
                (f"<Uninstall/><CopyProgress {yes}/><CopyProgress {no}/>", False), (f"<CopyProgress {yes}/>", False)]:
            with self.subTest(pages):
                self.describe("<FN Dest='[DIR]'>a.txt</FN><FN Dest='[DIR]'>e</FN>", control.format(pages))
                done = self.run_program(programs / "pack_installer", "--archive", self.description, self.files, "packed")
                self.assertEqual((done.returncode, "removes the older version even" in done.stderr), (0, is_spoken_of), done.stderr)

    def test_places_that_lead_nowhere(self):
        """Files that no machine could install are refused. What may work somewhere is only spoken of, what works packs in peace."""
        value = "<Value Name='PA' DataType='{}' {}>{}</Value>"
        file = "<FN Dest='{}'>a.txt</FN><FN Dest='[DIR]'>e</FN>"
        refused, spoken_of, right = 1, 0, None
        for dest, kind, more, text, verdict in [
                ("$DIR/x", "", "", "", refused), ("share/x", "", "", "", refused), ("~/x", "", "", "", refused),
                ("share/x' Condition='[DIR]==1", "", "", "", spoken_of),
                ("\\x", "", "", "", right), ("C:\\x", "", "", "", right), ("[$HOME]/x", "", "", "", right),
                ("[PA]", "value", "", "[DIR]/x", refused), ("[PA]/y", "checkfile", "", "[DIR]/x", refused),
                ("[PA]", "expandvar", "", "$DIR/x", refused), ("[PA]", "value", "", "x", refused),
                ("[PA]/y", "value", "", "", spoken_of), ("[PA]/y' Condition='[DIR]==1", "value", "", "", right),
                ("[PA]", "value", "Condition='[DIR]==1'", "[DIR]/x", spoken_of),
                ("[PA]' Condition='[DIR]==1", "value", "", "none", right),
                ("[PA]", "value", "Flags='temporary;recalculate'", "[DIR]/x", right),
                ("[PA]", "expandvar", "Flags='recalculate'", "$DIR/x", right),
                ("[PA]", "value", "", "$DIR/x", right), ("[PA]", "expandvar", "", "[DIR]/x", right),
                ("[PA]", "expandvar", "Default='[DIR]'", "", right), ("[PA]", "cmdlinearg", "", "x", right),
                ("[DIR]", "checkfile", "", "[DIR]/x", spoken_of)]:
            with self.subTest(dest, kind=kind, more=more, text=text):
                self.describe(file.format(dest), "<Dialogs><CopyProgress/></Dialogs>", value.format(kind, more, text) if kind else "")
                done = self.run_program(programs / "pack_installer", self.description, self.files, "packed")
                spoken = [line for line in done.stderr.splitlines() if "Nobody can remove" not in line]
                self.assertEqual((done.returncode, bool(spoken)), (verdict or 0, verdict is not right), done.stderr)
        trigger = "<Dialogs><A>{}</A><CopyProgress/></Dialogs>"
        change = "<Trigger EvaluateOn='Start' Type='VarChange' Variable='PA' Value='/y'/>"
        for text, setter, verdict in ("~/x", change, True), ("", change, False), ("~/x", "<Field Type='Directory'>PA</Field>", False):
            self.describe(file.format("[PA]"), trigger.format(setter), value.format("value", "", text))
            done = self.run_program(programs / "pack_installer", self.description, self.files, "packed")
            self.assertEqual((done.returncode, "no place" in done.stderr), (0, verdict), done.stderr)

    def test_refuses_to_overwrite_what_it_reads(self):
        (self.folder / "link").symlink_to(self.files)
        for output in self.description / "install.xml", self.folder / "link" / "a.txt":
            before = output.read_bytes()
            done = self.run_program(programs / "pack_installer", "--archive", self.description, self.files, output)
            self.assertIn("The output is one of the files to pack: ", done.stderr)
            self.assertEqual((done.returncode, output.read_bytes()), (1, before))

    def test_refuses_to_lose_one_of_two_files(self):
        for folder in "de", "en", "again":
            (self.files / folder).mkdir()
            (self.files / folder / "readme.txt").write_text("en" if folder == "again" else folder)
        english = "<FN Dest='[DIR]/'>en/readme.txt</FN>"
        self.describe("<FN Dest='[DIR]'>de/readme.txt</FN>" + english)
        self.refuse("Two files become [DIR]/readme.txt: ")
        self.describe("<FN Dest='[DIR]' Condition='[GERMAN]'>de/readme.txt</FN><FN Dest='[DIR]/de'>de/readme.txt</FN>" +
                      "<FN Dest='[DIR]'>again/readme.txt</FN>" + english)
        self.pack()
        german = "<FN Dest='[DIR]' Condition='[GERMAN]'>de/readme.txt</FN>"
        for files, is_lost in (german + english, False), (english + german, True), (german + "</FileSet><FileSet Name='late'>" + english, True):
            self.describe(files)
            done = self.run_program(programs / "pack_installer", self.description, self.files, "packed")
            self.assertEqual((done.returncode, "never stays in [DIR]/readme.txt" in done.stderr), (0, is_lost), done.stderr)

    def test_pages_show_files_of_products_inside(self):
        self.pack("--archive", output="files/inner")
        self.describe("<FN>a.txt</FN>", "<InstallationBinary Alias='x'>inner</InstallationBinary><Dialogs><Welcome>"
                      "<PlainEditText>x/a.txt</PlainEditText><PlainEditText>a.txt</PlainEditText></Welcome></Dialogs>")
        self.pack()

    def test_variables_of_products_inside(self):
        """Right ones pack in peace, also beside one that is only called alike."""
        self.pack("--archive", output="files/inner")
        suite = ("<InstallationBinary Alias='in'>inner</InstallationBinary><InstallationBinary Alias='late' OkIfMissing='1'>no</InstallationBinary>"
                 "<Dialogs><A><Text>{}</Text><Trigger EvaluateOn='Start' Type='VarChange' Variable='in/DIR' Value='[late/DIR]'/></A><CopyProgress/></Dialogs>")
        for text, spoken_of in ("[in/DIR] [in/XML/ProductDesc/Fullname]", False), ("[in/DRI]", True):
            self.describe("<FN Dest='[in/DIR]/plugins'>a.txt</FN>", suite.format(text), "<Value Name='IN_DIR' DataType='value'/>")
            done = self.run_program(programs / "pack_installer", self.description, self.files, "packed")
            self.assertEqual((done.returncode, "ariable" in done.stderr), (0, spoken_of), done.stderr)

    def test_installer_notices_damage(self):
        packed = self.pack()
        data = bytearray(packed.read_bytes())
        data[-100] ^= 4
        packed.write_bytes(data)
        done = self.run_installer("-gui=0", installer=packed)
        self.assertEqual(done.returncode, 253)
        self.assertIn("The checksum of the installation does not match. This could indicate a broken download.",
                      done.stdout)

    def test_implied_options(self):
        for rule, message in [("=> gui=abc", "Invalid value set to parameter 1 (gui)"), ("=> VARIABLE_DIR=/x", "DIR=/x"),
                              ("auto => -", "implies nothing")]:
            self.refuse(message, f"--override={rule}")
        for first in "auto => help=2", "-auto => --help=2":
            packed = self.pack(f"--override={first}", "--override=testRun=3;testRun=4=>help")
            done = self.run_installer("-auto", installer=packed)
            self.assertEqual((done.returncode, done.stdout.count("\n    -")), (0, 14))


if __name__ == "__main__":
    main()
