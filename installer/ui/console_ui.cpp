#include "installer/ui/console_ui.h"

#include "platform/environment.h"
#include "utility/color_print.h"
#include "utility/integer_text.h"

namespace {

bool showsColours()
{
    static const bool shows = [] {
        const auto wish = platform::get_environment("ZANTOR_INSTALLER_COLOR_OUTPUT");
        return !wish || TUtils::parseInt(wish->c_str()) != 0;
    }();
    return shows;
}

} // namespace

int ConsoleUI::runMainLoop(const std::function<int()>& start)
{
    const int result = start();
    return exitCode_.value_or(result);
}

int ConsoleUI::startUI(TUtils::ErrorCode& error)
{
    error = TUtils::ErrorCode::make("ConsoleUI::startUI", -1, "The console shows no dialogs yet");
    return -1;
}

void ConsoleUI::showMessage(const char* text, const char* caption, MessageKind kind, int flags)
{
    constexpr struct {
        const char* colour;
        const char* caption;
    } kinds[] = {
        {"\33[0;32m", "Zantor Group Installer Information"},
        {"\33[0;33m", "Zantor Group Installer Warning"},
        {"\33[0;31m", "Zantor Group Installer Error"},
    };
    if (!text || !*text) return;
    const auto& usual = kinds[static_cast<int>(kind)];
    if ((!caption || !*caption) && !(flags & messageUntitled)) caption = usual.caption;
    std::string message;
    if (caption && *caption) message = std::string(usual.colour) + "[" + caption + "]\33[0m\n";
    message = message + text + "\n";
    tutils_cprint(showsColours(), message.data());
}
