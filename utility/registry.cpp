#include "utility/registry.h"

#include "platform/environment.h"
#include "platform/error_codes.h"
#include "utility/error_text.h"

#include <algorithm>

namespace TUtils {

ErrorCode RegistryKey::open(const RegistryKey& base, const char* subKey, std::uint32_t flags)
{
    constexpr const char* location = "TUtils::RegistryKey::open";
    if (!subKey || !*subKey) return ErrorCode::make(location, -1, "Can not key with empty sub key path");
    if (!base.predefined_ && base.openFlags_ == 0)
        return ErrorCode::make(location, -2,
                               "Can not open a key with invalid base key (not opened or is not predefined)");
    platform::registry_key place = base.place_;
    place.path += '\\';
    place.path += subKey;
    place.view_32 |= (flags & view32) != 0;
    if (const int error = platform::find_registry_key(place))
        return ErrorCode::make(location, platform::code_of_error(error),
                               "Failed to open registry sub key: %s", subKey);
    predefined_ = false;
    openFlags_ = flags;
    place_ = std::move(place);
    return {};
}

int RegistryValue::getString(CharString& output) const
{
    using platform::registry_value;
    if (type != registry_value::text && type != registry_value::expandable_text) return 1;
    if (!data) return 2;
    output = type == registry_value::text ? *data : platform::expand_environment(*data);
    return 0;
}

int RegistryValue::getDword(int* output) const
{
    if (type != platform::registry_value::number) return 1;
    *output = static_cast<int>(number);
    return 0;
}

ErrorCode readRegistryValue(const RegistryKey& key, const char* name, RegistryValue& value)
{
    using platform::registry_value;
    constexpr const char* location = "TUtils::readRegistryValue";
    if (!(key.openFlags() & RegistryKey::readAccess))
        return ErrorCode::make(location, -1, "Invalid registry key");
    if (!name) name = "";

    registry_value found;
    if (const int error = platform::read_registry_value(key.place(), name, found))
        return ErrorCode::make(location, platform::code_of_error(error),
                               "Error in registry value query of %s (%s)", name,
                               systemErrorText(error).c_str());
    if (found.type != registry_value::number && found.type != registry_value::large_number) {
        value.data = std::move(found.data);
    } else if (found.data.size() > sizeof value.number) {
        constexpr int code = platform::more_data;
        return ErrorCode::make(location, code, "Error in registry value read of %s (%s)", name,
                               getWinErrorText(code).c_str());
    } else {
        value.number = 0;
        std::copy(found.data.begin(), found.data.end(), reinterpret_cast<char*>(&value.number));
    }
    value.type = found.type;
    return {};
}

} // namespace TUtils
