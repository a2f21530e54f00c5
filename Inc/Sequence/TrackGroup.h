#pragma once
#include <CV/Audio/ISourceFactory.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Core/Node.h>
#include <Core/PostProcessContext.h>
#include <Core/ProjectPasses.h>
#include <Sequence/ClipTrack.h>
#include <Sequence/TrackItemInfo.h>
#include <UlvoFoundation/Object.h>
#include <algorithm>
#include <vector>

namespace CV {
class ClipTrack;
using ClipTrackRef = InterfaceRef<ClipTrack>;
class PersistentGroupContainer;
using PersistentGroupContainerRef = InterfaceRef<PersistentGroupContainer>;
class TrackItemGroup;
using TrackItemGroupRef = InterfaceRef<TrackItemGroup>;
}
namespace CV {
class ITrackGroupPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"3987A251-1C98-4DA5-B5F0-30A3AAD71C0C"};
    virtual bool IsInUse() const = 0;
    virtual void SetInUse(bool inInUse) = 0;              // plain setters, the three
    virtual void SetSequenceGUID(const Guid& inGUID) = 0; // preview files are named after these two
    virtual void SetPreviewFormatIdentifier(const Guid& inIdentifier) = 0;
    virtual IActionRef CreateSetInUseAction(bool inInUse) = 0; // of the group, its tracks and their clips
};
using ITrackGroupPrivateRef = InterfaceRef<ITrackGroupPrivate>;

class TrackGroup : public ITrackGroup,
                   public ITrackGroupPrivate,
                   public Node,
                   public ProjectPasses { // VideoTrackGroup and AudioTrackGroup derive from it
public:
    static constexpr Guid kInterfaceID{"F8E19F5D-B811-48E9-A3AE-4A25DBDDB23C"};
    using Interfaces =
        Ulvo::InterfaceList<TrackGroup, ITrackGroup, ITrackGroupPrivate, TrackGroup, Node, ProjectPasses>;
    const std::vector<ClipTrackRef>& GetClipTrackList() const
    {
        return mClipTracks;
    }                                                  // in loops, instead of the copying GetClipTracks
    UInt32 GetNextTrackID() { return mNextTrackID++; } // not given back by undo
    void ReserveTrackID(UInt32 inID)
    {
        mNextTrackID = std::max(mNextTrackID, inID + 1);
    } // of every track that a document brings
    const ISourceFactoryRef& GetSourceFactory() const { return mSourceFactory; } // empty for video

    // These change the list at once and notify: for the steps of edits. Every track's index is its place
    virtual void AppendClipTrack(const IClipTrackRef& inTrack);
    virtual void InsertClipTrack(const IClipTrackRef& inTrack,
                                 UInt32 inIndex); // throws exInvalidTrackIndex, like RemoveClipTrack
    virtual void RemoveClipTrack(UInt32 inIndex);
    virtual void RemoveLastClipTrack();

    virtual IActionRef CreateRippleAction(const TrackItemInfoSet& inRippleHeads, const TickTime& inPosition,
                                          const TickTime& inOffset);
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd, const std::vector<bool>& inTracks);
    virtual IActionRef
    CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection) = 0; // as many as the selection needs
    // Where the items of a selection land when it is placed so many tracks higher; tracks at or above the count are still to be made. Contract: the map is empty
    virtual void BuildTrackIndexMap(const ITrackItemSelectionRef& inSelection,
                                    const PersistentGroupContainerRef& inGroupContainer, SInt32 inVerticalOffset,
                                    TrackIndexMap& outIndexMap)
        const = 0; // inGroupContainer: the sequence that the items come from, for their links
    virtual ITrackGroupRef CreateCopy(bool inKeepIDs) const = 0; // Clone and CloneForSequenceCopy
    void GetTrackItems(const TrackItemGroupRef& ioGroup) const;
    void RemapItems(const TrackItemGroupRef& inItems, const ISequenceRef& inSequence);
    Guid GetMediaType() const override;
    UInt32 GetClipTrackCount() const override;
    IClipTrackRef GetClipTrack(UInt32 inIndex) const override;
    ClipTrackList GetClipTracks() const override;
    FrameRate GetFrameRate() const override;
    TickTime GetEnd() const override;
    IActionRef CreateAppendClipTrackAction(const IClipTrackRef& inClipTrack) override;
    IActionRef CreateInsertClipTrackAction(const IClipTrackRef& inClipTrack, UInt32 inIndex) override;
    IActionRef CreateRemoveClipTrackAction(UInt32 inIndex) override;
    bool IsInUse() const override;
    void SetInUse(bool inInUse) override;
    void SetSequenceGUID(const Guid& inGUID) override;
    void SetPreviewFormatIdentifier(const Guid& inIdentifier) override;
    IActionRef CreateSetInUseAction(bool inInUse) override;

protected:
    TrackGroup() : Node("TrackGroup") {}
    void Init(const FrameRate& inFrameRate, const ISourceFactoryRef& inSourceFactory);
    void CopyInit(const TrackGroup& inSource,
                  bool inKeepIDs);      // clones the tracks with their IDs, and goes on counting where the source is
    void Serialize(StoredPart& ioPart); // the section "TrackGroup"
    void
    OnChildMessage(const Message& inMessage) override; // TrackChangedMessage, TrackInfoChangedMessage: the two below
    virtual void OnTrackChanged(const ClipTrackRef& inTrack, const TickTime& inStart,
                                const TickTime& inEnd); // notify for the group
    virtual void OnTrackInfoChanged(const ClipTrackRef& inTrack, const TickTime& inStart, const TickTime& inEnd);
    void VisitParts(const PartVisitor& inVisit) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;
    void SetFrameRate(const FrameRate& inFrameRate) { mFrameRate = inFrameRate; }

private:
    std::vector<ClipTrackRef> mClipTracks;
    FrameRate mFrameRate;
    UInt32 mNextTrackID = 1;
    bool mInUse = false;
    Guid mSequenceGUID, mPreviewFormatIdentifier;
    ISourceFactoryRef mSourceFactory;
};
using TrackGroupRef = InterfaceRef<TrackGroup>;
using TrackGroupChangedMessagePooler = TrackGroupChangedMessage::Pooler;
using TrackGroupInfoChangedMessagePooler = TrackGroupInfoChangedMessage::Pooler;
}
