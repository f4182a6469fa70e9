#include "installer/window/discard.h"

#include <utility>
#include <vector>
#include <wx/weakref.h>

int NestedEvents::depth_ = 0;

namespace {

// Weak: a window that closes takes its children with it.
std::vector<wxWeakRef<wxEvtHandler>>& discarded()
{
    static std::vector<wxWeakRef<wxEvtHandler>> objects;
    return objects;
}

} // namespace

void DeleteLater::operator()(wxEvtHandler* object) const
{
    discarded().emplace_back(object);
}

void discard(wxWindow*& window)
{
    if (!window) return;
    window->Hide();
    DeleteLater()(window);
    window = nullptr;
}

void deleteDiscarded()
{
    if (NestedEvents::any()) return;
    for (const auto& object : std::exchange(discarded(), {}))
        delete object.get();
}
