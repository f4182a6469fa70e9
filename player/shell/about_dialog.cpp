#include "player/shell/about_dialog.h"

#include "player/base/version.h"
#include "player/image/skin.h"
#include "player/shell/main_window.h"
#include "player/shell/popup_menus.h"
#include "player/shell/ui_scale.h"
#include "player/widgets/qt_images.h"

#include <QDialog>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include <utility>

namespace {

// ZANTOR_... are settings of the build.
constexpr std::pair<const char*, const char*> links[]{
    {"https://" ZANTOR_WEB_SITE "/", ZANTOR_WEB_SITE},
    {ZANTOR_LICENCE_ADDRESS, "EULA"},
    {ZANTOR_CREDITS_ADDRESS, "Credits and Copyrights"},
    {ZANTOR_DOCUMENTATION_ADDRESS, "Documentation Portal"},
};

QLabel* make_link_label(const char* address, const char* text)
{
    auto* const label =
        new QLabel(QString("<a href=\"%1\" style=\"color:rgb(122, 183, 210)\">%2</a>").arg(address, text));
    label->setTextFormat(Qt::RichText);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::LinksAccessibleByMouse |
                                   Qt::LinksAccessibleByKeyboard);
    label->setOpenExternalLinks(true);
    return label;
}

QPushButton* make_close_button()
{
    auto* const button = new QPushButton("Close");
    button->setStyleSheet("QPushButton {background-color: rgb(69, 69, 69); border-style: outset;"
                          " border-width: 2px; border-color: black; font: bold; border-radius: 3px;}"
                          "QPushButton:hover {color: rgb(0, 0, 0); background-color: rgb(59, 169, 161);}");
    button->setMinimumSize(math::truncated(80 * ui_scale_factor()), math::truncated(20 * ui_scale_factor()));
    return button;
}

QDialog* make_about_dialog()
{
    auto* const dialog = new QDialog(main_window());
    dialog->setWindowTitle("About Zantor Player");
    dialog->setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    dialog->setStyleSheet(window_style);

    auto* const rows = new QVBoxLayout(dialog);
    if (const img::image* const logo = find_skin_image("zantorplayer_logo.tga")) {
        QImage picture;
        image_to_qimage(*logo, picture);
        auto* const label = new QLabel;
        label->setPixmap(QPixmap::fromImage(picture));
        rows->addWidget(label);
    }
    rows->addWidget(
        new QLabel("Zantor Player " + QString::fromUtf8(version_text.data(), version_text.size())));
    rows->addWidget(new QLabel(QString::fromUtf8("\u00a9 " ZANTOR_COPYRIGHT)));
    for (const auto& [address, text] : links)
        rows->addWidget(make_link_label(address, text));

    QPushButton* const close = make_close_button();
    QObject::connect(close, &QPushButton::clicked, dialog, &QDialog::hide);
    auto* const last_row = new QHBoxLayout;
    last_row->addStretch();
    last_row->addWidget(close);
    rows->addLayout(last_row);
    return dialog;
}

} // namespace

void show_about_dialog()
{
    if (!main_window()) return;
    static QDialog* const dialog = make_about_dialog(); // the window owns it
    if (!dialog->isVisible()) dialog->show();
}
