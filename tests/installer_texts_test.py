"""Licences and other long texts, on a terminal."""

import fcntl
import os
import pty
import re
import select
import signal
import struct
import subprocess
import termios
import time
import unittest

from harness import InstallerWindowTest, main, programs, wait_for

licence = r"{\rtf1{\colortbl;\red0\green0\blue255;}{\pard You {\b must} pay 5 \u8364?\par}}"


page = """<html><head><title>No</title><style>p {}</style></head><body><h1>Title &amp; more</h1>One
  <b>two</b><ul><li><p>a</p><ol type="a"><li>b</li></ol></li></ul><p>End</p></body></html>"""


class Terminal:
    """A program on a terminal of 80 columns and 12 rows."""

    def __init__(self, command, environment):
        self.master, slave = pty.openpty()
        fcntl.ioctl(slave, termios.TIOCSWINSZ, struct.pack("HHHH", 12, 80, 0, 0))
        self.slave, self.output = slave, ""
        self.process = subprocess.Popen(command, stdin=slave, stdout=slave, stderr=slave, env=environment,
                                        start_new_session=True,
                                        preexec_fn=lambda: fcntl.ioctl(slave, termios.TIOCSCTTY, 0))

    def expect(self, text, then=""):
        """What comes up to the text. Types an answer behind it."""
        while text not in self.output:
            more = select.select([self.master], [], [], 10)[0]
            assert more, f"no {text!r} in {self.output!r}"
            self.output += os.read(self.master, 4096).decode().replace("\r\n", "\n")
        before, self.output = self.output.split(text, 1)
        os.write(self.master, then.encode())
        return before

    def echoes(self):
        return bool(termios.tcgetattr(self.slave)[3] & termios.ECHO)

    def end(self):
        self.process.kill()
        self.process.wait()
        os.close(self.master)
        os.close(self.slave)


class Texts(InstallerWindowTest):
    def pack(self, controls, **texts):
        description, files = self.folder / "description", self.folder / "files"
        for folder in (description, files):
            folder.mkdir()
        for name, text in texts.items():
            (description / name).write_text(text)
        (description / "install.xml").write_text(f"""<ZantorGroupInstallation>
          <ProductDesc><Fullname>P</Fullname><MajorVersion>1</MajorVersion><MinorVersion>0</MinorVersion></ProductDesc>
          <Installation><Uninstall><InstallLogFile>[DIR]/log</InstallLogFile>
            <InstallBackupFile>[DIR]/backup</InstallBackupFile></Uninstall></Installation>
          <DefValues><Value Name="DIR" DataType="value">{self.folder}/t</Value><Value Name="KEY" DataType="value"/></DefValues>
          <FileSet Name="all"><FN Dest="[DIR]">a</FN></FileSet>
          <Dialogs><Texts>{controls}</Texts><CopyProgress Special="AutoNext"/><Finish Special="Finish"/></Dialogs>
          </ZantorGroupInstallation>""")
        (files / "a").write_text("a")
        done = self.run_program(programs / "pack_installer", description, files, "packed")
        self.assertEqual(done.returncode, 0, done.stderr)
        return self.folder / "packed"

    def start(self, controls, **texts):
        """On a terminal."""
        terminal = Terminal([*self.as_root, self.pack(controls, **texts), "-gui=0"], self.environment())
        self.addCleanup(terminal.end)
        return terminal

    def test_every_format_in_pages(self):
        clauses = "\n".join(f"{i}. Clause {i}" for i in range(1, 7))
        terminal = self.start("""<RichEditText>rtf</RichEditText><RichEditText Details="ZantorMarkdown">md</RichEditText>
          <RichEditText Condition="'1'=='2'">rtf</RichEditText><PlainEditText>txt</PlainEditText>
          <HtmlEditText>html</HtmlEditText><HtmlEditText Details="ZantorMarkdown">md2</HtmlEditText>""",
                              rtf=licence, md=f"# Terms\n\n{clauses}\n", txt="Plain\ttext", html=page, md2="Write to a__b")
        enter, more = "Press Enter to continue...", "\nPress ENTER for the next page..."
        terminal.expect(enter, "\n")
        self.assertEqual(terminal.expect(enter, "\n").strip(), "You must pay 5 €")
        pages = [terminal.expect(end, "\n").strip("\n") for end in (more, enter)]
        self.assertEqual(re.sub(r"\n+", "\n", "\n".join(pages)), f"Terms\n{clauses}")
        self.assertEqual(pages[0].count("\n"), 9)
        self.assertEqual(terminal.expect(enter, "\n").strip(), "Plain\ttext")
        self.assertEqual(terminal.expect(enter, "\n").strip(), "Title & more\n\nOne two\n\n- a\n  a. b\n\nEnd")
        terminal.expect("Write to a__b\n")
        terminal.expect("Press Enter to continue, or Ctrl+C to cancel...")
        self.assertFalse((self.folder / "t/a").exists())
        os.write(terminal.master, b"\n")
        self.assertEqual(terminal.process.wait(60), 0)

    def test_licence_that_is_not_accepted(self):
        terminal = self.start("""<Field Type="CheckBox" Label="Accept">KEY</Field>
          <Button Name="Next" x="0" y="0" EnableCondition="'[KEY]'=='1'">Next</Button>""")
        terminal.expect("Accept (no or yes): ", "no\n")
        terminal.expect("Answer again, or press Ctrl+C to cancel.\nAccept ([no] or yes): ", "yes\n")
        self.assertEqual(terminal.process.wait(60), 0)
        self.assertTrue((self.folder / "t/a").exists())

    def test_terminal_shows_what_is_typed_after_every_end(self):
        for number in (signal.SIGTERM, signal.SIGINT):
            with self.subTest(number):
                self.folder = self.folder / "next"
                self.folder.mkdir()
                terminal = self.start("<Field Type='Password' Label='Key'>KEY</Field>")
                terminal.expect("Key:")
                while terminal.echoes():
                    time.sleep(0.01)
                terminal.process.send_signal(number)
                self.assertEqual(terminal.process.wait(10), 1)
                self.assertTrue(terminal.echoes())
                self.assertFalse((self.folder / "t").exists())

    def test_links_leave_the_page_alone(self):
        packed = self.pack("<HtmlEditText x='0' y='0' w='400' h='200'>html</HtmlEditText>",
                           html="<a href='/etc/hostname'>a file</a><br><a href='https://host/x_y'>a page</a>")
        installer = self.start_installer(installer=packed)
        window = installer.window()
        window.move(600, 400)
        page = wait_for(lambda: (picture := window.picture()).pixel(200, 150) == (255, 255, 255) and picture, "page")
        window.click(25, 18)
        window.click(25, 33)
        installer.window("Warning").key("Return")  # nobody's browser: this runs as root
        window.move(600, 400)
        wait_for(lambda: window.picture().rgb == page.rgb, "the same page")

    def test_text_that_is_chosen_later(self):
        packed = self.pack("""<PlainEditText Condition="'[KEY]'=='1'" x="0" y="0" w="400" h="200">text</PlainEditText>
          <Button Action="[KEY]='1'" x="500" y="0" w="100" h="40">Show</Button>""", text="Here")
        window = self.start_installer(installer=packed).window()
        window.move(600, 400)
        wait_for(lambda: window.picture().pixel(550, 5) != window.picture().pixel(200, 150), "button")
        self.assertNotEqual(window.picture().pixel(200, 150), (255, 255, 255))
        window.click(550, 20)
        wait_for(lambda: window.picture().pixel(200, 150) == (255, 255, 255), "text")


if __name__ == "__main__":
    main()
