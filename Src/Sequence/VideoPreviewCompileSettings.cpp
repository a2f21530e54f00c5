/*
 * Holds the format and codec settings for compiling video previews, stores them in documents, and
 * turns them into general compile settings. Each setting has a plain setter and a method that
 * creates an undoable action for it. Values are checked on the way in, by the creating functions
 * and by the actions for frame size, frame rate and field type, while the setters accept what they
 * get. The settings can also be taken over from an older project's settings, which go through the
 * same checks as fresh values.
 */
#include <CV/Core/StoredPart.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Project/Settings.h>
#include <Zephyrbase/PixelAspect.h>

namespace CV {

// Declares a setting along with the method that creates its edit action. A setting added with this
// also needs a definition of that method, either through CV_COMPILE_SETTING or by hand if its
// value has to be checked.
#define CV_EDITED_SETTING(Type, Name, ...)                                                                             \
    CV_SETTING(Type, Name, __VA_ARGS__)                                                                                \
    IActionRef CreateSet##Name##Action(const Type& in##Name) override;

// Its setters only store, so that undo can put back what a document had left out. Whoever has new values for it checks
// them first.
class VideoPreviewCompileSettings : public IVideoPreviewCompileSettings, public ISerializeable {
    ULVO_OBJECT(VideoPreviewCompileSettings, IVideoPreviewCompileSettings, ISerializeable)
public:
    // The last number is the stored version that Serialize tests against: parts below 2 have their
    // pixel aspect ratio corrected on the way in.
    static constexpr StoredClass kStored{"VideoPreviewCompileSettings", kVideoPreviewCompileSettingsClassID, 2};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;
    ICompileSettingsRef CreateCompileSettings() const override;
    // A third argument gives the starting value. The field type starts as invalid, which
    // CheckFieldType refuses, so a new object holds a value that no edit action could commit.
    CV_EDITED_SETTING(ParamRect, FrameSize)
    CV_EDITED_SETTING(FrameRate, FrameRate)
    CV_EDITED_SETTING(PixelAspectRatio, PixelAspectRatio, qelmediatypes::kPixelAspectRatio_Any)
    CV_EDITED_SETTING(FieldType, FieldType, qelmediatypes::kFieldType_Invalid)
    CV_EDITED_SETTING(UInt32, Depth)
    CV_EDITED_SETTING(bool, UseMaxBitDepth)
    CV_EDITED_SETTING(UInt32, VideoCompilerClassID)
    CV_EDITED_SETTING(UInt32, VideoFileType)
    CV_EDITED_SETTING(UInt32, Compressor)
    CV_EDITED_SETTING(BinaryData, VideoCompilerPrefsData)
    CV_EDITED_SETTING(BinaryData, VideoCodecPrefsData)
};
#undef CV_EDITED_SETTING

CV_CREATABLE_CLASS(VideoPreviewCompileSettings)

static void CheckFrameSize(const ParamRect& inFrameSize)
{
    // Both sides must be above zero: 1 by 1 passes, while 1920 by 0 does not.
    QELCORE_REQUIRE(inFrameSize.GetWidth() > 0);
    QELCORE_REQUIRE(inFrameSize.GetHeight() > 0);
}

static void CheckFrameRate(const FrameRate& inFrameRate)
{
    // The zero rate stands for no rate given, which is no use for a preview.
    QELCORE_REQUIRE(inFrameRate != qelmediatypes::kFrameRate_Zero);
}

static void CheckFieldType(const FieldType& inFieldType)
{
    // Refuses the starting value of the setting, so a field type has to be chosen explicitly.
    QELCORE_REQUIRE(inFieldType != qelmediatypes::kFieldType_Invalid);
}

// Defines the action method for a setting that takes any value. The getter and setter are template
// arguments, so each setting gets an action type of its own, and the alias gives that type a
// readable name. Frame size, frame rate and field type are left out of the list below, as their
// actions check the value.
#define CV_COMPILE_SETTING(Type, Name)                                                                                 \
    using VideoPreviewCompileSettingsSet##Name =                                                                       \
        SetValueAction<&VideoPreviewCompileSettings::Get##Name, &VideoPreviewCompileSettings::Set##Name>;              \
    IActionRef VideoPreviewCompileSettings::CreateSet##Name##Action(const Type& in##Name)                              \
    {                                                                                                                  \
        return CreateAction(VideoPreviewCompileSettingsSet##Name(this, in##Name));                                     \
    }
CV_COMPILE_SETTING(PixelAspectRatio, PixelAspectRatio)
CV_COMPILE_SETTING(UInt32, Depth)
CV_COMPILE_SETTING(bool, UseMaxBitDepth)
CV_COMPILE_SETTING(UInt32, VideoCompilerClassID)
CV_COMPILE_SETTING(UInt32, VideoFileType)
CV_COMPILE_SETTING(UInt32, Compressor)
CV_COMPILE_SETTING(BinaryData, VideoCompilerPrefsData)
CV_COMPILE_SETTING(BinaryData, VideoCodecPrefsData)
#undef CV_COMPILE_SETTING

// A SetValueAction that checks the value first.
template <auto Get, auto Set, auto Check> struct SetCheckedValueAction : SetValueAction<Get, Set> {
    using Base = SetValueAction<Get, Set>;
    // The value is kept here as well as in the base, because Commit has to hand it to Check.
    SetCheckedValueAction(const InterfaceRef<VideoPreviewCompileSettings>& inSettings,
                          const typename Base::Value& inValue)
        : Base(inSettings, inValue), mValue(inValue)
    {
    }
    // Checks before the base stores anything, so that a refused value does not reach the settings.
    // Nothing but Commit is replaced: putting back a former value does not run the check, which
    // matters when a document had left that value out and it is still at its invalid start.
    void Commit(const ITransactionRef& inTransaction) const
    {
        Check(mValue);
        Base::Commit(inTransaction);
    }
    typename Base::Value mValue;
};
using VideoPreviewCompileSettingsSetFrameSize =
    SetCheckedValueAction<&VideoPreviewCompileSettings::GetFrameSize, &VideoPreviewCompileSettings::SetFrameSize,
                          CheckFrameSize>;
using VideoPreviewCompileSettingsSetFrameRate =
    SetCheckedValueAction<&VideoPreviewCompileSettings::GetFrameRate, &VideoPreviewCompileSettings::SetFrameRate,
                          CheckFrameRate>;
using VideoPreviewCompileSettingsSetFieldType =
    SetCheckedValueAction<&VideoPreviewCompileSettings::GetFieldType, &VideoPreviewCompileSettings::SetFieldType,
                          CheckFieldType>;

IActionRef VideoPreviewCompileSettings::CreateSetFrameSizeAction(const ParamRect& inFrameSize)
{
    // The width is tested right away, the height when the action is committed. For 1920 by 0 this
    // still returns an action, and CheckFrameSize then refuses it in Commit.
    QELCORE_REQUIRE(inFrameSize.GetWidth() > 0);
    return CreateAction(VideoPreviewCompileSettingsSetFrameSize(this, inFrameSize));
}

IActionRef VideoPreviewCompileSettings::CreateSetFrameRateAction(const FrameRate& inFrameRate)
{
    // Tested here so that a bad rate fails at the call, and again by the action when it is
    // committed.
    CheckFrameRate(inFrameRate);
    return CreateAction(VideoPreviewCompileSettingsSetFrameRate(this, inFrameRate));
}

IActionRef VideoPreviewCompileSettings::CreateSetFieldTypeAction(const FieldType& inFieldType)
{
    // No test at this point: an invalid field type is refused when the action is committed, not
    // when it is created.
    return CreateAction(VideoPreviewCompileSettingsSetFieldType(this, inFieldType));
}

IVideoPreviewCompileSettingsRef CreateVideoPreviewCompileSettings(
    const ParamRect& inFrameSize, const FrameRate& inFrameRate, const PixelAspectRatio& inPixelAspectRatio,
    FieldType inFieldType, UInt32 inDepth, bool inUseMaxBitDepth, UInt32 inVideoCompilerClassID, UInt32 inVideoFileType,
    UInt32 inCompressor, const BinaryData& inVideoCompilerPrefsData, const BinaryData& inVideoCodecPrefsData)
{
    // All checks come before the object is made, since the setters used below would store bad
    // values without complaint. The remaining arguments are taken as they are.
    CheckFrameSize(inFrameSize);
    CheckFrameRate(inFrameRate);
    CheckFieldType(inFieldType);
    const auto settings = MakeObject<VideoPreviewCompileSettings>();
    settings->SetFrameSize(inFrameSize);
    settings->SetFrameRate(inFrameRate);
    settings->SetPixelAspectRatio(inPixelAspectRatio);
    settings->SetFieldType(inFieldType);
    settings->SetDepth(inDepth);
    settings->SetUseMaxBitDepth(inUseMaxBitDepth);
    settings->SetVideoCompilerClassID(inVideoCompilerClassID);
    settings->SetVideoFileType(inVideoFileType);
    settings->SetCompressor(inCompressor);
    settings->SetVideoCompilerPrefsData(inVideoCompilerPrefsData);
    settings->SetVideoCodecPrefsData(inVideoCodecPrefsData);
    return settings;
}

IVideoPreviewCompileSettingsRef CreateVideoPreviewCompileSettings(const IProjectSettingsRef& inLegacyProjectSettings)
{
    QELCORE_REQUIRE(inLegacyProjectSettings != NULL);
    // The values are spread over three objects. Frame, rate, aspect ratio and the maximum bit
    // depth flag come from the video settings; field type, depth, codes and codec data from the
    // compile settings; the compiler's data from the project settings themselves.
    const IVideoSettingsRef video = inLegacyProjectSettings->GetVideoSettings();
    const IVideoCompileSettingsRef compile = inLegacyProjectSettings->GetVideoCompileSettings();
    // Going through the other overload applies its checks, so an old project with an empty frame
    // or a zero rate is refused here.
    return CreateVideoPreviewCompileSettings(
        video->GetFrameRect(), video->GetFrameRate(), video->GetPixelAspectRatio(), compile->GetVideoFieldType(),
        compile->GetDepth(), video->GetMaximumBitDepth(), compile->GetVideoCompilerClassIDFourCC(),
        compile->GetVideoFileTypeFourCC(), compile->GetCompressor(), inLegacyProjectSettings->GetCompilerPrefsData(),
        compile->GetCodecPrivateData());
}

ICompileSettingsRef VideoPreviewCompileSettings::CreateCompileSettings() const
{
    const auto settings = MakeObject<CompileSettings>();
    settings->SetCompilerPrefsData(mVideoCompilerPrefsData);
    settings->SetCompilerClassIDFourCC(mVideoCompilerClassID);
    // The file type is passed on twice, here as the compiler's code and further down as the video
    // file type. Both must come from the same field to agree.
    settings->SetCompilerFourCC(mVideoFileType);
    // A preview is video alone and is not meant to turn up as a new item in the project.
    settings->SetExportAudio(false);
    settings->SetAddToProjectWhenFinished(false);

    // The nested objects are filled in place and not set back, so this relies on the getters
    // handing out the parts that belong to settings.
    const IVideoCompileSettingsRef compile = settings->GetVideoCompileSettings();
    compile->SetCodecPrivateData(mVideoCodecPrefsData);
    compile->SetVideoFieldType(mFieldType);
    compile->SetVideoFileTypeFourCC(mVideoFileType);
    compile->SetCompressor(mCompressor);

    const IVideoSettingsRef video = compile->GetVideoSettings();
    video->SetFrameRect(mFrameSize);
    video->SetFrameRate(mFrameRate);
    video->SetPixelAspectRatio(mPixelAspectRatio);
    return settings;
}

void VideoPreviewCompileSettings::Serialize(StoredPart& ioPart)
{
    // The keys are what documents contain, so they must stay as they are even if a member is
    // renamed. Some already differ from their member, such as BitDepth for mDepth.
    ioPart.Value("VideoPreviewSettings_FrameSize", mFrameSize);
    ioPart.Value("VideoPreviewSettings_FrameRate", mFrameRate);
    ioPart.Value("VideoPreviewSettings_PixelAspectRatio", mPixelAspectRatio);
    ioPart.Value("VideoPreviewSettings_FieldType", mFieldType);
    ioPart.Value("VideoPreviewSettings_BitDepth", mDepth);
    ioPart.Value("VideoPreviewSettings_UseMaxBitDepth", mUseMaxBitDepth);
    ioPart.Value("VideoPreviewSettings_VideoCompilerClassID", mVideoCompilerClassID);
    ioPart.Value("VideoPreviewSettings_VideoFileType", mVideoFileType);
    ioPart.Value("VideoPreviewSettings_Compressor", mCompressor);
    ioPart.Value("VideoPreviewSettings_VideoCompilerPrefs", mVideoCompilerPrefsData);
    ioPart.Value("VideoPreviewSettings_VideoCodecPrefs", mVideoCodecPrefsData);
    // Has to follow the Value call for the aspect ratio, as it corrects what that call has just
    // read. The version test keeps newer values from being corrected a second time.
    if (ioPart.GetVersion() < 2) mPixelAspectRatio = ZB::CorrectedPixelAspectRatio(mPixelAspectRatio);
}

}
