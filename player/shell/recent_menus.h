#pragma once

#include <string>

class QMenu;
class QWidget;

// A menu of files that is filled each time it opens: "add_recent", "open_recent" or "open_unsaved". Null for
// other names.
QMenu* make_recent_menu(const std::string& name, QWidget* parent);
