#include "ClipItems.h"
#include <CV/Clip/IClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <algorithm>

namespace CV {

void VisitClipItems(const ProjectItemList& inItems, const std::function<void(const IClipProjectItemRef&)>& inVisit)
{
    for (const IProjectItemRef& item : inItems) {
        if (item->GetType() == kProjectItemType_Clip) {
            const IClipProjectItemRef clipProjectItem(item);
            QELCORE_ASSERT(clipProjectItem != NULL);
            if (clipProjectItem->GetMasterClip()) inVisit(clipProjectItem);
        } else if (const IProjectItemContainerRef bin(item); bin) {
            ProjectItemList items;
            bin->GetItems(items);
            VisitClipItems(items, inVisit);
        }
    }
}

void VisitMasterClips(const ProjectItemList& inItems, const std::function<void(const IMasterClipRef&)>& inVisit)
{
    VisitClipItems(inItems, [&](const IClipProjectItemRef& inItem) { inVisit(inItem->GetMasterClip()); });
}

template <class T> static void AddOnce(std::vector<InterfaceRef<T>>& ioParts, const InterfaceRef<T>& inPart)
{
    if (inPart && std::find(ioParts.begin(), ioParts.end(), inPart) == ioParts.end()) ioParts.push_back(inPart);
}

PlayedParts GetPlayedParts(const IMasterClipRef& inMasterClip)
{
    PlayedParts parts;
    const UInt32 count = inMasterClip->GetClipCount(kMediaType_Any);
    for (UInt32 index = 0; index < count; ++index) {
        const IClipRef clip = inMasterClip->GetClip(kMediaType_Any, index);
        const IContentRef content = clip ? clip->GetContent() : IContentRef();
        if (const IMediaContentRef mediaContent(content); mediaContent) AddOnce(parts.mMedia, mediaContent->GetMedia());
        if (const ISequenceContentRef sequenceContent(content); sequenceContent)
            AddOnce(parts.mSequences, sequenceContent->GetSequence());
    }
    return parts;
}

}
