#pragma once

#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"

// A page that is being entered, and what came of it.
struct PageVisit {
    Installer& installer;
    InstallerUI& ui;
    DialogPosition page;
    DialogRecord& record;
    bool shown = false; // its controls are
    int result = 0;     // of what the page did
    bool goesOn = false;

    void show(); // once
};

// Some dialogs do or check something when they are entered, by their name. Afterwards the page is shown.
void performPageAction(PageVisit& visit);
