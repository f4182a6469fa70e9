#include "player/base/usage.h"
#include "player/panel/tabs.h"

#include <algorithm>

// Pictures are keyed anew after each change.
void pp_tab_color_key::add_key_controls(double distance, const char* text_key, color_key layer_record::*key)
{
    const auto switched_on = of_layer<bool>([key](const track_info& layer) { return (layer.*key).enabled; },
                                            [key](track_info& layer, bool on) {
                                                if (on) layer.expect_alpha();
                                                (layer.*key).enabled = on;
                                                layer.invalidate_images();
                                                usage.color_keys_used = true;
                                            });
    add_check_box(distance, text_key, switched_on);

    const auto available = enabled;
    enabled = [=] { return available() && switched_on.get(); };
    add_color_row(20,
                  of_layer<lib::color>([key](const track_info& layer) { return (layer.*key).key; },
                                       [key](track_info& layer, lib::color color) {
                                           (layer.*key).key = color;
                                           layer.invalidate_images();
                                       },
                                       {255, 0, 0, 0}),
                  {255, 0, 0, 0});
    add_number(24,
               of_layer<double>([key](const track_info& layer) { return (layer.*key).slope / 2.; },
                                [key](track_info& layer, double slope) {
                                    (layer.*key).slope = std::clamp(math::nearest(slope * 2), 0, 42);
                                    layer.invalidate_images();
                                }),
               {.format = "%.2f",
                .bar = {0, 21},
                .change = {0.5, 0.1},
                .reset_to = 3,
                .meaning_key = "pp_tab_color_key.slope"});
    add_number(24,
               of_layer<double>([key](const track_info& layer) { return (layer.*key).tolerance; },
                                [key](track_info& layer, double tolerance) {
                                    (layer.*key).tolerance = std::clamp(math::nearest(tolerance), 0, 765);
                                    layer.invalidate_images();
                                }),
               {.format = "%.0f",
                .bar = {0, 255},
                .change = {1, 0.5},
                .reset_to = 48,
                .meaning_key = "pp_tab_color_key.tolerance"});
    enabled = available;
}

pp_tab_color_key::pp_tab_color_key(jiv::state& document) : pp_group(document)
{
    enabled = layer_is([](const track_info& layer) { return layer.is_image_source(); });
    add_key_controls(12, "pp_tab_color_key.primary_key", &track_info::ck_primary);
    add_key_controls(24, "pp_tab_color_key.secondary_key", &track_info::ck_secondary);
    end(20);
}
