/*
 * Gives the settings for an export their defaults and defines how they are stored. The compile
 * settings own a video part and an audio part, and each of these owns a further settings object.
 * The constructors create the whole chain, so the objects are there before anything is loaded into
 * them. Each Serialize method lists its fields under fixed keys, which must stay as they are for
 * existing documents to be understood.
 */
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Project/Settings.h>
#include <UlvoFoundation/Application.h>
#include <algorithm>

namespace CV {

CV_CREATABLE_CLASS(VideoCompileSettings)
CV_CREATABLE_CLASS(AudioCompileSettings)
CV_CREATABLE_CLASS(CompileSettings)

// DV, in the television standard of the countries that speak the application's language.
static UInt32 GetDefaultCompressor()
{
    const std::u16string_view palLanguages[] = {u"de_DE", u"fr_FR", u"it_IT", u"es_ES", u"nl_NL", u"sv_SE"};
    // The whole string has to match: de_DE gives dsvp, whereas en_US, or another variant of a
    // listed language such as de_AT, gives dsvn.
    return std::ranges::count(palLanguages, Ulvo::GetLanguageString()) != 0 ? MakeFourCC("dsvp") : MakeFourCC("dsvn");
}

// The default compressor is worked out anew for each object from the language at that time, so it
// is not the same on every machine.
IVideoCompileSettings::IVideoCompileSettings()
    : mVideoSettings(MakeObject<VideoSettings>()), mCompressor(GetDefaultCompressor())
{
}

void IVideoCompileSettings::SetVideoFieldType(FieldType inFieldType)
{
    // Rejects the invalid type before the member is touched, so the former value survives a
    // refused call.
    QELCORE_REQUIRE(inFieldType != qelmediatypes::kFieldType_Invalid);
    mVideoFieldType = inFieldType;
}

void VideoCompileSettings::Serialize(StoredPart& ioPart)
{
    // Since marks fields that came with a later version of the part. One of version 7 has
    // VideoCompilerClassIDFourCC, but neither RelativeFrameSize, which needs 8, nor RenderDepth,
    // which needs 9.
    ioPart.RequireVersion(3, "VideoCompileSettingsImpl");
    ioPart.Object("VideoSettings", mVideoSettings.mObject);
    ioPart.Value("VideoCompilerClassIDFourCC", mVideoCompilerClassIDFourCC, Since{7});
    ioPart.Value("VideoFileTypeFourCC", mVideoFileTypeFourCC);
    ioPart.Value("Compressor", mCompressor);
    ioPart.Value("Depth", mDepth);
    ioPart.Value("CodecPrivateData", mCodecPrivateData);
    ioPart.Value("Aspect43", mAspect43);
    ioPart.Value("Quality", mQuality);
    ioPart.Value("UseDataRate", mUseDataRate);
    ioPart.Value("DataRate", mDataRate);
    // Switches and the values that go with them are stored under separate keys and regardless of
    // each other, so a value is kept while its switch is off.
    ioPart.Value("ForceRecompress", mForceRecompress);
    ioPart.Value("ForceRecompressValue", mForceRecompressValue);
    ioPart.Value("Deinterlace", mDeinterlace);
    ioPart.Value("IgnoreVideoFilters", mIgnoreVideoFilters);
    ioPart.Value("OptimizeStills", mOptimizeStills);
    ioPart.Value("FramesAtMarkers", mFramesAtMarkers);
    ioPart.Value("RealTimePreview", mRealTimePreview);
    ioPart.Value("VideoFieldType", mVideoFieldType);
    ioPart.Value("DoKeyframeEveryNFrames", mDoKeyframeEveryNFrames);
    ioPart.Value("DoKeyframeEveryNFramesValue", mDoKeyframeEveryNFramesValue);
    ioPart.Value("AddKeyframesAtMarkers", mAddKeyframesAtMarkers);
    ioPart.Value("AddKeyframesAtEdits", mAddKeyframesAtEdits);
    ioPart.Value("RelativeFrameSize", mRelativeFrameSize, Since{8});
    ioPart.Value("RenderDepth", mRenderDepth, Since{9});
}

IAudioCompileSettings::IAudioCompileSettings() : mAudioSettings(MakeObject<AudioSettings>()) {}

void AudioCompileSettings::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(5, "AudioCompileSettingsImpl");
    ioPart.Object("AudioSettings", mAudioSettings.mObject);
    ioPart.Value("Compressor", mCompressor);
    ioPart.Value("Interleave", mInterleave);
    ioPart.Value("SampleType", mSampleType);
    ioPart.Value("CodecPrivateData", mCodecPrivateData);
}

ICompileSettings::ICompileSettings()
    : mVideoCompileSettings(MakeObject<VideoCompileSettings>()),
      mAudioCompileSettings(MakeObject<AudioCompileSettings>())
{
}

void CompileSettings::Serialize(StoredPart& ioPart)
{
    // Versions 2 to 4 are handled. With version 1 or 5 the method returns without an error, and
    // all fields keep what the constructors gave them, including both nested parts.
    if (ioPart.GetVersion() < 2 || ioPart.GetVersion() > 4) return;
    ioPart.Value("CompilerClassIDFourCC", mCompilerClassIDFourCC);
    ioPart.Value("CompilerFourCC", mCompilerFourCC);
    ioPart.Value("CompilerPrefsData", mCompilerPrefsData);
    ioPart.Value("ExportVideo", mExportVideo);
    ioPart.Value("ExportAudio", mExportAudio);
    ioPart.Value("AddToProjectWhenFinished", mAddToProjectWhenFinished);
    ioPart.Value("BeepWhenFinished", mBeepWhenFinished);
    ioPart.Value("ExportWorkAreaOnly", mExportWorkAreaOnly);
    ioPart.Value("EmbedProjectLink", mEmbedProjectLink);
    // The nested parts check versions of their own, so they can gain fields while the version of
    // this part stays the same.
    ioPart.Object("VideoCompileSettings", mVideoCompileSettings.mObject);
    ioPart.Object("AudioCompileSettings", mAudioCompileSettings.mObject);
}

}
