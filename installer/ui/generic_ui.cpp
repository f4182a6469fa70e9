#include "installer/ui/generic_ui.h"

int GenericUI::initInputProvider(const char*)
{
    return 0; // nothing is asked yet
}
