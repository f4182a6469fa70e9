#include "platform/display.h"

#include "platform/library.h"

void platform::exit_with_display()
{
    std::string error;
    void* const library = open_library("libX11.so.6", error);
    if (void* const set_handler = find_in_library(library, "XSetIOErrorHandler"))
        reinterpret_cast<void* (*)(void*)>(set_handler)(nullptr); // the library's own
}
