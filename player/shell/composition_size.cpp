#include "player/shell/composition_size.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/main_window.h"

#include <QMessageBox>
#include <QPushButton>

using jiv::state;

namespace {

// That of the largest layer, which the others belong to.
state::size picture_size(const state& document)
{
    state::size largest;
    for (const track_info& layer : document.tracks_) {
        if (!layer.visible || layer.source_type == ti_source_type::text) continue;
        const state::size size = layer.scaled_size(1, 1);
        if (std::int64_t{size.width} * size.height > std::int64_t{largest.width} * largest.height)
            largest = size;
    }
    return largest;
}

// The composition in its own size, whatever the window shows of it, and large enough for the picture.
state with_whole_picture(const state& document)
{
    state whole = document;
    whole.reset_zoom();
    whole.mask_transforms_enabled_ = true; // and so the pan doesn't count
    const state::size picture = picture_size(document), mask = document.mask_size();
    if (picture.width > mask.width || picture.height > mask.height)
        whole.set_mask_size(picture.width, picture.height);
    return whole;
}

bool is_same_picture(const state& document, const state& whole)
{
    return document.zoom() == 1 && document.effective_mask_size() == whole.effective_mask_size() &&
           (document.mask_transforms_enabled() || document.pan() == state::point());
}

} // namespace

std::u16string with_composition_size(const std::string& text_key, const state& document)
{
    const state::size size = document.effective_mask_size();
    return format_message(translate(text_key), size.width, size.height);
}

std::optional<state> choose_composition_size(const state& document)
{
    require_display();
    const state as_shown = document; // which goes on living while the question is open
    const state whole = with_whole_picture(document);
    if (is_same_picture(as_shown, whole)) return as_shown;

    const auto text = [](const std::u16string& from) { return QString::fromStdU16String(from); };
    QMessageBox box(QMessageBox::Question, "Zantor Player", text(translate("composition_size.question")),
                    QMessageBox::Cancel, main_window());
    box.setInformativeText(text(translate("composition_size.explanation")));
    QPushButton* const picture = box.addButton(text(with_composition_size("composition_size.picture", whole)),
                                               QMessageBox::AcceptRole);
    const QAbstractButton* const mask = box.addButton(
        text(with_composition_size("composition_size.inside_edges", as_shown)), QMessageBox::AcceptRole);
    box.setDefaultButton(picture);
    box.exec();
    if (box.clickedButton() == picture) return whole;
    if (box.clickedButton() == mask) return as_shown;
    return std::nullopt;
}
