/*
 * Makes cut lists whose IDs are hashes of what the video tracks show, and compares what a sequence
 * keeps with results worked out anew. The factory passes each update to MakeCutlist, which copies
 * the current segments outside the range and looks at the tracks for the part inside it.
 * CheckKeptResults calls the same function with no current list, so a kept list that missed a
 * change ends up with another ID. For sound it compares kept preview IDs with forced hashes, and
 * DescribeResults writes the kept results as text.
 */
#include "KeptResults.h"
#include "EditChecks.h"
#include <CV/Content/IContent.h>
#include <CV/Marker/IMarkers.h>
#include <CV/Video/IVideoSegments.h>
#include <Sequence/Audio/AudioTrackImpl.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <Sequence/Track/TransitionTrackItem.h>
#include <UlvoFoundation/Hash.h>
#include <Zephyrbase/TimeTransform.h>
#include <set>
#include <sstream>

namespace TestEditing {
namespace {

using Segments = std::vector<ZB::RenderableSegment>;

// The object must offer IRenderableCutlistProvider and yield a list, because the ID is read
// straight from the answer.
Guid GetCutlistID(const UlvoUnknownRef& inProvider)
{
    ZB::IRenderableCutlistRef cutlist;
    ZB::IRenderableCutlistProviderRef(inProvider)->GetRenderableCutlist(cutlist, /*inCreate=*/true);
    return cutlist->GetID();
}

// Hashes the raw bytes of each value in argument order, so it suits only plain values. A string
// would add its pointer instead of its text, which is why AddLayers mixes mDetails in through
// data() and size().
template <class... Values> void MixIn(Ulvo::MixHash& ioHash, const Values&... inValues)
{
    (ioHash.MixIn(&inValues, sizeof(inValues)), ...);
}

/// One clip or transition of a video track.
struct Layer {
    // The start belongs to the layer and the end does not, as Look tests them.
    TickTime mStart, mEnd;
    Guid mPicture;
};

void AddLayers(const ClipTrack& inTrack, std::vector<Layer>& ioLayers)
{
    // A muted track adds no layers, so muting changes the hash just as emptying the track would.
    if (inTrack.IsMuted()) return;
    for (const ClipTrackItemRef& item : inTrack.GetClipItems()) {
        const ItemState clip = ReadClip(item);
        Ulvo::MixHash hash;
        // The difference ties the picture to the timeline but not to the clip's edges. At normal
        // speed, in point 4 and start 10 give -6. Trimming the head by 2 gives 6 - 12, still -6,
        // so the rest keeps its ID, while moving the clip by 2 gives 4 - 12 = -8 and a new one.
        MixIn(hash, item->GetClip()->GetID(), clip.mInPoint - clip.mStart, clip.mSpeed, clip.mPlaysBackwards);
        hash.MixIn(clip.mDetails.data(), static_cast<UInt32>(clip.mDetails.size()));
        const IContentRef content = item->GetClip()->GetContent();
        // Only a nested sequence passes this test. Its own cut list ID goes into the hash, so a
        // change inside it also changes the outer picture.
        if (const IVideoSegmentsRef format(content); ISequenceContentRef(content))
            MixIn(hash, GetCutlistID(content), format->GetFrameRect(), format->GetFieldType());
        ioLayers.push_back({clip.mStart, clip.mEnd, hash.AsGuid()});
    }
    for (const TransitionTrackItemRef& item : inTrack.GetTransitionItems()) {
        Ulvo::MixHash hash;
        // Unlike a clip, a transition mixes in its absolute edges, so moving one edge changes the
        // ID over its whole length.
        MixIn(hash, item->GetStart(), item->GetEnd(), item->GetAlignmentInternal());
        ioLayers.push_back({item->GetStart(), item->GetEnd(), hash.AsGuid()});
    }
}

/// All segments of a video track or track group as it is now.
Segments Look(const UlvoUnknownRef& inProvider)
{
    std::vector<Layer> layers;
    const TrackGroupRef group(inProvider);
    for (const ClipTrackRef& track : group ? group->GetClipTrackList() : std::vector{ClipTrackRef(inProvider)})
        AddLayers(*track.Get(), layers);
    // The set sorts the edges and drops duplicates, and kTime_Max makes the last segment reach the
    // end of time.
    std::set<TickTime> edges{kTime_Max};
    for (const Layer& layer : layers) edges.insert({layer.mStart, layer.mEnd});

    Segments segments;
    TickTime start = kTime_Zero;
    // A single clip from 5 to 10 gives the segments 0-5, 5-10 and 10-max. An edge at zero yields
    // an empty first segment, which Append drops.
    for (const TickTime& end : edges) {
        Ulvo::MixHash hash;
        // Layers are mixed in the order they were added, so stacking order counts. Gaps mix in
        // nothing and therefore share one ID.
        for (const Layer& layer : layers)
            if (layer.mStart <= start && start < layer.mEnd) MixIn(hash, layer.mPicture);
        segments.push_back({{std::exchange(start, end), end, {}, hash.AsGuid()}, {}});
    }
    return segments;
}

/// Appends what lies in the range. Neighbours with one picture become one, so that equal pictures give equal lists.
void Append(const Segments& inSegments, const ChangedTimes& inRange, Segments& ioSegments)
{
    for (ZB::RenderableSegment segment : inSegments) {
        segment.mStart = std::max(segment.mStart, inRange.mStart);
        segment.mEnd = std::min(segment.mEnd, inRange.mEnd);
        if (segment.mStart >= segment.mEnd) continue;
        // Only the IDs are compared, not the times, so calls must append adjoining ranges in
        // ascending order. If 0-100 has one picture and 40-60 is looked at again without change,
        // the pieces 0-40, 40-60 and 60-100 become 0-100 again.
        if (!ioSegments.empty() && ioSegments.back().mID == segment.mID) ioSegments.back().mEnd = segment.mEnd;
        else ioSegments.push_back(segment);
    }
}

ZB::IRenderableCutlistRef MakeCutlist(const UlvoUnknownRef& inProvider, const ChangedTimes& inRange,
                                      const ZB::IRenderableCutlistRef& inCurrent)
{
    Segments current, segments;
    // The number of segments read so far is the next index. A null current list leaves the vector
    // empty, and the result then covers just the range.
    for (ZB::CutlistSegment segment; inCurrent && inCurrent->GetSegment(static_cast<UInt32>(current.size()), segment);)
        current.push_back({segment, {}});
    Append(current, {kTime_Min, inRange.mStart}, segments);
    Append(Look(inProvider), inRange, segments);
    Append(current, {inRange.mEnd, kTime_Max}, segments);
    Ulvo::MixHash hash;
    // The segments adjoin, so an end also gives the next start. This must run before the segments
    // are moved away below.
    for (const ZB::RenderableSegment& segment : segments) MixIn(hash, segment.mEnd, segment.mID);
    return ZB::CreateRenderableCutlist(hash.AsGuid(), std::move(segments));
}

class CutlistFactory : public ZB::IRenderableCutlistFactory {
    ULVO_OBJECT(CutlistFactory, ZB::IRenderableCutlistFactory)
public:
    Result UpdateCutlist(Unknown inProvider, const TickTime& inStart, const TickTime& inEnd,
                         ZB::IRenderableCutlistRef inCurrent, ZB::IRenderableCutlistRef& outCutlist) override
    {
        outCutlist = MakeCutlist(inProvider, {inStart, inEnd}, inCurrent);
        return kResult_Success;
    }
    // Lists come from UpdateCutlist alone, which also copes with a null current list.
    Result CreateCutlist(Unknown, ZB::IRenderableCutlistRef&) override { return Ulvo::kResult_Failure; }
};

struct Part {
    std::string mName;
    UlvoUnknownRef mObject;
};

/// The track group of the media type and its clip tracks.
std::vector<Part> GetParts(const Sequence& inSequence, const Guid& inMediaType)
{
    // Throws std::out_of_range if the sequence has no group of this media type.
    const TrackGroupRef group = inSequence.GetTrackGroups().at(inMediaType);
    std::vector<Part> parts{{"the group", UlvoUnknownRef(group)}};
    for (const ClipTrackRef& track : group->GetClipTrackList())
        parts.push_back({"track " + std::to_string(track->GetIndex()), UlvoUnknownRef(track)});
    return parts;
}

std::string GetPreviewID(const Part& inSound)
{
    return Ulvo::MakeStdString(IAudioRenderableRef(inSound.mObject)->GetPreviewID());
}

void DescribeClip(const ClipTrackItem& inItem, std::ostream& ioText)
{
    const IClipRef clip = inItem.GetClip();
    ioText << ToText(inItem) << " lasts until " << inItem.GetMaxEnd().GetTicks();
    ioText << ", ends with " << clip->GetTimeTransform()->TransformTime(inItem.GetDuration(), false).GetTicks();
    MarkerList markers;
    IMarkerOwnerRef(clip)->GetMarkers()->GetMarkersOfType(markers);
    for (const IMarkerRef& marker : markers) ioText << ", marker " << marker->GetStartTime().GetTicks();
    ioText << '\n';
}

}

// The destructor clears the factory, so only one instance should live at a time, and it must
// outlast the edits being checked.
ExactCutlists::ExactCutlists() { ZB::SetCutlistFactory(MakeObject<CutlistFactory>()); }

void CheckKeptResults(const SequenceRef& inSequence)
{
    for (const auto& [name, picture] : GetParts(*inSequence.Get(), kMediaType_Video))
        if (GetCutlistID(picture) != MakeCutlist(picture, kAllTimes, {})->GetID())
            throw Fault("The cut list of " + name + " is out of date.");

    // A forced hash renews all that is kept below it, so every ID is read first.
    const std::vector<Part> sounds = GetParts(*inSequence.Get(), kMediaType_Audio);
    std::vector<std::string> previewIDs;
    for (const Part& sound : sounds) previewIDs.push_back(GetPreviewID(sound));
    for (std::size_t index = 0; index < sounds.size(); ++index) {
        AudioHashAccumulator hash;
        IAudioRenderableRef(sounds[index].mObject)->AccumulateHash(hash, /*inForce=*/true);
        // Only the tail of the preview ID is compared with the new hash; whatever precedes it is
        // not checked.
        if (!previewIDs[index].ends_with(Ulvo::MakeStdString(AudioHashToString(hash.GetHash()))))
            throw Fault("The preview ID of the sound of " + sounds[index].mName + " is out of date.");
    }
}

std::string DescribeResults(const SequenceRef& inSequence)
{
    std::ostringstream text;
    // Times are written as ticks, so no rounding hides a small difference.
    text << "end " << inSequence->GetEnd().GetTicks() << '\n';
    for (const auto& [mediaType, group] : inSequence->GetTrackGroups())
        for (const ClipTrackRef& track : group->GetClipTrackList())
            for (const ClipTrackItemRef& item : track->GetClipItems()) DescribeClip(*item.Get(), text);
    for (const auto& [name, picture] : GetParts(*inSequence.Get(), kMediaType_Video))
        text << "picture of " << name << ' ' << Ulvo::MakeStdString(GetCutlistID(picture).AsString()) << '\n';

    const AudioTrackGroupRef mixer(inSequence->GetTrackGroup(kMediaType_Audio));
    for (const AudioTrackImplRef& track : mixer->GetAudioTracks()) {
        text << "sound of #" << track->GetTrackID() << ' ' << Ulvo::MakeStdString(track->GetPreviewID());
        text << " after " << track->GetPreroll() << '\n';
    }
    text << "sound " << Ulvo::MakeStdString(mixer->GetPreviewID()) << '\n';
    return text.str();
}

}
