#include "installer/front/interface_choice.h"

#include "installer/ui/console_ui.h"
#include "platform/console.h"
#include "platform/environment.h"
#include "platform/file.h"

#include <cstdio>

// An installation for nobody to watch needs no windows and no texts.
void resolveInterface(CommandLineArguments& arguments)
{
    if (arguments.configFile || arguments.automatic) {
        arguments.gui = 0;
        if (arguments.quiet < 0) arguments.quiet = 1;
    }
    if (arguments.help > 0 && platform::output_is_read()) arguments.gui = 0;
    if (arguments.quiet < 0) arguments.quiet = 0;
    if (arguments.gui < 0) arguments.gui = 1;
}

bool hasDisplay()
{
    for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY"})
        if (!platform::get_environment(variable).value_or("").empty()) return true;
    const auto folder = platform::get_environment("XDG_RUNTIME_DIR");
    return folder && platform::examine(*folder + "/wayland-0");
}

bool goesOnWithoutWindows(const std::string& fault)
{
    const bool asksHere = platform::input_is_terminal();
    std::fprintf(stderr, "No window can be shown, as %s.\n%s\n", fault.c_str(),
                 asksHere ? "The questions come here instead." : ConsoleUI::adviceWithoutUser);
    return asksHere;
}

std::unique_ptr<GenericUI> createInterface(const CommandLineArguments& arguments, MakeWindows makeWindows)
{
    const bool uninstall = arguments.uninstallApp.has_value();
    if (arguments.gui > 0 && makeWindows && hasDisplay()) {
        if (auto windows = makeWindows(uninstall)) return windows;
        if (!goesOnWithoutWindows("the display can't be opened or has neither keyboard nor mouse"))
            return nullptr;
    }
    return std::make_unique<ConsoleUI>(uninstall, arguments.ignoreErrors != 0, arguments.quiet != 0,
                                       arguments.gui == 0);
}
