/*
 * Stores the logging fields of a clip and copies them. One check decides which timecode formats
 * count: SetTimecodeFormat requires it of its caller, while Serialize applies it quietly to what
 * it reads, so a bad number in a project doesn't stop the load.
 */
#include "ClipLoggingInfo.h"
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>

namespace CV {

CV_CREATABLE_CLASS(ClipLoggingInfo)

static bool IsTimecodeFormat(SInt32 inFormat)
{
    return (inFormat >= qelmediatypes::kTimeDisplay_24Timecode &&
            inFormat <= qelmediatypes::kTimeDisplay_35mmFeetFrames) ||
           inFormat == qelmediatypes::kTimeDisplay_AudioSamplesTimecode ||
           inFormat == qelmediatypes::kTimeDisplay_AudioMsTimecode;
}

void IClipLoggingInfo::SetTimecodeFormat(TimeDisplay inTimecodeFormat)
{
    QELCORE_REQUIRE(IsTimecodeFormat(inTimecodeFormat));
    mTimecodeFormat = inTimecodeFormat;
}

IClipLoggingInfoRef IClipLoggingInfo::Clone() const
{
    const auto copy = MakeObject<ClipLoggingInfo>();
    // Assigns the fields of IClipLoggingInfo alone, so the copy stays an object of its own and
    // later changes to it don't reach this one.
    copy->IClipLoggingInfo::operator=(*this);
    return copy;
}

void ClipLoggingInfo::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(3, "ClipLoggingInfo");
    ioPart.Value("CaptureMode", AsUnsigned(mCaptureMode));
    ioPart.Value("TapeName", mTapeName);
    ioPart.Value("ClipName", mClipName);
    ioPart.Value("Description", mDescription);
    ioPart.Value("Scene", mScene);
    ioPart.Value("ShotTake", mShotTake);
    ioPart.Value("LogNote", mLogNote);
    ioPart.Value("MediaInPoint", mMediaInPoint);
    ioPart.Value("MediaOutPoint", mMediaOutPoint);
    ioPart.Value("MediaFrameRate", mMediaFrameRate);
    ioPart.Value("DateShot", mDateShot);
    SInt32 timecodeFormat = mTimecodeFormat;
    ioPart.Value("TimecodeFormat", timecodeFormat);
    // An unknown number is dropped and mTimecodeFormat keeps the value it had before reading. The
    // number goes through a local integer, so that the enum never holds one that hasn't been
    // checked.
    if (ioPart.IsReading() && IsTimecodeFormat(timecodeFormat))
        mTimecodeFormat = static_cast<TimeDisplay>(timecodeFormat);
}

}
