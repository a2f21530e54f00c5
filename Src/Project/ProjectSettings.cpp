/*
 * Holds the settings of a project, partly in eight objects of their own and partly as plain
 * values, and stores them with the branches that older versions need. The constructor makes all
 * eight objects, so code that uses them finds one even where a file says nothing about it. Files
 * from before version 15 carry no editing mode ID, and Serialize derives one from the compiler,
 * file type, compressor and frame size. That step uses objects read earlier, so the order within
 * Serialize matters.
 */
#include "EditingModeConverters.h"
#include <CV/Core/StoredPart.h>
#include <Core/CreatableClass.h>
#include <Project/Settings.h>

namespace CV {

CV_CREATABLE_CLASS(ProjectSettings)

IProjectSettings::IProjectSettings()
    : mVideoSettings(MakeObject<VideoSettings>()),
      mAudioSettings(MakeObject<AudioSettings>()),
      mVideoCompileSettings(MakeObject<VideoCompileSettings>()),
      mAudioCompileSettings(MakeObject<AudioCompileSettings>()),
      mVideoProxyCompileSettings(MakeObject<VideoCompileSettings>()),
      mAudioProxyCompileSettings(MakeObject<AudioCompileSettings>()),
      mCaptureSettings(MakeObject<CaptureSettings>()),
      mDefaultSequenceSettings(MakeObject<DefaultSequenceSettings>())
{
}

// Both ends of the range are allowed, so 0 and 100 pass. NaN does not, as it fails every
// comparison. The setters call this before they store anything, so a bad height cannot leave a new
// width beside an old height.
static void CheckSafeArea(float inWidth, float inHeight)
{
    QELCORE_REQUIRE(inWidth >= 0.0F && inWidth <= 100.0F);
    QELCORE_REQUIRE(inHeight >= 0.0F && inHeight <= 100.0F);
}

void IProjectSettings::GetActionSafeArea(float& outWidth, float& outHeight) const
{
    outWidth = mActionSafeWidth;
    outHeight = mActionSafeHeight;
}

void IProjectSettings::SetActionSafeArea(float inWidth, float inHeight)
{
    CheckSafeArea(inWidth, inHeight);
    mActionSafeWidth = inWidth;
    mActionSafeHeight = inHeight;
}

void IProjectSettings::GetTitleSafeArea(float& outWidth, float& outHeight) const
{
    outWidth = mTitleSafeWidth;
    outHeight = mTitleSafeHeight;
}

void IProjectSettings::SetTitleSafeArea(float inWidth, float inHeight)
{
    CheckSafeArea(inWidth, inHeight);
    mTitleSafeWidth = inWidth;
    mTitleSafeHeight = inHeight;
}

void IProjectSettings::ApplyLegacyEditingModeConverter(UInt32 inCompilerClassID, UInt32 inFileType, UInt32 inCompressor,
                                                       UInt32 inWidth, UInt32 inHeight)
{
    Guid recorderID;
    mEditingModeID = ConvertLegacyEditingMode({inCompilerClassID, inFileType, inCompressor, inWidth, inHeight},
                                              mPreviewFileFormatID, recorderID);
    // The recorder comes out of the same conversion but is kept with the capture settings, so
    // these have to be in place before the call.
    mCaptureSettings.mObject->SetRecorderID(recorderID);
}

bool IProjectSettings::ApplyCrossPlatformConverter()
{
    const Guid editingModeID = ConvertCrossPlatformEditingMode(mEditingModeID, mPreviewFileFormatID);
    // The exchange stores the new ID and gives back the old one, so the result is true only if the
    // editing mode has changed.
    return std::exchange(mEditingModeID, editingModeID) != editingModeID;
}

void ProjectSettings::Serialize(StoredPart& ioPart)
{
    // The branches below start from 13. A file of version 14 brings the safe areas but gets
    // default proxies and a converted editing mode, one of 16 lacks only the proxies, and one of
    // 17 has everything.
    ioPart.RequireVersion(13, "ProjectSettingsImpl");
    const UInt32 version = ioPart.GetVersion();
    ioPart.Object("VideoSettings", mVideoSettings.mObject);
    ioPart.Object("AudioSettings", mAudioSettings.mObject);
    ioPart.Object("VideoCompileSettings", mVideoCompileSettings.mObject);
    ioPart.Object("AudioCompileSettings", mAudioCompileSettings.mObject);
    if (version >= 17) {
        ioPart.Object("VideoProxyCompileSettings", mVideoProxyCompileSettings.mObject);
        ioPart.Object("AudioProxyCompileSettings", mAudioProxyCompileSettings.mObject);
        ioPart.Value("VideoProxyFileFormatID", mVideoProxyFileFormatID);
    } else { // there were no proxies: those of the default format
        // These go into the object that the constructor made. The audio proxy settings and the
        // proxy file format keep their initial values.
        mVideoProxyCompileSettings.mObject->SetVideoFileTypeFourCC(MakeFourCC("MPEG"));
        mVideoProxyCompileSettings.mObject->SetVideoCompilerClassIDFourCC(MakeFourCC("MPGI"));
        mVideoProxyCompileSettings.mObject->SetCompressor(MakeFourCC("MPIN"));
    }
    ioPart.Object("CaptureSettings", mCaptureSettings.mObject);
    ioPart.Object("DefaultSequenceSettings", mDefaultSequenceSettings.mObject);
    ioPart.Value("VideoTimeDisplay", mVideoTimeDisplay);
    ioPart.Value("VideoTimeDisplayInitial", mVideoTimeDisplayInitial);
    ioPart.Value("AudioTimeDisplay", mAudioTimeDisplay);
    // Without an initial display of its own, a project that is read takes the current one, which
    // must have been read by now. The test for reading keeps a save from changing the settings.
    if (ioPart.IsReading() && mVideoTimeDisplayInitial == qelmediatypes::kTimeDisplay_None)
        mVideoTimeDisplayInitial = mVideoTimeDisplay;
    ioPart.Value("CompilerPrefsData", mCompilerPrefsData);
    ioPart.Value("PlaymodulePrefsData", mPlaymodulePrefsData);
    if (version >= 14) {
        ioPart.Value("ActionSafeWidth", mActionSafeWidth);
        ioPart.Value("ActionSafeHeight", mActionSafeHeight);
        ioPart.Value("TitleSafeWidth", mTitleSafeWidth);
        ioPart.Value("TitleSafeHeight", mTitleSafeHeight);
        ioPart.Value("ShouldScaleMedia", mShouldScaleMedia);
    }
    if (version >= 15) {
        ioPart.Value("EditingModeID", mEditingModeID);
        ioPart.Value("PreviewFileFormatID", mPreviewFileFormatID);
        // The IDs have just come from the file. Going on would replace the editing mode with one
        // worked out from the old codes.
        return;
    }
    UInt32 editingMode = 0; // was the code of a compiler
    ioPart.Value("EditingModeFourCC", editingMode);
    IVideoCompileSettings& compileSettings = *mVideoCompileSettings.mObject.Get();
    // The code is also put into the compile settings, where it replaces the class ID they were
    // read with.
    compileSettings.SetVideoCompilerClassIDFourCC(editingMode);
    const ParamRect frame = mVideoSettings.mObject->GetFrameRect();
    // Has to follow the reading of the video, compile and capture settings: the first two supply
    // the arguments, and the third receives the recorder ID, which a later read could overwrite.
    ApplyLegacyEditingModeConverter(editingMode, compileSettings.GetVideoFileTypeFourCC(),
                                    compileSettings.GetCompressor(), frame.GetWidth(), frame.GetHeight());
}

}
