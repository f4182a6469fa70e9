#pragma once

#include "player/export/save_job.h"

#include <memory>
#include <string>

// Starts a save and shows how far it is, with buttons to pause it and to give it up. The player stays usable,
// but playback rests meanwhile. There is one of these at a time.
void show_progress_dialog(const std::shared_ptr<save_job>& job, const std::u16string& title);
bool progress_dialog_open();
