/*
 * Decides whether items can be added or moved to a place, and shows where they would land. A move
 * picks its items, rounds its offset and then goes through the query for additions, so both obey
 * the same limits. That query checks the selection, circular use, length and tracks in this order
 * and stops at the first failure. The feedback group is built last and only on request, from the
 * offset and the track maps found on the way.
 */
#include "EditingItems.h"
#include <CV/Clip/IClip.h>
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/IMediaInfo.h>
#include <Sequence/Action/SequenceSteps.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/TrackItemGroup/FeedbackGroup.h>
#include <algorithm>

// Where items land that are added or moved.
namespace CV {

constexpr TickTime kMaxSequenceDuration(24.0 * 60 * 60);

// Sound goes along with pictures.
static const Guid& GetAlignedMediaType(const TrackItemGroup& inItems, const Guid& inAlignToMediaType)
{
    // The result can refer to the caller's argument, which must therefore live as long as the
    // result is used.
    return inItems.ContainsMediaType(kMediaType_Video) ? kMediaType_Video : inAlignToMediaType;
}

TickTime Sequence::AlignOffsetForMove(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                      const Guid& inAlignToMediaType) const
{
    const TrackItemSelectionRef selection = RequireItems(inSelection);
    const Guid& mediaType = GetAlignedMediaType(*selection.Get(), inAlignToMediaType);
    // Measuring from the head item keeps the whole selection from going before zero, as no other
    // item starts earlier.
    return AlignWholeOffset(*this, selection->GetHeadItem()->GetStart(), inHorizontalOffset, mediaType);
}

TickTime Sequence::AlignOffsetForAddition(const ITrackItemSelectionRef& inSelection, const TickTime& inHorizontalOffset,
                                          const Guid& inAlignToMediaType) const
{
    const TrackItemSelectionRef selection = RequireItems(inSelection);
    const Guid& mediaType = GetAlignedMediaType(*selection.Get(), inAlignToMediaType);
    // The target is held at zero before rounding, and the start is rounded as well, so the
    // difference is a number of whole frames. With frames of 10 ticks, a start at 13 and an offset
    // of 9 give 20 - 10 = 10, and the items land at 23.
    const TickTime start = selection->GetStart(), target = std::max(start + inHorizontalOffset, kTime_Zero);
    return AlignTimeToNearestFrame(target, mediaType) - AlignTimeToNearestFrame(start, mediaType);
}

// Whether one of the clips plays the sequence: nested at any depth, or through media that was made from it.
static bool PlaysSequence(const TrackItemGroup& inItems, const ISequenceRef& inSequence)
{
    // Shared by all clips of the loop, so that nested sequences need not be searched again for
    // each clip that uses them.
    std::set<ISequenceRef> searchedSequences;
    std::set<IMediaRef> askedMedia;
    for (const TrackItemRef& item : inItems.GetTrackItems()) {
        if (item->GetType() != kTrackItemType_Clip) continue;
        const IContentRef content = static_cast<const ClipTrackItem*>(item.Get())->GetClip()->GetContent();
        if (content->GetContentType() == kContentType_Sequence) {
            const ISequenceRef nested = ISequenceContentRef(content)->GetSequence();
            if (nested && nested->ContainsSequence(inSequence, searchedSequences)) return true;
        } else if (content->GetContentType() == kContentType_Media) {
            const IMediaRef media = IMediaContentRef(content)->GetMedia();
            // A medium that was asked before is skipped: its answer was no, or the function would
            // have returned.
            if (!media || !askedMedia.insert(media).second) continue;
            const ICircularDependencyOwnerRef owner(media->GetMediaInfo());
            if (owner && owner->DependsOnSequence(inSequence->GetGUID())) return true;
        }
    }
    return false;
}

namespace {
// The items of one media type, and the tracks that they go to.
struct Landing {
    Guid mMediaType;
    SInt32 mVerticalOffset;
    TrackIndexMap mIndexMap = {};
};
}

static SequenceResult FindTracks(const SequenceRef& inSequence, const TrackItemSelectionRef& inSelection,
                                 const TickTime& inPush, Landing& ioLanding)
{
    // The index map stays empty here, which is harmless because no item will be looked up in it.
    if (!inSelection->ContainsMediaType(ioLanding.mMediaType)) return kSequenceResult_Ok;
    const TrackGroupRef trackGroup(inSequence->GetTrackGroup(ioLanding.mMediaType));
    if (ioLanding.mMediaType == kMediaType_Video)
        QELCORE_ASSERT(trackGroup != NULL, "This sequence has no video track group?!");
    else QELCORE_ASSERT(trackGroup != NULL, "This sequence has no audio track group?!");
    if (!trackGroup) return kSequenceResult_TracksMissing;
    // The push is zero unless the items are inserted. A group that ends at 23 hours cannot take an
    // insert of 2 hours, wherever it starts.
    if (trackGroup->GetEnd() + inPush > kMaxSequenceDuration) return kSequenceResult_TooLong;

    ioLanding.mIndexMap = ChooseTracks(inSequence, inSelection, ioLanding.mMediaType, ioLanding.mVerticalOffset);
    return kSequenceResult_Ok;
}

// How far an insert can push what lies behind its start.
static TickTime GetRoomToInsert(const Sequence& inSequence, const TickTime& inStart)
{
    TickTime end;
    for (const auto& [mediaType, group] : inSequence.GetTrackGroups())
        for (const ClipTrackRef& track : GetUnlockedTracks(*group.Get()))
            if (track->IsSyncLocked() && track->GetEnd() > inStart) end = std::max(end, track->GetEnd());
    return kTrackTime_Max - end;
}

SequenceResult SequenceEditor::QueryAddItems(const ITrackItemSelectionRef& inSelection,
                                             const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset,
                                             SInt32 inAudioVerticalOffset, bool inInsert, SInt32,
                                             const Guid& inAlignToMediaType, bool inCheckCircularDependencies, bool*,
                                             ITrackItemGroupRef* outFeedbackGroup)
{
    const TrackItemSelectionRef selection = TrackItemSelection::Require(inSelection);
    // Must come before the alignment, which requires at least one item.
    if (selection->GetItemCount() == 0) return kSequenceResult_InvalidSelection;
    const TickTime offset = mSequence.AlignOffsetForAddition(inSelection, inHorizontalOffset, inAlignToMediaType);
    if (inCheckCircularDependencies && PlaysSequence(*selection.Get(), &mSequence))
        return kSequenceResult_CircularDependency;

    const TickTime start = selection->GetStart(), end = selection->GetEnd();
    // An insert makes room for the full span of the selection, gaps included. Items at 10..14 that
    // move by 20 land at 30..34 and push by 4.
    const TickTime push = inInsert ? end - start : kTime_Zero;
    // Two limits apply: the items must end within the longest duration, and what an insert pushes
    // must stay within the time of a track.
    if (end + offset > kMaxSequenceDuration ||
        GetRoomToInsert(mSequence, start + offset) < AlignRippleOffset(mSequence, push))
        return kSequenceResult_TooLong;
    Landing video{kMediaType_Video, inVideoVerticalOffset}, audio{kMediaType_Audio, inAudioVerticalOffset};
    // Both landings have to succeed before feedback is built, as the loop below reads their maps.
    for (Landing* const landing : {&video, &audio}) {
        const SequenceResult result = FindTracks(&mSequence, selection, push, *landing);
        if (result != kSequenceResult_Ok) return result;
    }
    if (!outFeedbackGroup) return kSequenceResult_Ok;

    const FeedbackGroupRef feedback = FeedbackGroup::Create();
    for (const TrackItemRef& item : selection->GetTrackItems()) {
        // Whatever is not video is looked up in the audio map.
        const TrackIndexMap& indexMap = (item->GetMediaType() == kMediaType_Video ? video : audio).mIndexMap;
        const auto destination = indexMap.find(TrackItemInfo(item));
        QELCORE_ASSERT(destination != indexMap.end(), "The track group found no track for a selected item.");
        if (destination == indexMap.end()) return kSequenceResult_TracksMissing;
        // Every item gets the same offset in time, so their distances stay; the track comes from
        // the map.
        feedback->Show(item, item->GetStart() + offset, item->GetEnd() + offset)->SetTrackIndex(destination->second);
    }
    // The caller's group is handed over only here, so a query that fails before this leaves it
    // alone.
    feedback->Answer(offset, *outFeedbackGroup);
    return kSequenceResult_Ok;
}

SequenceResult SequenceEditor::QueryMoveItems(const ITrackItemSelectionRef& inSelection,
                                              const TickTime& inHorizontalOffset, SInt32 inVideoVerticalOffset,
                                              SInt32 inAudioVerticalOffset, bool inInsert, SInt32,
                                              const Guid& inAlignToMediaType, bool inCheckCircularDependencies, bool*,
                                              ITrackItemGroupRef* outFeedbackGroup)
{
    // Unlike an addition, a move leaves out items on locked tracks or outside this sequence. If
    // none remain, the selection is invalid.
    const TrackItemSelectionRef items = CopyItemsToMove(mSequence, inSelection);
    if (items->GetItemCount() == 0) return kSequenceResult_InvalidSelection;
    // An addition leaves an offset of whole frames as it is.
    const TickTime offset = mSequence.AlignOffsetForMove(items, inHorizontalOffset, inAlignToMediaType);
    // Passes the filtered items on, not the caller's selection, so that checks and feedback cover
    // just what would move, including the transitions that go along.
    return QueryAddItems(items, offset, inVideoVerticalOffset, inAudioVerticalOffset, inInsert, {}, inAlignToMediaType,
                         inCheckCircularDependencies, nullptr, outFeedbackGroup);
}

}
