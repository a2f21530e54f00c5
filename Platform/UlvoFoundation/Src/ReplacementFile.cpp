#include <UlvoFoundation/Path.h>
#include <UlvoFoundation/ReplacementFile.h>

namespace Ulvo {

static UTF16String
WithFolder(const UTF16String& inPath) // for a bare name the temporary path would be elsewhere, maybe on another disk
{
    return PathUtils::GetFullDirectoryPart(inPath).empty() ? u"./" + inPath : inPath;
}

ReplacementFile::ReplacementFile(const UTF16String& inTargetPath)
    : mTargetPath(inTargetPath), mPath(File::MakeUniqueTempPath(WithFolder(inTargetPath)))
{
}

ReplacementFile::~ReplacementFile()
{
    if (mIsThere) File::Delete(mPath);
}

Result ReplacementFile::Create()
{
    const Result result = mFile.Create(mPath, File::kAccess_Write);
    mIsThere = ResultSucceeded(result);
    return result;
}

Result ReplacementFile::ReplaceTarget()
{
    Result result = mFile.Close();
    if (ResultSucceeded(result)) result = File::SwapTempFile(mPath, mTargetPath);
    if (ResultSucceeded(result)) mIsThere = false;
    return result;
}

}
