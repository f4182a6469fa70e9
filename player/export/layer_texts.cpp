#include "player/export/layer_texts.h"

#include "player/export/command_file.h"
#include "player/export/nuke_script.h"
#include "player/export/script_text.h"

#include <ranges>

std::string layer_as_command_text(const jiv::state& state)
{
    if (!state.has_selection()) return {};
    std::string text = "--zplcmd\n";
    // New layers go on top: the lowest comes first.
    for (const int index : state.selection() | std::views::reverse)
        write_layer_options(text, nullptr, state.layer_at(index));
    return to_crlf(text);
}

std::string layer_as_nuke_text(const jiv::state& state)
{
    std::string text;
    write_nuke_layer_script(text, state);
    return text;
}
