/*
 * Builds selections from child clips, from a source range of existing items, or from loose items
 * that are to be linked. The overloads check their input and pass it on to a few shared helpers,
 * which place the items through a SelectionBuilder and hand out its selection. For video with
 * audio, the offsets are turned into positions so that the earliest clip starts at or just after
 * zero. The linking functions work on the items they are given, not on copies, so track indices
 * change on the caller's items too.
 */
#include "SelectionBuilder.h"
#include <CV/Clip/IChildClip.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Clip/Clip.h>
#include <Sequence/Query/EditingItems.h>
#include <Utils/FrameTimes.h>
#include <algorithm>
#include <qelcore/Debug.h>

// Selections of child clips, of a range of an item's clip, and of items that are to be linked.
namespace CV::TrackItemSelectionFactory {

namespace {

using ChildClips = std::vector<IChildClipRef>;

void RequireVideo(const IChildClipRef& inVideoChildClip)
{
    // An empty reference passes, since video is optional; callers that need some clip test for
    // that themselves.
    QELCORE_REQUIRE(inVideoChildClip == NULL || inVideoChildClip->GetClip()->GetMediaType() == kMediaType_Video);
}

void RequireVideoOrAudio(const IChildClipRef& inVideoChildClip, const ChildClips& inAudioChildClips)
{
    // At least one clip must be there, because SelectChildClips takes the front of the audio list
    // when there is no video. The media type is tested on the first audio clip.
    QELCORE_REQUIRE(inVideoChildClip != NULL || inAudioChildClips.size());
    RequireVideo(inVideoChildClip);
    QELCORE_REQUIRE(inAudioChildClips.size() == 0 ||
                    inAudioChildClips[0]->GetClip()->GetMediaType() == kMediaType_Audio);
}

/// Each audio clip gets a track of its own, and is later than the video by its offset. Whatever comes first is not
/// delayed, but for the rest of a frame: video starts on one, and sound between two of them keeps its sync.
ITrackItemSelectionRef SelectChildClips(const IChildClipRef& inVideo, const ChildClips& inAudio,
                                        const std::vector<TickTime>& inAudioOffsets,
                                        const ISourceFactoryRef& inSourceFactory, const FrameRate& inFrameRate)
{
    // The video decides if there is one, otherwise the first audio clip. Its frame rate is used
    // when the caller passes the zero rate.
    const IChildClipRef& first = inVideo ? inVideo : inAudio.front();
    const bool isRateGiven = inFrameRate != qelmediatypes::kFrameRate_Zero;
    SelectionBuilder builder(isRateGiven ? inFrameRate : first->GetClip()->GetFrameRate(), inSourceFactory);

    // Video counts as offset zero, so audio that starts later does not move it. Without video the
    // search starts at the largest time, and the smallest audio offset wins.
    TickTime earliest = inVideo ? kTime_Zero : kTime_Max;
    for (const TickTime& offset : inAudioOffsets) earliest = std::min(earliest, offset);
    // With video and offsets of -2 s and 1 s, the origin is 2 s: video goes to 2 s, audio to 0 s
    // and 3 s. At 25 frames a second, an offset of -50 ms gives an origin of 80 ms, so video is on
    // a frame and audio starts at 30 ms. With audio alone, offsets of 3 s and 5 s give 0 s and 2
    // s, with no snapping.
    const TickTime origin = inVideo ? SnapTimeOutwardToFrame(-earliest, builder.GetFrameRate()) : -earliest;
    const bool hasVideo = inVideo && builder.AddChildClipItemToSelection(inVideo, {.mPosition = origin}) > kTime_Zero;
    for (UInt32 index = 0; index < inAudio.size(); ++index) {
        // Offsets and clips are matched by index, so the offset list must be at least as long as
        // the clip list.
        builder.AddChildClipItemToSelection(inAudio[index],
                                            {.mPosition = origin + inAudioOffsets[index], .mTrackIndex = index});
    }
    // Items are linked only if the video was really added, with a duration above zero. Audio clips
    // alone stay unlinked.
    if (hasVideo) builder.LinkItems();
    return builder.GetSelection();
}

void AddTrackItemFromSrcInAndOutPoint(SelectionBuilder& ioBuilder, const ITrackItemRef& inTrackItem,
                                      const ISourceFactoryRef& inSourceFactory, const TickTime& inSourceIn,
                                      const TickTime& inSourceOut)
{
    const IClipTrackItemRef source(inTrackItem);
    // An empty reference or an item that is not a clip adds nothing, which lets callers pass {}
    // for a side they do not have.
    if (!source) return;
    const FrameRate& frameRate = ioBuilder.GetFrameRate();
    // The new item gets a copy of the child clip, and the in and out points are set through that
    // copy.
    const IChildClipRef childClip = source->GetChildClip()->CreateCopySharingContent();
    const TrackItemRef item(TrackItemFactory::CreateClipTrackItem(childClip, frameRate, inSourceFactory, 0));
    if (!item) return;
    const ClipRef clip(childClip->GetClip());
    clip->SetInPointInternal(inSourceIn.AlignToFrame(frameRate));
    clip->SetOutPointInternal(inSourceOut.AlignToFrame(frameRate));
    // Tested after both points are aligned: a range whose ends fall on the same frame has no
    // duration left and adds nothing.
    if (clip->GetDuration() <= kTime_Zero) return;
    // The item was created before the points were set, so its span has to be brought in line with
    // the trimmed clip. It starts at zero.
    item->SetSpan(kTime_Zero, clip->GetDuration());
    ioBuilder.AddItem(item);
}

void AddOnTracks(SelectionBuilder& ioBuilder, const TrackItemList& inItems, const std::vector<SInt32>& inTrackIndices)
{
    for (std::size_t index = 0; index < inItems.size(); ++index) {
        const ClipTrackItemRef clipTrackItemImpl(inItems[index]);
        QELCORE_ASSERT(clipTrackItemImpl != NULL, "Only clips can be linked.");
        // The index list may be shorter than the item list. With 3 items and 1 index, the first
        // item is moved and the other two keep their tracks.
        if (index < inTrackIndices.size()) clipTrackItemImpl->SetTrackIndex(static_cast<UInt32>(inTrackIndices[index]));
        ioBuilder.AddItem(inItems[index]);
    }
}

}

ITrackItemSelectionRef CreateSelection() { return TrackItemSelection::Create(); }

ITrackItemSelectionRef CreateSelection(const TrackItemList& inItems) { return MakeSelection(inItems); }

ITrackItemSelectionRef CreateSelection(const IChildClipRef& inChildClip, const ISourceFactoryRef& inSourceFactory)
{
    QELCORE_REQUIRE(inChildClip != NULL);
    QELCORE_REQUIRE(inChildClip->GetClip() != NULL);
    // Without a rate from the caller, the clip's own frame rate is used.
    return CreateSelection(inChildClip, inChildClip->GetClip()->GetFrameRate(), inSourceFactory);
}

ITrackItemSelectionRef CreateSelection(const IChildClipRef& inChildClip, const FrameRate& inFrameRate,
                                       const ISourceFactoryRef& inSourceFactory)
{
    QELCORE_REQUIRE(inChildClip != NULL);
    QELCORE_REQUIRE(inChildClip->GetClip() != NULL);
    SelectionBuilder builder(inFrameRate, inSourceFactory);
    builder.AddChildClipItemToSelection(inChildClip, {});
    return builder.GetSelection();
}

ITrackItemSelectionRef CreateSelection(const IChildClipRef& inVideoChildClip, const IChildClipRef& inAudioChildClip,
                                       const ISourceFactoryRef& inSourceFactory, const TickTime& inAudioOffset,
                                       const FrameRate& inFrameRate)
{
    QELCORE_REQUIRE(inVideoChildClip != NULL || inAudioChildClip != NULL);
    RequireVideo(inVideoChildClip);
    QELCORE_REQUIRE(inAudioChildClip == NULL || inAudioChildClip->GetClip()->GetMediaType() == kMediaType_Audio);
    // With no audio clip there is nothing to offset, so inAudioOffset is ignored. With audio alone
    // it cancels out: an offset of 5 s gives an origin of -5 s, and the clip lands at zero.
    if (!inAudioChildClip) return SelectChildClips(inVideoChildClip, {}, {}, inSourceFactory, inFrameRate);
    return SelectChildClips(inVideoChildClip, {inAudioChildClip}, {inAudioOffset}, inSourceFactory, inFrameRate);
}

ITrackItemSelectionRef CreateSelection(const IChildClipRef& inVideoChildClip, ChildClips& inAudioChildClips,
                                       const ISourceFactoryRef& inSourceFactory, const TickTime& inAudioOffset,
                                       const FrameRate& inFrameRate)
{
    // One offset serves all audio clips. The vector has to be a named variable, as the overload
    // called below takes it by non-const reference.
    std::vector<TickTime> offsets(inAudioChildClips.size(), inAudioOffset);
    const ITrackItemSelectionRef selection =
        CreateSelection(inVideoChildClip, inAudioChildClips, inSourceFactory, offsets, inFrameRate);
    if (inVideoChildClip && !inAudioChildClips.empty()) {
        const ITrackItemGroupRef items(selection);
        // Audio clip number n goes on track n, so with 3 clips the last is looked for on track 2.
        // The asserts report a video or a last audio clip that did not make it into the selection.
        const auto lastTrack = static_cast<UInt32>(inAudioChildClips.size() - 1);
        if (!items->ContainsMediaType(kMediaType_Video)) {
            QELCORE_ASSERT(false, "AddChildClipItemToSelection returned zero video duration");
        }
        if (!items->ContainsTrack(lastTrack, kMediaType_Audio)) {
            QELCORE_ASSERT(false, "AddChildClipItemToSelection returned zero audio duration");
        }
    }
    return selection;
}

ITrackItemSelectionRef CreateSelection(const IChildClipRef& inVideoChildClip, ChildClips& inAudioChildClips,
                                       const ISourceFactoryRef& inSourceFactory, std::vector<TickTime>& ioAudioOffsets,
                                       const FrameRate& inFrameRate)
{
    RequireVideoOrAudio(inVideoChildClip, inAudioChildClips);
    // Changes the caller's vector: offsets beyond the number of clips are cut off, and missing
    // ones are filled with default values, so that each clip has one.
    ioAudioOffsets.resize(inAudioChildClips.size());
    return SelectChildClips(inVideoChildClip, inAudioChildClips, ioAudioOffsets, inSourceFactory, inFrameRate);
}

ITrackItemSelectionRef CreateSelectionFromSrcInAndOutPoint(const ITrackItemRef& inTrackItem,
                                                           const FrameRate& inFrameRate,
                                                           const ISourceFactoryRef& inSourceFactory, bool, bool,
                                                           const TickTime& inSourceIn, const TickTime& inSourceOut)
{
    // The two unnamed flags have no effect. The empty audio item adds nothing, so the result holds
    // one item at most.
    return CreateSelectionFromSrcInAndOutPoint(inTrackItem, {}, inFrameRate, inSourceFactory, inSourceIn, inSourceOut);
}

ITrackItemSelectionRef CreateSelectionFromSrcInAndOutPoint(const ITrackItemRef& inVideoTrackItem,
                                                           const ITrackItemRef& inAudioTrackItem,
                                                           const FrameRate& inFrameRate,
                                                           const ISourceFactoryRef& inSourceFactory,
                                                           const TickTime& inSourceIn, const TickTime& inSourceOut)
{
    SelectionBuilder builder(inFrameRate, inSourceFactory);
    // Both items are cut to the same source range and start at zero, so they lie in step before
    // they are linked.
    AddTrackItemFromSrcInAndOutPoint(builder, inVideoTrackItem, inSourceFactory, inSourceIn, inSourceOut);
    AddTrackItemFromSrcInAndOutPoint(builder, inAudioTrackItem, inSourceFactory, inSourceIn, inSourceOut);
    builder.LinkItems();
    return builder.GetSelection();
}

ITrackItemSelectionRef CreateLinkedSelection(const ITrackItemSelectionRef& inSelection)
{
    const TrackItemSelectionRef source = TrackItemSelection::Require(inSelection);
    // Falls back to 0 for a media type the selection does not hold, so that the minimum is not
    // asked for where there is none.
    const auto getLowestTrack = [&](const Guid& inMediaType) {
        return source->ContainsMediaType(inMediaType) ? source->GetMinTrackIndex(inMediaType) : 0;
    };
    const UInt32 lowestVideoTrack = getLowestTrack(kMediaType_Video);
    const UInt32 lowestAudioTrack = getLowestTrack(kMediaType_Audio);

    TrackItemList items;
    source->GetItems(items);
    std::vector<SInt32> trackIndices;
    for (const ITrackItemRef& item : items) {
        const UInt32 lowestTrack = item->GetMediaType() == kMediaType_Video ? lowestVideoTrack : lowestAudioTrack;
        // Moves each kind down to start at track 0 while keeping the gaps. Video on tracks 2 and 4
        // becomes 0 and 2, and audio on track 1 becomes 0. The list runs parallel to items.
        trackIndices.push_back(static_cast<SInt32>(item->GetTrackIndex() - lowestTrack));
    }
    const ITrackItemSelectionRef linked = CreateLinkedSelection(items, {}, trackIndices, {});
    // The source shares its items with the new selection, so their track indices have just changed
    // under it and it must be sorted again.
    source->Sort();
    return linked;
}

ITrackItemSelectionRef CreateLinkedSelection(const TrackItemList& inItems, const TrackItemList& inMoreItems,
                                             const std::vector<SInt32>& inTrackIndices,
                                             const std::vector<SInt32>& inMoreTrackIndices)
{
    // Both lists are checked before anything is changed, because AddOnTracks sets track indices on
    // the items themselves and these must not be on a track yet.
    for (const TrackItemList& items : {inItems, inMoreItems})
        for (const ITrackItemRef& item : items) QELCORE_REQUIRE(!TrackItemRef(item)->IsOnTrack());
    // The items are ready-made, so the builder needs neither a frame rate nor a source factory.
    SelectionBuilder builder(qelmediatypes::kFrameRate_Zero, {});
    AddOnTracks(builder, inItems, inTrackIndices);
    AddOnTracks(builder, inMoreItems, inMoreTrackIndices);
    builder.LinkItems();
    return builder.GetSelection();
}

}
