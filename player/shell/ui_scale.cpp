#include "player/shell/ui_scale.h"

#include "player/shell/application.h"

#include <QGuiApplication>
#include <QScreen>

#include <algorithm>
#include <cmath>

double ui_scale_factor()
{
    static const double factor = [] {
        application_object();
        const QScreen* const screen = QGuiApplication::primaryScreen();
        if (!screen) return 1.0;
        const double dpi = std::min(screen->logicalDotsPerInchX(), screen->logicalDotsPerInchY());
        return ui_scale_for_dpi(dpi * wanted_scale());
    }();
    return factor;
}

double ui_scale_for_dpi(double dpi)
{
    if (!(dpi > 0 && dpi < 10000)) return 1;
    return std::max(1.0, std::round(dpi / 24) / 4);
}
