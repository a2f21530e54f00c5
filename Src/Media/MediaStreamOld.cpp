/*
 * Links a stream to its media by a weak reference, so that the stream does not keep the media
 * alive, tells listeners of changes, and hands out the actions that override its frame rate or set
 * its duration.
 */
#include <Core/Action.h>
#include <Media/Action/OverrideAction.h>
#include <Media/MediaStreamOld.h>

namespace CV {

void MediaStreamOld::SetMedia(const IMediaRef& inMedia)
{
    if (!inMedia) {
        mMediaWeakRef = {};
        return;
    }
    QELCORE_ASSERT(Ulvo::IWeakReferenceCapableRef(inMedia) != NULL);
    const Ulvo::WeakReference media(inMedia);
    // Thrown before the member is set, so the former link stays. A null media is no error: it
    // clears the link above.
    if (!media) throw Ulvo::NullInterfaceException();
    mMediaWeakRef = media;
}

IMediaRef MediaStreamOld::GetMedia() const
{
    QELCORE_ASSERT(mMediaWeakRef, "mMediaWeakRef is NULL, how did we get here?");
    return IMediaRef(mMediaWeakRef.Get());
}

void MediaStreamOld::CopyInit(const MediaStreamOld& inSource)
{
    NodeWithNoChildren::CopyInit(inSource);
    mMediaWeakRef = inSource.mMediaWeakRef;
}

void MediaStreamOld::NotifyChanged() { Notify(MediaStreamChangedMessage(this)); }

IActionRef MediaStreamOld::CreateOverrideFrameRateAction(bool inOverride, const FrameRate& inFrameRate)
{
    return CreateAction(OverrideFrameRateAction(this, {inOverride, inFrameRate}));
}

IActionRef MediaStreamOld::CreateSetDurationAction(const TickTime& inDuration)
{
    return CreateAction(SetDurationAction(this, inDuration));
}

}
