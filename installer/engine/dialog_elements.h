#pragma once

#include "installer/engine/limited_text.h"
#include "utility/char_string.h"

#include <array>
#include <cstdint>

// What a page of the product description shows: controls, fields and buttons.

// Red in the lowest byte, then green, blue and opacity.
using Colour = std::uint32_t;
constexpr Colour unsetColour = 0xffffff;

enum Alignment {
    alignUnset = 0,
    alignLeft = 20,
    alignTop = 21,
    alignCenter = 22,
    alignRight = 23,
    alignBottom = 24
};
enum FontWeight { weightUnset = 0, weightNormal = 1, weightLight = 2, weightBold = 3 };

// Places in ElementLayout::colours. Controls use the first two, buttons the first four.
enum ColourSlot {
    backgroundColour,
    foregroundColour, // a field's label
    inputBackground,
    inputForeground,
    buttonBackground,
    buttonForeground,
    invalidBackground,
    invalidForeground,
    activeBackground = inputBackground,
    activeForeground = inputForeground
};

struct ElementLayout {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    unsigned style = 0; // of a button: ButtonStyle
    int fontSize = -1;
    int fontWeight = weightUnset;
    int horizontal = alignUnset;
    int vertical = alignUnset;
    std::array<Colour, 8> colours = {unsetColour, unsetColour, unsetColour, unsetColour,
                                     unsetColour, unsetColour, unsetColour, unsetColour};
    int alignPositionX = 0; // of a field
};

enum class ControlType : std::uint8_t {
    text = 10,
    image = 11,
    line = 12,
    richText = 13,
    progress = 14,
    list = 15,
    taskList = 16,
    border = 17,
    slideShow = 18,
    htmlText = 19,
    plainText = 20
};

struct DialogControlRecord {
    ControlType type = ControlType::text;
    LimitedText<200> name;
    ConditionText condition;
    ConditionText details;
    TUtils::CharString text; // of a picture: its alias in the payload
    ElementLayout layout;
};

enum class FieldType {
    unknown = 0,
    directory = 30,
    checkBox = 31,
    radioButtons = 32,
    installParameter = 34,
    editBox = 36,
    password = 37,
    diskSpace = 38,
    textWithLinks = 40
};

struct DialogFieldRecord {
    LimitedText<200> label;
    LimitedText<200> variable; // what the field edits
    FieldType type = FieldType::unknown;
    ConditionText content;
    ConditionText condition;
    ConditionText description;
    ConditionText enable;
    ConditionText validationVariable;
    TUtils::CharString tooltip;
    TUtils::CharString style;
    ElementLayout layout;
};

enum ButtonFlags {
    buttonShifts = 0x01, // or ends the exit confirmation
    buttonActs = 0x02,
    buttonLinkStyle = 0x04,
    buttonDisableable = 0x08,
    buttonDefault = 0x10
};
enum ButtonStyle { styleExit = 0x02, styleIconize = 0x04, styleBack = 0x08 };

struct DialogButtonRecord {
    LimitedText<200> label;
    ConditionText condition;
    ConditionText enableCondition;
    LimitedText<2048> action; // see DialogManager::performButtonActions
    int dialogShift = 0;      // 1 forward, -1 back
    int flags = 0;
    ElementLayout layout;
};
