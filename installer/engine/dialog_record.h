#pragma once

#include "installer/description/dialog_elements.h"
#include "installer/description/trigger.h"
#include "installer/engine/dialog_condition.h"
#include "utility/grow_array.h"

enum class TaskState { unreached = 0, current = 1, done = 2, failed = 3, disabled = 4 };

// A line of a dialog's task list; it belongs to the sub-dialog of the same number.
struct TaskRecord {
    TaskState state = TaskState::unreached; // never `disabled`, which is only shown
    LimitedText<200> name;
    ConditionText currentLabel;
    ConditionText finishLabel;
    ConditionText unreachedLabel;
    ConditionText showCondition;
    ConditionText enableCondition;
};

enum DialogSpecial {
    specialBadFinish = 0x01,
    specialHasSubDialogs = 0x02,
    specialAutoNext = 0x04,
    specialFinish = 0x08,
    specialWeakCondition = 0x10,
    specialBusy = 0x20,
    specialAutomated = 0x40,
    specialNoCaption = 0x80
};

// A dialog or a sub-dialog of the product description.
struct DialogRecord {
    bool is(DialogSpecial bit) const { return (special & bit) != 0; }

    LimitedText<200> name; // says which operation or check the page stands for, if any
    int node = 0;          // its element in the description
    int width = 760;
    int height = 520;
    Colour background = unsetColour;
    Colour foreground = unsetColour;
    unsigned special = 0;
    DlgConditionRef dialogCondition; // of a check page, once it has been shown
    ConditionText condition;
    TUtils::CharString autoCondition;
    TUtils::CharString installerAlias;
    bool useMainProgress = false;
    TUtils::GrowArray<DialogFieldRecord> fields;
    TUtils::GrowArray<DialogControlRecord> controls;
    TUtils::GrowArray<DialogButtonRecord> buttons;
    TUtils::GrowArray<TaskRecord> tasks;
    TUtils::GrowArray<DialogRecord> subDialogs;
    TUtils::GrowArray<TriggerRecord> triggers;
    TUtils::CharStringArray retain; // controls that the next page keeps
};
