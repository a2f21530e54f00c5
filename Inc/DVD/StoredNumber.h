#pragma once
#include <CV/Core/StoredPart.h>

namespace CV {
/// Writes or reads a number or an enumeration of 32 bits that documents keep in 64 without a sign. Reading takes the
/// low half, and answers whether the key is there.
template <class T> bool SerializeAsUInt64(StoredPart& ioPart, std::string_view inKey, T& ioValue)
{
    UInt64 number = static_cast<UInt32>(ioValue);
    const bool found = ioPart.Value(inKey, number);
    if (found && ioPart.IsReading()) ioValue = static_cast<T>(static_cast<UInt32>(number));
    return found;
}
}
