#include "installer/description/described_pages.h"

#include <gtest/gtest.h>

namespace {

const char* dialogs = R"(
<Dialogs>
  <Welcome Special="Busy;Foo" Retain="Picture;Line">
    <Text x="5" FontSize="large" FontWeight="bold">One\nTwo</Text>
    <Frame>no control</Frame>
  </Welcome>
  <Options w="100" BkgColour="FF8000">
    <Field Type="directory" Label="Where" ValidationVariable="VALID" Condition="'[MODE]'=='1'">DIR</Field>
    <Field Type="InstallParameter" Content="EditBox">NAME</Field>
    <Text FgColour="#ff8000" Condition="[VALID]==0">wrong</Text>
    <Trigger EvaluateOn="Start;End" Type="VarReset" Variable="A"/>
    <Trigger EvaluateOn="Later" Variable="A" Value="1"/>
    <Trigger EvaluateOn="Start" Type="Blink" Variable="A" Value="1" UpdateList="Fields;Nothing" Condition="[MODE]"/>
  </Options>
  <Steps Special="HasSubDialogs">
    <TaskList><Copy CurrentLabel="Copying"/><Missing/></TaskList>
    <Button x="1" y="1" EnableCondition="'[READ]'=='1'">Go on</Button>
    <Text Condition="'[MADE]'=='1'">made</Text>
    <Trigger EvaluateOn="Dynamic" Variable="MADE" Value="[ANY]"/>
    <SubDialogs><Other/><Another/><Copy><Button Name="next" x="10" y="10">Go</Button></Copy></SubDialogs>
  </Steps>
  <Last>
    <Button x="1" y="1"></Button>
    <Button x="1">OK</Button>
    <Field Type="Slider">A</Field>
    <Button x="1" y="1" Action="ExitConfirmed" Style="Exit;Back" Default="1">OK</Button>
    <Button x="1" y="1" Name="Express" DialogShift="1" HAlign="center" Condition="'[EXPERT]'=='1'">OK</Button>
  </Last>
</Dialogs>)";

} // namespace

TEST(Description, HasDialogs)
{
    DescribedPages described(std::string("<DiskSpaceInfo><Track>DIR</Track></DiskSpaceInfo>"
                                         "<UIConfiguration><DialogsStyle>frameless</DialogsStyle>"
                                         "<CheckBoxVersion>1x</CheckBoxVersion>"
                                         "<LinkButtonsVersion>-2</LinkButtonsVersion></UIConfiguration>") +
                             dialogs);
    EXPECT_EQ(described.pages.readDialogs(true), -1);
    described.files.readDiskSpaceInfo();
    described.pages.readUIConfiguration();
    ASSERT_EQ(described.pages.readDialogs(false), 0) << described.logged.text;
    ASSERT_EQ(described.pages.getDialogCount(), 4);
    EXPECT_EQ(described.pages.configuration().frameless, 0);
    EXPECT_EQ(described.pages.configuration().linkButtonsVersion, -2);

    const DialogRecord& welcome = *described.pages.getDialog({0, -1});
    EXPECT_EQ(welcome.special, static_cast<unsigned>(specialBusy));
    EXPECT_EQ(welcome.retain.length(), 2);
    EXPECT_EQ(welcome.buttons.length(), 2); // no way back
    ASSERT_EQ(welcome.controls.length(), 2);
    EXPECT_EQ(welcome.controls[0].text.view(), "One\r\nTwo");
    EXPECT_EQ(welcome.controls[0].layout.fontSize, -1);
    EXPECT_EQ(welcome.controls[0].layout.fontWeight, weightUnset);

    const DialogRecord& options = *described.pages.getDialog({1, -1});
    EXPECT_EQ(options.buttons.length(), 3);
    EXPECT_EQ(options.background, 0xff0080ffU);
    EXPECT_EQ(options.width, 100);
    ASSERT_EQ(options.fields.length(), 2);
    EXPECT_EQ(options.fields[0].type, FieldType::directory);
    EXPECT_EQ(options.fields[0].variable.view(), "DIR");
    EXPECT_EQ(options.fields[0].layout.height, -1);
    ASSERT_EQ(options.triggers.length(), 2);
    EXPECT_EQ(options.triggers[0].moments, momentStart | momentEnd);
    EXPECT_EQ(options.triggers[1].kind, TriggerKind::varChange);
    EXPECT_EQ(options.triggers[1].updateList, static_cast<unsigned>(updateFields));

    const DialogRecord& steps = *described.pages.getDialog({2, -1});
    EXPECT_EQ(steps.tasks.length(), 2);
    ASSERT_EQ(steps.subDialogs.length(), 1);
    const DialogButtonRecord& next = steps.subDialogs[0].buttons[0];
    EXPECT_EQ(next.flags, buttonShifts | buttonDefault);
    EXPECT_EQ(next.dialogShift, 1);
    EXPECT_EQ(next.layout.width, 80);

    const DialogRecord& last = *described.pages.getDialog({3, -1});
    ASSERT_EQ(last.buttons.length(), 2);
    EXPECT_EQ(last.buttons[0].flags, buttonShifts | buttonActs | buttonDefault);
    EXPECT_EQ(last.buttons[0].layout.style, 0x0aU);
    EXPECT_EQ(last.buttons[1].dialogShift, -1);
    EXPECT_EQ(last.buttons[1].action.view(), "[CUSTOMIZE]='0'");
    EXPECT_EQ(last.buttons[1].layout.horizontal, alignUnset);

    for (const char* warning :
         {"special attribute encontered: Foo", "FontSize (integer expected, got: large)",
          "Unrecognized trigger evaluation: Later (Parent dlg name: Options)", "trigger type = Blink",
          "Extracted a trigger", "Tasks count is not", "no specified coordinates", "style can be only one",
          "CheckBoxVersion (integer expected, got: 1x)", "A page has no element Frame (page: Welcome)",
          "No field has the type \"Slider\"", "The colour \"#ff8000\" isn't"})
        EXPECT_TRUE(described.logged.has(warning)) << warning;

    described.description.initExcludedVariables();
    described.pages.excludeValidation();
    EXPECT_EQ(valueOf(described.description, "VALID"), "1");
    EXPECT_FALSE(described.description.isVariableAllowed("VALID", excludeFromAnswers));
    EXPECT_EQ(described.pages.getDialogDependencies("MODE", {1, -1}), (updateFields | updateControls) + 0U);
    EXPECT_EQ(described.pages.getDialogDependencies("VALID", {1, -1}), updateControls + 0U);
    EXPECT_EQ(described.pages.getDialogDependencies("NAME", {1, -1}), (updateFields | updateControls) + 0U);
    EXPECT_EQ(described.pages.getDialogDependencies("DIR", {1, -1}), updateControls + 0U);
    EXPECT_EQ(described.pages.getDialogDependencies("DIR", {4, -1}), 0U);
    EXPECT_EQ(described.pages.getDialogDependencies("EXPERT", {3, -1}), updateButtons + 0U);
    EXPECT_EQ(described.pages.getDialogDependencies("ANY", {2, 0}), updateControls + 0U); // through a trigger
    EXPECT_EQ(described.pages.getDialogDependencies("READ", {2, 0}),
              (updateButtons | updateControls) + 0U); // also buttons of the dialog around it
    described.description.variables.setVariable("DIR", "", "[BASE]/x", variableRecalculate, nullptr);
    EXPECT_EQ(described.pages.getDialogDependencies("BASE", {1, -1}), (updateFields | updateControls) + 0U);
}

TEST(Description, ColoursWhatHasNoColour)
{
    DescribedPages described(R"(
<ColourTheme>
  <ButtonsText>Group:Accent</ButtonsText>
  <DialogBackground Opacity="50%">FF0000</DialogBackground>
  <ListBackground>Group:None</ListBackground>
  <CustomGroup Name="Accent">0000FF</CustomGroup>
  <Unknown>1</Unknown>
</ColourTheme>
<ColourTheme Condition="0"><ButtonsText>000000</ButtonsText></ColourTheme>
<ColourTheme><ButtonsText Condition="0">000000</ButtonsText><ActiveText>00FF00</ActiveText></ColourTheme>
<Dialogs><Page><Text>a</Text><Text FgColour="010203">b</Text><Button x="1" y="1">c</Button></Page></Dialogs>)");
    described.pages.readColourTheme();
    described.pages.readDialogs(false);
    EXPECT_TRUE(described.pages.theme().applied);
    EXPECT_TRUE(described.logged.has("Colour theme tag is not supported by installer: \"Unknown\""));
    DialogRecord& page = *described.pages.getDialog({0, -1});
    described.pages.applyThemeToDialog(page);
    EXPECT_EQ(page.background, 0x7f0000ffU);
    EXPECT_EQ(page.controls[0].layout.colours[backgroundColour], 0x7f0000ffU);
    EXPECT_EQ(page.controls[0].layout.colours[foregroundColour], 0xff00ff00U);
    EXPECT_EQ(page.controls[1].layout.colours[foregroundColour], 0xff030201U);
    EXPECT_EQ(page.buttons[0].layout.colours[foregroundColour], 0xffff0000U);
    EXPECT_EQ(described.pages.theme()[ThemeEntry::listBackground], unsetColour);
}

TEST(Description, PagesHaveColoursOfTheirOwn)
{
    for (const char* theme :
         {"", "<ColourTheme><DialogBackground>000000</DialogBackground><ActiveText>FFFFFF</ActiveText>"
              "<ListBackground>111111</ListBackground></ColourTheme>"}) {
        DescribedPages described(std::string(theme) + R"(
<Dialogs><Page BkgColour="FFF0D0" FgColour="802000" Special="HasSubDialogs"><Text>a</Text><PlainEditText>b</PlainEditText>
  <Field Type="CheckBox">C</Field><Button x="1" y="1">c</Button>
  <Button Style="Exit" x="1" y="1">d</Button><SubDialogs><One><Text>a</Text></One></SubDialogs></Page>
  <Other><Text>a</Text></Other></Dialogs>)");
        described.pages.readColourTheme();
        described.pages.readDialogs(false);
        described.pages.initColourTheme();
        const bool isThemed = *theme != 0;
        EXPECT_EQ(described.pages.theme().applied, isThemed);
        const DialogRecord& page = *described.pages.getDialog({0, -1});
        const auto textOf = [](const auto& element) { return element.layout.colours[foregroundColour]; };
        const Colour own = 0xff002080, paper = 0xffd0f0ff;
        EXPECT_EQ(page.background, paper);
        EXPECT_EQ(textOf(page.controls[0]), own);
        EXPECT_EQ(textOf(page.controls[1]), isThemed ? unsetColour : own); // on the list's background
        EXPECT_EQ(textOf(page.fields[0]), own);
        EXPECT_EQ(textOf(page.buttons[0]), unsetColour);
        EXPECT_EQ(textOf(page.buttons[1]), own);
        EXPECT_EQ(page.subDialogs[0].background, paper);
        EXPECT_EQ(textOf(page.subDialogs[0].controls[0]), own);
        const DialogRecord& other = *described.pages.getDialog({1, -1});
        EXPECT_EQ(other.background, isThemed ? 0xff000000 : unsetColour);
        EXPECT_EQ(textOf(other.controls[0]), isThemed ? 0xffffffff : unsetColour);
    }
}

TEST(Description, HasFilesInReverse)
{
    DescribedPages described(R"(
<FileSet><FN>lost</FN></FileSet>
<FileSet Name="Program" Condition="1">
  <FN Dest="[DIR]" Log="Cleanup;None;Uninstall">bin/tool.exe</FN>
  <FN Dest="[DIR]/doc/" Alias="manual" Executable="0" Log="cleanup">c:\texts\manual.pdf</FN>
</FileSet>)");
    described.files.readFileSets();
    ASSERT_EQ(described.files.files.length(), 2);
    EXPECT_EQ(described.files.files[0].alias.view(), "manual");
    EXPECT_EQ(described.files.files[0].fileName.view(), "manual.pdf");
    EXPECT_TRUE(described.files.files[0].executable);
    EXPECT_EQ(described.files.files[0].logKinds, logCleanup);
    EXPECT_EQ(described.files.files[1].alias.view(), "bintool.exe");
    EXPECT_EQ(described.files.files[1].fileName.view(), "tool.exe");
    EXPECT_EQ(described.files.files[1].logKinds, 0);

    described.description.variables.setValue("DIR", "/opt/a/");
    std::string path;
    EXPECT_EQ(described.description.getFileSetDest("manual", path), 0);
    EXPECT_EQ(path, "/opt/a/doc/manual.pdf");
    EXPECT_EQ(described.description.getFileSetDest("other", path), -1);
}

TEST(Description, TellsAboutTheProduct)
{
    struct Case {
        const char* product;
        int result;
        const char* title;
    };
    constexpr Case cases[] = {
        {"<Title>[MODE] A</Title><Fullname>B</Fullname>", 0, "1 A"},
        {"<Fullname>Name</Fullname><MajorVersion>3</MajorVersion><MinorVersion>6</MinorVersion>", 0,
         "Name - ver. 3.6"},
        {"<Fullname>Name</Fullname><MajorVersion>3</MajorVersion>", 0, "Name"},
        {"<MajorVersion>3</MajorVersion>", -1, "Unknown title"},
    };
    for (const Case& test : cases) {
        for (const char* around : {"", "Desc"}) {
            std::string product = "<ProductDesc>" + std::string(test.product) + "</ProductDesc>";
            if (*around) product = "<Desc>" + product + "</Desc>";
            DescribedPages described(product);
            described.description.variables.setValue("MODE", "1");
            std::string title;
            EXPECT_EQ(described.description.getProductTitle(title), test.result);
            EXPECT_EQ(title, test.title);
        }
    }

    DescribedPages divided(R"(<Desc><ProductDesc><Fullname>Name</Fullname></ProductDesc></Desc>
<ProductDesc><MajorVersion>3</MajorVersion><MinorVersion>6</MinorVersion></ProductDesc>)");
    std::string title;
    EXPECT_EQ(divided.description.getProductTitle(title), 0);
    EXPECT_EQ(title, "Name - ver. 3.6");

    DescribedPages described(R"(
<ProductDesc><Fullname>Name</Fullname><AbortMessages>
  <AbortInstall Skip="'[MODE]'=='1'">Stop [MODE]?</AbortInstall></AbortMessages></ProductDesc>
<Installation><GlobalSettings><CreateConfigFile>0</CreateConfigFile></GlobalSettings>
<Uninstall><InstallLogFile>[DIR]/a.log</InstallLogFile></Uninstall></Installation>)");
    VariableManager& variables = described.description.variables;
    variables.setValue("MODE", "1");
    variables.setValue("DIR", "/opt");
    std::string text;
    int skip = 0;
    EXPECT_EQ(described.description.getAbortMessage(InstallerState::running, skip).view(), "Stop 1?");
    EXPECT_EQ(skip, 1);
    EXPECT_TRUE(described.description.getAbortMessage(InstallerState::ready, skip).empty());
    EXPECT_EQ(described.description.getInstallLogFile(text), 0);
    EXPECT_EQ(text, "/opt/a.log");
    EXPECT_EQ(described.description.getUninstallCmd(text), -1);
    EXPECT_EQ(described.description.getGlobalSetting("CreateConfigFile").view(), "0");
    EXPECT_TRUE(described.description.getGlobalSetting("UpdateCleanupLog").isNull());
}
