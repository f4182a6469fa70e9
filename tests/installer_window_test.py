"""The window of an installer: how it opens, what closes it, and what goes on while the product is installed."""

import os
import re
import shutil
import signal
import subprocess
import time
import unittest

from harness import InstallerWindowTest, Window, main, programs, wait_for

theme = """<UIConfiguration><DialogsStyle>Frameless</DialogsStyle></UIConfiguration>
  <ColourTheme><DialogBackground>102030</DialogBackground><ActiveText>FFFFFF</ActiveText>
    <ButtonsBackground>405060</ButtonsBackground><ButtonsText>FFFFFF</ButtonsText>
    <ProgressBarForeground>00FF00</ProgressBarForeground></ColourTheme>"""
buttons = """<Button Name="Next" x="10" y="10">&amp;Next</Button><Button Name="Cancel" x="100" y="10">&amp;Cancel</Button>
  <Button Action="ConfirmExit" x="200" y="10">&amp;Exit</Button>"""


class InstallerWindow(InstallerWindowTest):
    def start(self, dialogs, settings="", **files):
        self.installer = self.start_installer(installer=self.pack(dialogs, settings, **files))
        return self.installer.window()

    def answer(self, title, key="Return"):
        """Waits for the message with this title and presses a key there."""
        self.installer.window(title).key(key)
        wait_for(lambda: not self.screen.tool(f"xdotool search --onlyvisible --name '{title}'"), "answer")

    def still_picture(self, window):
        """Once the page and its focus are shown."""
        def picture():
            first = window.picture()
            time.sleep(0.2)
            return first.rgb == window.picture().rgb and first
        return wait_for(picture, "still window")

    def test_pages_have_their_sizes(self):
        window = self.start(f"""<First>{buttons}</First><Second w="400" h="300" Special="NoCaption">{buttons}</Second>
          <Third Special="Finish" w="500" h="200">{buttons}</Third>""")
        frames = []
        for size in ((760, 520), (400, 300), (500, 200)):
            wait_for(lambda: window.size == size, f"page of {size}, but {window.size}")
            frames.append(window.tool("xprop -id WINDOW _MOTIF_WM_HINTS"))
            window.key("alt+n")
        self.assertEqual(self.installer.wait(), 0)
        self.assertEqual(frames[0], frames[2])
        self.assertNotEqual(frames[0], frames[1])

    def test_the_user_cancels(self):
        window = self.start(f"<First>{buttons}<Button Action='Help' x='10' y='100'>&amp;Help</Button></First>")
        window.key("alt+h")
        self.answer("Error")  # there is none
        window.close()
        self.answer("Cancel confirmation", "alt+n")
        self.installer.process.send_signal(signal.SIGINT)
        self.answer("Cancel confirmation", "alt+n")
        window.key("alt+c")
        self.answer("Cancel confirmation", "alt+y")
        self.assertEqual(self.installer.wait(), 1)

    def test_the_user_closes_the_splash(self):
        """The first page comes behind the question."""
        (self.folder / "registry").mkdir()
        looks = self.folder / "looks"  # for other products, behind the splash
        slowly = f"-D -f -o {looks} -P machine.registry -e inject=openat:delay_enter=1000000".split()
        self.installer = self.start_installer(*slowly, programs.parent / "sample_products/a", installer="strace")
        splash = self.installer.window()
        wait_for(lambda: "machine.registry" in looks.read_text(), "look for other products")
        splash.close()
        question = self.installer.window("Cancel confirmation")
        self.installer.window("Sample Product A")
        question.key("alt+y")
        self.assertEqual(self.installer.wait(), 1)

    def test_retained_texts(self):
        """They stay for the next sub-dialog, which may change them, and no longer."""
        text = "<Text Name='{}' FgColour='{}' x='10' y='{}' w='100' h='30' FontSize='24'>██</Text>".format
        window = self.start(f"""<First Special="HasSubDialogs">{buttons}<SubDialogs>
            <One Retain="A;B">{text("A", "FF0000", 100)}{text("B", "00FF00", 200)}</One>
            <Two Retain="A;B">{text("a", "0000FF", 100)}</Two></SubDialogs></First>
          <Last Special="Finish">{buttons}</Last>""", theme)
        nothing = (16, 32, 48)
        for first, second in (((255, 0, 0), (0, 255, 0)), ((0, 0, 255), (0, 255, 0)), (nothing, nothing)):
            self.expect(window, p20_115=first, p20_215=second)
            window.key("alt+n") if first != nothing else window.close()  # that needs no question any more
        self.assertEqual(self.installer.wait(), 0)

    def test_a_frameless_window_can_be_dragged(self):
        window = self.start(f"<First>{buttons}<Text x='10' y='100' w='300' h='50'>Text</Text></First>", theme)
        place = lambda: [int(number) for number in re.findall("[XY]=(\\d+)", window.tool("xdotool getwindowgeometry --shell WINDOW"))]
        for start in ((500, 300), (20, 110)):
            x, y = place()
            window.tool("xdotool mousemove --window WINDOW {} {} mousedown 1 mousemove_relative 40 30 mouseup 1".format(*start))
            wait_for(lambda: place() == [x + 40, y + 30], "move")

    def test_exit_confirmation(self):
        confirmation = """<ExitConfirmation><Button Action="ReturnFromExit" x="10" y="10">&amp;Return</Button>
          <Button Action="ExitConfirmed" x="100" y="10" Condition="'[STAYS]'=='1'">&amp;Exit</Button></ExitConfirmation>"""
        values = "<DefValues><Value Name='STAYS' DataType='value'>0</Value></DefValues>"
        window = self.start(f"""<First>{buttons}<Button x="10" y="100" Action="[STAYS]='1'">&amp;Übrig</Button>
          <Button x="10" y="150" Condition="'[STAYS]'=='1'">Hidden</Button></First>""", theme + confirmation + values)
        self.still_picture(window)
        button, nothing = (64, 80, 96), (16, 32, 48)
        page = {"p205_15": button, "p15_105": button, "p15_155": nothing}
        self.expect(window, **page)
        window.key("alt+e")
        self.expect(window, p15_15=button, p205_15=nothing, p105_15=nothing, p15_105=nothing)
        window.key("alt+e")  # its condition doesn't hold
        window.key("alt+r")
        self.expect(window, **page)
        # xdotool gives some key this letter for a moment; a program on a busy machine may look too late.
        wait_for(lambda: window.key("alt+udiaeresis") or window.picture().pixel(15, 155) == button, "another button")
        window.key("Escape", "alt+e")
        self.assertEqual(self.installer.wait(), 1)

    def test_what_cannot_begin_says_so(self):
        packed = self.pack("<First/>", tool="data")
        packed.write_bytes(packed.read_bytes()[:-1])  # a broken download
        self.installer = self.start_installer(installer=packed)
        self.answer("Zantor Group Installer Error")
        self.assertNotIn(self.installer.wait(), (0, None))

    def test_a_failure_is_told_where_the_last_page_has_no_room(self):
        (self.folder / "product").write_text("a file in the way")
        for last in ("<Finish Special='Finish'><Text>It is ready</Text></Finish>", ""):
            self.start("<CopyProgress Special='AutoNext'/>" + last, a="a")
            self.answer("Zantor Group Installer Error")
            if last:
                self.installer.window().key("Return")
            self.assertEqual(self.installer.wait(), 255)

    def test_says_when_nothing_was_installed(self):
        self.start(f"<First>{buttons}</First><CopyProgress Special='AutoNext' Condition='0'/>").key("alt+n")
        self.answer("Zantor Group Installer Information")
        self.assertEqual(self.installer.wait(), 0)

    def test_nothing_stops_a_running_installation(self):
        settings = theme + f"""<AdditionalInstall><RunProgram Wait="1"
          Arguments='-c "touch {self.folder}/begun; until [ -e {self.folder}/go ]; do sleep 0.1; done"'>/bin/sh</RunProgram></AdditionalInstall>"""
        window = self.start(f"""<First>{buttons}</First><CopyProgress Special="AutoNext">{buttons}
            <Button Action="[DETAILS]='1'" x="300" y="10">&amp;Details</Button>
            <Progress Name="Overall" x="10" y="100" w="200" h="20" BkgColour="FF0000"/></CopyProgress>
          <Finish Special="Finish">{buttons}</Finish>""", settings, tool="data")
        window.key("alt+n")
        wait_for((self.folder / "begun").exists, "program")
        window.key("alt+d", "alt+n", "Return", "space")
        time.sleep(0.5)
        self.assertEqual(self.screen.tool("xdotool search --onlyvisible --name 'Cancel information'"), "", "these go on")
        for stop in (lambda: window.key("Tab", "Return"), lambda: window.key("alt+c"), lambda: window.key("alt+e"),
                     lambda: window.key("Escape"), window.close):
            stop()
            self.answer("Cancel information")
        window.key("alt+c")
        self.installer.window("Cancel information")
        (self.folder / "go").touch()
        wait_for(lambda: window.picture().pixel(100, 110) == (16, 32, 48), "end behind the message")
        self.answer("Cancel information")
        window.key("alt+n")
        self.assertEqual(self.installer.wait(), 0)

    def test_a_minimised_window_comes_back_whole(self):
        settings = f"""<AdditionalInstall><RunProgram Asynchronous="1"
          Arguments='-c "until [ -e {self.folder}/go ]; do sleep 0.1; done"'>/bin/sh</RunProgram></AdditionalInstall>"""
        window = self.start(f"""<First>{buttons}</First><CopyProgress Special="AutoNext">
            <Trigger EvaluateOn="Start" Type="UI" Value="iconize"/></CopyProgress>
          <Finish Special="Finish" w="500" h="200"><Trigger EvaluateOn="Start" Type="UI" Value="maximize"/>{buttons}</Finish>""",
                            settings, tool="data")
        window.key("alt+n")
        wait_for(lambda: "Iconic" in window.tool("xprop -id WINDOW WM_STATE"), "minimised window")
        (self.folder / "go").touch()
        wait_for(lambda: window.size == (500, 200), "last page")

    def test_nothing_stops_the_programs_that_end_an_installation(self):
        """Their page stays until then."""
        settings = theme + f"""<AdditionalInstall><PostInstall><RunProgram Wait="1" Asynchronous="1"
          Arguments='-c "touch {self.folder}/begun; until [ -e {self.folder}/go ]; do sleep 0.1; done"'>/bin/sh</RunProgram>
          </PostInstall></AdditionalInstall>"""
        line = "<HLine FgColour='{}' x='10' y='100' w='50' h='10'/>".format
        window = self.start(f"""<First>{buttons}</First><PostInstall Special="AutoNext">{buttons}{line("00FF00")}</PostInstall>
          <Second>{buttons}{line("0000FF")}</Second><Last Special="Finish">{buttons}</Last>""", settings)
        window.key("alt+n")
        wait_for((self.folder / "begun").exists, "program")
        window.key("alt+n")
        window.close()
        self.answer("Cancel information")
        self.expect(window, p20_102=(0, 255, 0))
        (self.folder / "go").touch()
        self.expect(window, p20_102=(0, 0, 255))

    def test_a_page_is_shown_before_its_program_runs(self):
        """Also if the window waits for that."""
        settings = theme + f"""<AdditionalInstall><PostInstall><RunProgram Wait="1"
          Arguments='-c "touch {self.folder}/begun; until [ -e {self.folder}/go ]; do sleep 0.1; done"'>/bin/sh</RunProgram>
          </PostInstall></AdditionalInstall>"""
        window = self.start(f"""<First>{buttons}</First><PostInstall><HLine FgColour="00FF00" x="10" y="100" w="50" h="10"/></PostInstall>
          <Last Special="Finish">{buttons}</Last>""", settings)
        window.key("alt+n")
        wait_for((self.folder / "begun").exists, "program")
        self.assertEqual((window.picture().pixel(20, 102), window.picture().pixel(15, 15)), ((0, 255, 0), (16, 32, 48)))
        window.key("Return")  # is for this page, and doesn't close the last one
        (self.folder / "go").touch()
        self.expect(window, p15_15=(64, 80, 96))
        self.still_picture(window)

    def test_options_in_the_colours_of_a_theme(self):
        settings = """<UIConfiguration><DialogsStyle>Frameless</DialogsStyle>
            <DialogButtonsVersion>1</DialogButtonsVersion><CheckBoxVersion>1</CheckBoxVersion></UIConfiguration>
          <ColourTheme><DialogBackground>102030</DialogBackground><ButtonsBackground>203040</ButtonsBackground>
            <ActiveButtonsBackground>405060</ActiveButtonsBackground><StaticElements>607080</StaticElements>
            <CheckBoxPadOff>8090A0</CheckBoxPadOff><CheckBoxPadOn>A0B0C0</CheckBoxPadOn>
            <CheckBoxPadHovered>102030</CheckBoxPadHovered></ColourTheme>
          <DefValues><Value Name="DOCS" DataType="value">0</Value></DefValues>"""
        window = self.start("""<Options><Field Type="CheckBox" Label="Docs">DOCS</Field>
          <Field Type="Directory" Label="Folder">DIR</Field></Options>""", settings)
        self.assertEqual(window.size, (760, 520))
        self.expect(window, p663_473=(32, 48, 64), p380_450=(96, 112, 128), p34_76=(128, 144, 160))
        window.click(34, 76)
        self.expect(window, p34_76=(160, 176, 192))
        window.move(663, 473)
        self.expect(window, p663_473=(64, 80, 96))
        window.click(729, 125)
        self.installer.window("Select a directory")

    def test_what_is_disabled_looks_so_without_a_colour_for_it(self):
        window = self.start("""<First><Button Name="Next" x="10" y="10" EnableCondition="0">&amp;Next</Button>
          <Field Type="EditBox" Label="Name" x="10" y="60" Enable="0">DIR</Field></First>""", theme)
        picture = self.still_picture(window)
        for top, behind in (10, 0x40), (60, 0x10):
            brightest = max(picture.pixel(x, y)[0] for x in range(10, 90) for y in range(top, top + 20))
            self.assertTrue(behind + 40 < brightest < 180, f"{brightest} at {top}")

    @unittest.skipIf(os.geteuid(), "only root sees what others run")
    def test_check_page_waits_for_a_program(self):
        tool = shutil.copy("/bin/sleep", self.folder / "tool")
        running = subprocess.Popen([tool, "60"])
        self.addCleanup(running.wait)
        self.addCleanup(running.kill)
        window = self.start(f"""<First>{buttons}</First>
          <RunningApps Special="AutoNext"><TestApp Directory="{self.folder}">tool</TestApp>
            <Button Name="Next" Disableable="1" x="10" y="100">&amp;Next</Button></RunningApps>
          <Finish Special="Finish"><Button Name="Next" x="10" y="200">&amp;Next</Button></Finish>""", theme)
        window.key("alt+n")
        self.expect(window, p15_15=(16, 32, 48), p15_105=(64, 80, 96))
        window.key("alt+n")
        self.still_picture(window)
        self.expect(window, p15_105=(64, 80, 96), p15_205=(16, 32, 48))
        running.kill()
        self.assertEqual(self.installer.press_until_end(window, "alt+n"), 0)

    def test_first_page_shows_while_a_service_ends(self):
        tool = self.folder / "tool"
        tool.write_text('#!/bin/sh\nwhile [ -e "$0" ]; do sleep 0.1; done\n')
        tool.chmod(0o755)
        running = subprocess.Popen([tool])
        self.addCleanup(running.wait)
        self.addCleanup(running.kill)
        window = self.start(f"""<RunningApps><TerminateApp Service="true" Directory="{self.folder}">tool</TerminateApp>
          {buttons}</RunningApps>""", theme)
        self.expect(window, p15_15=(64, 80, 96))
        self.assertIsNone(running.poll())

    def test_what_a_button_sets_counts(self):
        """Not what was typed before it."""
        window = self.start(f"""<First><Field Type="Directory" Label="Folder">DIR</Field>
            <Button Name="Next" x="10" y="10">&amp;Next</Button>
            <Button Action="[DIR]='{self.folder}/x'" x="100" y="10">&amp;Here</Button></First>
          <CopyProgress Special="AutoNext"/><Finish Special="Finish">{buttons}</Finish>""", tool="data")
        window.click(400, 80)
        window.key("End", "a", "b")
        window.click(110, 20)
        window.click(20, 20)
        wait_for((self.folder / "x" / "tool").exists, "file")

    def test_loads_no_module_that_others_can_change(self):
        """Its path stands in the display's settings, which every program there can change."""
        module, left, settings = (self.folder / name for name in ("module.so", "left", "settings"))
        shutil.copy(programs.parent / "toolkit_module.so", module)
        settings.write_text(f'Gtk/Modules "{module}"\n')
        server = self.start_program("xsettingsd", "-c", settings)
        wait_for(lambda: "Took ownership" in server.output(), "settings")
        for mode, is_loaded in ((0o755, True), (0o757, False)):
            module.chmod(mode)
            window = self.start(f"<First>{buttons}</First>")
            self.assertEqual(left.exists(), is_loaded, self.installer.output())
            left.unlink(missing_ok=True)
            window.close()
            self.answer("Cancel confirmation", "alt+y")
            self.assertEqual(self.installer.wait(), 1)

    def test_starts_no_program_that_the_display_names(self):
        """Root's windows look there for the address of a screen reader."""
        if os.geteuid() != 0:
            self.skipTest("only root has something to lose")
        program = self.folder / "program"
        program.write_text(f"#!/bin/sh\ntouch {self.folder}/left\n")
        program.chmod(0o755)
        setting = "xprop", "-root", "-f", "AT_SPI_BUS", "8s", "-set", "AT_SPI_BUS", f"unixexec:path={program}"
        self.assertEqual(self.start_program(*setting).wait(), 0)
        self.addCleanup(self.screen.tool, "xprop -root -remove AT_SPI_BUS")
        self.start(f"<First>{buttons}</First>")
        self.assertFalse((self.folder / "left").exists())

    def test_sample_product_by_keyboard_alone(self):
        place = self.folder / "a"
        self.installer = self.start_installer(f"-VARIABLE_DIR={place}", installer=programs.parent / "sample_products" / "a")
        window = self.installer.window("Sample Product A")
        window.key("Return", "space", "Return", "alt+n", "alt+i")  # faster than the pages come
        self.assertEqual(self.installer.press_until_end(window, "alt+f"), 0)
        self.assertTrue((place / "product-a").exists())

        self.installer = self.start_installer(f"-uninstall={place}/install.log", "-uninstallApp=Sample Product A",
                                              installer=place / "installer")
        def window_of_copy():
            return self.screen.tool("xdotool search --onlyvisible --name 'Sample Product A'")
        window = Window(self.screen, wait_for(window_of_copy, "window").split()[0])
        window.key("alt+r")
        self.assertEqual(self.installer.press_until_end(window, "alt+f"), 0)
        self.assertFalse(place.exists())


if __name__ == "__main__":
    main()
