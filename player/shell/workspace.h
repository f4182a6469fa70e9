#pragma once

#include "player/document/state.h"

#include <QComboBox>

// The window's two layouts. The one for playback has neither timeline nor panel nor info bar.
enum workspace : int { classic_workspace, playback_workspace };

void switch_workspace(int wanted);
// For a workspace that the settings brought.
void apply_workspace();

// Chooses between them, in the menu bar.
class workspace_combo_box : public QComboBox
{
  public:
    explicit workspace_combo_box(QWidget* parent);
};
