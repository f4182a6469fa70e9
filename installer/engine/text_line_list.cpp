#include "installer/engine/text_line_list.h"

#include "installer/engine/installer_ui.h"

void TextLineList::add(const char* text)
{
    if (text) lines_.append(text);
}

void TextLineList::fillListControl(InstallerUI* ui, const char* heading) const
{
    if (!ui) return;
    if (heading) {
        ui->processEventsUnlessBusy();
        ui->appendLogText(heading, false);
    }
    for (int i = 0; i < getCount(); ++i) {
        ui->processEventsUnlessBusy();
        ui->appendLogText(line(i), i % 32 == 0);
    }
    ui->appendLogText(nullptr, true);
}
