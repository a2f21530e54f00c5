#include <Core/PreProcessContext.h>
#include <UlvoFoundation/Path.h>

namespace CV {

bool VisitedObjects::Mark(const void* inObject)
{
    const bool isNew = mObjects.Add(inObject);
    if (isNew && mProgress) mProgress->Advance(1);
    return !isNew;
}

PreProcessContext::PreProcessContext(const ConstString& inKey, SInt32 inDeletionTag, const UTF16String& inPath)
    : mKey(inKey), mDeletionTag(inDeletionTag), mFolder(Ulvo::PathUtils::GetFullDirectoryPart(inPath))
{
}

}
