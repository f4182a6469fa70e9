// Linked into every program that is built with the sanitizers.

// The font library keeps what it has read until the end.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\n";
}
