"""Buttons and pictures of a product's pages, as its installer shows them."""

from harness import InstallerWindowTest, main

theme = """<UIConfiguration><DialogsStyle>Frameless</DialogsStyle><DialogButtonsVersion>1</DialogButtonsVersion>
    <CheckBoxVersion>1</CheckBoxVersion>
  </UIConfiguration>
  <ColourTheme><DialogBackground>FFFFFF</DialogBackground><ButtonsBackground>102030</ButtonsBackground>
    <ButtonsText>FFFFFF</ButtonsText><ActiveButtonsBackground>405060</ActiveButtonsBackground>
    <ActiveButtonsText>708090</ActiveButtonsText>
    <CheckBoxPadOff>E0E0E0</CheckBoxPadOff><CheckBoxPadOn>205080</CheckBoxPadOn>
    <CheckBoxPadHovered>C0D0E0</CheckBoxPadHovered>
    <DefaultButtonBackground>001020</DefaultButtonBackground>
    <DefaultActiveButtonBackground>A0B0C0</DefaultActiveButtonBackground></ColourTheme>"""


class Controls(InstallerWindowTest):
    def start(self, page, settings=theme):
        """A product whose first page is this one, in a window."""
        packed = self.pack(f"<First>{page}</First><Second><Text>Reached</Text></Second>", settings)
        self.installer = self.start_installer(installer=packed)
        return self.installer.window()

    def test_pictures(self):
        (self.folder / "description").mkdir()
        for name, colour in [("grey.png", "#f0f0f0"), ("half.png", "#c8000080")]:
            self.file(f"description/{name}", f"convert -size 20x20 'xc:{colour}'")
        window = self.start("""<Image x="10" y="10">grey.png</Image><Image x="50" y="10" BkgColour="000000">half.png</Image>
          <Image x="90" y="10">install.xml</Image>""")
        self.expect(window, p20_20=(241, 241, 241), p60_20=(100, 0, 0), p95_20=(255, 255, 255))

    def test_a_picture_behind_a_page(self):
        (self.folder / "description").mkdir()
        self.file("description/blue.png", "convert -size 760x520 xc:blue")
        picture = '<Image x="0" y="0" w="760" h="520">blue.png</Image>'
        text = '<Text x="10" y="100" w="100" h="30" FontSize="24" FgColour="FF0000">██</Text>'
        packed = self.pack(f"""<First Special="HasSubDialogs"><Button Action="ConfirmExit" x="10" y="10" w="50" h="50">&amp;Exit</Button>
            <SubDialogs><One>{picture}{text}<Field Type="CheckBox" Label="A" x="10" y="200">A</Field></One></SubDialogs></First>""",
                           theme + f"""<ExitConfirmation>{picture}{text}
            <Button Action="ReturnFromExit" x="100" y="10" w="50" h="50">Return</Button></ExitConfirmation>""")
        self.installer = self.start_installer(installer=packed)
        window = self.installer.window()
        blue, red, button = (0, 0, 255), (255, 0, 0), (16, 32, 48)
        self.expect(window, p12_12=button, p20_115=red, p90_115=blue, p20_210=(224, 224, 224), p102_12=blue)
        window.key("alt+e")
        self.expect(window, p12_12=blue, p20_115=red, p90_115=blue, p102_12=(64, 80, 96))

    def test_buttons_by_mouse_and_keyboard(self):
        window = self.start("""<Button Name="Next" x="10" y="10" w="100" h="40">Next</Button>
          <Button Name="Cancel" x="200" y="10" w="100" h="40">Cancel</Button>""")
        rest, edge, active = (16, 32, 48), (112, 128, 144), (64, 80, 96)
        self.expect(window, p12_12=(0, 16, 32), p200_20=edge, p202_12=rest)
        window.move(250, 30)
        self.expect(window, p200_20=edge, p202_12=active, p210_20=rest)
        window.tool("xdotool mousedown 1")
        self.expect(window, p210_20=active)
        window.move(250, 200)
        window.tool("xdotool mouseup 1")  # outside: no click
        self.expect(window, p210_20=rest, p202_12=rest)

        window.key("Tab")
        self.expect(window, p12_12=(160, 176, 192), p202_12=rest)
        window.key("space")
        self.expect(window, p12_12=(255, 255, 255), p200_20=(255, 255, 255))  # the second page has no buttons


    def test_check_boxes_by_mouse_and_keyboard(self):
        window = self.start("""<Field Type="CheckBox" Label="One" x="10" y="10">ONE</Field>
          <Field Type="CheckBox" Label="Two" x="10" y="60">TWO</Field>
          <Button Name="Next" x="200" y="10" w="100" h="40">Next</Button>""")
        off, on, halo, page = (224, 224, 224), (32, 80, 128), (192, 208, 224), (255, 255, 255)
        self.expect(window, p20_20=off, p12_28=page, p20_70=off)
        window.click(50, 28)  # on the text
        self.expect(window, p20_20=on, p12_28=halo, p20_70=off)
        window.move(400, 200)
        window.key("Tab")
        self.expect(window, p20_20=on, p12_28=page, p20_70=off, p12_78=halo)
        window.key("space")
        self.expect(window, p20_20=on, p20_70=on)
        window.key("Tab", "space")
        self.expect(window, p20_20=page, p20_70=page)  # the second page


if __name__ == "__main__":
    main()
