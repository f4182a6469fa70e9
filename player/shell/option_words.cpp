#include "player/shell/option_words.h"

#include "player/base/command_messages.h"
#include "player/commands/command_table.h"
#include "player/shell/field_words.h"

namespace {

bool run(const std::string& word)
{
    if (execute_command(word)) return true;
    const std::size_t equals = word.find('=');
    return equals != std::string::npos && set_field(word.substr(0, equals), word.substr(equals + 1));
}

} // namespace

void execute_option_word(const std::string& word)
{
    const command_messages_on messages;
    try {
        if (!run(word.starts_with("--") ? word.substr(2) : word)) report_invalid_option(word);
    } catch (const std::exception&) {
        report_current_exception(word);
    }
}

void expand_and_execute_option_word(const std::string& word)
{
    execute_option_word(expand_field_references(word));
}
