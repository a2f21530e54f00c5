/*
 * Keeps the ordered list of a group's clip tracks and, in step with it, each track's registration
 * as a child, its in-group flag and its index. Appending, inserting, copying and reading all lead
 * to PutIn, and RemoveClipTrack takes back what that did, except for the reserved ID. Inserting
 * and removing announce the new structure, while reading a document does not. Messages of the
 * tracks come in through OnChildMessage and leave as messages of the group.
 */
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/Action.h>
#include <Sequence/Track/TrackGroup.h>
#include <Utils/ExpectVersion.h>
#include <Utils/WholeStep.h>

namespace CV {

TrackGroup::~TrackGroup()
{
    // A track can outlive the group if someone else holds it. With its flag still set, CanTake
    // would refuse it in any other group.
    for (const ClipTrackRef& track : mClipTracks) {
        track->SetInGroup(false);
        UnregisterChild(track);
    }
}

void TrackGroup::Init(const FrameRate& inFrameRate, const ISourceFactoryRef& inSourceFactory)
{
    mFrameRate = inFrameRate;
    mSourceFactory = inSourceFactory;
}

void TrackGroup::CopyInit(const TrackGroup& inSource, bool inKeepIDs)
{
    PropertiesImpl::CopyInit(inSource);
    Init(inSource.mFrameRate, inSource.mSourceFactory);
    mNextTrackID = inSource.mNextTrackID;
    // The ID counter was taken over before this, and appending can only raise it: with a counter
    // of 8 and tracks 3 and 5, the copy still goes on from 8.
    for (const ClipTrackRef& track : inSource.mClipTracks) AppendClipTrack(IClipTrackRef(track->CreateCopy(inKeepIDs)));
}

IClipTrackRef TrackGroup::GetClipTrack(UInt32 inIndex) const
{
    if (inIndex >= mClipTracks.size()) throw exInvalidTrackIndex();
    return mClipTracks[inIndex];
}

ClipTrackList TrackGroup::GetClipTracks() const { return {mClipTracks.begin(), mClipTracks.end()}; }

TickTime TrackGroup::GetEnd() const
{
    TickTime end = kTime_Zero;
    for (const ClipTrackRef& track : mClipTracks) end = std::max(end, track->GetEnd());
    return end;
}

void TrackGroup::GetTrackItems(const TrackItemGroupRef& ioGroup) const
{
    for (const ClipTrackRef& track : mClipTracks) track->AddTrackItemsToGroup(ioGroup);
}

bool TrackGroup::CanTake(const ClipTrack& inTrack) const
{
    return inTrack.GetMediaType() == GetMediaType() && !inTrack.IsInGroup();
}

void TrackGroup::NumberTracks(UInt32 inFirstIndex)
{
    // Tracks before the first index keep their numbers. Inserting at 1 into a list of three
    // renumbers 1, 2 and 3, and leaves 0 alone.
    for (UInt32 index = inFirstIndex; index < mClipTracks.size(); ++index)
        mClipTracks[index]->SetIndex(static_cast<SInt32>(index));
}

void TrackGroup::PutIn(const ClipTrackRef& inTrack, UInt32 inIndex)
{
    // Room is made before anything else changes, so that running out of memory here leaves the
    // group as it was.
    ReserveMore(mClipTracks);
    RegisterChild(inTrack);
    mClipTracks.insert(mClipTracks.begin() + inIndex, inTrack);
    inTrack->SetInGroup(true);
    ReserveTrackID(inTrack->GetID());
    NumberTracks(inIndex);
}

// Not the virtual operation: a derived group adds its own work to appending and to inserting alike.
void TrackGroup::AppendClipTrack(const IClipTrackRef& inTrack)
{
    TrackGroup::InsertClipTrack(inTrack, GetClipTrackCount());
}

void TrackGroup::InsertClipTrack(const IClipTrackRef& inTrack, UInt32 inIndex)
{
    QELCORE_REQUIRE(inTrack != NULL);
    const ClipTrackRef trackImpl(inTrack);
    QELCORE_REQUIRE(trackImpl != NULL);
    QELCORE_REQUIRE(CanTake(*trackImpl.Get()), "The track is of another media type, or in a group already.");
    // An index equal to the count is valid here and means appending; RemoveClipTrack refuses it.
    if (inIndex > mClipTracks.size()) throw exInvalidTrackIndex();
    PutIn(trackImpl, inIndex);
    Notify(TrackGroupStructureChangedMessage(this));
}

void TrackGroup::RemoveClipTrack(UInt32 inIndex)
{
    if (inIndex >= mClipTracks.size()) throw exInvalidTrackIndex();
    // This reference keeps the track alive after the list has dropped it, for the steps that
    // follow.
    const ClipTrackRef track = mClipTracks[inIndex];
    UnregisterChild(track);
    mClipTracks.erase(mClipTracks.begin() + inIndex);
    track->SetInGroup(false);
    NumberTracks(inIndex);
    Notify(TrackGroupStructureChangedMessage(this));
}

void TrackGroup::RemoveLastClipTrack()
{
    QELCORE_REQUIRE(mClipTracks.size() > 0);
    // The base version is named, so an override of RemoveClipTrack in a derived group is not run
    // from here.
    TrackGroup::RemoveClipTrack(GetClipTrackCount() - 1);
}

namespace {
// Sets the group's flag and then that of each track, all in one transaction. The list is read at
// commit, so a track that was added after the action was made is included.
struct SetTrackGroupInUseAction {
    TrackGroupRef mTrackGroup;
    bool mInUse;

    void Commit(const ITransactionRef& inTransaction) const
    {
        SetValueAction<&TrackGroup::IsInUse, &TrackGroup::SetInUse>(mTrackGroup, mInUse).Commit(inTransaction);
        for (const ClipTrackRef& track : mTrackGroup->GetClipTrackList())
            track->CreateSetInUseAction(mInUse)->Commit(inTransaction);
    }
};
}

IActionRef TrackGroup::CreateSetInUseAction(bool inInUse)
{
    return CreateAction(SetTrackGroupInUseAction{this, inInUse});
}

void TrackGroup::OnChildMessage(const Message& inMessage)
{
    // Other kinds of message stop here, and so do these two when their track is not a clip track.
    if (const auto* const changed = MessageCast<TrackChangedMessage>(inMessage)) {
        const ClipTrackRef track(changed->mParam1);
        if (track) OnTrackChanged(track, changed->mParam2, changed->mParam3);
    } else if (const auto* const info = MessageCast<TrackInfoChangedMessage>(inMessage)) {
        const ClipTrackRef track(info->mParam1);
        if (track) OnTrackInfoChanged(track, info->mParam2, info->mParam3);
    }
}

void TrackGroup::OnTrackChanged(const ClipTrackRef& inTrack, const TickTime& inStart, const TickTime& inEnd)
{
    Notify(TrackGroupChangedMessage(this, inStart, inEnd));
}

void TrackGroup::OnTrackInfoChanged(const ClipTrackRef& inTrack, const TickTime& inStart, const TickTime& inEnd)
{
    Notify(TrackGroupInfoChangedMessage(this, inStart, inEnd));
}

void TrackGroup::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("TrackGroup");
    if (!part) return;
    ExpectVersion(part.GetVersion(), 1);
    Node::Serialize(part);
    part.Value("FrameRate", mFrameRate);
    // Reading fills this copy and not the member, because a track may enter the list only after
    // CanTake has accepted it and PutIn has registered it.
    std::vector<ClipTrackRef> tracks = mClipTracks;
    part.Objects("Tracks", "Track", tracks);
    part.Value("NextTrackID", mNextTrackID);
    if (part.IsWriting()) return;

    // Edits round to frames, and absurdly long ones would carry items beyond the end of time.
    constexpr TickTime kLongestFrame(3600.0);
    // A frame of 7200.0 clears the rate, while one of exactly 3600.0 is still kept.
    if (TickTime(1, mFrameRate) > kLongestFrame) mFrameRate = qelmediatypes::kFrameRate_Zero; // as if it were missing

    for (const ClipTrackRef& track : tracks) {
        // A track that is listed twice fails the second time, since PutIn has set its flag by
        // then. PutIn may also raise the counter just read: a stored 4 and a track with ID 6 give
        // 7.
        const bool canTake = CanTake(*track.Get());
        QELCORE_ASSERT(canTake, "A track group of the document has a track that is foreign or there twice.");
        if (canTake) PutIn(track, GetClipTrackCount());
    }
}

void TrackGroup::VisitParts(const PartVisitor& inVisit)
{
    for (const ClipTrackRef& track : mClipTracks) inVisit(track);
}

void TrackGroup::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    // Both members are set before the inherited pass runs, so whatever it calls can rely on them.
    mInUse = true;
    mSourceFactory = inLoadSupport->GetSourceFactory();
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
}

}
