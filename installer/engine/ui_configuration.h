#pragma once

#include "installer/engine/dialog_elements.h"
#include "utility/string_hash_map.h"

#include <array>

// How the windowed interface draws: frameless or not, and a version for each kind of widget.
struct UIConfiguration {
    int frameless = 0;
    int dialogButtonsVersion = 0;
    int linkButtonsVersion = 0;
    int checkBoxVersion = 0;
    int progressBarVersion = 0;
    int radioButtonVersion = 0;
    int directoryFieldVersion = 0;
    int editBoxFieldVersion = 0;
};

enum class ThemeEntry {
    dialogBackground,
    dialogForeground,
    listBackground,
    inputBoxBackground,
    inputBoxText,
    linkButtons,
    buttonsBackground,
    buttonsText,
    activeButtonsBackground,
    activeButtonsText,
    activeText,
    inactiveText,
    highlightedText,
    progressBarForeground,
    progressBarBackground,
    fieldForeground,
    fieldBackground,
    invalidFieldForeground,
    invalidFieldBackground,
    staticElements,
    defaultButtonBackground,
    defaultButtonText,
    defaultActiveButtonBackground,
    defaultActiveButtonText,
    checkBoxTextOff,
    checkBoxTextOn,
    checkBoxPadOff,
    checkBoxPadOn,
    checkBoxPadHovered,
    checkBoxCheckMark
};
constexpr int themeColourCount = 30;

struct ColourTheme {
    ColourTheme() { colours.fill(unsetColour); }
    Colour operator[](ThemeEntry colour) const { return colours[static_cast<std::size_t>(colour)]; }

    std::array<Colour, themeColourCount> colours;
    TUtils::StringHashMap<Colour> groups; // "Group:NAME"
    bool applied = false;                 // some theme holds, or a dialog has colours of its own
};
