#pragma once

#include "installer/engine/dialog_position.h"

// What triggers need of the run control above them.
class DialogWalk
{
  public:
    virtual ~DialogWalk() = default;
    virtual DialogPosition currentDialogId() const = 0;
    // "show", "hide", "iconize", "maximize" or "update".
    virtual void performUiAction(const char* action) = 0;
};
