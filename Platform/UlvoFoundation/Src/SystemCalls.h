#pragma once
#include <UlvoFoundation/Types.h>
#include <filesystem>

namespace Ulvo {
// What errno says about an operation on this path.
Result ResultFromError(int inError, const std::filesystem::path& inPath);

// The folder that the environment names, else the one of this name in the user's home; with a separator at the end,
// empty without a home.
UTF16String GetUserFolder(const char* inVariable, const char* inNameInHome);
}
