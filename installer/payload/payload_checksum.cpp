#include "installer/payload/payload_checksum.h"

bool verifyPayloadChecksum(const char*)
{
    return false;
}
