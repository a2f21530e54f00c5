/*
 * Keeps the picture format that the video tracks of a sequence share, passes its changes down to
 * them and marks its own cut lists as out of date. Inserting or removing a track goes through the
 * base class first, and then the lists are invalidated and a message names the time that changed.
 * Loading has two steps: Serialize reads the values and notes the version of the document, and
 * CompleteLoad converts older values by that version. BuildTrackIndexMap works out on which tracks
 * a selection lands when it is placed.
 */
#include "CorrectPixelAspectRatio.h"
#include <CV/Corvel/Corvel.h>
#include <CV/Sequence/ITrackItemGroup.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <Core/CreatableClass.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <Utils/MakeCopy.h>
#include <map>
#include <set>

namespace CV {

CV_CREATABLE_CLASS(VideoTrackGroup)

static constexpr UInt32 kOldestVersion = 3;
// A group from an older document has no field type of its own and gets the default of its project
// in CompleteLoad.
static constexpr UInt32 kVersionWithFieldType = 5;
static constexpr UInt32 kVersionWithCorrectedRatios = 7;
static constexpr UInt32 kVersionWithPreviews = 8;

VideoTrackGroup::VideoTrackGroup() = default;

VideoTrackGroup::~VideoTrackGroup()
{
    QELCORE_ASSERT(mOfflinePreviewMedia.empty(),
                   "This will fire if a Sequence is being destroyed while there are still rendered previews that "
                   "haven't relinked. This should be rare unless you're closing a project very soon after opening it.");
    // Media still waiting here are registered as children of the group, so they are released from
    // it before it goes.
    for (const IMediaRef& media : mOfflinePreviewMedia) UnregisterChild(INodePrivateRef(media));
}

VideoTrackGroupRef VideoTrackGroup::Create(const FrameRate& inFrameRate, const ParamRect& inFrameRect,
                                           const PixelAspectRatio& inPixelAspectRatio, FieldType inFieldType)
{
    QELCORE_ASSERT(inFieldType != qelmediatypes::kFieldType_Invalid && inFieldType != qelmediatypes::kFieldType_Any,
                   "A sequence needs a definite field type.");
    const auto group = MakeObject<VideoTrackGroup>();
    group->Init(inFrameRate, {});
    group->mFrameRect = inFrameRect;
    group->mPixelAspectRatio = inPixelAspectRatio;
    group->mFieldType = inFieldType;
    return group;
}

void VideoTrackGroup::CopyInit(const VideoTrackGroup& inSource, bool inKeepIDs)
{
    mFrameRect = inSource.mFrameRect;
    mPixelAspectRatio = inSource.mPixelAspectRatio;
    mFieldType = inSource.mFieldType;
    mEnablePT = inSource.mEnablePT;
    TrackGroup::CopyInit(inSource, inKeepIDs);
}

ITrackGroupRef VideoTrackGroup::CreateCopy(bool inKeepIDs) const { return MakeCopy(*this, inKeepIDs); }

FieldType VideoTrackGroup::GetFieldType() const
{
    QELCORE_ASSERT(mFieldType != qelmediatypes::kFieldType_Invalid, "The group has not been given a field type yet.");
    return mFieldType;
}

// Reads the field type directly, past the assertion in GetFieldType, so that a format can be made
// before a field type is known.
VideoFormat VideoTrackGroup::GetFormat() const { return {mFrameRect, mPixelAspectRatio, mFieldType, GetFrameRate()}; }

IVideoSegmentsRef VideoTrackGroup::GetTrackVideoSegments(SInt32 inTrackIndex)
{
    return TrackVideoSegments::Create(this, inTrackIndex);
}

void VideoTrackGroup::SetFrameRect(const ParamRect& inFrameRect)
{
    mFrameRect = inFrameRect;
    // Each track invalidates its own list in its setter. The lists of the group are separate and
    // follow once all tracks have the new value.
    for (const ClipTrackRef& track : GetClipTrackList()) VideoClipTrackRef(track)->SetFrameRect(inFrameRect);
    InvalidateAll();
}

void VideoTrackGroup::SetPixelAspectRatio(const PixelAspectRatio& inPixelAspectRatio)
{
    mPixelAspectRatio = inPixelAspectRatio;
    for (const ClipTrackRef& track : GetClipTrackList())
        VideoClipTrackRef(track)->SetPixelAspectRatio(inPixelAspectRatio);
    InvalidateAll();
}

void VideoTrackGroup::SetFieldType(const FieldType& inFieldType)
{
    mFieldType = inFieldType;
    for (const ClipTrackRef& track : GetClipTrackList()) VideoClipTrackRef(track)->SetFieldType(inFieldType);
    InvalidateAll();
}

void VideoTrackGroup::SetFrameRate(const FrameRate& inFrameRate)
{
    TrackGroup::SetFrameRate(inFrameRate);
    for (const ClipTrackRef& track : GetClipTrackList()) {
        // The items are aligned to the new rate before the track hands that rate to them and their
        // clips.
        track->AlignItemsToFrameRate(inFrameRate);
        VideoClipTrackRef(track)->SetFrameRate(inFrameRate);
    }
    InvalidateAll();
}

void VideoTrackGroup::SetInUse(bool inInUse)
{
    TrackGroup::SetInUse(inInUse);
    InvalidateAll();
}

// Previews are filed under the GUID and the identifier, so the lists with previews have to be made anew.
void VideoTrackGroup::SetSequenceGUID(const Guid& inGUID)
{
    // Covers both the new GUID and the dropping of the lists, so no thread that takes this lock
    // can see the new GUID beside lists made for the old one.
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    TrackGroup::SetSequenceGUID(inGUID);
    DropPreviewCutlists();
}

void VideoTrackGroup::SetPreviewFormatIdentifier(const Guid& inIdentifier)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    TrackGroup::SetPreviewFormatIdentifier(inIdentifier);
    DropPreviewCutlists();
}

void VideoTrackGroup::OnPictureChanged()
{
    InvalidateAll();
    Notify(SegmentsChangedMessage(this, kTime_Zero, kTime_Max));
}

void VideoTrackGroup::AppendClipTrack(const IClipTrackRef& inTrack) { InsertClipTrack(inTrack, GetClipTrackCount()); }

void VideoTrackGroup::InsertClipTrack(const IClipTrackRef& inTrack, UInt32 inIndex)
{
    TrackGroup::InsertClipTrack(inTrack, inIndex);
    // The track needs the format of the group before OnPictureChanged tells listeners, who may ask
    // for the picture at once.
    VideoClipTrackRef(inTrack)->SetFormat(GetFormat());
    OnPictureChanged();
}

void VideoTrackGroup::RemoveClipTrack(UInt32 inIndex)
{
    TrackGroup::RemoveClipTrack(inIndex);
    OnPictureChanged();
}

void VideoTrackGroup::RemoveLastClipTrack()
{
    TrackGroup::RemoveLastClipTrack();
    OnPictureChanged();
}

void VideoTrackGroup::OnTrackChanged(const ClipTrackRef& inTrack, const TickTime& inStart, const TickTime& inEnd)
{
    // The lists of the track and of the group are marked first and the message goes out last, so a
    // listener who reacts to it finds no list that still counts as current.
    VideoClipTrackRef(inTrack)->InvalidateRange(inStart, inEnd);
    InvalidateRange(inStart, inEnd);
    TrackGroup::OnTrackChanged(inTrack, inStart, inEnd);
    Notify(SegmentsChangedMessage(this, inStart, inEnd));
}

void VideoTrackGroup::OnChildMessage(const Message& inMessage)
{
    if (const auto* const online = MessageCast<MediaOnlineMessage>(inMessage)) OnMediaChanged(online->mParam1);
    else TrackGroup::OnChildMessage(inMessage);
}

void VideoTrackGroup::BuildTrackIndexMap(const ITrackItemSelectionRef& inSelection,
                                         const PersistentGroupContainerRef& inGroupContainer, SInt32 inVerticalOffset,
                                         TrackIndexMap& outIndexMap) const
{
    // Maps each selected video item to a destination track, moved by the offset, past locked
    // tracks and without joining two source tracks into one. With four tracks, track 1 locked,
    // items on tracks 0 and 2 and an offset of 1, source 0 wants 1 but gets 2, and source 2 gets
    // 3. The map must come in empty.
    QELCORE_REQUIRE(inSelection != NULL);
    QELCORE_REQUIRE(outIndexMap.empty());
    TrackItemList items;
    ITrackItemGroupRef(inSelection)->GetItems(kMediaType_Video, items);
    std::map<UInt32, UInt32> destinations; // by source index
    // The bare lookup makes one entry for each source track, however many items lie on it, and the
    // map sorts them by index.
    for (const ITrackItemRef& item : items) destinations[item->GetTrackIndex()];

    const std::vector<ClipTrackRef>& tracks = GetClipTrackList();
    const SInt64 trackCount = GetClipTrackCount();
    std::set<UInt32> taken;
    for (auto& [source, destination] : destinations) {
        // Worked out with sign and in 64 bits, because an unsigned index would wrap round when a
        // negative offset goes below zero.
        const SInt64 wanted = SInt64(source) + inVerticalOffset;
        QELCORE_ASSERT(wanted >= 0, "Items that are placed below the first track land above the last one.");
        // The track count itself is the index just above the last track. With four tracks, source
        // 1 and an offset of -2 want -1 and get 4, and a wish for 6 is cut down to 4 as well.
        destination = static_cast<UInt32>(wanted < 0 ? trackCount : std::min(wanted, trackCount));
        // Goes up to the first index that is neither taken nor locked. It comes to an end, because
        // indexes from the track count on can't be locked and the taken ones are finite.
        while (taken.contains(destination) || (destination < trackCount && tracks[destination]->IsLocked()))
            ++destination;
        taken.insert(destination);
    }

    // Items that went above the last track could otherwise swap places with others. With two
    // unlocked tracks, sources 0 and 1 and an offset of -1, the loop gives 2 and 0. Handing out
    // the sorted set again gives 0 and 2. The set has one index for each source, so the iterator
    // doesn't run out.
    auto nextDestination = taken.begin(); // the tracks keep their order
    for (auto& [source, destination] : destinations) destination = *nextDestination++;
    for (const ITrackItemRef& item : items)
        outIndexMap.emplace(TrackItemInfo(item), destinations[item->GetTrackIndex()]);
}

void VideoTrackGroup::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(kOldestVersion, "VideoTrackGroup");
    const UInt32 version = ioPart.GetVersion();
    TrackGroup::Serialize(ioPart);
    ioPart.Value("FrameRect", mFrameRect);
    ioPart.Value("PixelAspectRatio", mPixelAspectRatio);
    ioPart.Value("EnablePT", mEnablePT, Since{4});
    if (version >= kVersionWithFieldType) {
        const bool isStored = ioPart.Value("FieldType", mFieldType);
        // A group needs a definite field type, so a missing value and kFieldType_Any both become
        // progressive on reading.
        if (ioPart.IsReading() && (!isStored || mFieldType == qelmediatypes::kFieldType_Any))
            mFieldType = qelmediatypes::kFieldType_Progressive;
    }
    if (version >= kVersionWithPreviews) ioPart.Objects("PreviewItems", "PreviewItem", mPreviewMediaSerializers);

    if (ioPart.IsWriting()) {
        // The entries have done their work once they are written. Those that were read stay in the
        // list, where VisitParts finds them.
        mPreviewMediaSerializers.clear();
    } else {
        // CompleteLoad gets no StoredPart, so the version is handed to it through this field.
        mLoadedVersion = version;
        // A rate without a positive frame length can't be worked with and is replaced. The setter
        // of the base class is called directly, because that of this class would also align the
        // items of every track.
        if (GetFrameRate().GetTicksPerFrame() <= 0) TrackGroup::SetFrameRate(qelmediatypes::kFrameRate_VideoNTSC);
        // Tracks don't store their format, so they get it here, after the field type and the rate
        // have been repaired.
        RestoreFormatOfTracks();

        std::set<UInt32> takenIDs; // a damaged document may give two tracks one
        // With IDs 1, 2 and 2, the last track fails to insert its ID and gets new ones until one
        // is free. An ID of 0 is left alone, however many tracks have it.
        for (const ClipTrackRef& track : GetClipTrackList())
            while (track->GetID() != 0 && !takenIDs.insert(track->GetID()).second) track->SetID(GetNextTrackID());
    }
}

void VideoTrackGroup::RestoreFormatOfTracks()
{
    for (const ClipTrackRef& track : GetClipTrackList()) VideoClipTrackRef(track)->RestoreFormat(GetFormat());
}

void VideoTrackGroup::VisitParts(const PartVisitor& inVisit)
{
    TrackGroup::VisitParts(inVisit);
    for (const auto& preview : mPreviewMediaSerializers) inVisit(preview);
}

void VideoTrackGroup::PrepareSave(PreProcessContext& ioContext)
{
    KeepPreviews(ioContext);
    TrackGroup::PrepareSave(ioContext);
}

void VideoTrackGroup::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    TrackGroup::CompleteLoad(inLoadSupport, ioContext);
    // The exchange leaves the current version behind, so a second call converts nothing again.
    const UInt32 version = std::exchange(mLoadedVersion, kStored.mVersion);
    // Serialize skipped the field type for these versions. The default of the project takes its
    // place, or progressive if that is invalid.
    if (version < kVersionWithFieldType) {
        mFieldType = ioContext.GetDefaultVideoTrackGroupFieldType();
        QELCORE_ASSERT(mFieldType != qelmediatypes::kFieldType_Invalid,
                       "The original project field type was set to invalid, setting sequence to progressive");
        if (mFieldType == qelmediatypes::kFieldType_Invalid) mFieldType = qelmediatypes::kFieldType_Progressive;
    }
    if (version < kVersionWithCorrectedRatios) {
        // The correction works in place, so the old ratio is kept to tell whether anything
        // changed. The setter replaces the ratio of every item, and is therefore called just when
        // the ratio of the group really differs.
        const PixelAspectRatio oldRatio = mPixelAspectRatio;
        CorrectPixelAspectRatio(mPixelAspectRatio, inLoadSupport);
        if (mPixelAspectRatio != oldRatio) SetPixelAspectRatio(mPixelAspectRatio);
        // Needed even where the ratio stayed the same: a field type that was set above has not
        // reached the tracks yet. Versions without a field type are below this limit too, so they
        // all come through here.
        RestoreFormatOfTracks();
    }
    // Waits until the format is final, so that lists made from now on are built with the converted
    // values.
    InvalidateAll();
    WatchOfflinePreviews();
}

}
