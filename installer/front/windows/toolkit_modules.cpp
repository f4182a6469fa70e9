#include "platform/library.h"
#include "platform/other_writers.h"
#include "platform/system.h"

// The toolkit loads modules whose paths stand in the display's settings, and every program on that display
// can change these. The toolkit finds these functions before its own, as the program exports them.

namespace {

// One that can't be opened stands for what root may not load, so that callers hear of it as usual.
const char* allowedModule(const char* path)
{
    return !path || !platform::is_administrator() || platform::only_root_can_change(path)
               ? path
               : "/dev/null/refused";
}

template <class Function>
Function* ownOfToolkit(Function*, const char* name)
{
    return reinterpret_cast<Function*>(platform::find_behind_program(name));
}

} // namespace

extern "C" [[gnu::visibility("default")]] void* g_module_open(const char* path, int flags)
{
    static const auto open = ownOfToolkit(g_module_open, "g_module_open");
    return open ? open(allowedModule(path), flags) : nullptr;
}

extern "C" [[gnu::visibility("default")]] void* g_module_open_full(const char* path, int flags, void** error)
{
    static const auto open = ownOfToolkit(g_module_open_full, "g_module_open_full");
    return open ? open(allowedModule(path), flags, error) : nullptr;
}
