"""Programs, further files and answers that a product's description asks for."""

import os
import shutil
import signal
import subprocess
import unittest

from harness import main, wait_for
from product import ProductTest, removed, success

post_install = "<PostInstall Special='AutoNext'/>"


class ProductPrograms(ProductTest):
    def test_programs_after_the_installation(self):
        packed = self.pack("", {}, values="<Value Name='NAME' DataType='value'>a\" b</Value>", after=post_install, changes=f"""
          <PostInstall><CreateFile Dest='{self.target}'>install.xml</CreateFile><RunProgramEx Wait='1'><FileName Condition='1'>/usr/bin/env</FileName>
              <Environment Name='X'>1</Environment><Pipe Type='stdout'>{self.target}/environment</Pipe></RunProgramEx>
            <RunProgram Wait='1' ResultVariable='RES' Arguments='-c "printf %s \\"$1\\" &gt;&gt; \\"$0\\"; exit 3" "[TARGET]" "[NAME]" x'>/bin/sh</RunProgram>
            <RunProgram Arguments='-c "echo $$ &gt; {self.target}/running; exec sleep 50"'>/bin/sh</RunProgram>
          </PostInstall>""".replace("[TARGET]", f"{self.target}/name"))
        done = self.install(packed)
        running = self.target / "running"
        number = wait_for(lambda: running.exists() and running.read_text(), "the program to start")
        os.kill(int(number), signal.SIGKILL)  # it still runs, though we have read the installer's output to its end
        self.assertEqual(done.stdout, success, done.stderr)
        self.assertEqual((self.target / "environment").read_text(), "X=1\n")
        self.assertEqual((self.target / "install.xml").stat().st_mode & 0o777, 0o444)
        self.assertEqual((self.target / "name").read_text(), 'a" b')
        self.assertIn(["VAR", "RES", "3"], self.log())

    def test_files_beside_the_product(self):
        other = self.target / "other"
        (other / "full" / "deep").mkdir(parents=True)
        (other / "kept").mkdir()
        for name in ("full/deep/.hidden", "full/a", "kept/a", "gone", "lib"):
            (other / name).write_text("text")
        (other / "gone").chmod(0o750)
        (other / "link").symlink_to("kept")
        large = "[DIR]" + "x" * 1000000
        packed = self.pack("<FN Dest='[DIR]' Alias='tool' Condition='0'>sub/tool.exe</FN>", {"sub/tool.exe": large},
                           after=post_install,
                           values="<Value Name='EMPTY' DataType='value'/>", changes=f"""
          <AdditionalInstall><CopyFile Dest='{other}/copy'>{other}/gone</CopyFile>
            <CopyFile Dest='{other}/copy'>{other}/none</CopyFile><CopyFile ResultVariable='R4'>{other}/none</CopyFile>
            <RemoveFile>{other}/gone</RemoveFile><RemoveFile ResultVariable='R1'>[EMPTY]{other}/lib</RemoveFile>
            <RemoveDir Details='Recursive'>{other}/full</RemoveDir><RemoveDir ResultVariable='R2'>{other}/kept</RemoveDir>
            <RemoveDir Details='Recursive' ResultVariable='R3'>{other}/link/</RemoveDir>
            <CreateFile Dest='{other}//' FileMod='0750' ExpandVarsInFile='1' StripExeExt='1'>tool</CreateFile></AdditionalInstall>""")
        done = self.install(packed)
        self.assertEqual((done.stdout, done.stderr), (success, f"FAILED to copy {other}/none to {other}/copy\n"))
        self.assertEqual(sorted(os.listdir(other)), ["copy", "kept", "lib", "link", "tool"])
        self.assertEqual((other / "tool").read_text(), large.replace("[DIR]", str(self.place)))
        self.assertEqual([(other / name).stat().st_mode & 0o777 for name in ("copy", "tool")], [0o750, 0o750])
        self.assertEqual(os.listdir(other / "kept"), ["a"])
        for variable in ("R1", "R2", "R3", "R4"):
            self.assertIn(["VAR", variable, "1"], self.log())

    def test_file_that_cannot_be_created(self):
        for tag in ("AdditionalInstall", "PostInstall"):
            packed = self.pack("", {}, after=post_install,
                               changes=f"<{tag}><CreateFile Dest='[DIR]/none'>installer</CreateFile></{tag}>")
            done = self.install(packed)
            self.assertNotEqual(done.returncode, 0)
            self.assertIn(f"Destination directory does NOT exist ({self.place}/none)!", done.stderr)

    def test_nothing_is_started_after_a_failure(self):
        fails = "<IniFiles><Add FileName='/proc/none/a.ini' Section='a' Key='a'>1</Add></IniFiles>"
        starts = f"<PostInstall><CreateFile Dest='{self.target}'>started</CreateFile></PostInstall>"
        started = self.target / "started"
        inner = self.pack("", {}, name="Part", archive=True, changes=fails).read_bytes()
        embed = "<InstallationBinary Alias='inner'>part.bin</InstallationBinary>"
        for changes, pages, is_there in ((fails, "", False), ("", "<RevertInstallation Special='AutoNext'/>", False),
                                        (embed, "<EmbeddedInstall InstallerAlias='inner' Special='AutoNext'/>", True)):
            packed = self.pack("<FN>started</FN>", {"started": "", "part.bin": inner}, after=pages + post_install,
                               changes=changes + starts)
            self.assertNotEqual(self.install(packed, f"-VARIABLE_inner/DIR={self.target}/part").returncode, 0)
            self.assertEqual(started.exists(), is_there, pages)

    def test_memory_that_a_page_gives_back(self):
        page = "<{}><Trigger Type='FreeMemory' EvaluateOn='Start'/></{}>"
        packed = self.pack("<FN Dest='[DIR]'>a</FN>", {"a": "text"}, dialogs=page.format("Ask", "Ask"),
                           after=page.format("Later", "Later") + post_install,
                           changes=f"<PostInstall><CreateFile Dest='{self.target}'>a</CreateFile></PostInstall>")
        self.assertEqual(self.install(packed).stdout, success)
        for folder in (self.place, self.target):
            self.assertEqual((folder / "a").read_text(), "text")

    def test_answers_repeat_an_installation(self):
        packed = self.pack("", {}, after=post_install, values="""<Value Name='A' DataType='value'/>
          <Value Name='URL' DataType='value' Flags='verbatim'/>""")
        self.assertEqual(self.install(packed, "-VARIABLE_A=a$b<c", "-VARIABLE_URL=http://h//x").stdout, success)
        answers, before, log = self.folder / "config.xml", self.left(), self.log()
        self.assertIn("a$b&lt;c", answers.read_text())
        self.assertIn("http://h//x", answers.read_text())
        self.assertEqual(answers.stat().st_mode & 0o777, 0o600)
        answers.rename(self.folder / "answers.xml")
        answers.write_text("<Mine/>")
        self.install(packed)
        self.assertEqual(answers.read_text(), "<Mine/>")
        subprocess.run(["rm", "-rf", self.target / "V"], check=True)
        self.assertEqual(self.run_installer("-configFile=answers.xml", installer=packed).stdout, success)
        self.assertEqual((self.left(), self.log()), (before, log))

    def test_answers_leave_out_what_one_machine_has(self):
        register = "<RegisterApplication Special='AutoNext'/>"
        host = self.pack("", {}, name="Host", after=register).rename(self.folder / "host.run")
        packed = self.pack("", {}, after=register + post_install, values="""
          <Value Name='HOST' DataType='installvar' AppName='Host' UseOld='1'>DIR</Value><Value Name='TOOLS' DataType='expandvar' Default='/none'>[HOST]</Value>
          <Value Name='PLUGINS' DataType='value' Flags='recalculate'>$HOST/plugins</Value>""")
        place, found = self.target / "host", {}

        def values():
            return sorted(line for line in self.log() if line[0] == "VAR")

        for answers in ("without", "with"):
            for _ in range(2):  # the second one keeps old answers
                self.assertEqual(self.install(packed).stdout, success)
            (self.folder / "config.xml").rename(self.folder / answers)
            found[answers] = values()
            self.assertEqual(self.uninstall(), removed)
            if answers == "without":
                self.assertEqual(self.run_installer("-auto", f"-VARIABLE_DIR={place}", installer=host).stdout, success)
        self.assertIn(["VAR", "PLUGINS", f"{place}/plugins"], found["with"])
        for answers, expected in (("without", "with"), ("with", "without")):
            self.assertEqual(self.run_installer(f"-configFile={answers}", installer=packed).stdout, success)
            self.assertEqual(values(), found[expected])
            self.assertEqual(self.uninstall(), removed)
            shutil.rmtree(place, ignore_errors=True)

    def test_answers_for_another_folder(self):
        other, seen = self.target / "other", ("PLUGINS", "CACHE", "OWN", "TOKEN", "LOGIN")
        packed = self.pack("", {}, after=post_install, values="""<Value Name='PLUGINS' DataType='value' Flags='recalculate'>$DIR/plugins</Value>
          <Value Name='CACHE' DataType='expandvar' Flags='recalculate'>[PLUGINS]/cache</Value>
          <Value Name='OWN' DataType='value' Flags='recalculate'>$DIR/own</Value>
          <Value Name='TOKEN' DataType='value' Flags='temporary'/><Value Name='LOGIN' DataType='value' Flags='recalculate'>$TOKEN.$DIR</Value>""")
        self.assertEqual(self.install(packed, "-VARIABLE_OWN=/mine", "-VARIABLE_TOKEN=t").stdout, success)
        answers = self.folder / "config.xml"
        answers.write_text(answers.read_text().replace(f">{self.place}<", f">{other}<"))
        self.assertEqual(self.run_installer("-configFile=config.xml", installer=packed).stdout, success)
        self.assertEqual([dict(line[1:] for line in self.log(other) if line[0] == "VAR").get(name) for name in seen],
                         [f"{other}/plugins", f"{other}/plugins/cache", "/mine", None, f"t.{self.place}"])

    def test_answers_count_more_than_what_a_page_begins_with(self):
        packed = self.pack("", {}, after=post_install, dialogs="""<Ask>
          <Trigger EvaluateOn='Start' Variable='A' Value='usual'/><Trigger EvaluateOn='Dynamic' Variable='C' Value='[B]'/>
          <Field Type='EditBox' Label='A'>A</Field><Field Type='Password' Label='B'>B</Field></Ask>""",
                           values="".join(f"<Value Name='{name}' DataType='value'/>" for name in "ABC"))
        subprocess.run([*self.as_root, packed, "-gui=0", f"-VARIABLE_DIR={self.place}"], input="mine\n a  b \n", text=True,
                       stdout=subprocess.DEVNULL, env=self.environment(), timeout=60, check=True)
        log = self.log()
        self.assertEqual([line[2] for line in log if line[0] == "VAR" and line[1] in "ABC"].count(" a  b "), 2)
        self.assertIn(["VAR", "A", "mine"], log)
        subprocess.run(["rm", "-rf", self.target / "V"], check=True)
        self.assertEqual(self.run_installer("-configFile=config.xml", installer=packed).stdout, success)
        self.assertEqual(self.log(), log)

    def test_programs_before_the_product_goes(self):
        packed = self.pack("", {}, changes=f"""<PreUninstall><RunProgram Wait='1'
          Arguments='"[DIR]/install.log" {self.target}/kept.log'>/bin/cp</RunProgram></PreUninstall>""")
        self.assertEqual(self.install(packed).stdout, success)
        self.assertEqual(self.uninstall(), removed)
        self.assertEqual(self.left(), ["kept.log"])

    @unittest.skipIf(os.geteuid(), "only root sees what others run")
    def test_programs_that_must_not_run(self):
        tools = []
        for name in ("a", "b", "bb"):
            tool = self.target / name / "tool"
            tool.parent.mkdir()
            if name == "b":
                tool.write_text("#!/usr/bin/python3\nimport time\ntime.sleep(60)\n")
                tool.chmod(0o755)
            else:
                shutil.copy("/bin/sleep", tool)
            tools.append(subprocess.Popen([tool, "60"]))
            self.addCleanup(tools[-1].wait)
            self.addCleanup(tools[-1].kill)
        (self.target / "link").symlink_to("b")

        def pack(ended, tested):
            return self.pack("", {}, dialogs=f"""<RunningApps Special='AutoNext'>
              <TerminateApp Directory='{self.target}/{ended}'>TOOL</TerminateApp><TerminateApp Directory='[NONE]'>tool</TerminateApp>
              <TestApp Directory='{self.target}/{tested}/'>Tool</TestApp></RunningApps>""",
                             values="<Value Name='NONE' DataType='value'/>")

        self.assertEqual(self.install(pack("link", "b")).stdout, success)
        self.assertEqual([tool.poll() for tool in tools], [None, -signal.SIGTERM, None])
        self.assertEqual(self.uninstall(), removed)
        packed = pack("b", "a")
        self.assertIn("Close these programs first:\n  Tool\n", self.install(packed).stderr)
        done = self.run_installer("-gui=0", f"-VARIABLE_DIR={self.place}", installer=packed)
        told = "Tool\nThe installation can not continue, because the processes listed above are running.\n"
        self.assertEqual(done.stdout.count(told), 1, done.stdout)
        self.assertNotEqual(done.returncode, 0)
        self.assertFalse(self.place.exists())

    @unittest.skipIf(os.geteuid(), "others have nothing to lose")
    def test_root_asks_no_program_to_stop_that_others_can_change(self):
        """It is ended without its help."""
        service, asked = self.target / "service", self.target / "asked"
        packed = self.pack("", {}, dialogs=f"""<RunningApps Special='AutoNext'>
          <TerminateApp Service='true' Directory='{self.target}'>service</TerminateApp></RunningApps>""")
        service.write_text(f'#!/bin/sh\n[ "$1" != -stop ] || exec touch {asked}\nwhile sleep 0.1; do :; done\n')
        for mode, is_asked in ((0o755, True), (0o757, False)):
            service.chmod(mode)
            running = subprocess.Popen([service])
            self.addCleanup(running.wait)
            self.addCleanup(running.kill)
            self.assertEqual(self.install(packed).stdout, success)
            self.assertEqual((running.poll(), asked.exists()), (-signal.SIGTERM, is_asked))
            asked.unlink(missing_ok=True)

    def test_device_that_must_not_be_attached(self):
        device = self.folder / "devices" / "1-1"
        device.mkdir(parents=True)
        (device / "idVendor").write_text("00ab\n")
        (device / "idProduct").write_text("1234\n")
        for product, installs in (("1234", False), ("1235", True)):
            packed = self.pack("", {}, dialogs=f"<DetachUSB Special='AutoNext'><TestUsb VID='AB' PID='{product}'/></DetachUSB>")
            done = self.install(packed, ZANTOR_USB_DEVICES=str(device.parent))
            self.assertEqual("Detach the product's USB device first.\n" in done.stderr, not installs)
            self.assertEqual((done.returncode == 0, self.place.exists()), (installs, installs))
        done = self.run_installer("-gui=0", installer=self.pack("", {}, dialogs="<AttachUSB><TestUsb VID='AB' PID='1235'/></AttachUSB>"),
                                  ZANTOR_USB_DEVICES=str(device.parent))
        self.assertEqual((done.returncode, done.stderr), (255, "Attach the product's USB device first.\n"))
        self.assertNotIn("failed", done.stdout)


if __name__ == "__main__":
    main()
