/*
 * Holds what clip tracks and mix tracks share: media type, index, ID and the three flags. State
 * changes in two ways: plain setters act at once, while the creators return an action for the same
 * change. Cutting, rippling, lifting and copying are left to the subclasses.
 */
#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrack.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class IProjectPasses;
using IProjectPassesRef = InterfaceRef<IProjectPasses>;
class TrackItemGroup;
using TrackItemGroupRef = InterfaceRef<TrackItemGroup>;
}
namespace CV {
using ITrackPrivate = IProjectPasses;

class Track : public ITrack, public Node, public ProjectPasses { // clip tracks and audio mix tracks
public:
    // Has its own ID beside ITrack's, and the list below names Track itself, so that code holding
    // an interface can ask for the class.
    static constexpr Guid kInterfaceID{"CA44BB41-C35D-46A3-8F84-4EFF6B3E71AA"};
    using Interfaces = Ulvo::InterfaceList<Track, ITrack, Track, Node, ProjectPasses>;

    // Plain setters: at once, without message
    virtual void SetIndex(SInt32 inIndex) { mIndex = inIndex; } // track groups call it
    void SetID(UInt32 inID) { mID = inID; }
    void SetLocked(bool inLocked) { mIsLocked = inLocked; }
    void SetSyncLocked(bool inSyncLocked) { mIsSyncLocked = inSyncLocked; }
    void SetMuted(bool inMuted); // this one notifies: the whole track has changed

    IActionRef CreateSetIDAction(UInt32 inID);
    IActionRef CreateInsertAction(const TickTime& inStart, const TickTime& inEnd); // opens a gap
    virtual IActionRef CreateRazorAction(const TickTime& inPosition) = 0;          // these three empty for a mix track
    virtual IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset, bool inStrict) = 0;
    virtual IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd) = 0;
    // The flag decides about IDs: Clone passes false, CloneForTrackCopy passes true. Both go
    // through this virtual call, so the subclass decides what is built.
    virtual ITrackRef CreateCopy(bool inKeepIDs) const = 0;
    ITrackRef Clone() const { return CreateCopy(false); }
    ITrackRef CloneForTrackCopy() const { return CreateCopy(true); }
    // Does nothing by default, so a subclass whose items refer to other items has to override it.
    virtual void RemapItems(const TrackItemGroupRef& /*inItems*/, const ISequenceRef& /*inSequence*/) {}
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
    void CopyInit(const Track& inSource); // with its ID, index and flags
    void Serialize(StoredPart& ioPart);   // the section "Track"
private:
    Guid mMediaType;
    // Starts at -1, which is no valid position, until the track is given one.
    SInt32 mIndex = -1;
    UInt32 mID = 0;
    // A new track is sync-locked, but neither locked nor muted.
    bool mIsLocked = false, mIsSyncLocked = true, mIsMuted = false;
};
using TrackRef = InterfaceRef<Track>;
}
