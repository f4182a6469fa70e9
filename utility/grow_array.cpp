#include "utility/grow_array.h"

namespace TUtils {

int CharStringArray::indexOf(const char* text) const
{
    const auto* found = std::find_if(begin(), end(), [&](const CharString& element) {
        return text && !element.isNull() ? element.view() == text : !text && element.isNull();
    });
    return found == end() ? -1 : static_cast<int>(found - begin());
}

} // namespace TUtils
