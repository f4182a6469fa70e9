#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/document/patient_work.h"
#include "player/document/shell_services.h"
#include "player/panel/tabs.h"

#include <algorithm>

namespace {

// Chooses from a list of the selected layer by the place in it. Before the list there may be a default, -1.
class list_chooser : public ui_basic_chooser
{
  public:
    struct list {
        int first;
        int (*size)(const track_info& layer);
        std::u16string (*text)(const track_info& layer, int index); // within the list
    };
    list_chooser(const jiv::state& document, ui::point at, ui::point size, std::function<bool()> enabled,
                 bound_value<int> index, const list& items)
        : ui_basic_chooser(at.x, at.y, size.x, size.y, std::move(enabled), std::move(index.get),
                           std::move(index.set)),
          document_(document), items_(items)
    {
    }

    int count() override { return end() - items_.first; }
    int first() override { return items_.first; }
    int next(int index) override { return index + 1 < end() ? index + 1 : items_.first; }
    int previous(int index) override
    {
        return index > items_.first ? index - 1 : std::max(end() - 1, items_.first);
    }
    std::u16string text(int index) override
    {
        if (index < 0) return translate("img_layer_chooser.default");
        return index < end() ? items_.text(*document_.selected_layer(), index) : u"--";
    }

  private:
    int end() const
    {
        const track_info* const layer = document_.selected_layer();
        return layer ? items_.size(*layer) : 0;
    }

    const jiv::state& document_;
    list items_;
};

template <class Items, class Item>
int place_of(const Items& items, const Item& item, int otherwise)
{
    const auto found = std::ranges::find(items, item);
    return found == items.end() ? otherwise : static_cast<int>(found - items.begin());
}

const list_chooser::list image_layers{
    -1, [](const track_info& layer) { return static_cast<int>(layer.layers.size()); },
    [](const track_info& layer, int index) { return utf8_to_wide(layer.layers[index].name); }};

void choose_image_layer(track_info& layer, int index)
{
    const bool listed = index >= 0 && index < std::ssize(layer.layers);
    layer.select_image_layer(listed ? layer.layers[index] : img::layer());
}

const list_chooser::list versions{
    0, [](const track_info& layer) { return static_cast<int>(layer.versions.size()); },
    [](const track_info& layer, int index) { return utf8_to_wide(layer.versions[index]); }};

void choose_version(track_info& layer, int index)
{
    if (index < 0 || index >= std::ssize(layer.versions)) return;
    change_patiently(layer,
                     [wanted = layer.versions[index]](track_info& other) { other.set_version(wanted); });
}

void show_version_menu(jiv::state& document, ui_basic_chooser& chooser)
{
    if (!document.selected_layer()) return;
    popup_menu menu;
    chooser.fill_menu(menu);
    if (!menu.empty()) menu.push_back({});
    menu.push_back({translate("pp_tab_source.scan_for_new_versions"), [&document] {
                        if (track_info* const layer = document.selected_layer())
                            change_patiently(*layer, &track_info::find_versions);
                    }});
    jiv::shell.show_menu(menu);
}

} // namespace

pp_tab_source::pp_tab_source(jiv::state& document) : pp_group(document)
{
    const auto add_list = [&](double distance, bound_value<int> index, const list_chooser::list& items) {
        const auto chooser =
            std::make_shared<list_chooser>(document, ui::point{column.x, down(distance)},
                                           ui::point{column.width, scaled(21)}, enabled, index, items);
        add(chooser);
        return chooser;
    };

    add_label(12, "pp_tab_source.image_layer");
    add_list(20,
             of_layer<int>([](const track_info& layer) { return place_of(layer.layers, layer.layer, -1); },
                           choose_image_layer, -1),
             image_layers);

    add_label(24, "pp_tab_source.channels");
    add_chooser(
        20,
        of_layer<int>(
            &track_info::channels,
            [](track_info& layer, int view) { layer.set_image_channels(static_cast<channel_view>(view)); },
            static_cast<int>(channel_view::rgb)),
        {{0, "view_b_grayscale"},
         {1, "view_b_color"},
         {2, "view_b_hidden"},
         {3, "view_g_grayscale"},
         {4, "view_g_color"},
         {5, "view_g_hidden"},
         {6, "view_r_grayscale"},
         {7, "view_r_color"},
         {8, "view_r_hidden"},
         {9, "view_rgb"},
         {10, "view_alpha"},
         {11, "view_luma"}});

    add_label(24, "pp_tab_source.version");
    const auto chooser = add_list(
        20,
        of_layer<int>([](const track_info& layer) { return place_of(layer.versions, layer.version, 0); },
                      choose_version),
        versions);
    chooser->set_context_menu_fn([&document, &chooser = *chooser] { show_version_menu(document, chooser); });

    add_label(24, "pp_tab_source.target_view");
    add_chooser(20, of_layer<int>(&track_info::target_view, 2),
                {{0, "pp_tab_source.target_view_left"},
                 {1, "pp_tab_source.target_view_right"},
                 {2, "pp_tab_source.target_view_both"},
                 {3, "pp_tab_source.target_view_side_by_side_full"},
                 {4, "pp_tab_source.target_view_side_by_side_half"}});
    end(20);
}
