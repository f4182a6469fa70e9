#include "platform/clipboard.h"

#include "platform/library.h"

#include <X11/Xlib.h>
#include <poll.h>

#include <algorithm>
#include <chrono>

namespace {

using clock = std::chrono::steady_clock;

// Loaded when it's needed: a render node has no X libraries to link with.
template <class Function>
Function* x_function(Function*, const char* name)
{
    static void* const library = [] {
        std::string error;
        return platform::open_library("libX11.so.6", error);
    }();
    return library ? reinterpret_cast<Function*>(platform::find_in_library(library, name)) : nullptr;
}

} // namespace

// On a connection of its own, where nobody else waits for events. It stays: an owner that wakes up after
// minutes still answers, and some end when the window that asked is gone.
bool platform::clipboard_owner_answers(int milliseconds, const char* form)
{
#define LOAD(name) static const auto name = x_function(decltype(&::name){}, #name)
    LOAD(XOpenDisplay);
    LOAD(XConnectionNumber);
    LOAD(XDefaultRootWindow);
    LOAD(XCreateSimpleWindow);
    LOAD(XInternAtom);
    LOAD(XConvertSelection);
    LOAD(XCheckTypedWindowEvent);
#undef LOAD
    const auto end = clock::now() + std::chrono::milliseconds(milliseconds);
    static Display* const display = XCheckTypedWindowEvent ? XOpenDisplay(nullptr) : nullptr;
    if (!display) return true;
    static const Window window =
        XCreateSimpleWindow(display, XDefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);

    XEvent answer;
    while (XCheckTypedWindowEvent(display, window, SelectionNotify, &answer)) { // to earlier questions
    }
    const Atom wanted = XInternAtom(display, form, False);
    XConvertSelection(display, XInternAtom(display, "CLIPBOARD", False), wanted, wanted, window, CurrentTime);
    for (int left = milliseconds; left > 0;) {
        if (XCheckTypedWindowEvent(display, window, SelectionNotify, &answer)) return true;
        pollfd events{XConnectionNumber(display), POLLIN, 0};
        poll(&events, 1, left);
        left = static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(end - clock::now()).count());
    }
    return false;
}
