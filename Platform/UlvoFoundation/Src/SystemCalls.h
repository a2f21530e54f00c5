#pragma once
#include <UlvoFoundation/Types.h>
#include <filesystem>
#include <vector>

namespace Ulvo {
// What errno says about an operation on this path.
Result ResultFromError(int inError, const std::filesystem::path& inPath);

// The names in a folder. The standard library's own search ends the process when memory is short.
std::vector<std::filesystem::path> ListFolder(const std::filesystem::path& inFolder);

// The folder that the environment names, else the one of this name in the user's home; with a separator at the end,
// empty without a home.
UTF16String GetUserFolder(const char* inVariable, const char* inNameInHome);
}
