/*
 * Looks the variable up at the first get() and remembers even a missing one, so the default then
 * stays.
 */
#include "utility/environment_value.h"

#include "platform/environment.h"

namespace TUtils {

const std::string& EnvironmentValue::get()
{
    if (!evaluated_) {
        auto text = platform::get_environment(name_);
        if (text && !text->empty()) value_ = std::move(*text);
        evaluated_ = true;
    }
    return value_;
}

} // namespace TUtils
