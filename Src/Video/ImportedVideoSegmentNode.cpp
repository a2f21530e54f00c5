/*
 * A segment node for video that comes from imported media. It tells whether its frames may be
 * cached, whether its picture hides all that lies beneath, and which bytes identify a rendered
 * frame. mMediaInfo is set on construction if the media is online; without it, the node falls back
 * on the details kept for replaced media. The hash covers the media, the picture shown at the
 * given time and the settings.
 */
#include <CV/Video/VideoSegment.h>
#include <Zephyrbase/Source.h>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>

namespace CV {

ImportedVideoSegmentNode::ImportedVideoSegmentNode(const IMediaRef& inMedia, SInt32 inIndex,
                                                   const ImportedVideoSettings& inSettings)
    : VideoSegmentNode(kKind),
      mMedia(inMedia),
      mVideoStream(inMedia->GetStream(kMediaType_Video)),
      mVideoSource(IMediaStreamRef(mVideoStream)->GetSource()),
      mIndex(inIndex),
      mSettings(inSettings),
      mStreamNumber(inMedia->GetStreamNumber()),
      mMediaOpaqueData(inMedia->GetMediaOpaqueData())
{
    // For media that is not online mMediaInfo stays empty, and the methods below test for that.
    if (inMedia->GetMediaInfoStatus(/*inRequestRelink=*/true) == kMediaInfo_Online)
        mMediaInfo = inMedia->GetMediaInfo();
}

// Copies the members as they are, so the media's status is not asked for again and the clone keeps
// the same mMediaInfo.
ObjectPtr<VideoSegmentNode> ImportedVideoSegmentNode::Clone() const
{
    return std::make_shared<ImportedVideoSegmentNode>(*this);
}

// Media that is neither online nor replaced is not cacheable.
bool ImportedVideoSegmentNode::IsCacheable() const
{
    if (mMediaInfo) return mMediaInfo->IsCacheable();
    return mMedia->HasBeenReplaced() && mMedia->GetReplacedMediaInfo().mIsCacheable;
}

// Scales only the width, from a fixed left edge: 720 pixels at a ratio of 1.5 become 1080. The
// clamp comes before the cast because converting a double outside the SInt32 range is undefined.
static ParamRect WidenToSquarePixels(ParamRect inRect, const PixelAspectRatio& inRatio)
{
    using Limits = std::numeric_limits<SInt32>;
    const double right = inRect.left + inRatio.GetValue() * inRect.GetWidth();
    inRect.right = static_cast<SInt32>(std::clamp<double>(right, Limits::min(), Limits::max()));
    return inRect;
}

// True only if the picture covers the whole frame with no alpha in use. Both rectangles are first
// brought to square pixels, or their widths could not be compared.
bool ImportedVideoSegmentNode::Opaque(const ParamRect& inFrameRect, const PixelAspectRatio& inPixelAspectRatio) const
{
    if (mMedia->IsOffline()) return true; // as its placeholder is
    const IMediaStreamRef stream = mMedia->GetStream(kMediaType_Video);
    const IVideoSourceRef source(stream ? stream->GetSource() : ZB::ISourceRef());
    if (!source) return false;
    const AlphaChannel alphaType = source->GetAlphaType();
    if (alphaType != qelmediatypes::kAlphaChannel_None && alphaType != qelmediatypes::kAlphaChannel_Ignore)
        return false;

    const ParamRect target = WidenToSquarePixels(inFrameRect, inPixelAspectRatio);
    const ParamRect picture =
        WidenToSquarePixels(source->GetFrameRect(), IVideoStreamRef(stream)->GetPixelAspectRatio());
    // A picture scaled to fit fills the frame only if both have the same shape. Cross-multiplying
    // avoids rounding: 1920x1080 in 1280x720 gives 1,382,400 on both sides. SInt64 keeps the
    // products from overflowing.
    if (mSettings.mScaleToFrameSize)
        return SInt64(picture.GetHeight()) * target.GetWidth() == SInt64(picture.GetWidth()) * target.GetHeight();
    return picture.left <= target.left && target.right <= picture.right && picture.top <= target.top &&
           target.bottom <= picture.bottom;
}

static void AppendBytes(Ulvo::HashData& ioData, const BinaryData& inBytes)
{
    ioData.AddData(inBytes.GetData(), inBytes.GetSize());
}

static void AppendInterpretation(Ulvo::HashData& ioData, const IVideoStreamRef& inStream)
{
    constexpr UInt32 kColorComponents = 3;
    ioData.AddValue(inStream->GetPixelAspectRatio());
    ioData.AddValue(inStream->GetFieldType());
    ioData.AddValue(static_cast<AlphaChannel>(inStream->GetAlphaType()));
    for (UInt32 component = 0; component < kColorComponents; ++component)
        ioData.AddValue(inStream->GetAlphaMatteColor().GetComponent(component));
    const FrameRate frameRate = inStream->GetFrameRate();
    // The rate is added only if it differs from the native one, so clips at their native rate hash
    // without it.
    if (frameRate != IMediaStreamRef(inStream)->GetNativeFrameRate()) ioData.AddValue(frameRate);
}

// Fields count as frames, and slow motion shows more pictures than the rate has frames.
static SInt64 GetPictureNumber(const TickTime& inTime, const FrameRate& inRate, double inSpeed, FieldType inFieldType)
{
    constexpr double kStandstill = 1e-6;
    constexpr double kFieldsPerFrame = 2;
    const double speed = std::abs(inSpeed);
    // At 25 frames per second and half speed, pictures are counted at 50 per second. This comes
    // before the field test, so slow interlaced video is not doubled as well. Speeds at or below
    // kStandstill are counted by the rules that follow.
    if (kStandstill < speed && speed < 1) return inTime.ToFrame64(FrameRate(inRate.GetValue() / inSpeed));
    if (inFieldType == qelmediatypes::kFieldType_Progressive) return inTime.ToFrame64(inRate);
    return inTime.ToFrame64(FrameRate(inRate.GetValue() * kFieldsPerFrame));
}

// Rendered frames are found by these bytes: their order and form must stay.
void ImportedVideoSegmentNode::AppendMediaHashData(Ulvo::HashData& ioData, const TickTime& inTime,
                                                   const FrameRate& inRate, double inSpeed) const
{
    // Shared by all nodes and atomic, so two threads cannot draw the same number.
    static std::atomic<UInt32> sUncacheableCount{0};
    const ReplacedMediaInfo replaced = mMediaInfo ? ReplacedMediaInfo() : mMedia->GetReplacedMediaInfo();
    const IVideoStreamRef stream(mMedia->GetStream(kMediaType_Video));
    const UTF16String fileKey = mMedia->GetFileKey();

    // AddData is given a size in bytes, hence the factor for two-byte characters.
    ioData.AddData(fileKey.data(), fileKey.size() * sizeof(UTF16String::value_type));
    if (!IsCacheable()) ioData.AddValue(++sUncacheableCount); // so that no kept frame ever matches
    AppendBytes(ioData, mMediaInfo ? mMediaInfo->GetModificationState() : replaced.mModificationState);
    if (stream) AppendInterpretation(ioData, stream);
    AppendBytes(ioData, mMediaOpaqueData);
    ioData.AddValue(mStreamNumber);

    // Without a time, the segment's index takes the place of the picture, speed and rate values.
    if (inTime == kTime_Invalid) {
        ioData.AddValue(mIndex);
    } else {
        // Falls back on the stream taken at construction if the media no longer gives one.
        const IVideoStreamRef& timing = stream ? stream : mVideoStream;
        // Continuous media has no frames to count, so the time is taken relative to the clip's
        // start and length. A still adds no time at all, so its frames can share one hash.
        if (timing->IsContinuousTime() && !timing->IsStill())
            ioData.AddValue((inTime - mSettings.mClipIn) / (mSettings.mClipOut - mSettings.mClipIn));
        else if (!timing->IsStill()) ioData.AddValue(GetPictureNumber(inTime, inRate, inSpeed, timing->GetFieldType()));
        ioData.AddValue(inSpeed);
        ioData.AddValue(mSettings.mFrameRateRatio);
    }
    ioData.AddValue(mMediaInfo ? mMediaInfo->GetHashFlag() : replaced.mHashFlag);
    ioData.AddValue(mSettings.mScaleToFrameSize);
}

// The settings are added even when the media part is left out. A new setting that alters the
// picture has to be added to the hash too, or frames rendered with its old value would still
// match.
void ImportedVideoSegmentNode::AppendHashData(Ulvo::HashData& ioData, const TickTime& inTime, const FrameRate& inRate,
                                              const double& inSpeed) const
{
    if (mMediaInfo || mMedia->HasBeenReplaced()) AppendMediaHashData(ioData, inTime, inRate, inSpeed);
    ioData.AddValue(mSettings.mReverseFieldDominance);
    ioData.AddValue(mSettings.mFieldProcessing);
    ioData.AddValue(mSettings.mLowSpeedDeinterlace);
    ioData.AddValue(mSettings.mFrameBlend);
    ioData.AddValue(mSettings.mIgnoreAlpha);
    ioData.AddValue(mSettings.mInvertAlpha);
    ioData.AddValue(mSettings.mRemovePulldown);
}

}
