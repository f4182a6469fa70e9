#include "installer/ui/discard.h"

#include <wx/app.h>

void DeleteLater::operator()(wxObject* object) const
{
    if (wxTheApp)
        wxTheApp->ScheduleForDestruction(object);
    else
        delete object;
}

void discard(wxWindow*& window)
{
    if (!window) return;
    window->Hide();
    DeleteLater()(window);
    window = nullptr;
}
