#pragma once
#include <UlvoFoundation/File.h>

namespace Ulvo {

/// A file that is written beside its target and then takes its place in one step. If it never does, its destructor
/// removes it, and the target is as it was.
class ReplacementFile {
public:
    explicit ReplacementFile(const UTF16String& inTargetPath);
    ~ReplacementFile();
    ReplacementFile(const ReplacementFile&) = delete;
    Result Create();

    /// The file, open for writing after Create.
    File& GetFile() { return mFile; }

    /// Its path, for libraries that write by themselves.
    const UTF16String& GetPath() const { return mPath; }

    Result ReplaceTarget();

private:
    const UTF16String mTargetPath, mPath;
    File mFile;
    bool mIsThere = false;
};
}
