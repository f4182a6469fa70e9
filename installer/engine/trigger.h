#pragma once

#include "installer/engine/limited_text.h"
#include "utility/char_string.h"

#include <cstdint>

// The rules of the product description that change variables while the user walks through the dialogs.

enum TriggerMoment {
    momentStart = 0x01,   // the page is entered
    momentDynamic = 0x02, // a value has changed
    momentEnd = 0x04,     // the page is left
    momentDialog = 0x08,  // the dialog's conditions are evaluated
    momentButton = 0x10,  // a button asks for it
    everyMoment = 0xff
};

enum class TriggerKind {
    varChange = 0,
    runActions = 1,
    varReset = 2,
    varRecalculation = 3,
    stringReplace = 4,
    fileCheck = 5,
    ui = 6,
    freeMemory = 7,
    debugExpression = 8,
    diskSpace = 9, // made by the engine for fields that disk-space evaluation depends on
    readRegistry = 10
};

// The parts of a page that are shown afresh after a change.
enum UpdateFlags {
    updateControls = 1,
    updateFields = 2,
    updateTasks = 4,
    updateButtons = 8,
    updateEverything = 31
};

struct TriggerRecord {
    int moments = 0;
    TriggerKind kind = TriggerKind::varChange;
    LimitedText<1024> variable;
    LimitedText<1024> value;
    ConditionText condition;
    TUtils::CharString text; // the place of a registry value
    unsigned updateList = 0;
};
