"""The installer without a product: its options, its log and what it was packed with."""

import os
import pty
import re
import shutil
import struct
import subprocess
import unittest

from harness import InstallerTest, main, programs

no_payload = "The installer is missing the installer binary and has none specified on the command line.\n"


class Start(InstallerTest):
    def test_options(self):
        for words, status, output, errors in [
            ("foo", 255, "", "ERROR: Command line couldn't be parsed. Exiting!\n"),
            ("-testRun foo", 0, "", ""),
            ("-gui=0", 254, "[Zantor Group Installer Error]\n" + no_payload, ""),
            ("-gui=0 -quiet=x -ignoreErrors=y", 3, "",
             "Invalid value set to parameter 3 (ignoreErrors)\r\nInvalid value set to parameter 2 (quiet)\n"),
            ("-gui=0 -debug=x", 2, None, "Invalid value set to argument -debug parameter\n"),
            ("-gui=0 -uninstall=a.log", 255, "[Zantor Group Installer Error]\n"
             "Action log and uninstall app name are required, but were not specified.\n", ""),
            ("-gui=0 -uninstallApp=A", 255, "[Zantor Group Installer Error]\n"
             "Action log and uninstall app name are required, but were not specified.\n", ""),
        ]:
            with self.subTest(words):
                done = self.run_installer(*words.split())
                self.assertEqual((done.returncode, done.stderr), (status, errors))
                if output is not None:
                    self.assertEqual(done.stdout, output)

    def test_help(self):
        for words, options in [("-help", 8), ("-h=2", 14), ("-HELP=2 -uninstall=a.log", 14)]:
            done = self.run_installer("-gui=0", *words.split())
            self.assertEqual((done.returncode, done.stdout.count("\n    -")), (0, options), words)

    def test_debug_log_is_a_new_file_for_root_alone(self):
        temporary, other = self.folder / "t", self.folder / "other"
        temporary.mkdir()
        other.write_text("kept")
        log = temporary / "installer_debug.log"
        log.symlink_to(other)
        done = self.run_installer("-debug", "-gui=0", TMPDIR="t")
        self.assertTrue(done.stdout.startswith("Installer debug log file:\n\tt/installer_debug.log\n"), done.stdout)
        self.assertEqual((other.read_text(), log.stat().st_mode & 0o777), ("kept", 0o600))
        first, second, *_ = log.read_bytes().decode().split("\r\n")
        self.assertRegex(first, r"^   0:  \[\d+/[A-Z][a-z]+/\d+\|\d\d:\d\d:\d\d\]    Running commonMain\(\)$")
        day = r"([A-Z][a-z]+ \d\d \d{4}, \d\d:\d\d:\d\d|an unknown day)"  # unknown where no history was
        self.assertRegex(second, r"^   1:  .*Installer build: [0-9a-f]{8} from " + day + "$")

        self.run_installer("-gui=0", ZANTOR_INSTALLER_DEBUG="3", TMPDIR="t")
        self.assertTrue([name for name in os.listdir(temporary)
                         if re.fullmatch(r"installer_debug_\d{4}(_\d\d){5}\.log", name)])

    def test_uninstaller_works_from_copies_that_go_with_it(self):
        log = self.folder / "actions.log"
        log.write_text(str(log))  # in place of a description, which has to be there
        done = self.run_installer("-gui=0", f"-uninstall={log}", "-uninstallApp=A", TMPDIR="t")
        self.assertEqual(done.returncode, 254, "nowhere to copy to")
        (self.folder / "t").mkdir()
        done = self.run_installer("-gui=0", f"-uninstall={log}", "-uninstallApp=A", TMPDIR="t")
        self.assertNotEqual(done.returncode, 0)
        self.assertEqual((os.listdir(self.folder / "t"), log.exists()), ([], True))

    def test_asks_in_the_terminal_where_no_window_can_be(self):
        place = self.folder / "b"
        packed = shutil.copy(programs.parent / "sample_products/b", self.folder / "packed")  # it writes beside itself
        words = *self.as_root, packed, f"-VARIABLE_DIR={place}"
        done = self.run_program(*words, DISPLAY=":nowhere")
        self.assertEqual((done.returncode, done.stderr),
                         (255, "No window can be shown, as the display can't be opened or has neither keyboard nor mouse.\n"
                               "Start this program in a terminal, or with -gui=0 or -auto.\n"))
        self.assertFalse(place.exists(), "nobody was asked")
        removal = *self.as_root, place / "installer", f"-uninstall={place}/install.log", "-uninstallApp=Sample Product B"
        for words, is_there in (words, True), (removal, False):
            keyboard, terminal = pty.openpty()
            os.write(keyboard, b"\n" * 9)
            done = subprocess.run(words, env=self.environment(DISPLAY=":nowhere"), stdin=terminal, capture_output=True, timeout=60)
            self.assertEqual((done.returncode, place.exists()), (0, is_there), done.stdout + done.stderr)
            self.assertEqual(done.stderr.count(b"No window"), 1)

    def test_goes_on_without_a_display_when_somebody_answers(self):
        place = self.folder / "b"
        packed = shutil.copy(programs.parent / "sample_products/b", self.folder / "packed")
        removal = *self.as_root, place / "installer", f"-uninstall={place}/install.log", "-uninstallApp=Sample Product B"
        for words, is_there in ((*self.as_root, packed, f"-VARIABLE_DIR={place}"), True), (removal, False):
            for answers, status in (b"", 255), (b"\n", 0):
                done = subprocess.run(words, env=self.environment(), input=answers, capture_output=True, timeout=60)
                self.assertEqual((done.returncode, place.exists()), (status, is_there == (status == 0)), done.stdout)
                self.assertEqual(b"or with -gui=0 or -auto." in done.stdout, status != 0)

    def test_endless_answers_that_fit_no_question(self):
        words = *self.as_root, programs.parent / "sample_products/b", "-gui=0"
        done = subprocess.run(words, env=self.environment(), input=b"y\n" * 2000, cwd=self.folder, capture_output=True, timeout=60)
        self.assertEqual((done.returncode, (self.folder / "y").exists()), (255, False), done.stdout)

    def test_processor_without_sse4(self):
        if b"__asan_init" in (programs / "installer").read_bytes():
            self.skipTest("a sanitized program takes terabytes of address space")
        done = self.run_program("qemu-x86_64", "-cpu", "core2duo", programs / "installer", "-testRun")
        self.assertEqual((done.returncode, done.stderr),
                         (254, "Incompatible CPU detected! Missing instruction sets: SSE4.1, SSE4.2\n"))

    @unittest.skipIf(os.geteuid(), "only root can become somebody else")
    def test_needs_an_administrator(self):
        installer = shutil.copy(programs / "installer", self.folder)
        os.chmod(self.folder, 0o755)
        done = self.run_program("setpriv", "--reuid=65534", "--clear-groups", installer, "-gui=0")
        self.assertEqual(done.returncode, 255)
        self.assertIn("This program requires administrator access.\nPlease restart with elevated rights.", done.stdout)


class Overrides(InstallerTest):
    def pack(self, *rules):
        """An installer with these rules, each with its conditions and implications."""
        block = b"ICO1" + struct.pack("<i", len(rules))
        for conditions, implications in rules:
            block += struct.pack("<ii", len(conditions), len(implications))
            block += b"".join(text.encode() + b"\0" for text in conditions + implications)
        program = (programs / "installer").read_bytes()
        start = program.index(b"_INSTALL_STATIC_CMD_OVERRIDE_")
        self.assertEqual(program.index(b"_INSTALL_CMD_OVERRIDE_BUFFER_END_"), start + 4096)
        packed = self.folder / "packed"
        packed.unlink(missing_ok=True)  # new kernels keep one that has just run busy for some milliseconds
        packed.write_bytes(program[:start] + block + program[start + len(block):])
        packed.chmod(0o755)
        return packed

    def test_implied_options_win(self):
        packed = self.pack((["auto"], ["help=2"]), (["quiet=1", "configFile"], ["help"]))
        for words, options in [("-auto", 14), ("-AUTO -help=0", 14), ("-gui=0", 0), ("-gui=0 -QUIET=1", 8),
                               ("-gui=0 -quiet", 0), ("-gui=0 -quiet=1 -quiet=0", 0), ("-configFile=a", 8)]:
            done = self.run_installer(*words.split(), installer=packed)
            self.assertEqual((done.stdout.count("\n    -"), done.returncode), (options, 0 if options else 254), words)

    def test_damaged_rules(self):
        for rules, error in [([], "Invalid number of overrides read: 0"),
                             ([([], [])], "Invalid number of conditions or implications read: conds: 0, imp: 0"),
                             ([([""], ["a"])], "Empty param info read"),
                             ([([], ["gui=x"])], "Invalid value set to parameter gui from override (value: x)")]:
            done = self.run_installer(installer=self.pack(*rules))
            self.assertIn(error, done.stderr)
            self.assertNotEqual(done.returncode, 0)


if __name__ == "__main__":
    main()
