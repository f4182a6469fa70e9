#include "platform/path.h"
#include "player/base/command_messages.h"
#include "player/base/messages.h"
#include "player/shell/dialog_frame.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/small_dialogs.h"

#include <OpenColorIO/OpenColorIO.h>

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>

#include <algorithm>

namespace ocio = OCIO_NAMESPACE;

namespace {

QComboBox* add_choice(QGridLayout& grid, const char* label_key)
{
    const int row = grid.rowCount();
    auto* const choice = new QComboBox;
    grid.addWidget(new QLabel(QString::fromStdU16String(translate(label_key))), row, 0);
    grid.addWidget(choice, row, 1);
    return choice;
}

// Without such an entry the first one stays.
void select(QComboBox& choice, const char* name)
{
    const int found = choice.findText(QString::fromUtf8(name), Qt::MatchExactly | Qt::MatchCaseSensitive);
    choice.setCurrentIndex(std::max(found, 0));
}

void fill_views(QComboBox& views, const ocio::Config& config, const std::string& display)
{
    views.clear();
    for (int i = 0; i < config.getNumViews(display.c_str()); ++i)
        views.addItem(QString::fromUtf8(config.getView(display.c_str(), i)));
    select(views, config.getDefaultView(display.c_str()));
}

ocio::ConstConfigRcPtr read_configuration(const std::string& path)
{
    try {
        return ocio::Config::CreateFromFile(platform::native_path(path).c_str());
    } catch (const std::exception& error) {
        const command_messages_on messages;
        report_exception(path, error);
        return nullptr;
    }
}

} // namespace

bool ocio_settings_dialog(const std::string& path, jiv::ocio_settings& settings)
{
    require_display();
    const ocio::ConstConfigRcPtr config = read_configuration(path);
    if (!config) return false;

    dialog_frame dialog(translate("ocio_settings.title"));
    auto* const grid = new QGridLayout;
    QComboBox* const space = add_choice(*grid, "ocio_settings.color_space");
    QComboBox* const interpretation = add_choice(*grid, "ocio_settings.input_interpretation");
    QComboBox* const display = add_choice(*grid, "ocio_settings.display");
    QComboBox* const view = add_choice(*grid, "ocio_settings.view");

    for (int i = 0; i < config->getNumColorSpaces(); ++i)
        space->addItem(QString::fromUtf8(config->getColorSpaceNameByIndex(i)));
    const auto usual = config->getColorSpace(settings.logarithmic ? "compositing_log" : "scene_linear");
    if (usual) select(*space, usual->getName());
    for (const char* const key : {"ocio_settings.linear", "ocio_settings.logarithmic"})
        interpretation->addItem(QString::fromStdU16String(translate(key)));
    interpretation->setCurrentIndex(settings.logarithmic);
    for (int i = 0; i < config->getNumDisplays(); ++i)
        display->addItem(QString::fromUtf8(config->getDisplay(i)));
    select(*display, config->getDefaultDisplay());
    // Each display has views of its own.
    const auto follow_display = [&] { fill_views(*view, *config, display->currentText().toStdString()); };
    follow_display();
    QObject::connect(display, QOverload<int>::of(&QComboBox::currentIndexChanged), view, follow_display);

    dialog.layout.addLayout(grid);
    dialog.add_line();
    dialog.add_buttons();
    dialog.fix_size();
    if (!dialog.exec()) return false;
    settings = {space->currentText().toStdString(), interpretation->currentIndex() != 0,
                display->currentText().toStdString(), view->currentText().toStdString()};
    return true;
}
