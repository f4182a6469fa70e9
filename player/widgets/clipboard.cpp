#include "player/widgets/clipboard.h"

#include "platform/clipboard.h"
#include "player/widgets/file_urls.h"
#include "player/widgets/qt_images.h"
#include "player/widgets/typed_values.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QTimer>

#include <climits>
#include <stdexcept>
#include <utility>

namespace {

std::optional<clipboard_offer> offer;

constexpr const char* player_form_type = "application/x-zantorplayer-layers";

class clipboard_forms : public QMimeData
{
  public:
    std::shared_ptr<const player_form> own;

    QStringList formats() const override
    {
        return own ? QMimeData::formats() << player_form_type : QMimeData::formats();
    }

  protected:
    QVariant retrieveData(const QString& type, QVariant::Type wanted) const override
    {
        if (!own || type != player_form_type) return QMimeData::retrieveData(type, wanted);
        if (packed_.isEmpty()) {
            try {
                const std::vector<unsigned char> bytes = own->pack();
                if (bytes.size() > INT_MAX) return {};
                packed_ =
                    QByteArray(reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size()));
            } catch (const std::exception&) { // no memory; the other forms are still there
                return {};
            }
        }
        return packed_;
    }

  private:
    mutable QByteArray packed_; // who has waited for it asks again
};

// Qt waits five seconds for each thing it asks, and the window with it.
bool is_answered_within(int milliseconds, const char* form = "TARGETS")
{
    return QGuiApplication::platformName() != "xcb" || QGuiApplication::clipboard()->ownsClipboard() ||
           platform::clipboard_owner_answers(milliseconds, form);
}

// It is kept until the clipboard changes.
void read_offer()
{
    QClipboard* const clipboard = QGuiApplication::clipboard();
    static const auto forget =
        QObject::connect(clipboard, &QClipboard::dataChanged, clipboard, [] { offer.reset(); });
    clipboard_offer now;
    if (const QMimeData* const held = clipboard->mimeData())
        now = {held->hasText() ? std::optional(held->text().toStdU16String()) : std::nullopt, held->hasUrls(),
               held->hasImage(), held->hasFormat(player_form_type)};
    offer = std::move(now); // not before: an old one may be forgotten while its owner answers
}

} // namespace

std::optional<std::u16string> clipboard_get_text()
{
    return clipboard_offered().text;
}

std::optional<lib::color> clipboard_get_color()
{
    const auto text = clipboard_get_text();
    return text ? read_color(*text) : std::nullopt;
}

std::optional<img::image> clipboard_get_image()
{
    const QImage held = QGuiApplication::clipboard()->image();
    if (!img::checked_image_size(held.width(), held.height(), 4)) return {};
    std::optional<img::image> image(std::in_place);
    qimage_to_image(held, *image);
    return image;
}

std::vector<std::string> clipboard_get_file_list()
{
    const QMimeData* const held = QGuiApplication::clipboard()->mimeData();
    return held ? local_files(*held) : std::vector<std::string>();
}

std::shared_ptr<const player_form> clipboard_own_form()
{
    const auto* const held = dynamic_cast<const clipboard_forms*>(QGuiApplication::clipboard()->mimeData());
    return held ? held->own : nullptr;
}

std::vector<unsigned char> clipboard_get_player_form()
{
    // The other player may pack for longer than Qt waits, and has it ready then.
    if (!is_answered_within(60'000, player_form_type)) return {};
    const QMimeData* const held = QGuiApplication::clipboard()->mimeData();
    const QByteArray packed = held ? held->data(player_form_type) : QByteArray();
    return {packed.begin(), packed.end()};
}

const clipboard_offer& clipboard_offered()
{
    if (offer) return *offer;
    if (is_answered_within(300)) {
        read_offer();
    } else {
        offer.emplace();
        QTimer::singleShot(0, QGuiApplication::clipboard(),
                           [] { offer.reset(); }); // the next menu asks again
    }
    return *offer;
}

void await_clipboard()
{
    if (!is_answered_within(3000))
        throw std::runtime_error("The program that was copied from is busy and doesn't answer");
    read_offer(); // a menu's short question may have found nothing, or would now
}

void clipboard_put_text(const std::u16string& text)
{
    QGuiApplication::clipboard()->setText(QString::fromStdU16String(text));
}

void clipboard_put_color(lib::color color)
{
    clipboard_put_text(color_text(color));
}

void clipboard_put_image(const img::image& image)
{
    clipboard_put_forms({}, {}, &image);
}

void clipboard_put_forms(const std::string& text, const std::string& file, const img::image* image,
                         std::shared_ptr<const player_form> own)
{
    auto* const forms = new clipboard_forms; // the clipboard's from then on
    forms->own = std::move(own);
    if (!file.empty()) {
        const QByteArray url = file_url(file);
        forms->setData("text/uri-list", url + "\r\n");
        forms->setData("x-special/gnome-copied-files", "copy\n" + url); // some file managers want this one
    }
    if (!text.empty()) forms->setText(QString::fromStdString(text));
    if (image) {
        QImage picture;
        image_to_qimage(*image, picture);
        forms->setImageData(picture);
    }
    QGuiApplication::clipboard()->setMimeData(forms);
}
