/*
 * Holds what is known of a piece of video as facts with overrides beside them. The facts come from
 * a VideoStreamInfo, a video source or a stored document, and the getters for frame rate and
 * duration work out their answer from both each time they are asked. A new source is read into a
 * scratch stream and then copied over, with the same copying that cloning uses. Color profiles and
 * the presence of pulldown are asked of the source itself, so without one the answer is empty or
 * no. Loading takes two steps: Serialize reads the fields and notes the version, which
 * CompleteLoad then needs.
 */
#include <CV/Core/ClassIDs.h>
#include <CV/Core/StoredPart.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Core/CreatableClass.h>
#include <Media/Action/OverrideAction.h>
#include <Media/VideoStream.h>
#include <Zephyrbase/PixelAspect.h>
#include <Zephyrbase/Source.h>
#include <algorithm>

namespace CV {

CV_CREATABLE_CLASS(VideoStream)

using SetRemovePulldownAction =
    SetValueAction<&VideoStream::GetRemovePulldown, &VideoStream::SetRemovePulldown, &MediaStreamOld::NotifyChanged>;

// An alpha type without a case here, such as none, leaves mCode at its initial value.
// Premultiplied becomes 5, although 3 and 4 are read as premultiplied too.
StoredAlphaType::StoredAlphaType(AlphaChannel inAlphaType)
{
    switch (inAlphaType) {
    case qelmediatypes::kAlphaChannel_Straight: mCode = 1; break;
    case qelmediatypes::kAlphaChannel_Premultiplied: mCode = 5; break;
    case qelmediatypes::kAlphaChannel_Ignore: mCode = 2; break;
    default: break;
    }
}

// A code that is not listed counts as no alpha and is not an error. The conversion leaves mCode
// alone, so a 3 or 4 from an old document stays until another type is assigned.
StoredAlphaType::operator AlphaChannel() const
{
    switch (mCode) {
    case 1: return qelmediatypes::kAlphaChannel_Straight;
    case 2: return qelmediatypes::kAlphaChannel_Ignore;
    case 3: // with a black or a white matte, in old documents
    case 4:
    case 5: return qelmediatypes::kAlphaChannel_Premultiplied;
    default: return qelmediatypes::kAlphaChannel_None;
    }
}

template <class T> static T& GetStoredValue(T& ioValue) { return ioValue; }
// Being no template, this overload is preferred for an alpha type, so the raw code goes to the
// document and comes back through the reference.
static UInt32& GetStoredValue(StoredAlphaType& ioValue) { return ioValue.mCode; }

// Reads or writes one fact together with its override. The overriding value is passed on even
// while its flag is off, so it survives saving and loading.
template <class T>
void SerializeFact(StoredPart& ioPart, const char* inOwnKey, T& ioOwn, const char* inFlagKey, const char* inKey,
                   Override<T>& ioOverride)
{
    if constexpr (std::is_same_v<T, bool>) ioPart.Value(inOwnKey, ioOwn, false);
    else ioPart.Value(inOwnKey, GetStoredValue(ioOwn));
    ioPart.Value(inFlagKey, ioOverride.mIsOn);
    ioPart.Value(inKey, GetStoredValue(ioOverride.mValue));
}

template <class T>
IActionRef IVideoStream::CreateOverrideAction(Override<T> Facts::*inFact, const Override<T>& inOverride)
{
    return CreateAction(OverrideAction<T>{this, inFact, inOverride});
}
// The template's body is visible only here, so a type that other files use needs an instantiation
// in this list, or they will not link. The one for ColorProfile comes from its use in
// CreateSelectColorProfileAction.
template IActionRef IVideoStream::CreateOverrideAction(Override<PixelAspectRatio> Facts::*,
                                                       const Override<PixelAspectRatio>&);
template IActionRef IVideoStream::CreateOverrideAction(Override<StoredAlphaType> Facts::*,
                                                       const Override<StoredAlphaType>&);
template IActionRef IVideoStream::CreateOverrideAction(Override<bool> Facts::*, const Override<bool>&);
template IActionRef IVideoStream::CreateOverrideAction(Override<ParamColor> Facts::*, const Override<ParamColor>&);
template IActionRef IVideoStream::CreateOverrideAction(Override<CV::FieldType> Facts::*,
                                                       const Override<CV::FieldType>&);

IActionRef IVideoStream::CreateSelectColorProfileAction(bool inSelect, const ColorProfile& inProfile)
{
    // Deselecting stores an empty profile, so the override does not keep the former choice.
    return CreateOverrideAction(&Facts::mColorProfile, {inSelect, inSelect ? inProfile : ColorProfile()});
}

InterfaceRef<VideoStream> VideoStream::Create() { return MakeObject<VideoStream>(); }

void VideoStream::SetStreamInfo(const VideoStreamInfo& inInfo)
{
    // Numbered stills count as moving pictures: when the info sets both flags, mIsStill becomes
    // false and mIsNumberedStills true.
    mIsStill = inInfo.mIsStill && !inInfo.mIsNumberedStills;
    mIsContinuousTime = false;
    mIsNumberedStills = inInfo.mIsNumberedStills;
    mFrameRate = inInfo.mFrameRate;
    mCodecType = inInfo.mCodecType;
    mFrameRect = inInfo.mFrameRect;
    mOwnPAR = inInfo.mPixelAspectRatio;
    // The info already carries a stored code, so it bypasses the conversion from AlphaChannel.
    mOwnAlphaType.mCode = inInfo.mAlphaType;
    mDuration = inInfo.mDuration;
    mOwnFieldType = qelmediatypes::kFieldType_Invalid;
    mOwnInvertAlpha = inInfo.mInvertAlpha;
}

void VideoStream::SetVideoSource(const IVideoSourceRef& inVideoSource)
{
    QELCORE_REQUIRE(inVideoSource != NULL);
    QELCORE_REQUIRE(ZB::ISourceRef(inVideoSource) != NULL);
    const InterfaceRef<VideoStream> told = Create(); // a source that throws half-way has changed nothing
    // Starting from the present state keeps the overrides and the pulldown choice, which ReadFacts
    // does not set.
    told->CopyState(*this);
    told->ReadFacts(inVideoSource);
    CopyState(*told.Get());
}

// Call this on a scratch stream, as SetVideoSource does: mVideoSource changes before the facts are
// fetched, so an exception on the way leaves the new source beside old facts.
void VideoStream::ReadFacts(const IVideoSourceRef& inVideoSource)
{
    const ZB::ISourceRef source(inVideoSource);
    mVideoSource = inVideoSource;
    mIsStill = source->GetSourceKind() == ZB::kSourceKind_Still;
    mIsContinuousTime = inVideoSource->IsContinuousTime();
    mIsNumberedStills = inVideoSource->IsNumberedStills();
    mFrameRate = inVideoSource->GetFrameRate();
    mCodecType = inVideoSource->GetCodecType();
    mFrameRect = inVideoSource->GetFrameRect();
    mOwnPAR = inVideoSource->GetPixelAspectRatio();
    mPARIsUncertain = inVideoSource->PARIsUncertain();
    mOwnAlphaType = inVideoSource->GetAlphaType();
    mOwnIgnoreAlpha = false; // a source says that with its alpha type
    mAlphaInfoIsUncertain = inVideoSource->AlphaInfoIsUncertain();
    mOwnInvertAlpha = inVideoSource->GetInvertAlpha();
    mOwnAlphaMatteColor = inVideoSource->GetAlphaMatteColor();
    mOwnFieldType = inVideoSource->GetFieldType();
    mFieldTypeIsUncertain = inVideoSource->FieldTypeIsUncertain();
    mDuration = source->GetDuration();
}

void VideoStream::ReleaseVideoSource() { mVideoSource.Clear(); }

void VideoStream::SetOverriddenFrameRect(bool inOverride, const ParamRect& inFrameRect)
{
    mFrameRectOverride = {inOverride, inFrameRect};
}

// Clone and SetVideoSource both depend on this list. A field of VideoStream that is left out would
// be missing from clones, and a fact newly read from a source would never reach the real stream.
void VideoStream::CopyState(const VideoStream& inSource)
{
    static_cast<IVideoStream&>(*this) = inSource;
    mDuration = inSource.mDuration;
    mVideoSource = inSource.mVideoSource;
    mFrameRate = inSource.mFrameRate;
    mFrameRateOverride = inSource.mFrameRateOverride;
    mFrameRect = inSource.mFrameRect;
    mFrameRectOverride = inSource.mFrameRectOverride;
    mRemovePulldown = inSource.mRemovePulldown;
}

ZB::ISourceRef VideoStream::GetSource() const { return ZB::ISourceRef(mVideoSource); }

IMediaStreamRef VideoStream::Clone() const
{
    const InterfaceRef<VideoStream> copy = Create();
    copy->CopyInit(*this);
    copy->CopyState(*this);
    return copy;
}

FrameRate VideoStream::GetNativeFrameRate() const
{
    // Removing pulldown leaves four frames of every five, so 30 frames per second become 24.
    return IsPulldownRemoved() ? FrameRate(mFrameRate.GetValue() * 4.0 / 5.0) : mFrameRate;
}

void VideoStream::SetFrameRateOverride(const Override<FrameRate>& inOverride)
{
    mFrameRateOverride = inOverride;
    NotifyChanged();
}

FrameRate VideoStream::GetFrameRate() const
{
    // An override is taken as the final rate and is not reduced for removed pulldown.
    return mFrameRateOverride.mIsOn ? mFrameRateOverride.mValue : GetNativeFrameRate();
}

// With an overridden rate the same frames play at another speed. Ten seconds at 30 are 300 frames,
// which last 12 seconds at 25; with pulldown removed only 240 are left, which last 9.6. Without an
// override, removal changes nothing here, as 240 frames at 24 still last 10 seconds.
TickTime VideoStream::GetDuration() const
{
    // A zero override would be a division by zero below, so the stored duration is returned.
    if (!mFrameRateOverride.mIsOn || mFrameRateOverride.mValue == qelmediatypes::kFrameRate_Zero) return mDuration;
    const TickTime duration = mDuration * mFrameRate.GetValue() / mFrameRateOverride.mValue.GetValue();
    return IsPulldownRemoved() ? duration * 4 / 5 : duration;
}

bool VideoStream::HasSourcePulldown() const { return mVideoSource && mVideoSource->HasPulldown(); }
bool VideoStream::IsColorProfileSupported() const
{
    return mVideoSource && mVideoSource->IsColorProfileSupported(GetMediaOpaqueData());
}
bool VideoStream::IsColorProfileFlagSet() const
{
    return mVideoSource && mVideoSource->IsColorProfileFlagSet(GetMediaOpaqueData());
}

IActionRef VideoStream::CreateSetRemovePulldownAction(bool inRemove)
{
    // Both values differ from kNeverSet, so a deliberate no can be told from no choice at all.
    return CreateAction(SetRemovePulldownAction(this, inRemove ? kRemoved : kKept));
}

ColorProfile VideoStream::GetColorProfile() const
{
    // A selected profile is hidden, not forgotten, while the source does not support profiles.
    if (!IsColorProfileSupported()) return {};
    return mColorProfile.mIsOn ? mColorProfile.mValue : GetDefaultColorProfile();
}

ColorProfile VideoStream::GetDefaultColorProfile() const
{
    if (!IsColorProfileSupported()) return {};
    std::vector<ColorProfile> profiles;
    mVideoSource->GetColorProfiles(GetMediaOpaqueData(), profiles);
    // The first profile that the source lists is the default.
    return profiles.empty() ? ColorProfile() : profiles.front();
}

BinaryData VideoStream::GetMediaOpaqueData() const { return GetMedia()->GetMediaOpaqueData(); }

void VideoStream::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    if (mLoadedVersion >= kVersionOfCorrectedRatios || !inLoadSupport->CorrectsPixelAspectRatios()) return;
    // Noting the new version makes a second call return early, so no ratio is corrected twice.
    mLoadedVersion = kVersionOfCorrectedRatios;
    const PixelAspectRatio ownPAR = ZB::CorrectedPixelAspectRatio(mOwnPAR),
                           overriddenPAR = ZB::CorrectedPixelAspectRatio(mPAR.mValue);
    // Compared before the assignments below, which would hide the difference. The overriding ratio
    // is corrected even if it is switched off, since it can be switched on later.
    const bool isChanged = ownPAR != mOwnPAR || overriddenPAR != mPAR.mValue;
    mOwnPAR = ownPAR;
    mPAR.mValue = overriddenPAR;
    if (!isChanged) return;
    if (const IProjectLoadStatusRef loadStatus = inLoadSupport->GetLoadStatus())
        loadStatus->SetPixelAspectRatiosCorrected();
}

const StoredClass& VideoStream::GetStoredClass() const
{
    static constexpr StoredClass kStored{"VideoStream", kVideoStreamClassID, 13};
    return kStored;
}

void VideoStream::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(4, "VideoStream");
    ioPart.Value("IsStill", mIsStill, false);
    ioPart.Value("IsContinuousTime", mIsContinuousTime, false);
    // The key depends on the document's version, because the flag had another name before version
    // 7.
    ioPart.Value(ioPart.GetVersion() < 7 ? "IsFrameStore" : "IsNumberedStills", mIsNumberedStills, false);
    ioPart.Value("FrameRate", mFrameRate);
    ioPart.Value("IsFrameRateOverridden", mFrameRateOverride.mIsOn, false);
    ioPart.Value("OveriddenFrameRate", mFrameRateOverride.mValue); // spelled like this
    ioPart.Value("CodecType", mCodecType, 0);
    ioPart.Value("FrameRect", mFrameRect);
    SerializePAR(ioPart);
    ioPart.Value("PARIsUncertain", mPARIsUncertain);
    SerializeAlphaType(ioPart);
    ioPart.Value("AlphaInfoIsUncertain", mAlphaInfoIsUncertain);
    SerializeIgnoreAlpha(ioPart);
    SerializeInvertAlpha(ioPart);
    SerializeAlphaMatteColor(ioPart);
    ioPart.Value("Duration", mDuration);
    ioPart.Value("RemovePulldown", mRemovePulldown, kNeverSet);
    SerializeFieldType(ioPart);
    ioPart.Value("FieldTypeIsUncertain", mFieldTypeIsUncertain);
    SerializeColorProfile(ioPart);
    // The lines below adjust values that were just read; writing must leave the stream as it is.
    if (ioPart.IsWriting()) return;
    mLoadedVersion = ioPart.GetVersion(); // the pass after the load corrects old pixel aspect ratios
    mDuration = std::min(mDuration, kStillMediaDuration);
    // Replaces whatever was read, so that streams from such projects can be told from those with a
    // choice of their own.
    if (ioPart.GetVersion() < 9) mRemovePulldown = kFromOldProject;
    if (ioPart.GetVersion() < 10) mOwnFieldType = qelmediatypes::kFieldType_Invalid;
}

void VideoStream::SerializeColorProfile(StoredPart& ioPart)
{
    ioPart.Value("IsColorProfileSelected", mColorProfile.mIsOn, false);
    // Name and data are in the document only if a profile is selected, so the flag must be handled
    // first.
    if (!mColorProfile.mIsOn) return;
    ColorProfile& profile = mColorProfile.mValue;
    BinaryData data = profile.data ? BinaryData(profile.data->data(), profile.data->size()) : BinaryData();
    ioPart.Value("SelectedColorProfileName", profile.name);
    ioPart.Value("SelectedColorProfileData", data);
    // Empty data leaves the profile's memory untouched. Otherwise a new block is made, as other
    // copies of the profile may share the old one.
    if (ioPart.IsReading() && data.GetSize() > 0)
        profile.data =
            std::make_shared<qelcore::utility::RecycledMemory>(data.GetData(), data.GetData() + data.GetSize());
}

}
