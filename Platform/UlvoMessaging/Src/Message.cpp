/*
 * Derives a message's ID from the bytes of its type name; a hash of 0 becomes 1.
 */
#include <UlvoMessaging/Message.h>

namespace Ulvo {

std::uint32_t HashMessageTypeNameToMessageID(const char* inTypeName)
{
    std::uint32_t hash = 2166136261u; // FNV-1a
    for (; *inTypeName; ++inTypeName) hash = (hash ^ static_cast<unsigned char>(*inTypeName)) * 16777619u;
    return hash ? hash : 1;
}

}
