#pragma once
#include <UlvoFoundation/File.h>

namespace Ulvo {
class ReplacementFile { // beside its target, until it takes the target's place in one step; goes away if it does not
public:
    explicit ReplacementFile(const UTF16String& inTargetPath);
    ~ReplacementFile();
    ReplacementFile(const ReplacementFile&) = delete;
    Result Create();
    File& GetFile() { return mFile; }                    // open for writing
    const UTF16String& GetPath() const { return mPath; } // for libraries that write by themselves
    Result ReplaceTarget();

private:
    const UTF16String mTargetPath, mPath;
    File mFile;
    bool mIsThere = false;
};
}
