/*
 * Makes track items for clips, transitions and feedback, and picks the video or the audio class by
 * media type. A clip item starts at zero and is as long as its clip. All ways to a transition item
 * lead through MakeTransitionItem, which checks the input and sets length and alignment; they
 * differ in what they add afterwards: a transition, offline data, a match name or nothing.
 */
#include <CV/Clip/IAudioClip.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <Sequence/Audio/AudioClipTrackItem.h>
#include <Sequence/Audio/AudioTransitionTrackItem.h>
#include <Sequence/Track/FeedbackTrackItem.h>
#include <Sequence/Track/VideoClipTrackItem.h>
#include <Sequence/Track/VideoTransitionTrackItem.h>
#include <algorithm>
#include <limits>

namespace CV::TrackItemFactory {

IClipTrackItemRef CreateClipTrackItem(const IChildClipRef& inChildClip, const FrameRate& inFrameRate,
                                      const ISourceFactoryRef& inSourceFactory, UInt32 inTrackIndex)
{
    QELCORE_REQUIRE(inChildClip != NULL);
    const IClipRef clip = inChildClip->GetClip();
    QELCORE_REQUIRE(clip != NULL);
    const Guid trackType = clip->GetMediaType();
    QELCORE_REQUIRE(trackType == kMediaType_Video || trackType == kMediaType_Audio);
    const TickTime duration = clip->GetDuration();
    // A clip without length gives a null reference and no failed check, so callers have to test
    // the result.
    if (duration <= kTime_Zero) return {};

    if (trackType == kMediaType_Video)
        return VideoClipTrackItem::Create(inChildClip, kTime_Zero, duration, inTrackIndex);
    return AudioClipTrackItem::Create(inChildClip, kTime_Zero, duration, inTrackIndex, inSourceFactory,
                                      IAudioClipRef(clip)->GetAudioChannelType());
}

// The share of the duration is hardly ever exact as a float. Where it can mean a frame, it does.
static TickTime GetAlignment(const TickTime& inDuration, float inShare)
{
    constexpr SInt64 kGrid = 2'116'800; // the frames of all usual rates last a multiple of so many ticks
    const TickTime product = inDuration * static_cast<double>(inShare);
    const TickTime nearest = TickTime::TicksToTime((product.GetTicks() + kGrid / 2) / kGrid * kGrid);
    const TickTime error = std::max(nearest - product, product - nearest);
    // A float has 24 binary digits, so a share of at most one is off by less than 2^-24, and the
    // shift takes that part of the duration. With 6,350,400,000 ticks and a third, the product is
    // about 63 ticks above 2,116,800,000, a multiple of the grid; up to 378 are allowed, so the
    // multiple is taken. Below 2^24 ticks only an exact hit counts.
    const TickTime possibleError = TickTime::TicksToTime(inDuration.GetTicks() >> std::numeric_limits<float>::digits);
    // Rounding up can pass the end when the duration is no multiple of the grid, hence the limit.
    return error <= possibleError ? std::min(nearest, inDuration) : product;
}

static TransitionTrackItemRef MakeTransitionItem(const Guid& inMediaType, const TickTime& inDuration, float inAlignment)
{
    QELCORE_REQUIRE((inMediaType == kMediaType_Video) || (inMediaType == kMediaType_Audio));
    QELCORE_REQUIRE(inDuration > qelmediatypes::kTime_Zero);
    // NaN fails this check too, since every comparison with it is false.
    QELCORE_REQUIRE(inAlignment >= 0.0);
    QELCORE_REQUIRE(inAlignment <= 1.0);
    TransitionTrackItemRef item;
    if (inMediaType == kMediaType_Video) item = MakeObject<VideoTransitionTrackItem>();
    else item = MakeObject<AudioTransitionTrackItem>();
    item->SetEnd(inDuration);
    item->SetAlignmentInternal(GetAlignment(inDuration, inAlignment));
    return item;
}

ITransitionTrackItemRef CreateTransitionTrackItem(const ITransitionRef& inTransition, const TickTime& inDuration,
                                                  float inAlignment)
{
    QELCORE_REQUIRE(inTransition != NULL);
    // The class ID is passed on as the media type, so it has to be that of video or audio.
    const TransitionTrackItemRef item = MakeTransitionItem(inTransition->GetClassID(), inDuration, inAlignment);
    item->SetTransition(inTransition);
    const VideoTransitionTrackItemRef videoItem(item);
    const IVideoTransitionRef videoEffect(inTransition);
    // Both references are null for other kinds, so private data is handed over only from a video
    // transition to a video item.
    if (videoItem && videoEffect) videoItem->SetPrivateDataInternal(videoEffect->GetPrivateData());
    return item;
}

ITransitionTrackItemRef CreateTransitionTrackItem(const ITransitionRef& inTransition,
                                                  const OfflineVideoTransitionData& inData, const TickTime& inDuration,
                                                  float inAlignment)
{
    const ITransitionTrackItemRef item = CreateTransitionTrackItem(inTransition, inDuration, inAlignment);
    VideoTransitionTrackItemRef(item)->SetOfflineVideoTransitionData(inData);
    return item;
}

ITransitionTrackItemRef CreateTransitionTrackItem(const ImmutableString& inMatchName, const TickTime& inDuration,
                                                  float inAlignment, const Guid& inMediaType)
{
    // There is no transition to ask here, so the caller has to name the media type.
    const TransitionTrackItemRef item = MakeTransitionItem(inMediaType, inDuration, inAlignment);
    item->SetMatchName(inMatchName);
    return item;
}

ITransitionTrackItemRef CreateDummyTransitionTrackItem(const Guid& inMediaType, const TickTime& inDuration,
                                                       float inAlignment)
{
    return MakeTransitionItem(inMediaType, inDuration, inAlignment);
}

IFeedbackTrackItemRef CreateFeedbackTrackItem(const ITrackItemRef& inSourceItem)
{
    return FeedbackTrackItem::Create(inSourceItem);
}

}
