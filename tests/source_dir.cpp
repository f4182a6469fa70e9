#include "tests/source_dir.h"

// The one file that knows: all other objects of the tests are the same in every checkout, and so come out of
// the compiler's cache.
std::string source_dir()
{
    return ZANTOR_SOURCE_DIR;
}
