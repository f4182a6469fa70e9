#include "installer/description/colour.h"
#include "installer/description/description_element.h"
#include "installer/engine/installer.h"
#include "utility/same_text.h"

// The colours of the windowed interface.

namespace {

constexpr std::string_view themeNames[themeColourCount] = {
    "DialogBackground",
    "DialogForeground",
    "ListBackground",
    "InputBoxBackground",
    "InputBoxText",
    "LinkButtons",
    "ButtonsBackground",
    "ButtonsText",
    "ActiveButtonsBackground",
    "ActiveButtonsText",
    "ActiveText",
    "InactiveText",
    "HighlightedText",
    "ProgressBarForeground",
    "ProgressBarBackground",
    "FieldForeground",
    "FieldBackground",
    "InvalidFieldForeground",
    "InvalidFieldBackground",
    "StaticElements",
    "DefaultButtonBackground",
    "DefaultButtonText",
    "DefaultActiveButtonBackground",
    "DefaultActiveButtonText",
    "CheckBoxTextOff",
    "CheckBoxTextOn",
    "CheckBoxPadOff",
    "CheckBoxPadOn",
    "CheckBoxPadHovered",
    "CheckBoxCheckMark",
};

} // namespace

Colour Installer::themeColourOf(const char* colour, const char* opacity) const
{
    constexpr std::string_view prefix = "Group:";
    if (!colour) return unsetColour;
    const std::string_view text = colour;
    if (!TUtils::sameIgnoringCase(text.substr(0, prefix.size()), prefix)) return parseColour(colour, opacity);
    const Colour* group = theme_.groups.get(text.substr(prefix.size()));
    return group ? *group : unsetColour;
}

int Installer::fontWeightOf(const char* text)
{
    const std::string_view weight = text ? text : "";
    if (weight == "Normal") return weightNormal;
    if (weight == "Light") return weightLight;
    return weight == "Bold" ? weightBold : weightUnset;
}

int Installer::readColourTheme()
{
    const auto applies = [this](const DescriptionElement& element) {
        return variables_.evaluateCondition(element.get("Condition")) > 0;
    };
    const auto read = [&](const DescriptionElement& entry, bool isGroup) {
        if (entry.is("CustomGroup") != isGroup || !applies(entry) || !*entry.text()) return;
        const Colour colour = themeColourOf(entry.text(), entry.get("Opacity"));
        if (isGroup) {
            const char* name = entry.get("Name");
            if (name && *name)
                theme_.groups.value(theme_.groups.insert(name)) = colour;
            else
                PConsole::print(log_, "WARNING: Theme custom group tag is missing 'Name' attribute!");
            return;
        }
        const auto named = [&](std::string_view name) { return entry.is(name); };
        const auto* found = std::ranges::find_if(themeNames, named);
        if (found == std::end(themeNames))
            PConsole::print(log_, "WARNING: Colour theme tag is not supported by installer: \"%s\"",
                            entry.name());
        else
            theme_.colours[static_cast<std::size_t>(found - themeNames)] = colour;
    };

    for (int i = -1; (i = description_.findNext("ColourTheme", i)) >= 0;) {
        const DescriptionElement theme(description_, i, log_);
        if (!applies(theme)) continue;
        theme_.applied = true;
        for (const bool isGroup : {true, false}) // the other colours may refer to groups
            for (const DescriptionElement& entry : theme.children())
                read(entry, isGroup);
    }
    return 0;
}

namespace {

// Gives its colours to what the description left without one.
class ThemePainter
{
  public:
    ThemePainter(const ColourTheme& theme, const UIConfiguration& configuration)
        : theme_(theme), configuration_(configuration)
    {
    }

    void paint(DialogRecord& dialog) const
    {
        fill(dialog.background, ThemeEntry::dialogBackground);
        fill(dialog.foreground, ThemeEntry::dialogForeground);
        for (DialogRecord& subDialog : dialog.subDialogs)
            paint(subDialog);
        for (DialogControlRecord& control : dialog.controls)
            paint(control, dialog);
        for (DialogFieldRecord& field : dialog.fields)
            paint(field, dialog);
        for (DialogButtonRecord& button : dialog.buttons)
            paint(button);
    }

  private:
    static void fill(Colour& colour, Colour value)
    {
        if (colour == unsetColour) colour = value;
    }
    void fill(Colour& colour, ThemeEntry value) const { fill(colour, theme_[value]); }

    void paint(DialogControlRecord& control, const DialogRecord& dialog) const
    {
        Colour& foreground = control.layout.colours[foregroundColour];
        Colour& background = control.layout.colours[backgroundColour];
        switch (control.type) {
        case ControlType::text:
            fill(foreground, ThemeEntry::activeText);
            fill(background, dialog.background);
            break;
        case ControlType::image:
        case ControlType::slideShow:
            fill(background, dialog.background);
            break;
        case ControlType::line:
        case ControlType::border:
            fill(foreground, ThemeEntry::staticElements);
            break;
        case ControlType::progress:
            fill(foreground, ThemeEntry::progressBarForeground);
            fill(background, ThemeEntry::progressBarBackground);
            break;
        case ControlType::list:
            fill(foreground, ThemeEntry::activeText);
            [[fallthrough]];
        default:
            fill(background, ThemeEntry::listBackground);
        }
    }

    void paint(DialogFieldRecord& field, const DialogRecord& dialog) const
    {
        auto& colours = field.layout.colours;
        if ((field.type == FieldType::checkBox && configuration_.checkBoxVersion == 1) ||
            (field.type == FieldType::radioButtons && configuration_.radioButtonVersion == 1)) {
            fill(colours[foregroundColour], ThemeEntry::checkBoxTextOff);
            fill(colours[backgroundColour], ThemeEntry::checkBoxPadOff);
            fill(colours[inputForeground], ThemeEntry::checkBoxTextOn);
            fill(colours[inputBackground], ThemeEntry::checkBoxPadOn);
            fill(colours[buttonForeground], ThemeEntry::checkBoxPadHovered);
            fill(colours[buttonBackground], ThemeEntry::checkBoxCheckMark);
            return;
        }
        const bool hasForeground = theme_[ThemeEntry::fieldForeground] != unsetColour;
        fill(colours[foregroundColour], hasForeground ? dialog.foreground : theme_[ThemeEntry::activeText]);
        fill(colours[backgroundColour], ThemeEntry::fieldBackground);
        fill(colours[backgroundColour], dialog.background);
        fill(colours[inputBackground], ThemeEntry::inputBoxBackground);
        fill(colours[inputForeground], ThemeEntry::inputBoxText);
        fill(colours[buttonBackground], ThemeEntry::buttonsBackground);
        fill(colours[buttonForeground], ThemeEntry::buttonsText);
        fill(colours[invalidBackground], ThemeEntry::invalidFieldBackground);
        fill(colours[invalidForeground], ThemeEntry::invalidFieldForeground);
    }

    void paint(DialogButtonRecord& button) const
    {
        auto& colours = button.layout.colours;
        if (configuration_.dialogButtonsVersion != 1) {
            fill(colours[foregroundColour],
                 button.flags & buttonLinkStyle ? ThemeEntry::linkButtons : ThemeEntry::buttonsText);
            fill(colours[backgroundColour], ThemeEntry::buttonsBackground);
            fill(colours[activeForeground], ThemeEntry::activeButtonsText);
            fill(colours[activeForeground], colours[foregroundColour]);
            fill(colours[activeBackground], ThemeEntry::activeButtonsBackground);
            fill(colours[activeBackground], colours[backgroundColour]);
            return;
        }
        if (button.layout.style & (styleExit | styleIconize | styleBack))
            fill(colours[backgroundColour], ThemeEntry::inactiveText);
        const bool isDefault = (button.flags & buttonDefault) != 0;
        fill(colours[foregroundColour], isDefault ? ThemeEntry::defaultButtonText : ThemeEntry::buttonsText);
        fill(colours[backgroundColour],
             isDefault ? ThemeEntry::defaultButtonBackground : ThemeEntry::buttonsBackground);
        fill(colours[activeForeground],
             isDefault ? ThemeEntry::defaultActiveButtonText : ThemeEntry::activeButtonsText);
        fill(colours[activeBackground],
             isDefault ? ThemeEntry::defaultActiveButtonBackground : ThemeEntry::activeButtonsBackground);
    }

    const ColourTheme& theme_;
    const UIConfiguration& configuration_;
};

} // namespace

void Installer::applyThemeToDialog(DialogRecord& dialog) const
{
    ThemePainter(theme_, uiConfiguration_).paint(dialog);
}
