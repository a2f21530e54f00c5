/*
 * Answers what a master clip plays, be it a media or a sequence, from the contents of its clips.
 * Each lookup goes through FindContent, which needs a master clip that also has the private
 * interface. GetContentType looks at the first content alone, and GetSequence relies on that
 * before it searches the clips.
 */
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Sequence/ISequence.h>
#include <Clip/IMasterClipPrivate.h>
#include <Content/Played.h>
#include <qelcore/Debug.h>

namespace CV {

static IContentRef FindContent(const IMasterClipRef& inMasterClip, const Guid& inMediaType, UInt32 inIndex)
{
    QELCORE_REQUIRE(inMasterClip != NULL);
    QELCORE_REQUIRE(IMasterClipPrivateRef(inMasterClip) != NULL);
    return IMasterClipPrivateRef(inMasterClip)->GetContent(inMediaType, inIndex);
}

UInt32 MasterClipUtils::GetContentType(const IMasterClipRef& inMasterClip)
{
    const IContentRef content = FindContent(inMasterClip, kMediaType_Any, 0);
    // 0 stands for a master clip without a first content, so GetSequence returns empty for it
    // before it gets to its assertion.
    return content ? content->GetContentType() : 0;
}

IMediaRef MasterClipUtils::GetMedia(const IMasterClipRef& inMasterClip, UInt32 inIndex)
{
    const IContentRef content = FindContent(inMasterClip, kMediaType_Any, inIndex);
    // No content, or one of another type, is a normal empty answer. A media content that has lost
    // its media asserts below.
    if (!content || content->GetContentType() != kContentType_Media) return {};
    const IMediaRef media = IMediaContentRef(content)->GetMedia();
    QELCORE_ASSERT(media != NULL);
    return media;
}

IContentRef MasterClipUtils::GetContent(const IMasterClipRef& inMasterClip, const Guid& inMediaType)
{
    return FindContent(inMasterClip, inMediaType, 0);
}

// In a damaged document one of the clips may have lost it.
ISequenceRef MasterClipUtils::GetSequence(const IMasterClipRef& inMasterClip)
{
    if (GetContentType(inMasterClip) != kContentType_Sequence) return {};
    const UInt32 clipCount = inMasterClip->GetClipCount(kMediaType_Any);
    ISequenceRef sequence;
    for (UInt32 index = 0; !sequence && index < clipCount; ++index)
        sequence = GetPlayedSequence(FindContent(inMasterClip, kMediaType_Any, index));
    QELCORE_ASSERT(sequence != NULL);
    return sequence;
}

}
