"""What users enter on a product's pages, and what the installer makes of it."""

import subprocess
import time

from harness import InstallerWindowTest, main, wait_for

theme = """<UIConfiguration><DialogsStyle>Frameless</DialogsStyle><DialogButtonsVersion>1</DialogButtonsVersion>
    <CheckBoxVersion>1</CheckBoxVersion>{}</UIConfiguration>
  <ColourTheme><DialogBackground>FFFFFF</DialogBackground><StaticElements>808080</StaticElements>
    <ButtonsBackground>102030</ButtonsBackground><ActiveButtonsBackground>405060</ActiveButtonsBackground>
    <CheckBoxPadOff>E0E0E0</CheckBoxPadOff><CheckBoxPadOn>205080</CheckBoxPadOn><CheckBoxTextOff>000000</CheckBoxTextOff>
    <InputBoxBackground>F0F0F0</InputBoxBackground><InvalidFieldBackground>FF8080</InvalidFieldBackground></ColourTheme>"""
special = theme.format("""<RadioButtonVersion>1</RadioButtonVersion><EditBoxFieldVersion>1</EditBoxFieldVersion>
  <DirectoryFieldVersion>1</DirectoryFieldVersion>""")
button = '<Button Name="Next" Disableable="1" x="10" y="470" w="100" h="30">&amp;Next</Button>'


class Fields(InstallerWindowTest):
    def start(self, page, settings="", attributes="", **values):
        end = f"<CopyProgress Special='AutoNext'/><Finish Special='Finish'>{button}</Finish>"
        packed = self.pack(f"<First {attributes}>{page}</First>{end}", settings, values, tool="data")
        self.installer = self.start_installer(installer=packed)
        return self.installer.window()

    def install(self, window, folder="product"):
        """Goes on from the first page to the end, and returns what the variables were."""
        window.key("alt+n")
        log = self.folder / folder / "log"
        wait_for(lambda: log.exists() and "tool" in log.read_text(), "installation")
        self.assertEqual(self.installer.press_until_end(window, "alt+n"), 0)
        return dict(line.split("\t")[1:] for line in log.read_text().splitlines() if line.startswith("VAR\t"))

    def test_everything_by_keyboard(self):
        page = f"""<Field Type="Directory" Label="Folder">DIR</Field><Field Type="EditBox" Label="Studio">STUDIO</Field>
          <Field Type="Password" Label="Word">WORD</Field><Field Type="CheckBox" Label="Texts">TEXTS</Field>
          <Field Type="RadioButtons" Label="Colours" Content="Day;Night;Both" Enable="'1'=='1'|'[TEXTS]'=='0'">COLOURS</Field>
          {button}"""
        for settings in ("", special):
            with self.subTest(settings=settings):
                window = self.start(page, settings, STUDIO="S", WORD="w", TEXTS="", COLOURS="1")
                window.key("Tab", "End")
                window.tool("xdotool type //a/")
                window.key("Tab", "Tab", "End")
                window.tool("xdotool type ' //b '")
                window.key("Tab")
                window.tool("xdotool type ' //c '")
                window.key("Tab", "space")  # the second colour can't be had any more
                values = self.install(window, "product/a")
                self.assertEqual(values, {"DIR": f"{self.folder}/product/a", "STUDIO": "S //b", "WORD": " //c ",
                                          "TEXTS": "1", "COLOURS": "2"})

    def test_next_follows_the_sub_page_at_once(self):
        for settings in ("", special):
            with self.subTest(settings=settings):
                window = self.start("""<SubDialogs><One><Field Type="CheckBox" Label="Agreed">AGREED</Field></One></SubDialogs>
                  <Button Action="URL:" Condition="1==0" x="10" y="470" w="100" h="30">&amp;Not yet</Button>
                  <Button Name="Next" EnableCondition="'[AGREED]'=='1'" x="10" y="470" w="100" h="30">&amp;Next</Button>""",
                                    settings, "Special='HasSubDialogs'", AGREED="0")
                window.key("space", "alt+n")  # the box has the focus, since the button doesn't work yet
                self.assertEqual(self.install(window)["AGREED"], "1")

    def test_dynamic_triggers_see_each_letter(self):
        window = self.start(f"""<Field Type="EditBox" Label="Artist">ARTIST</Field>
          <Trigger EvaluateOn="Dynamic" Variable="GREETING" Value="Hello [ARTIST]"/>
          <Button Action="[COPY]='[GREETING]!'" x="200" y="470" w="100" h="30">&amp;Copy</Button>{button}""", special,
                            ARTIST="", GREETING="", COPY="")
        window.tool("xdotool type Jane")  # the empty field has the focus
        window.key("alt+c")
        values = self.install(window)
        self.assertEqual((values["GREETING"], values["COPY"]), ("Hello Jane", "Hello Jane!"))

    def test_what_is_typed_and_pasted_is_tidied(self):
        window = self.start(f"""<Field Type="Directory" Label="Folder">DIR</Field>
          <Field Type="Password" Label="Word">WORD</Field>{button}""", WORD="")
        window.key("Tab", "ctrl+a")
        window.tool("xdotool type pro/")  # below the current folder
        window.tool("xdotool type duct/")  # the slash is still there
        subprocess.run(["xclip", "-selection", "clipboard"], input="one\r\ntwo\n", text=True, check=True,
                       env=self.screen.environment())
        window.key("Tab", "Tab", "ctrl+v")
        values = self.install(window, "pro/duct")
        self.assertEqual((values["DIR"], values["WORD"]), (f"{self.folder}/pro/duct", "onetwo"))

    def test_actions_replace_what_was_typed(self):
        window = self.start(f"""<Field Type="Directory" Label="Folder">DIR</Field>
          <Field Type="TextWithLinks" x="25" y="200" Content="{{Usual}}" Description="[DIR]='{self.folder}/usual'"/>{button}""")
        window.key("Tab", "End")
        window.tool("xdotool type /typed")
        window.click(40, 208)
        self.install(window, "usual")

    def test_pages_without_buttons_of_their_own(self):
        window = self.start('<Field Type="CheckBox" Label="One">ONE</Field><Field Type="Directory" Label="Folder">DIR</Field>',
                            theme.format(""))
        self.assertEqual(window.size, (760, 520))
        self.expect(window, p663_473=(16, 32, 48), p380_450=(128, 128, 128), p34_76=(224, 224, 224))
        window.move(663, 473)
        self.expect(window, p663_473=(64, 80, 96))
        window.click(34, 76)
        self.expect(window, p34_76=(32, 80, 128))
        window.click(729, 125)
        self.installer.window("Select a directory").key("Escape")

    def test_an_empty_text_is_shown_and_stops_the_page(self):
        window = self.start(f"""<Field Type="EditBox" Label="Studio" AlignPositionX="100">STUDIO</Field>{button}""", special,
                            STUDIO="S")
        self.expect(window, p600_75=(240, 240, 240))
        window.key("Tab", "BackSpace")
        self.expect(window, p600_75=(255, 128, 128))
        window.key("alt+n")
        time.sleep(0.5)
        self.expect(window, p600_75=(255, 128, 128))
        window.tool("xdotool type T")
        self.assertEqual(self.install(window)["STUDIO"], "T")


if __name__ == "__main__":
    main()
