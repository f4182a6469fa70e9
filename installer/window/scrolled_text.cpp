#include "installer/window/scrolled_text.h"

#include "installer/window/ui_scale.h"
#include "installer/window/widget_style.h"

#include <gtk/gtk.h>

void showScrollbars(wxWindow& view)
{
    GtkWidget* const window = view.GetHandle();
    if (!GTK_IS_SCROLLED_WINDOW(window)) return;
    auto* const scrolled = GTK_SCROLLED_WINDOW(window);
    gtk_scrolled_window_set_overlay_scrolling(scrolled, FALSE);
    for (GtkWidget* bar :
         {gtk_scrolled_window_get_vscrollbar(scrolled), gtk_scrolled_window_get_hscrollbar(scrolled)})
        addStyle(bar,
                 "scrollbar, trough { background: transparent; border: none; }"); // grey doesn't suit all
}

// wxTextCtrl::SetMargins only knows single lines.
void addTextMargins(wxTextCtrl& text)
{
    GtkTextView* const lines = GTK_TEXT_VIEW(gtk_bin_get_child(GTK_BIN(text.GetHandle())));
    gtk_text_view_set_left_margin(lines, px(6));
    gtk_text_view_set_right_margin(lines, px(6));
    gtk_text_view_set_top_margin(lines, px(6));
}
