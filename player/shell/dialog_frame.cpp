#include "player/shell/dialog_frame.h"

#include "player/shell/main_window.h"

#include <QFrame>
#include <QPushButton>

QWidget* dialog_parent()
{
    return view_widget();
}

dialog_frame::dialog_frame(const std::u16string& title)
    : QDialog(dialog_parent(), Qt::WindowTitleHint | Qt::WindowSystemMenuHint), layout(*new QVBoxLayout(this))
{
    setWindowTitle(QString::fromStdU16String(title));
}

void dialog_frame::add_line()
{
    auto* const line = new QFrame;
    line->setFrameShape(QFrame::HLine);
    layout.addWidget(line);
}

void dialog_frame::add_buttons()
{
    auto* const row = new QHBoxLayout;
    row->addStretch();
    auto* const ok = new QPushButton("OK");
    auto* const cancel = new QPushButton("Cancel");
    ok->setDefault(true);
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    row->addWidget(ok);
    row->addWidget(cancel);
    layout.addLayout(row);
}

void dialog_frame::fix_size()
{
    layout.setSizeConstraint(QLayout::SetFixedSize); // window managers ignore the hint for it
}
