/*
 * Turns command line arguments into pairs of name and value and looks them up. parse() appends a
 * parameter for each argument that begins with a dash and takes its value from the same argument
 * or a later one.
 */
#include "utility/cmd_param_list.h"

#include "utility/ascii.h"
#include "utility/integer_text.h"
#include "utility/progress_callback.h"
#include "utility/text_buffer.h"

namespace TUtils {

bool CmdParam::nameIs(const char* other) const
{
    return other && sameIgnoringCase(name.view(), other);
}

int CmdParam::getString(const char* wanted, char* buffer, int capacity) const
{
    if (!nameIs(wanted)) return 0;
    copyStringN(buffer, value.c_str(), capacity);
    return 1;
}

int CmdParam::getInt(std::int32_t* output, ProgressCallback* reporter) const
{
    if (parseInt32Strict(output, value.c_str())) return 1;
    if (reporter) {
        reporter->printMessage(0, "Integer value expected for parameter '%s', but got '%s'",
                               std::string(name.view()).c_str(), std::string(value.view()).c_str());
    }
    return 0;
}

int CmdParamList::parse(const CharStringArray& arguments)
{
    bool waiting = false; // the last parameter takes the next value
    for (const CharString& argument : arguments) {
        std::string_view text = argument.view();
        if (text.empty()) continue;
        // A dash begins a parameter even where a value is awaited, so a negative number has to be
        // written as -n=-5.
        if (text[0] == '-') {
            text.remove_prefix(text.starts_with("--") ? 2 : 1);
            const std::size_t equals = std::min(text.find('='), text.size());
            append({text.substr(0, equals), ""});
            waiting = true;
            // Of -a=1 this leaves =1, which then takes the same path as a separate argument.
            text.remove_prefix(equals);
        } else if (!waiting) {
            return -1;
        }
        if (text.starts_with('=')) text.remove_prefix(1);
        // Nothing after the equals sign keeps the parameter waiting: -y= followed by 6 gives y the
        // value 6.
        if (text.empty()) continue;
        // The size check keeps a lone quote from counting as both ends.
        if (text.size() >= 2 && text.front() == '"' && text.back() == '"')
            text = text.substr(1, text.size() - 2);
        end()[-1].value = text;
        waiting = false;
    }
    return 0;
}

int CmdParamList::find(const char* name, int after) const
{
    for (int i = after + 1; i < length() && after >= -1; ++i)
        if ((*this)[i].nameIs(name)) return i;
    return -1;
}

} // namespace TUtils
