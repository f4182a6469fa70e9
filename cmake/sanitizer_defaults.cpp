// Linked into every program that is built with the sanitizers.

#include <cstdio>
#include <cstring>
#include <memory>

// What libraries keep until the end: the fonts they have read, the offscreen platform's screen, a connection.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\n"
           "leak:libqoffscreen\n"
           "leak:handleScreenAdded\n"
           "leak:libdbus-1\n"
           "leak:libx264\n"
           "leak:libx265\n"
           "leak:__argz_add_sep\n"
           "leak:g_malloc\n";
}

// Standard error belongs to the program's users and its tests.
extern "C" const char* __lsan_default_options()
{
    return "print_suppressions=0";
}

// Qt, FFmpeg and others have locks that the thread sanitizer doesn't see.
extern "C" const char* __tsan_default_options()
{
    return "ignore_noninstrumented_modules=1";
}

// Leaks can't be looked for while strace watches.
extern "C" int __lsan_is_turned_off()
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> status(std::fopen("/proc/self/status", "re"),
                                                                 std::fclose);
    char line[256];
    while (status && std::fgets(line, sizeof line, status.get()))
        if (std::strncmp(line, "TracerPid:", 10) == 0) return std::strcmp(line, "TracerPid:\t0\n") != 0;
    return 0;
}

// Libraries stay loaded: what a graphics driver keeps is then found through its own variables.
extern "C" int dlclose(void* /*library*/) noexcept
{
    return 0;
}
