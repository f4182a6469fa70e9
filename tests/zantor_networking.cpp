// The library that the tests' downloader needs from its own folder.

#include <cstdlib>
#include <cstring>

extern "C" int zantor_connect(char* message, int size)
{
    const char* error = std::getenv("TEST_NETWORK_ERROR");
    if (!error) return 0;
    std::strncpy(message, error, static_cast<std::size_t>(size));
    return 7;
}
