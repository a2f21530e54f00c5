#pragma once
#include <CV/Core/Types.h>
#include <UlvoFoundation/RegistryKey.h>

namespace CV {

/// Whether the user's settings have a number other than 0 under that name. Each call reads them anew.
inline bool IsUserSwitchOn(const UTF16String& inName)
{
    Ulvo::RegistryKey settings;
    UInt32 value = 0;
    if (ResultSucceeded(settings.Open(Ulvo::GetRegistryBaseKey()))) settings.GetUInt32Value(inName, value);
    return value != 0;
}

}
