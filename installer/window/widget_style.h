#pragma once

#include <string>

struct _GtkWidget;

// Rules in the toolkit's own language, for looks that its functions can't give a widget.
void addStyle(_GtkWidget* widget, const std::string& rules);
