/*
 * Turns master clips into a selection of track items. The public functions set up a
 * SelectionBuilder and run a MasterClipPlacer on it for each master clip; the placer adds video
 * clips, audio clips or the items of a nested sequence, and then settles with the builder whether
 * they are linked. In a list of master clips, the end that one placer returns, rounded to a frame,
 * is the position of the next. Inside a placer, mFilm must be set before the first clip is added,
 * because the shift between contents is measured from it.
 */
#include "SelectionBuilder.h"
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <CV/Marker/IMarkers.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Clip/MasterClip.h>
#include <Core/MessagePool.h>
#include <Marker/ShiftInFile.h>
#include <Sequence/Track/TrackGroup.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <Utils/FrameTimes.h>
#include <algorithm>
#include <qelcore/Debug.h>
#include <utility>

namespace CV::TrackItemSelectionFactory {

namespace {

using TrackIndices = std::vector<SInt32>;
using Mode = TrackItemSelectionMode::Type;

SInt32 GetTrackIndex(const TrackIndices& inTrackIndices, UInt32 inSourceIndex)
{
    // A list that is too short leaves the remaining sources on the track of their own index: with
    // {3}, source 0 goes to track 3 and source 1 to track 1. An empty list therefore maps each
    // source to itself.
    return inSourceIndex < inTrackIndices.size() ? inTrackIndices[inSourceIndex] : static_cast<SInt32>(inSourceIndex);
}

std::size_t CountChosen(const TrackIndices& inTrackIndices)
{
    // Counts entries of the list, not clips: {0, kTrackIndex_LeaveOut, 2} gives 2.
    return inTrackIndices.size() - static_cast<std::size_t>(std::ranges::count(inTrackIndices, kTrackIndex_LeaveOut));
}

/// The audio clip that the first sounding channel of the group comes from.
UInt32 GetSourceClipIndex(const IMasterClip::ClipChannelGroup& inGroup)
{
    // A channel sounds only if both its clip and its channel index are zero or more. With (-1, 0)
    // and (2, 1) the answer is clip 2; a group without a sounding channel falls back to clip 0.
    for (const IMasterClip::ClipChannel& channel : inGroup.mClipChannels) {
        const bool sounds = channel.mSourceClipIndex >= 0 && channel.mSourceChannelIndex >= 0;
        if (sounds) return static_cast<UInt32>(channel.mSourceClipIndex);
    }
    return 0;
}

/// Puts the items of one master clip into a selection.
class MasterClipPlacer {
public:
    /// inSequence, where the items will go, may be empty.
    MasterClipPlacer(SelectionBuilder& ioBuilder, const IMasterClipRef& inMasterClip, const TickTime& inPosition,
                     const ISequenceRef& inSequence, bool inDetachFromMasterClip)
        : mBuilder(ioBuilder),
          mMasterClip(inMasterClip),
          mSequence(inSequence),
          mPosition(inPosition),
          mEnd(inPosition),
          mDetaches(inDetachFromMasterClip)
    {
        QELCORE_REQUIRE(inMasterClip != NULL);
        // Fetched before anything is placed: the number of groups counts for the linking, and
        // AddAudioClips walks them by index.
        mMasterClip->GetAudioClipChannelGroups(mChannelGroups);
    }

    /// Returns the latest end, or the position when there is no item.
    TickTime Place(bool inTakeVideo, bool inTakeAudio, Mode inMode)
    {
        // The nested sequence is looked up only in the mode for sequence items and for a master
        // clip with sequence content. If GetSequence returns none, the master clip is placed as
        // ordinary clips below.
        const bool expands = inMode == TrackItemSelectionMode::kTrackItemSelectionMode_SequenceItems &&
                             MasterClipUtils::GetContentType(mMasterClip) == kContentType_Sequence;
        if (const ISequenceRef nested = expands ? MasterClipUtils::GetSequence(mMasterClip) : ISequenceRef()) {
            // One id for video and audio alike, so that all copies made by this call carry the
            // same mark.
            const Guid instance = Guid::CreateUnique();
            if (inTakeVideo) AddNestedItems(nested, kMediaType_Video, instance);
            if (inTakeAudio) AddNestedItems(nested, kMediaType_Audio, instance);
            mBuilder.LinkItems();
            return mEnd;
        }
        // Must come before the first AddClip, which measures its shift from mFilm. When only sound
        // is taken, the audio content is the reference and the picture plays no part.
        mFilm = mMasterClip->GetContent(inTakeVideo ? kMediaType_Any : kMediaType_Audio, 0);
        if (inTakeVideo) AddVideoClips({});
        if (inTakeAudio) AddAudioClips({});
        // Video counts as one and audio as one for each channel group. Picture with one group
        // makes 1 + 1 and is linked; sound alone with one group makes 0 + 1 and is not.
        LinkIfExpected(inTakeVideo ? 1 : 0, inTakeAudio ? mChannelGroups.size() : 0);
        return mEnd;
    }

    void PlaceOnTracks(const TrackIndices& inVideoTrackIndices, const TrackIndices& inAudioTrackIndices)
    {
        // The entry for the first video clip alone decides which content is the film. An empty
        // list yields track 0 here, so the video is taken.
        const bool takesVideo = GetTrackIndex(inVideoTrackIndices, 0) != kTrackIndex_LeaveOut;
        mFilm = mMasterClip->GetContent(takesVideo ? kMediaType_Any : kMediaType_Audio, 0);
        AddVideoClips(inVideoTrackIndices);
        AddAudioClips(inAudioTrackIndices);
        // Audio entries beyond the last channel group place nothing and must not count: four
        // chosen tracks with two groups count as 2.
        LinkIfExpected(CountChosen(inVideoTrackIndices),
                       std::min(CountChosen(inAudioTrackIndices), mChannelGroups.size()));
    }

private:
    /// One frame or sample of the sequence, or without one of the finest that a sequence can have.
    TickTime GetShortestUsableLength(const Guid& inMediaType) const
    {
        if (const ITrackGroupRef tracks = mSequence ? mSequence->GetTrackGroup(inMediaType) : ITrackGroupRef()) {
            return TickTime(1, tracks->GetFrameRate());
        }
        const bool isVideo = inMediaType == kMediaType_Video;
        return TickTime(1, isVideo ? qelmediatypes::kFrameRate_VideoNTSC_HD : qelmediatypes::kFrameRate_Audio96000);
    }

    bool HasUsableClip(const Guid& inMediaType) const
    {
        // The limit itself still passes: in a sequence of 25 frames per second a clip of 0.04 s is
        // usable, one of 0.02 s is not.
        const TickTime shortest = GetShortestUsableLength(inMediaType);
        for (UInt32 index = 0; const IClipRef clip = mMasterClip->GetClip(inMediaType, index); ++index) {
            if (clip->GetDuration() >= shortest) return true;
        }
        return false;
    }

    /// A clip that is too short to get into the sequence is nothing to be linked to.
    void LinkIfExpected(std::size_t inVideoCount, std::size_t inAudioCount)
    {
        // A medium without a single usable clip drops out with its whole count. One video clip and
        // two channel groups, with all audio shorter than one sample, give 1 + 0 and stay
        // unlinked.
        const std::size_t videoCount = HasUsableClip(kMediaType_Video) ? inVideoCount : 0;
        const std::size_t audioCount = HasUsableClip(kMediaType_Audio) ? inAudioCount : 0;
        if (videoCount + audioCount >= 2) mBuilder.LinkItems();
        else mBuilder.LeaveUnlinked();
    }

    /// Of the child clips: that of a still has another in point than the master clip's own clip.
    TickTime GetEarliestInPoint() const
    {
        // Both media are searched even if only one is placed, so that picture and sound taken in
        // separate calls at the same frame rate get the same offset. Without any child clip the
        // result is kTime_Max, but AddClip asks only when it has one in hand.
        TickTime earliest = kTime_Max;
        for (UInt32 index = 0; const IChildClipRef child = mMasterClip->CreateDetachedVideoChildClip(index); ++index) {
            earliest = std::min(earliest, child->GetClip()->GetInPoint());
        }
        for (UInt32 index = 0; const IChildClipRef child = mMasterClip->CreateDetachedAudioChildClip(index); ++index) {
            earliest = std::min(earliest, child->GetClip()->GetInPoint());
        }
        return earliest;
    }

    /// The earliest in point lands at the position, and all clips stay in step.
    void AddClip(const IChildClipRef& inChildClip, SInt32 inTrackIndex)
    {
        // Worked out for the first clip and then kept, since an offset of its own for each clip
        // would lose their distances. In points of 10 s and 12 s make 10 s the offset of both, if
        // that lies on a frame.
        if (mSourceOffset == kTime_Invalid) mSourceOffset = GetEarliestInPoint().AlignToFrame(mBuilder.GetFrameRate());
        const SelectionBuilder::Placement placement{mPosition, mSourceOffset, static_cast<UInt32>(inTrackIndex)};
        const ClipRef clip(inChildClip->GetClip());
        // How far this content is shifted against the film: a time t of the film is t + later in
        // the clip's own file.
        const TickTime later = mMasterClip->GetOffset(mFilm, clip->GetContent());
        if (later == kTime_Zero || clip->GetPlayBackwards())
            return Add(inChildClip, placement); // that counts from its end
        // The user sets the points for the film. A recorder's file has elsewhere what lies beside its pictures.
        ClipRange range = clip->RangeWithEnds();
        // The range is put into film time, where points that the user has set already are. A file
        // from 0 to 10 s with later = 2 s becomes 0 to 8 s here and 2 to 10 s after the placing;
        // with later = -2 s it becomes 2 to 12 s here and 0 to 10 s after. The start is not
        // allowed below zero.
        if (!clip->IsInPointSet()) range.mStart = std::max(-later, kTime_Zero);
        if (!clip->IsOutPointSet()) range.mEnd -= later;
        clip->SetRange(range);
        Add(inChildClip, placement);
        // Read again, so that whatever the builder did to the points survives the shift into the
        // file's own time.
        range = clip->GetRange();
        clip->SetRange({range.mStart + later, range.mEnd + later});
    }

    void Add(const IChildClipRef& inChildClip, const SelectionBuilder::Placement& inPlacement)
    {
        // Nothing above a new clip keeps anything of it yet. To tell of each point would take a tenth of an overwrite.
        const InertMessagePipe nobodyHears;
        // Only ever moves later: after ends of 8 s and 5 s it is still 8 s.
        mEnd = std::max(mEnd, mBuilder.AddChildClipItemToSelection(inChildClip, inPlacement));
    }

    void AddVideoClips(const TrackIndices& inTrackIndices)
    {
        for (UInt32 index = 0; index < mMasterClip->GetClipCount(kMediaType_Video); ++index) {
            const SInt32 trackIndex = GetTrackIndex(inTrackIndices, index);
            // A negative index must not get any further, because AddClip casts it to unsigned,
            // where -1 would turn into track 4294967295.
            if (trackIndex < 0) continue;
            const IChildClipRef childClip =
                mDetaches ? mMasterClip->CreateDetachedVideoChildClip(index) : mMasterClip->CreateVideoChildClip(index);
            // A master clip may give no child clip for an index; that one is passed over and the
            // others are still placed.
            if (childClip) AddClip(childClip, trackIndex);
        }
    }

    void AddAudioClips(const TrackIndices& inTrackIndices)
    {
        const IClipRef firstClip = mMasterClip->GetClip(kMediaType_Audio, 0);
        // The markers and the fallback for the sample rate both come from the first audio clip, so
        // without it no audio is placed.
        if (!firstClip) return;
        const IMarkersRef markers = IMarkerOwnerRef(firstClip)->GetMarkers();
        const ITrackGroupRef tracks = mSequence ? mSequence->GetTrackGroup(kMediaType_Audio) : ITrackGroupRef();
        // The rate of the target sequence takes precedence over that of the clip. It is handed to
        // attached child clips only; the detached ones are created without a rate.
        const FrameRate sampleRate = tracks ? tracks->GetFrameRate() : firstClip->GetFrameRate();

        for (UInt32 index = 0; index < mChannelGroups.size(); ++index) {
            const SInt32 trackIndex = GetTrackIndex(inTrackIndices, index);
            if (trackIndex < 0 || mChannelGroups[index].mClipChannels.empty()) continue;
            // The loop counts channel groups, not audio clips. Two groups may draw on the same
            // clip, and each then gets a child clip of its own.
            const UInt32 clipIndex = GetSourceClipIndex(mChannelGroups[index]);
            const IChildClipRef childClip = mDetaches ? mMasterClip->CreateDetachedAudioChildClip(clipIndex)
                                                      : mMasterClip->CreateAudioChildClip(clipIndex, sampleRate);
            if (!childClip) continue;
            const AudioClipRef clip(childClip->GetClip());
            // The child clip of a still has moved its own markers along with its points.
            const bool sharesMarkers = PlaySameFile(clip->GetContent(), firstClip->GetContent());
            // Markers are replaced only where the clip plays the file that they were set for, and
            // each clip gets its own clone instead of sharing one list.
            if (markers && sharesMarkers && !clip->GetContent()->IsInfinite()) clip->ReplaceMarkers(markers->Clone());
            // The group's own index goes in here, not clipIndex. This is what tells apart two
            // child clips made from the same source clip.
            mMasterClip->PlayChannelGroup(clip, index);
            AddClip(childClip, trackIndex);
        }
    }

    /// The nested sequence's time zero lands at the position; what the master clip doesn't play is cut off.
    void AddNestedItems(const ISequenceRef& inNested, const Guid& inMediaType, const Guid& inInstance)
    {
        const TrackGroupRef tracks(inNested->GetTrackGroup(inMediaType));
        // The nested sequence may have tracks of a type that the master clip does not carry;
        // nothing is taken from those.
        if (!tracks || !mMasterClip->ContainsMedia(inMediaType)) return;
        TickTime contentStart, contentEnd;
        if (!mMasterClip->GetContentBoundaries(contentStart, contentEnd)) contentStart = kTime_Zero;
        // The two start out reversed, so that without any clip the test below ends the method.
        // Otherwise they close around all played parts: with content from zero, 2 to 5 s and 4 to
        // 9 s make 2 to 9 s, gaps included.
        TickTime start = kTime_Max, end = kTime_Zero;
        for (UInt32 index = 0; const ClipRef clip{mMasterClip->GetClip(inMediaType, index)}; ++index) {
            const auto [playedStart, playedEnd] = clip->GetPlayedContent();
            start = std::min(start, contentStart + playedStart);
            end = std::max(end, contentStart + playedEnd);
        }
        if (end <= start) return;

        for (const ClipTrackRef& track : tracks->GetClipTrackList()) {
            for (const ClipTrackItemRef& item : track->GetClipItems(start, end)) AddCopy(item, start, end, inInstance);
            for (const TransitionTrackItemRef& transition : track->GetTransitionItems(start, end)) {
                // A clip is trimmed at the edges, but a transition is taken whole or not at all.
                // With a stretch from 2 to 9 s, one from 8.5 to 9.5 s is left out.
                if (transition->GetStart() < start || transition->GetEnd() > end) continue;
                const TrackItemRef copy(transition->Clone());
                // Nested time is added to the position without taking off the start: at position
                // 10 s, a transition from 3 to 4 s lands at 13 to 14 s.
                copy->SetSpan(mPosition + transition->GetStart(), mPosition + transition->GetEnd());
                mBuilder.GetSelection()->AddItem(copy); // a link has none
            }
        }
    }

    /// Its edges may lie between two frames until it is added to a sequence: rounded one by one, cuts would gape.
    void AddCopy(const ClipTrackItemRef& inItem, const TickTime& inStart, const TickTime& inEnd, const Guid& inInstance)
    {
        const InertMessagePipe nobodyHears;
        const ClipTrackItemRef copy(inItem->Clone());
        // The clone must not hold on to transitions of the nested sequence. AddNestedItems puts
        // clones of those that fit into the selection by itself.
        copy->SetHeadTransition({});
        copy->SetTailTransition({});
        const ClipRef clip(copy->GetClip());
        clip->SetValue(kMasterClipTrackItemSelectionInstanceGuidPropertyKey, inInstance, /*inPersistent=*/true);
        const TickTime start = std::max(inStart, inItem->GetStart()), end = std::min(inEnd, inItem->GetEnd());
        // An item from 0 to 6 s in a stretch from 2 to 5 s has its in point moved up by 2 s and
        // its out point back by 1 s. At position 10 s the copy then spans 12 to 15 s.
        if (start > inItem->GetStart()) clip->SetInPointInternal(clip->GetInPoint() + (start - inItem->GetStart()));
        if (end < inItem->GetEnd()) clip->SetOutPointInternal(clip->GetOutPoint() - (inItem->GetEnd() - end));
        copy->SetSpan(mPosition + start, mPosition + end);
        mBuilder.AddItem(copy);
        mEnd = std::max(mEnd, copy->GetEnd());
    }

    // Only referred to, so the builder must outlive the placer. It gathers the items of several
    // placers in turn.
    SelectionBuilder& mBuilder;
    MasterClipRef mMasterClip;
    IMasterClip::ClipChannelGroups mChannelGroups;
    // Asked for its frame rates only; nothing is added to it here.
    ISequenceRef mSequence;
    // Stays fixed while mEnd moves on, so each clip of the master clip is placed from the same
    // point.
    TickTime mPosition;
    TickTime mEnd;
    TickTime mSourceOffset = kTime_Invalid; // until the first clip is added
    IContentRef mFilm;                      // the first that is placed: the points are set for that
    bool mDetaches;
};

bool PlaysSequence(const IMasterClipRef& inMasterClip, const ISequenceRef& inSequence)
{
    // An empty master clip, or one that plays no sequence, gives false and so stays in the list
    // that is being filtered.
    const ISequenceRef nested = inMasterClip ? MasterClipUtils::GetSequence(inMasterClip) : ISequenceRef();
    std::set<ISequenceRef> visited;
    return nested && nested->ContainsSequence(inSequence, visited);
}

}

ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory, bool inDetachFromMasterClip,
                                       Mode inMode)
{
    // Both media are taken from time zero on; everything else is passed through.
    return CreateSelection(inMasterClip, inFrameRate, inSourceFactory, kTime_Zero, /*inTakeVideo=*/true,
                           /*inTakeAudio=*/true, inDetachFromMasterClip, inMode);
}

ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory, const TickTime& inPosition,
                                       bool inTakeVideo, bool inTakeAudio, bool inDetachFromMasterClip, Mode inMode)
{
    SelectionBuilder builder(inFrameRate, inSourceFactory);
    // No sequence is known here, so usable lengths are judged by the finest frame rates, and audio
    // falls back on the rate of its first clip.
    MasterClipPlacer(builder, inMasterClip, inPosition, {}, inDetachFromMasterClip)
        .Place(inTakeVideo, inTakeAudio, inMode);
    return builder.GetSelection();
}

ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory,
                                       const TrackIndices& inVideoTrackIndices, const TrackIndices& inAudioTrackIndices,
                                       const ISequenceRef& inSequence, bool inDetachFromMasterClip, Mode)
{
    SelectionBuilder builder(inFrameRate, inSourceFactory);
    // PlaceOnTracks does not open up nested sequences: a master clip that plays one is placed as
    // clips, whatever the mode.
    MasterClipPlacer(builder, inMasterClip, kTime_Zero, inSequence, inDetachFromMasterClip)
        .PlaceOnTracks(inVideoTrackIndices, inAudioTrackIndices);
    return builder.GetSelection();
}

ITrackItemSelectionRef CreateSelection(const std::vector<MasterClipSelectionStruct>& inMasterClips,
                                       FrameRate inFrameRate, const ISourceFactoryRef& inSourceFactory,
                                       bool inTakeVideo, bool inTakeAudio, const ISequenceRef& inSequence,
                                       bool inDetachFromMasterClip)
{
    std::vector<MasterClipSelectionStruct> entries = inMasterClips;
    // Master clips that play the target sequence are taken out first, since placed there they
    // would make it contain itself.
    if (inSequence)
        std::erase_if(entries, [&](const auto& entry) { return PlaysSequence(entry.mMasterClip, inSequence); });
    // If the filter has removed everything, the whole list is used after all, so the result is not
    // empty for that reason alone.
    if (entries.empty()) entries = inMasterClips;

    SelectionBuilder builder(inFrameRate, inSourceFactory);
    TickTime position = kTime_Zero;
    for (const auto& [masterClip, mode] : entries) {
        QELCORE_ASSERT(masterClip != NULL, "A list of master clips has an empty entry; it is passed over.");
        // Needed besides the assertion, because the placer requires a master clip. The position
        // stays where it was.
        if (!masterClip) continue;
        // A new placer for each entry: film, source offset and channel groups belong to one master
        // clip and must not carry over to the next.
        MasterClipPlacer placer(builder, masterClip, position, inSequence, inDetachFromMasterClip);
        // The next master clip has to start on a frame and not before this one's end. At 25 frames
        // per second an end at 1.01 s puts it at 1.04 s. An entry that yields no items leaves the
        // position on its frame.
        position = SnapTimeOutwardToFrame(placer.Place(inTakeVideo, inTakeAudio, mode), inFrameRate);
    }
    return builder.GetSelection();
}

ITrackItemSelectionRef CreateSelection(const std::vector<IMasterClipRef>& inMasterClips, FrameRate inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory, bool inTakeVideo, bool inTakeAudio,
                                       const ISequenceRef& inSequence, bool inDetachFromMasterClip)
{
    std::vector<MasterClipSelectionStruct> entries;
    // Only the master clip is given; the mode keeps the default of the struct.
    for (const IMasterClipRef& masterClip : inMasterClips) entries.push_back({masterClip});
    return CreateSelection(entries, inFrameRate, inSourceFactory, inTakeVideo, inTakeAudio, inSequence,
                           inDetachFromMasterClip);
}

}
