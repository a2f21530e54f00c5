/*
 * Reads and writes the smaller groups of settings: video, audio, capture, default sequence,
 * scratch disks and workspace. Each Serialize serves both directions and first looks at the
 * version. Some demand a minimum, while others return early and leave their fields as they were.
 * Values that came later carry a Since mark, and old pixel aspect ratios are corrected after
 * reading. The default audio track counts sit in one table that the getter, the setter and
 * Serialize must index alike.
 */
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Project/Settings.h>
#include <Zephyrbase/PixelAspect.h>

namespace CV {

CV_CREATABLE_CLASS(VideoSettings)
CV_CREATABLE_CLASS(AudioSettings)
CV_CREATABLE_CLASS(CaptureSettings)
CV_CREATABLE_CLASS(DefaultSequenceSettings)
CV_CREATABLE_CLASS(ScratchDiskSettings)
CV_CREATABLE_CLASS(WorkspaceSettings)

static PixelAspectRatio GetRatioOfVersion6(const PixelAspectRatio& inRatio)
{
    // Matches these exact ratios only: 948/1000 is replaced by the DV NTSC constant, 1896/1000 by
    // the wide one, and all others come back unchanged.
    if (inRatio == PixelAspectRatio(948, 1000)) return qelmediatypes::kPixelAspectRatio_DVNTSC;
    if (inRatio == PixelAspectRatio(1896, 1000)) return qelmediatypes::kPixelAspectRatio_DVNTSCWide;
    return inRatio;
}

void VideoSettings::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(6, "VideoSettingsImpl");
    ioPart.Value("FrameRate", mFrameRate);
    ioPart.Value("FrameSize", mFrameRect);
    ioPart.Value("PixelAspectRatio", mPixelAspectRatio);
    ioPart.Value("MaximumBitDepth", mMaximumBitDepth, Since{8});

    // The order counts: a ratio of version 6 passes through both steps, and the second must see
    // the constant and not the old 948/1000. Versions 7 and 8 get the second step only, and from 9
    // on the ratio stays as read.
    if (ioPart.GetVersion() == 6) mPixelAspectRatio = GetRatioOfVersion6(mPixelAspectRatio);
    if (ioPart.GetVersion() < 9) mPixelAspectRatio = ZB::CorrectedPixelAspectRatio(mPixelAspectRatio);
}

void AudioSettings::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(6, "AudioSettingsImpl");
    ioPart.Value("FrameRate", mFrameRate);
    ioPart.Value("ChannelType", mChannelType);
}

ICaptureSettingsRef ICaptureSettings::Clone() const
{
    const auto copy = MakeObject<CaptureSettings>();
    // Names the base assignment because the source is known only as an ICaptureSettings. It copies
    // the fields of that class, which are the settings themselves.
    copy->ICaptureSettings::operator=(*this);
    return copy;
}

void CaptureSettings::Serialize(StoredPart& ioPart)
{
    // A part older than 6 is passed over without an error, and the fields keep their values.
    if (ioPart.GetVersion() < 6) return;
    ioPart.Value("RecordModuleDisplayName", mRecordModuleDisplayName);
    ioPart.Value("SupportedFileExtension", mSupportedFileExtension);
    // Since marks need not rise down the list: a part of version 8 has the dropped frames flag at
    // the end, which came with 7, but not this ID.
    ioPart.Value("RecorderID", mRecorderID, Since{9});
    ioPart.Value("VideoFrameRate", mVideoFrameRate);
    ioPart.Value("VideoFrameSize", mVideoFrameSize);
    ioPart.Value("VideoCompressorFourCC", mVideoCompressorFourCC);
    ioPart.Value("VideoCompressorDisplayName", mVideoCompressorDisplayName);
    ioPart.Value("AudioCompressorFourCC", mAudioCompressorFourCC);
    ioPart.Value("AudioCompressorDisplayName", mAudioCompressorDisplayName);
    ioPart.Value("AudioFrameRate", mAudioFrameRate);
    ioPart.Value("AudioSampleType", mAudioSampleType);
    ioPart.Value("AudioChannelType", mAudioChannelType);
    ioPart.Value("CapturePrefs0", mCapturePrefs);
    ioPart.Value("AbortCaptureOnDroppedFrames", mAbortCaptureOnDroppedFrames, Since{7});
}

static SInt32 GetAudioTracksIndex(SInt32 inChannelType)
{
    // Maps every number to 0, 1 or 2, so the table index is in range for negative or unknown types
    // too: 1 stays 1, while 7 and -1 become 2. Serialize names the three columns mono, stereo and
    // 51.
    return inChannelType == 0 || inChannelType == 1 ? inChannelType : 2;
}

SInt32 IDefaultSequenceSettings::GetDefaultAudioTracks(bool inSubmix, SInt32 inChannelType) const
{
    // The flag picks the row: false is 0, the standard tracks, and true is 1, the submix tracks.
    return mAudioTracks[inSubmix][GetAudioTracksIndex(inChannelType)];
}

void IDefaultSequenceSettings::SetDefaultAudioTracks(bool inSubmix, SInt32 inCount, SInt32 inChannelType)
{
    // A call with true, 4 and 1 sets the second submix count to 4, which is stored as
    // DefaultAudioSubmixStereoTracks.
    mAudioTracks[inSubmix][GetAudioTracksIndex(inChannelType)] = inCount;
}

void IDefaultSequenceSettings::Copy(const IDefaultSequenceSettingsRef& inDefaultSequenceSettings)
{
    QELCORE_ASSERT(inDefaultSequenceSettings != NULL,
                   "This is safe to ignore, will replace with a require once we've updated the Project Presets.");
    // A null source resets this object to the defaults of a new one instead of leaving it as it
    // was.
    const IDefaultSequenceSettingsRef source =
        inDefaultSequenceSettings ? inDefaultSequenceSettings : MakeObject<DefaultSequenceSettings>();
    *this = *source.Get();
}

void DefaultSequenceSettings::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(2, "DefaultSequenceSettings");
    // Bound by reference, so that reading fills the member itself. Without the ampersand the
    // counts would land in a copy and be lost.
    auto& [standard, submix] = mAudioTracks;
    ioPart.Value("TotalVideoTracks", AsUnsigned(mTotalVideoTracks));
    ioPart.Value("DefaultAudioStandardMonoTracks", AsUnsigned(standard[0]));
    ioPart.Value("DefaultAudioStandardStereoTracks", AsUnsigned(standard[1]));
    ioPart.Value("DefaultAudioStandard51Tracks", AsUnsigned(standard[2]));
    ioPart.Value("DefaultAudioSubmixMonoTracks", AsUnsigned(submix[0]));
    ioPart.Value("DefaultAudioSubmixStereoTracks", AsUnsigned(submix[1]));
    ioPart.Value("DefaultAudioSubmix51Tracks", AsUnsigned(submix[2]));
}

void ScratchDiskSettings::Serialize(StoredPart& ioPart)
{
    // Version 1 has all locations but the one for transferred media, which came with 2.
    if (ioPart.GetVersion() < 1) return;
    ioPart.Value("CapturedVideoLocation", mCapturedVideoLocation);
    ioPart.Value("CapturedAudioLocation", mCapturedAudioLocation);
    ioPart.Value("VideoPreviewLocation", mVideoPreviewLocation);
    ioPart.Value("AudioPreviewLocation", mAudioPreviewLocation);
    ioPart.Value("DVDEncodingLocation", mDVDEncodingLocation);
    ioPart.Value("TransferMediaLocation", mTransferMediaLocation, Since{2});
}

void WorkspaceSettings::Serialize(StoredPart& ioPart)
{
    // Accepts exactly version 1, so a later version is passed over just as an earlier one is.
    if (ioPart.GetVersion() != 1) return;
    // Applies to writing only. When reading, both values are fetched even if the definition turns
    // out empty.
    if (ioPart.IsWriting() && mWorkspaceDefinition.empty()) return; // a name without a workspace means nothing
    ioPart.Value("WorkspaceName", mWorkspaceName);
    ioPart.Value("WorkspaceDefinition", mWorkspaceDefinition);
}

}
