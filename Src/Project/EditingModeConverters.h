#pragma once
#include <CV/Core/Types.h>

// Editing modes that a project stores as another version or another system knew them. The tables for that stand in the
// definition files that the host ships; a file that is damaged is passed over.
namespace CV {
struct LegacyEditingMode {
    UInt32 mCompilerClassID, mFileType, mCompressor, mWidth, mHeight;
};
// When no file knows the mode, answers nil and leaves both IDs alone.
Guid ConvertLegacyEditingMode(const LegacyEditingMode& inMode, Guid& ioFileFormatID, Guid& ioRecorderID);
// When no file knows the mode, answers it as it is.
Guid ConvertCrossPlatformEditingMode(const Guid& inEditingModeID, Guid& ioFileFormatID);
}
