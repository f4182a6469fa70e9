#include "player/widgets/clipboard.h"

#include "player/widgets/typed_values.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

std::optional<std::u16string> clipboard_get_text()
{
    const QMimeData* const held = QGuiApplication::clipboard()->mimeData();
    if (!held || !held->hasText()) return {};
    return held->text().toStdU16String();
}

std::optional<double> clipboard_get_number()
{
    const auto text = clipboard_get_text();
    return text ? read_number(*text) : std::nullopt;
}

std::optional<lib::color> clipboard_get_color()
{
    const auto text = clipboard_get_text();
    return text ? read_color(*text) : std::nullopt;
}

void clipboard_put_text(const std::u16string& text)
{
    QGuiApplication::clipboard()->setText(QString::fromStdU16String(text));
}

void clipboard_put_color(lib::color color)
{
    clipboard_put_text(color_text(color));
}
