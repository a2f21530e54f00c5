#pragma once
#include <CV/Audio/ISourceFactory.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Sequence/Track/ClipTrack.h>
#include <Sequence/Track/TrackItemInfo.h>
#include <algorithm>
#include <vector>

namespace CV {

class PersistentGroupContainer;
class Sequence;
using PersistentGroupContainerRef = InterfaceRef<PersistentGroupContainer>;

/// What a sequence asks of its track groups. The setters send no message.
class ITrackGroupPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"3987A251-1C98-4DA5-B5F0-30A3AAD71C0C"};

    /// Whether its sequence belongs to a project.
    virtual bool IsInUse() const = 0;
    virtual void SetInUse(bool inInUse) = 0;
    /// Sets the state of the group, of its tracks and of their clips.
    virtual IActionRef CreateSetInUseAction(bool inInUse) = 0;
    /// Preview files are filed under this GUID while there is no preview format identifier.
    virtual void SetSequenceGUID(const Guid& inGUID) = 0;
    virtual void SetPreviewFormatIdentifier(const Guid& inIdentifier) = 0;
};
using ITrackGroupPrivateRef = InterfaceRef<ITrackGroupPrivate>;

/// The base of the video and the audio track group. Its clip tracks are its child nodes, and the index of each is
/// its place in the list. It hands out track IDs and passes the messages of its tracks on as its own.
class TrackGroup : public ITrackGroup, public ITrackGroupPrivate, public Node, public ProjectPasses {
public:
    static constexpr Guid kInterfaceID{"F8E19F5D-B811-48E9-A3AE-4A25DBDDB23C"};
    using Interfaces =
        Ulvo::InterfaceList<TrackGroup, ITrackGroup, ITrackGroupPrivate, TrackGroup, Node, ProjectPasses>;

    /// For loops: GetClipTracks makes a copy.
    const std::vector<ClipTrackRef>& GetClipTrackList() const { return mClipTracks; }
    /// Takes an ID. Undo does not give it back, since sends and routings name tracks by their IDs.
    UInt32 GetNextTrackID() { return mNextTrackID++; }
    /// Keeps the ID of a track that a document has brought from being handed out.
    void ReserveTrackID(UInt32 inID) { mNextTrackID = std::max(mNextTrackID, inID + 1); }
    /// It may be empty.
    const ISourceFactoryRef& GetSourceFactory() const { return mSourceFactory; }
    /// The sequence that it is in, which sets it, or null.
    Sequence* GetSequence() const { return mSequence; }
    void SetSequence(Sequence* inSequence) { mSequence = inSequence; }
    const Guid& GetSequenceGUID() const { return mSequenceGUID; }
    const Guid& GetPreviewFormatIdentifier() const { return mPreviewFormatIdentifier; }

    /// For the steps of edits: they change the list at once and send TrackGroupStructureChangedMessage. A new track
    /// has to be of the group's media type and in no group. A wrong index throws exInvalidTrackIndex.
    virtual void AppendClipTrack(const IClipTrackRef& inTrack);
    virtual void InsertClipTrack(const IClipTrackRef& inTrack, UInt32 inIndex);
    virtual void RemoveClipTrack(UInt32 inIndex);
    virtual void RemoveLastClipTrack();

    /// Moves what follows the position on all tracks that are sync-locked and not locked.
    virtual IActionRef CreateRippleAction(const TrackItemInfoSet& inRippleHeads, const TickTime& inPosition,
                                          const TickTime& inOffset);
    /// Empties the range on the tracks whose flag is set and that are not locked.
    IActionRef CreateLiftAction(const TickTime& inStart, const TickTime& inEnd, const std::vector<bool>& inTracks);
    /// Appends as many tracks as the items of the selection need.
    virtual IActionRef CreateAutoAddTracksAction(const ITrackItemSelectionRef& inSelection) = 0;
    /// Fills the empty map with the tracks that the items land on when the selection is placed so many tracks higher.
    /// An index at or above the count is a track that is still to be made. inGroupContainer has the items' links.
    virtual void BuildTrackIndexMap(const ITrackItemSelectionRef& inSelection,
                                    const PersistentGroupContainerRef& inGroupContainer, SInt32 inVerticalOffset,
                                    TrackIndexMap& outIndexMap) const = 0;

    /// A copy that is not in use.
    virtual ITrackGroupRef CreateCopy(bool inKeepIDs) const = 0;
    /// Adds the clips and transitions of all tracks.
    void GetTrackItems(const TrackItemGroupRef& ioGroup) const;

    UInt32 GetClipTrackCount() const override { return static_cast<UInt32>(mClipTracks.size()); }
    IClipTrackRef GetClipTrack(UInt32 inIndex) const override;
    ClipTrackList GetClipTracks() const override;
    FrameRate GetFrameRate() const override { return mFrameRate; }
    TickTime GetEnd() const override;
    IActionRef CreateAppendClipTrackAction(const IClipTrackRef& inClipTrack) override;
    IActionRef CreateInsertClipTrackAction(const IClipTrackRef& inClipTrack, UInt32 inIndex) override;
    IActionRef CreateRemoveClipTrackAction(UInt32 inIndex) override;
    bool IsInUse() const override { return mInUse; }
    void SetInUse(bool inInUse) override { mInUse = inInUse; }
    IActionRef CreateSetInUseAction(bool inInUse) override;
    void SetSequenceGUID(const Guid& inGUID) override { mSequenceGUID = inGUID; }
    void SetPreviewFormatIdentifier(const Guid& inIdentifier) override { mPreviewFormatIdentifier = inIdentifier; }

protected:
    TrackGroup() : Node("TrackGroup") {}
    ~TrackGroup() override;
    void Init(const FrameRate& inFrameRate, const ISourceFactoryRef& inSourceFactory);
    /// Appends copies of the tracks through AppendClipTrack. They keep their IDs, and the copy goes on counting.
    void CopyInit(const TrackGroup& inSource, bool inKeepIDs);
    /// The section "TrackGroup". Reading reports and leaves out tracks that can't be in this group.
    void Serialize(StoredPart& ioPart);
    void SetFrameRate(const FrameRate& inFrameRate) { mFrameRate = inFrameRate; }

    /// A clip track has sent TrackChangedMessage. The base sends TrackGroupChangedMessage.
    virtual void OnTrackChanged(const ClipTrackRef& inTrack, const TickTime& inStart, const TickTime& inEnd);
    /// A clip track has sent TrackInfoChangedMessage. The base sends TrackGroupInfoChangedMessage.
    virtual void OnTrackInfoChanged(const ClipTrackRef& inTrack, const TickTime& inStart, const TickTime& inEnd);

    void OnChildMessage(const Message& inMessage) override;
    void VisitParts(const PartVisitor& inVisit) override;
    /// From here on the group is in use, and has the source factory of the load support.
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

private:
    bool CanTake(const ClipTrack& inTrack) const;
    void PutIn(const ClipTrackRef& inTrack, UInt32 inIndex);
    void NumberTracks(UInt32 inFirstIndex);

    std::vector<ClipTrackRef> mClipTracks;
    FrameRate mFrameRate;
    UInt32 mNextTrackID = 1;
    bool mInUse = false;
    Sequence* mSequence = nullptr; // it tells when it goes
    Guid mSequenceGUID, mPreviewFormatIdentifier;
    ISourceFactoryRef mSourceFactory;
};
using TrackGroupRef = InterfaceRef<TrackGroup>;
using TrackGroupChangedMessagePooler = TrackGroupChangedMessage::Pooler;
using TrackGroupInfoChangedMessagePooler = TrackGroupInfoChangedMessage::Pooler;

}
