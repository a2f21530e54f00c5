#pragma once
#include <CV/Core/Types.h>
#include <qelcore/Debug.h>

namespace CV {

/// For a part that has only ever had one version: another one is reported, and read all the same.
inline void ExpectVersion(UInt32 inVersion, UInt32 inOnlyVersion)
{
    const auto GetVersion = [=] { return inOnlyVersion; };
    QELCORE_ASSERT(inVersion == GetVersion());
}

}
