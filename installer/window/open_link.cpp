#include "installer/window/open_link.h"

#include "installer/system/run_program.h"
#include "installer/window/main_frame.h"
#include "installer/window/wx_gui.h"
#include "utility/ascii.h"

#include <algorithm>

void openLink(MainFrame& frame, const std::string& address)
{
    constexpr std::string_view known[] = {"http://", "https://", "mailto:"};
    const auto begins = [&](std::string_view scheme) {
        return TUtils::sameIgnoringCase(std::string_view(address).substr(0, scheme.size()), scheme);
    };
    if (std::ranges::none_of(known, begins)) return;
    // The window stays alive meanwhile, and the page with the link may go.
    frame.CallAfter([&frame, address] {
        const auto error =
            frame.ui().engine().runProgram({.file = address.c_str(), .flags = runOpenDocument}, &frame.ui());
        if (!error) return;
        PConsole::print(frame.ui().engine().log(), "WARNING: A link can't be opened: %s",
                        error.toString().c_str());
        frame.ui().showMessage(("This link can't be opened from here:\n" + address).c_str(), nullptr,
                               MessageKind::warning, 0);
    });
}
