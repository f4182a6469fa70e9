#pragma once

#include <QDialog>
#include <QVBoxLayout>

#include <string>

QWidget* dialog_parent();

// A dialog whose contents stand in one column, with OK and Cancel at its end.
class dialog_frame : public QDialog
{
  public:
    explicit dialog_frame(const std::u16string& title);
    void add_line();
    void add_buttons();
    void fix_size(); // to what the contents need

    QVBoxLayout& layout;
};
