#pragma once

#include "player/base/command_messages.h"

#include <memory>
#include <string>

struct track_info;

// The composition and its file. All of these report what goes wrong; on the command line it counts for the
// program's exit status, too.

// Opens a file in place of the composition. When it can't be read, or unsaved work can't be kept, everything
// stays as it was and the result is false. The second function is for the folder of unsaved compositions:
// what comes from there has no file until it is saved under a name.
bool open_composition(const std::string& path);
bool open_composition_unnamed(const std::string& path);

// What a layer shows, after it was read from a composition. Reports a missing file.
void open_stored_source(track_info& layer);

// The file is replaced whole, and only then the composition counts as saved. While there is a window it
// doesn't wait for that; a command line does. While its disk hangs, the composition is in the unsaved folder.
void save_composition_as(const std::string& path);
void save_composition(); // throws when it has no file yet

// The save that is under way; null without one. The window's heart draws its conclusions, too, so a caller
// that waits later asks for it now.
struct background_save;
std::shared_ptr<background_save> save_under_way();
// These return false when it has failed, which has been reported. The first one lets the window live, and its
// user may give up. The second one is for a player that has to end: it takes a few seconds at most.
bool wait_for_saving(const std::shared_ptr<background_save>& save = save_under_way());
bool end_saving();

// Goes on with an empty composition. Unsaved work goes into the unsaved folder before, if `autosave` is set.
// Where that fails, the window's user is asked; false, and no change, unless they allow it. A command line
// has no user to ask, and changes nothing while there is a window.
bool discard_composition(bool autosave);

// Before the window closes: the same, but the composition stays. Returns why it can't be kept; empty when it
// is.
message_lines keep_unsaved_work();
