/*
 * Makes one font for each role in a fixed table. Drawing and measuring code asks for them by role,
 * such as "panel.value", so a role that is renamed here has to be renamed there as well.
 */
#include "player/widgets/ui_fonts.h"

#include "player/image/fonts.h"

void init_ui_fonts(double interface_scale)
{
    static constexpr struct {
        const char* role;
        const char* family;
        int size;
        bool bold;
    } roles[] = {
        {"default", "Arial", 12, false},
        {"small", "Arial", 11, false},
        {"timeline.digits", "Verdana", 9, false},
        {"track.opacity", "Tahoma", 11, false},
        {"track.transfer", "Tahoma", 9, false},
        {"track.effect", "Arial", 12, false},
        {"track.name", "Arial", 12, false},
        {"tooltip", "Tahoma", 11, false},
        {"pan_position", "Tahoma", 11, false},
        {"layer_selection", "Arial", 11, false},
        {"about", "Arial", 14, false},
        {"about.bold", "Arial", 14, true},
        {"panel.default", "Arial", 14, false},
        {"panel.text", "Arial", 14, false},
        {"panel.value", "Arial", 12, false},
        {"panel.label", "Arial", 12, false},
    };
    for (const auto& role : roles) {
        // The fraction is dropped, and the limit below applies to the scaled size: 9 at a scale of
        // 1.25 becomes 11 and counts as small, at 1.5 it becomes 13 and doesn't.
        const int size = static_cast<int>(role.size * interface_scale);
        // Small letters are sharper without grey edges.
        img::register_font(role.role, img::make_font(role.family, size, role.bold, false, size < 13));
    }
}
