#include "platform/debugger.h"

#include <cstdio>
#include <memory>

namespace platform {

static bool is_traced()
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> status(std::fopen("/proc/self/status", "re"),
                                                                 std::fclose);
    char line[256];
    while (status && std::fgets(line, sizeof line, status.get())) {
        int tracer = 0;
        if (std::sscanf(line, "TracerPid: %d", &tracer) == 1) return tracer != 0;
    }
    return false;
}

void write_to_debugger(std::string_view text)
{
    if (is_traced()) std::fwrite(text.data(), 1, text.size(), stderr);
}

} // namespace platform
