#include "player/views/start_card.h"

#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/conversions.h"
#include "player/image/skin.h"
#include "player/image/text_drawing.h"
#include "player/widgets/scaled.h"

namespace views {

namespace {

img::image_fp draw_card()
{
    constexpr lib::color grey{255, 136, 136, 136};
    const double s = jiv::shell.ui_scale();
    img::image card = img::construct_image("BGRA", 8, scaled(320), scaled(380));
    const math::point2<int> centre{scaled(160), scaled(190)};
    if (const img::image* const logo = find_skin_image("zantorplayer_logo.tga"))
        img::composite_image(card, *logo, {centre.x, centre.y + scaled(-20)});

    const int first_line = math::truncated(76 * s + scaled(-20));
    const int second_line = math::truncated(18 * s + first_line);
    const auto write = [&](const std::u16string& line, int y) {
        img::draw_text(line, 0, "about", card, {centre.x, centre.y + y}, grey, 1, 0);
    };
    write(u"Zantor Player  " + utf8_to_wide(jiv::shell.version()), first_line);
    write(u"Comes without any warranty", second_line);

    card.attributes[0] = card.width / 2;
    card.attributes[1] = card.height / 2;
    img::image_fp made;
    img::image_to_image_fp(made, card);
    return made;
}

} // namespace

const img::image_fp& start_card()
{
    static const img::image_fp card = draw_card();
    return card;
}

} // namespace views
