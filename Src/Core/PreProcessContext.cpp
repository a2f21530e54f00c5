/*
 * Remembers which objects a pass has met and expresses file paths relative to the folder of a
 * given path.
 */
#include <Core/PreProcessContext.h>
#include <UlvoFoundation/Path.h>

namespace CV {

bool VisitedObjects::Mark(const void* inObject)
{
    // Returns true for an object met before; progress advances only at the first meeting.
    const bool isNew = mObjects.Add(inObject);
    if (isNew && mProgress) mProgress->Advance(1);
    return !isNew;
}

PreProcessContext::PreProcessContext(const ConstString& inKey, SInt32 inDeletionTag, const UTF16String& inPath)
    : mKey(inKey), mDeletionTag(inDeletionTag), mFolder(Ulvo::PathUtils::GetFullDirectoryPart(inPath))
{
}

UTF16String PreProcessContext::GetRelativePath(const UTF16String& inFilePath)
{
    using namespace Ulvo::PathUtils;
    const UTF16String folder = GetFullDirectoryPart(inFilePath);
    auto known = mRelativeFolders.find(folder);
    // The answer is kept per folder, failures included as an empty string, so further files of a
    // folder need no new comparison.
    if (known == mRelativeFolders.end()) {
        UTF16String relative;
        known = mRelativeFolders
                    .emplace(folder,
                             ArePathsRelative(mFolder, folder, relative) ? AddTrailingSlash(relative) : UTF16String())
                    .first;
    }
    return known->second.empty() ? UTF16String() : known->second + GetFullFilePart(inFilePath);
}

}
