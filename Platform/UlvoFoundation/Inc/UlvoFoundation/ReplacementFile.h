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

    /// Makes the file. In place of an existing target it is for its owner alone, until it gets the target's rights.
    Result Create();

    /// Removes the files that were to replace the same target, and whose processes have ended without doing so.
    void RemoveLeftovers() const;

    /// The file, open for writing after Create.
    File& GetFile() { return mFile; }

    /// Its path, for libraries that write by themselves.
    const UTF16String& GetPath() const { return mPath; }

    Result ReplaceTarget();

private:
    const UTF16String mTargetPath, mPath;
    const std::string mNativePath; // for the destructor, which must not need memory
    File mFile;
    int mLock = -1; // the file once more, locked to tell other processes that it is no leftover
    bool mIsThere = false;
};
}
