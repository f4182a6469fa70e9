#pragma once

#include "player/document/shell_services.h"

#include <string>

class QWidget;

// Dialogs made of the toolkit's own widgets. False, and all as it was, when their user gives up. Like those
// for files they throw where there is no display.

// Asks before something is lost for good; `lose` is the button that allows it. Whatever else closes the
// question may be a slip.
bool loss_dialog(const std::u16string& question, const std::u16string& lose, QWidget* parent);
// For a composition that can't be kept, and why; true when nothing speaks against that.
bool may_lose_changes(const std::string& reason, const std::u16string& question);
// The last change can't be undone. True if Ctrl+Z shall take back the earlier edit that the menu names.
bool undo_earlier_dialog(const std::u16string& undo_text);
bool edit_text_dialog(std::u16string& text);
bool video_compression_dialog(int& quality); // 0 to 100
bool choose_font_dialog(text_style& style);  // family, size, bold and italic
// What to take from a configuration of OpenColorIO. One that can't be read is reported.
bool ocio_settings_dialog(const std::string& path, jiv::ocio_settings& settings);
