#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrack.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <UlvoFoundation/Object.h>

namespace CV {

class TrackItemGroup;
using TrackItemGroupRef = InterfaceRef<TrackItemGroup>;
using ITrackPrivate = IProjectPasses;

/// What clip tracks and audio mix tracks share: their place in the group, their ID and their three flags.
/// The setters are for track groups and for the steps of edits; only SetMuted sends messages.
class Track : public ITrack, public Node, public ProjectPasses {
public:
    static constexpr Guid kInterfaceID{"CA44BB41-C35D-46A3-8F84-4EFF6B3E71AA"};
    using Interfaces = Ulvo::InterfaceList<Track, ITrack, Track, Node, ProjectPasses>;
    static constexpr SInt32 kIndex_None = -1;

    virtual void SetIndex(SInt32 inIndex) { mIndex = inIndex; }
    void SetID(UInt32 inID) { mID = inID; }
    void SetLocked(bool inLocked) { mIsLocked = inLocked; }
    void SetSyncLocked(bool inSyncLocked) { mIsSyncLocked = inSyncLocked; }
    /// Announces that the whole track has changed.
    void SetMuted(bool inMuted);
    /// For the messages that tell of the track alone.
    template <class Message> void Announce() { Notify(Message(this)); }
    /// Sends TrackChangedMessage, then TrackInfoChangedMessage.
    void NotifyChanged(const TickTime& inStart, const TickTime& inEnd);

    IActionRef CreateSetIDAction(UInt32 inID);
    /// Opens a gap over the range.
    IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd);
    /// Cuts the clip at the position in two. Empty for a mix track.
    virtual IActionRef CreateRazorAction(const TickTime& inPosition) = 0;
    /// Moves the clips that start at the position or later; with inStrict only the later ones. Empty for a mix track.
    virtual IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict) = 0;
    /// Empties the range. Empty for a mix track.
    virtual IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) = 0;

    /// A copy with the same index and ID. With inKeepIDs its items and clips keep theirs too.
    virtual ITrackRef CreateCopy(bool inKeepIDs) const = 0;
    ITrackRef Clone() const { return CreateCopy(/*inKeepIDs=*/false); }
    ITrackRef CloneForTrackCopy() const { return CreateCopy(/*inKeepIDs=*/true); }
    /// Has video transitions and the effects of video clips work for that sequence. Acts at once, without undo or
    /// message.
    virtual void SetSequenceOfEffects(const ISequenceRef& inSequence) {}

    Guid GetMediaType() const override { return mMediaType; }
    SInt32 GetIndex() const override { return mIndex; }
    UInt32 GetID() const override { return mID; }
    bool IsLocked() const override { return mIsLocked; }
    bool IsSyncLocked() const override { return mIsSyncLocked; }
    bool IsMuted() const override { return mIsMuted; }
    IActionRef CreateSetLockedAction(bool inLocked) override;
    IActionRef CreateSetSyncLockedAction(bool inSyncLocked) override;
    IActionRef CreateSetMutedAction(bool inMuted) override;
    IActionRef CreateTrackInfoChangedAction(const TickTime& inStart, const TickTime& inEnd) override;

protected:
    Track(const Guid& inMediaType, const char* inBaseStationName) : Node(inBaseStationName), mMediaType(inMediaType) {}
    /// Takes over the properties, the index, the ID and the flags.
    void CopyInit(const Track& inSource);
    /// The section "Track".
    void Serialize(StoredPart& ioPart);

private:
    const Guid mMediaType;
    SInt32 mIndex = kIndex_None;
    UInt32 mID = 0;
    bool mIsLocked = false;
    bool mIsSyncLocked = true;
    bool mIsMuted = false;
};
using TrackRef = InterfaceRef<Track>;

}
