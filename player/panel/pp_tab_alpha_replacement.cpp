#include "player/base/text.h"
#include "player/panel/tabs.h"

namespace {

// Chooses a layer by its id; 0 is none.
class ui_layer_chooser final : public ui_basic_chooser
{
  public:
    ui_layer_chooser(jiv::state& document, ui::point at, ui::point size, std::function<bool()> enabled,
                     bound_value<int> id)
        : ui_basic_chooser(at.x, at.y, size.x, size.y, std::move(enabled), std::move(id.get),
                           std::move(id.set)),
          document_(document)
    {
    }

    int count() override { return document_.layer_count() + 1; }
    int first() override { return 0; }
    int next(int id) override
    {
        const int index = id == 0 ? 0 : document_.layer_index_by_id(id) + 1;
        return index < document_.layer_count() ? document_.layer_at(index).id : 0;
    }
    int previous(int id) override
    {
        const int index = id == 0 ? document_.layer_count() : document_.layer_index_by_id(id);
        return index > 0 ? document_.layer_at(index - 1).id : 0;
    }
    std::u16string text(int id) override
    {
        const int index = document_.layer_index_by_id(id);
        if (index >= document_.layer_count()) return u"--";
        return utf8_to_wide(std::to_string(index + 1) + ". " + document_.layer_at(index).display_name());
    }

  private:
    jiv::state& document_;
};

bool has_alpha_source(const jiv::state& document)
{
    const track_info* const layer = document.selected_layer();
    return layer && document.alpha_source_of(*layer) < document.layer_count();
}

bool has_second_alpha_channel(const jiv::state& document)
{
    return has_alpha_source(document) &&
           document.selected_layer()->alpha_source_mode != alpha_source_mode::replace;
}

} // namespace

pp_tab_alpha_replacement::pp_tab_alpha_replacement(jiv::state& document) : pp_group(document)
{
    const std::initializer_list<std::pair<int, const char*>> channels = {{0, "panel.channel_b"},
                                                                         {1, "panel.channel_g"},
                                                                         {2, "panel.channel_r"},
                                                                         {3, "panel.channel_a"},
                                                                         {7, "panel.channel_l"}};
    const auto source = of_layer<int>(&track_info::alpha_source_id, [](track_info& layer, int id) {
        if (layer.alpha_source_id == 0) layer.expect_alpha();
        layer.alpha_source_id = id;
    });
    add_label(12, "panel.alpha_source");
    add(std::make_shared<ui_layer_chooser>(document, ui::point{column.x, down(20)},
                                           ui::point{column.width, scaled(21)}, enabled, source));
    enabled = [&] { return has_alpha_source(document); };
    add_chooser(24, of_layer<int>(&track_info::alpha_source_channel), channels,
                "pp_tab_alpha_replacement.channel");
    add_chooser(24, of_layer<int>(&track_info::alpha_source_range),
                {{0, "alpha_source_range_none"},
                 {1, "alpha_source_range_shadows"},
                 {2, "alpha_source_range_midtones"},
                 {3, "alpha_source_range_highlights"}},
                "pp_tab_alpha_replacement.range");
    add_check_box(20, "panel.invert_source", of_layer<bool>(&track_info::alpha_source_invert));
    add_check_box(15, "panel.stretch_to_fit", of_layer<bool>(&track_info::alpha_source_stretch));
    add_chooser(24, of_layer<int>(&track_info::alpha_source_mode),
                {{0, "alpha_source_replace"}, {1, "alpha_source_combine"}, {2, "alpha_source_multiply"}},
                "pp_tab_alpha_replacement.mode");
    enabled = [&] { return has_second_alpha_channel(document); };
    add_chooser(24, of_layer<int>(&track_info::alpha_source_channel2), channels,
                "pp_tab_alpha_replacement.own_channel");
    end(20);
}
