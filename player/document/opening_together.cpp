#include "player/document/opening_together.h"

#include "player/document/state.h"

namespace jiv {

static int in_progress = 0;

opening_together::opening_together()
{
    in_progress++;
}

opening_together::~opening_together()
{
    if (--in_progress == 0) document().preload_opened_layers();
}

bool opening_together::is_going_on()
{
    return in_progress > 0;
}

} // namespace jiv
