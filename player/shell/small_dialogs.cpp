#include "player/shell/small_dialogs.h"

#include "player/base/geometry.h"
#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/shell/dialog_frame.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/main_window.h"
#include "player/shell/ui_scale.h"

#include <QFontDialog>
#include <QFontInfo>
#include <QGridLayout>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QShortcut>
#include <QSlider>
#include <QSpinBox>
#include <QTextEdit>

namespace {

// Whatever closes it but OK may be a slip, and nothing brings a text back.
class text_dialog : public dialog_frame
{
  public:
    text_dialog() : dialog_frame(translate("edit_text_title")) {}
    void reject() override
    {
        if (!editor->document()->isModified()) return dialog_frame::reject();
        if (exit_requested()) return accept(); // the session ends, and the text is kept with all else
        if (loss_dialog(translate("edit_text_question"), translate("edit_text_lose"), this))
            dialog_frame::reject();
    }

    QTextEdit* const editor = new QTextEdit;
};

} // namespace

bool loss_dialog(const std::u16string& question, const std::u16string& lose, QWidget* parent)
{
    QMessageBox box(QMessageBox::Warning, "Zantor Player", QString::fromStdU16String(question),
                    QMessageBox::NoButton, parent);
    box.setTextFormat(Qt::PlainText); // names of files may look like HTML
    const QAbstractButton* const yes =
        box.addButton(QString::fromStdU16String(lose), QMessageBox::DestructiveRole);
    box.setDefaultButton(box.addButton(QMessageBox::Cancel));
    box.exec();
    return box.clickedButton() == yes;
}

bool may_lose_changes(const std::string& reason, const std::u16string& question)
{
    return reason.empty() ||
           loss_dialog(u"The composition has changes that can't be saved automatically.\n\n" +
                           utf8_to_wide(reason) + u"\n" + question,
                       u"Lose the changes", main_window());
}

bool undo_earlier_dialog(const std::u16string& undo_text)
{
    QMessageBox box(QMessageBox::Question, "Zantor Player",
                    QString::fromStdU16String(translate("undo_earlier_question")), QMessageBox::Cancel,
                    main_window());
    const QAbstractButton* const undo =
        box.addButton(QString::fromStdU16String(undo_text), QMessageBox::AcceptRole);
    box.setDefaultButton(QMessageBox::Cancel);
    box.exec();
    return box.clickedButton() == undo;
}

bool edit_text_dialog(std::u16string& text)
{
    require_display();
    text_dialog dialog;
    dialog.resize(QSize(420, 360) * ui_scale_factor());
    QTextEdit* const editor = dialog.editor;
    editor->setLineWrapMode(QTextEdit::NoWrap);
    editor->setAcceptRichText(false);
    editor->setPlainText(QString::fromStdU16String(text));
    dialog.layout.addWidget(editor);
    dialog.add_buttons();
    for (const int key : {Qt::Key_Return, Qt::Key_Enter}) // alone they are the text's
        QObject::connect(new QShortcut(Qt::CTRL + key, &dialog), &QShortcut::activated, &dialog,
                         &QDialog::accept);
    if (!dialog.exec()) return false;
    text = editor->toPlainText().toStdU16String();
    return true;
}

bool video_compression_dialog(int& quality)
{
    require_display();
    dialog_frame dialog(translate("Video Compression"));
    auto* const slider = new QSlider(Qt::Horizontal);
    slider->setRange(0, 100);
    slider->setMinimumWidth(math::truncated(256 * ui_scale_factor()));
    auto* const number = new QSpinBox;
    number->setRange(0, 100);
    number->setMinimumWidth(math::truncated(32 * ui_scale_factor()));
    number->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    slider->setValue(quality);
    number->setValue(quality);
    QObject::connect(slider, &QSlider::valueChanged, number, &QSpinBox::setValue);
    QObject::connect(number, QOverload<int>::of(&QSpinBox::valueChanged), slider, &QSlider::setValue);

    auto* const grid = new QGridLayout;
    grid->addWidget(new QLabel(QString::fromStdU16String(translate("sfn.quality_label"))), 0, 0);
    grid->addWidget(slider, 0, 1);
    grid->addWidget(number, 0, 2);
    dialog.layout.addLayout(grid);
    dialog.add_line();
    dialog.add_buttons();
    dialog.fix_size();
    if (!dialog.exec()) return false;
    quality = slider->value();
    return true;
}

bool choose_font_dialog(text_style& style)
{
    require_display();
    QFont font(QString::fromStdString(style.font), style.size, style.bold ? QFont::Bold : QFont::Normal,
               style.italic);
    // The dialog knows installed fonts only. Another one takes the place of the text's: show that, and keep
    // the text's unless somebody chooses.
    const QString shown = QFontInfo(font).family();
    font.setFamily(shown);
    bool accepted = false;
    const QFont chosen = QFontDialog::getFont(&accepted, font, dialog_parent());
    if (!accepted) return false;
    if (chosen.family() != shown) style.font = chosen.family().toStdString();
    style.size = chosen.pointSize();
    style.bold = chosen.weight() > QFont::Normal;
    style.italic = chosen.style() != QFont::StyleNormal;
    return true;
}
