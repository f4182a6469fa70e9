// Linked into every program that is built with the sanitizers.

// What libraries keep until the end: the fonts they have read, the offscreen platform's screen, a connection.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\n"
           "leak:libqoffscreen\n"
           "leak:handleScreenAdded\n"
           "leak:libdbus-1\n";
}

// Standard error belongs to the program's users and its tests.
extern "C" const char* __lsan_default_options()
{
    return "print_suppressions=0";
}
