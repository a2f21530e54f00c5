/*
 * Copies, stores and announces the state that tracks have in common. Range messages go through
 * NotifyChanged, which SetMuted calls only after it has stored the flag, so that a listener who
 * asks the track gets the new state.
 */
#include <Core/Action.h>
#include <Sequence/Track/Track.h>

namespace CV {

void Track::CopyInit(const Track& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    mIndex = inSource.mIndex;
    mID = inSource.mID;
    mIsLocked = inSource.mIsLocked;
    mIsSyncLocked = inSource.mIsSyncLocked;
    mIsMuted = inSource.mIsMuted;
}

void Track::SetMuted(bool inMuted)
{
    mIsMuted = inMuted;
    // A mix track has no items, and so no end of its own.
    NotifyChanged(kTime_Zero, IClipTrackRef(this) ? GetEnd() : kTime_Max);
}

void Track::NotifyChanged(const TickTime& inStart, const TickTime& inEnd)
{
    Notify(TrackChangedMessage(this, inStart, inEnd));
    Notify(TrackInfoChangedMessage(this, inStart, inEnd));
}

IActionRef Track::CreateSetIDAction(UInt32 inID)
{
    using SetTrackIDAction = SetValueAction<&ITrack::GetID, &Track::SetID>;
    return CreateAction(SetTrackIDAction(this, inID));
}

void Track::Serialize(StoredPart& ioPart)
{
    constexpr UInt32 kVersion = 3;
    constexpr UInt32 kOldestVersion = 2;
    StoredPart part = ioPart.Section("Track", kVersion);
    if (!part) return;
    part.RequireVersion(kOldestVersion, "Track");
    Node::Serialize(part);
    Guid mediaType = mMediaType; // the class decides it, whatever a document says
    part.Value("MediaType", mediaType);
    // The index is signed in memory, where -1 stands for none, but is stored as an unsigned value.
    part.Value("Index", AsUnsigned(mIndex));
    part.Value("ID", mID);
    part.Value("IsLocked", mIsLocked);
    // The sync lock came with version 3, so a section of version 2, the oldest one accepted, is
    // read without it.
    part.Value("IsSyncLocked", mIsSyncLocked, Since{3});
    part.Value("IsMuted", mIsMuted);
}

}
