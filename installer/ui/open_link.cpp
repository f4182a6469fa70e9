#include "installer/ui/open_link.h"

#include "installer/engine/run_program.h"
#include "utility/same_text.h"

#include <algorithm>

void openLink(Installer& installer, const std::string& address)
{
    constexpr std::string_view known[] = {"http://", "https://", "mailto:"};
    const auto begins = [&](std::string_view scheme) {
        return TUtils::sameIgnoringCase(std::string_view(address).substr(0, scheme.size()), scheme);
    };
    if (std::ranges::none_of(known, begins)) return;
    if (const auto error = installer.runProgram({.file = address.c_str(), .flags = runOpenDocument}, nullptr))
        PConsole::print(installer.log(), "WARNING: A link can't be opened: %s", error.toString().c_str());
}
