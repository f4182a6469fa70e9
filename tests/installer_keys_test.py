"""Keys and clicks on the pages of an installer, and where the focus goes."""

import re
import time

from harness import InstallerWindowTest, main, wait_for

theme = """<UIConfiguration><DialogsStyle>Frameless</DialogsStyle><CheckBoxVersion>1</CheckBoxVersion></UIConfiguration>
  <ColourTheme><DialogBackground>102030</DialogBackground><ActiveText>FFFFFF</ActiveText>
    <ButtonsBackground>405060</ButtonsBackground><ButtonsText>FFFFFF</ButtonsText></ColourTheme>"""
go_on = "<Button Name='Next' x='10' y='10' w='100' h='30'>Next</Button>"


class Keys(InstallerWindowTest):
    def start(self, dialogs, settings="", values=None, environment=None, **files):
        packed = self.pack(dialogs, settings, values, **files)
        self.installer = self.start_installer(installer=packed, **environment or {})
        return self.installer.window()

    def expect_page(self, window, *size):
        wait_for(lambda: window.size == size, f"page of {size}, but {window.size}")

    def test_return_presses_what_has_the_focus(self):
        """In an edit it goes to the next one."""
        for settings in ("", theme):
            with self.subTest(settings=settings):
                window = self.start(f"""<First BkgColour="00FF00">{go_on}<Button DialogShift="2" x="200" y="10">Skip</Button>
                    <Field Type="Directory" Label="A" x="10" y="100">A</Field><Field Type="EditBox" Label="B">B</Field></First>
                  <Typed w="600" h="300" Condition="'[B]'=='x'">{go_on}</Typed><Second w="400" h="300">{go_on}</Second>
                  <Third w="500" h="300" BkgColour="0000FF"><Button DialogShift="-2" x="10" y="10">Back</Button></Third>""",
                                    settings, {"A": "/a", "B": "b"})
                window.key("Tab", "Return")
                self.expect(window, p300_200=(0, 0, 255))
                window.key("Return")
                self.expect(window, p300_200=(0, 255, 0))  # the window has its size before there is an edit to click on
                window.click(500, 115)
                window.key("Return", "x", "Return", "Return")
                self.expect_page(window, 600, 300)
                self.installer.end()

    def test_what_began_on_the_last_page_presses_nothing(self):
        window = self.start(f"<First>{go_on}</First><Second w='400' h='300'>{go_on}</Second><Third w='500' h='300'>{go_on}</Third>")
        window.tool("xdotool mousemove --window WINDOW 50 25 click --repeat 2 --delay 150 1")
        self.expect_page(window, 400, 300)
        time.sleep(0.5)
        self.expect_page(window, 400, 300)
        window.tool("xdotool windowactivate --sync WINDOW keydown Return sleep 1.5 keyup Return")
        self.expect_page(window, 500, 300)

    def test_the_focus_returns_to_a_button_that_was_disabled(self):
        """To Next, and not to Cancel, once the product is installed."""
        window = self.start("<First/><CopyProgress/><Last Special='Finish'/>", tool="data")
        self.assertEqual(self.installer.press_until_end(window, "Return"), 0)
        self.assertTrue((self.folder / "product" / "tool").exists())

    def test_what_appears_on_a_page_can_be_reached(self):
        line = "<HLine FgColour='00FF00' Condition=\"'[{}]'=='1'\" x='10' y='{}' w='50' h='10'/>".format
        window = self.start(f"""<First>{line("B", 200)}{line("C", 220)}
            <Field Type="CheckBox" Label="A" x="10" y="100">A</Field>
            <Field Type="CheckBox" Label="B" Condition="'[A]'=='1'">B</Field>
            <Button Name="Next" x="10" y="10" EnableCondition="'[B]'=='1'">Next</Button>
            <Button Action="[C]='1'" Condition="'[B]'=='1'" x="200" y="10">More</Button></First>""",
                            theme, {"A": 0, "B": 0, "C": 0})
        green = (0, 255, 0)
        window.key("space", "Tab", "space")  # the first field has the focus, as Next is disabled
        self.expect(window, p20_205=green)
        window.key("Tab", "Tab", "Return")
        self.expect(window, p20_225=green)

    def test_pages_fit_on_the_screen(self):
        window = self.start(f"<First>{go_on}</First><Second w='800' h='300'>{go_on}</Second>", environment={"GDK_DPI_SCALE": "3"})
        width, height = window.size
        self.assertGreater(height, 900)
        self.assertLessEqual(height, 1060)
        self.assertAlmostEqual(width / height, 760 / 520, places=2)

    def test_the_window_stays_on_the_screen(self):
        """When the next page is larger."""
        window = self.start(f"<First w='300' h='200'>{go_on}</First><Second w='300' h='900'>{go_on}</Second>")
        window.key("Return")
        self.expect_page(window, 300, 900)
        bottom = lambda: int(re.search(r"Absolute upper-left Y: +(\d+)", window.tool("xwininfo -id WINDOW"))[1]) + 900
        wait_for(lambda: bottom() <= 1080, f"window on the screen, but it ends at {bottom()}")


if __name__ == "__main__":
    main()
