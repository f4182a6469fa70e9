#include "player/shell/workspace.h"

#include "player/base/usage.h"
#include "player/document/state.h"
#include "player/shell/heartbeat.h"
#include "player/shell/ui_scale.h"
#include "player/shell/window_areas.h"

#include <QCoreApplication>
#include <QPointer>

namespace {

QPointer<workspace_combo_box> chooser;

QString style_sheet()
{
    QString folder = QCoreApplication::applicationDirPath();
    folder.replace('\\', "\\\\").replace('"', "\\\"");
    return QString("QComboBox {border: 1px solid rgb(85, 85, 85); min-width: %1px;}"
                   "QComboBox::drop-down {width: %2px; border: 1px solid rgb(96, 96, 96);}"
                   "QComboBox::down-arrow {width: %2px; height: %2px; image:url(\"%3/workspaces.png\");}"
                   "QComboBox::down-arrow::pressed {width: %2px; height: %2px; "
                   "image:url(\"%3/workspaces_pressed.png\");}")
        .arg(75 * ui_scale_factor())
        .arg(20 * ui_scale_factor())
        .arg(folder);
}

} // namespace

void switch_workspace(int wanted)
{
    jiv::state& document = jiv::document();
    document.workspace_mode_ = wanted;
    usage.workspace_mode = wanted == classic_workspace ? "classic" : "player";
    document.playback_infobar_ = false;
    document.selection_changed_ = true;
    areas().option_bar.rebuild();
    if (chooser) chooser->setCurrentIndex(wanted);
    request_repaint();
}

void apply_workspace()
{
    switch_workspace(jiv::document().workspace_mode());
}

workspace_combo_box::workspace_combo_box(QWidget* parent) : QComboBox(parent)
{
    addItems({"Classic", "Playback"});
    setCurrentIndex(jiv::document().workspace_mode());
    setFocusPolicy(Qt::NoFocus); // the next arrow key is meant for the timeline
    chooser = this;
    connect(this, qOverload<int>(&QComboBox::currentIndexChanged), [](int index) {
        if (index != jiv::document().workspace_mode()) switch_workspace(index);
    });
    setStyleSheet(style_sheet());
}
