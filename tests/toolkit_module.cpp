// A module of the toolkit, as any program on a display can have one loaded: it leaves a file in the current
// folder.
#include <cstdio>

extern "C" void gtk_module_init()
{
    std::fclose(std::fopen("left", "w"));
}
