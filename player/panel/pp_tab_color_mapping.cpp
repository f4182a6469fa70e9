#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/panel/lookup_files.h"
#include "player/panel/tabs.h"

namespace {

// Chooses one of the document's tables for the selected layer: 0 is none, 1 the first. A layer may have one
// that was deleted from the document; it comes after the last.
class pp_lookup_chooser final : public ui_basic_chooser
{
  public:
    pp_lookup_chooser(jiv::state& document, ui::point at, ui::point size,
                      const std::function<bool()>& enabled)
        : ui_basic_chooser(
              at.x, at.y, size.x, size.y, enabled, [this] { return current(); },
              [this](int index) { set_selected_layer_lookup(document_, name(index)); }),
          document_(document), enabled_(enabled)
    {
        set_context_menu_fn([this] { show_lookup_menu(); });
    }

    int count() override { return static_cast<int>(tables().size()) + 1; }
    int first() override { return 0; }
    int next(int index) override { return index + 1 < count() ? index + 1 : 0; }
    int previous(int index) override { return index > 0 ? index - 1 : count() - 1; }
    std::u16string text(int index) override
    {
        const std::string shown = index < count() ? name(index) : selected()->tf.lookup_table_name();
        return index == 0 ? translate("pp_lookup_chooser.none") : utf8_to_wide(path_filename(shown));
    }

    std::u16string hint(ui::point) override
    {
        if (!enabled_()) return {};
        const img::lookup_table& table = selected()->tf.get_lookup_table();
        const std::u16string kind = table.table_3d() ? u", 3D" : table.table_1d() ? u", 1D" : u"";
        return format_message(translate("pp_lookup_chooser.hint"), text(current()) + kind) + u"\n\n" +
               translate("pp_lookup_chooser.hint2");
    }

  private:
    const std::map<std::string, img::lookup_table>& tables() const { return document_.lookup_tables(); }
    const track_info* selected() const { return std::as_const(document_).selected_layer(); }
    std::string name(int index) const
    {
        return index > 0 && index <= std::ssize(tables()) ? std::next(tables().begin(), index - 1)->first
                                                          : "";
    }
    int current() const
    {
        const track_info* const layer = selected();
        if (!layer || layer->tf.lookup_table_name().empty()) return 0;
        return static_cast<int>(
                   std::distance(tables().begin(), tables().find(layer->tf.lookup_table_name()))) +
               1;
    }
    void show_lookup_menu();
    void delete_current();

    jiv::state& document_;
    std::function<bool()> enabled_;
};

void pp_lookup_chooser::delete_current()
{
    const std::string gone = selected() ? selected()->tf.lookup_table_name() : "";
    set_selected_layer_lookup(document_, "");
    document_.remove_lookup_table(gone);
}

void pp_lookup_chooser::show_lookup_menu()
{
    if (!enabled_()) return;
    const std::string configuration = ocio_configuration();
    const auto add = [](popup_menu& menu, const char* text_key, std::function<void()> action,
                        bool enabled = true) {
        menu.push_back({.text = translate(text_key), .action = std::move(action), .enabled = enabled});
    };

    popup_menu menu;
    fill_menu(menu);
    menu.push_back({});
    add(menu, "pp_lookup_chooser.import", [this] {
        std::string path;
        if (jiv::shell.choose_lookup_table(path) && !path.empty()) import_lookup_table_file(document_, path);
    });
    add(
        menu, "pp_lookup_chooser.apply_ocio",
        [this, configuration] { import_lookup_table_file(document_, configuration); },
        !configuration.empty());
    menu.push_back({});
    add(menu, "pp_lookup_chooser.export", [this] { export_lookup_table_file(document_, false); });
    add(menu, "pp_lookup_chooser.export_with_cc", [this] { export_lookup_table_file(document_, true); });
    menu.push_back({});
    add(
        menu, "pp_lookup_chooser.delete", [this] { delete_current(); }, current() != 0);
    add(
        menu, "pp_lookup_chooser.delete_unused", [this] { document_.prune_own_lookup_tables(); },
        !tables().empty());
    jiv::shell.show_menu(menu);
}

} // namespace

pp_tab_color_mapping::pp_tab_color_mapping(jiv::state& document) : pp_group(document)
{
    add_label(12, "pp_tab_color.lookup_table");
    add(std::make_shared<pp_lookup_chooser>(document, ui::point{column.x, down(20)},
                                            ui::point{column.width, scaled(21)}, enabled));
    add_label(24, "panel.color_space");
    add_chooser(
        20,
        of_layer<int>([](const track_info& layer) { return layer.tf.color_space(); },
                      [](track_info& layer, int space) {
                          layer.set_color_space(static_cast<img::transfer::color_space_type>(space));
                      }),
        {{0, "panel.colorspace_default"}, {1, "panel.colorspace_linear"}, {2, "panel.colorspace_srgb"}});
    end(20);
}
