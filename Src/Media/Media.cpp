#include <CV/Corvel/Corvel.h>
#include <CV/Media/IMediaInfo.h>
#include <CV/Media/MediaRelinking.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Content/ProxyPool.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Core/MessagePool.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/MediaLookUp.h>
#include <Media/MediaRelinker.h>
#include <Media/VideoStream.h>
#include <Sonarium/AudioSource.h>
#include <Sonarium/AudioWaveform.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <iterator>
#include <qelcore/Threads.h>
#include <qelmediatypes/TimeDisplay.h>
#include <string>
#include <utility>

namespace CV {

CV_CREATABLE_CLASS(Media)

struct Media::Snapshot {
    MediaFacts mFacts;
    BinaryData mMediaOpaqueData;
    IMediaInfoRef mMediaInfo;
    bool mIsPending;
    InterfaceRef<VideoStream> mVideoStream, mVideoState; // the one that is there, and what it was
    InterfaceRef<AudioStream> mAudioStream, mAudioState;
};

static UInt32 GetReasonOf(Result inResult, UInt32 inReasonBefore)
{
    switch (static_cast<UInt32>(inResult)) {
    case 0xA00C012Cu: return 2;
    case 0xA00C012Du: return kMediaOffline_FileNotFound;
    case 0xA00C012Eu: return kMediaOffline_Unreadable;
    case 0xA00C0130u: return kMediaOffline_FileNotFound;
    case 0xA00C0131u: return 9;
    case 0xA00F0007u: return inReasonBefore;
    }
    static std::atomic<bool> sReported{false};
    qelcore::debug::BreakAfterAssertDialog(sReported,
                                           "An unrecognized return code was returned from FindMediaInfo(), result = " +
                                               std::to_string(inResult));
    return kMediaOffline_Unreadable;
}

static bool IsQvxrlPath(UTF16String inPath) // of a service, not of a disk
{
    for (char16_t& unit : inPath)
        if (unit >= u'A' && unit <= u'Z') unit += u'a' - u'A';
    return inPath.find(u"qvxrl://") != UTF16String::npos || inPath.find(u"qvxrl:\\\\") != UTF16String::npos;
}

Media::Media() : Node("Media") {}

Media::~Media()
{
    StopListening(); // before anything goes: other threads may be in OnMessage
    StopConforming();
    RemoveStreams(false, false);
    if (const UInt32 count = mRelinkingCount) // a load that counts its media must not wait for this one
        qelcore::threads::AsyncCallFromMainThread(
            [count, path = mInstanceString] { ReportRelinkedMedia(count, path); });
}

MediaRef Media::Create() { return MakeObject<Media>(); }

MediaRef Media::CreateFromMediaInfo(const IMediaInfoRef& inMediaInfo, const BinaryData& inMediaOpaqueData,
                                    const PluginDependencyMap& inPluginDependencies, const ImportSettings& inSettings)
{
    QELCORE_REQUIRE(inMediaInfo != NULL);
    const MediaRef media = Create();
    media->mSettings = inSettings;
    media->mMediaOpaqueData = inMediaOpaqueData;
    media->SetDependencies(inPluginDependencies, false);
    MediaLookUp lookUp = media->PrepareLookUp();
    lookUp.Read(inMediaInfo);
    media->LinkTo(lookUp);
    return media;
}

IMediaRef Media::CreateStreamMedia(const IMediaRef& inMedia, UInt32 inStreamNumber)
{
    return MediaRef(inMedia)->Copy(inStreamNumber);
}
IMediaRef Media::Clone() const { return Copy(mSettings.mStreamNumber); }

MediaRef Media::Copy(UInt32 inStreamNumber) const
{
    const MediaRef copy = Create();
    copy->CopyInit(*this);
    static_cast<MediaFacts&>(*copy.Get()) = *this;
    copy->mSettings = mSettings;
    copy->mSettings.mStreamNumber = inStreamNumber;
    copy->mCaptureStatus = mCaptureStatus;
    copy->mIsProxy = mIsProxy;
    copy->mIsFromDocument = mIsFromDocument;
    copy->mIsPreviewMedia = mIsPreviewMedia;
    copy->mMediaOpaqueData = GetMediaOpaqueData();
    copy->SetDependencies(GetDependencyMap(), false);
    if (mReplacedMediaInfo) copy->mReplacedMediaInfo = std::make_unique<ReplacedMediaInfo>(*mReplacedMediaInfo);
    copy->mHasBeenReplaced = mHasBeenReplaced.load();

    const bool isSameStream = inStreamNumber == mSettings.mStreamNumber;
    if (mVideoStream && isSameStream) copy->AttachVideoStream(mVideoStream->Clone());
    if (mAudioStream)
        copy->AttachAudioStream(isSameStream ? mAudioStream->Clone() : IMediaStreamRef(AudioStream::Create()));

    if (const IMediaInfoRef mediaInfo = GetMediaInfo(); mediaInfo) copy->HoldCopyOf(mediaInfo);
    else if (GetMediaInfoState() != kLinked) copy->RequestRelinkAnew();
    return copy;
}

void Media::HoldCopyOf(const IMediaInfoRef& inMediaInfo)
{
    IMediaInfoRef mediaInfo;
    const Result result = inMediaInfo->Clone(GetMediaOpaqueData(), mediaInfo);
    QELCORE_ASSERT(Ulvo::ResultSucceeded(result));
    if (!Ulvo::ResultSucceeded(result) || !mediaInfo) {
        GoOffline(kMediaOffline_Unreadable);
        return;
    }
    MediaLookUp lookUp = PrepareLookUp();
    lookUp.mIgnoreVideo = true; // pictures are shared, sound is conformed for each media
    lookUp.Read(mediaInfo);
    if (mAudioStream && lookUp.mAudioSource)
        mAudioStream->SetAudioSource(lookUp.mAudioSource, mSettings.mSingleAudioChannel);
    mConformedAudioRate = lookUp.mConformedAudioRate;
    Hold(mediaInfo);
    ConformAudio();
}

template <class T> void Media::SetStream(InterfaceRef<T>& ioStream, const InterfaceRef<T>& inStream)
{
    UnregisterChild(INodePrivateRef(ioStream));
    ioStream = inStream;
    if (!inStream) return;
    inStream->SetMedia(this);
    RegisterChild(INodePrivateRef(inStream));
}

void Media::AttachVideoStream(const IMediaStreamRef& inVideoStream)
{
    QELCORE_REQUIRE(mVideoStream == NULL);
    QELCORE_REQUIRE(inVideoStream != NULL);
    QELCORE_REQUIRE(inVideoStream->GetMediaType() == kMediaType_Video);
    SetStream(mVideoStream, InterfaceRef<VideoStream>(inVideoStream));
}

void Media::AttachAudioStream(const IMediaStreamRef& inAudioStream)
{
    QELCORE_REQUIRE(mAudioStream == NULL);
    QELCORE_REQUIRE(inAudioStream != NULL);
    QELCORE_REQUIRE(inAudioStream->GetMediaType() == kMediaType_Audio);
    SetStream(mAudioStream, InterfaceRef<AudioStream>(inAudioStream));
}

void Media::RemoveStreams(bool inKeepVideo, bool inKeepAudio)
{
    if (!inKeepVideo) SetStream(mVideoStream, {});
    if (!inKeepAudio) SetStream(mAudioStream, {});
}

UInt32 Media::GetStreamCount(const Guid& inMediaType) const
{
    const bool isAny = inMediaType == kMediaType_Any;
    return (mVideoStream && (isAny || inMediaType == kMediaType_Video) ? 1 : 0) +
           (mAudioStream && (isAny || inMediaType == kMediaType_Audio) ? 1 : 0);
}

IMediaStreamRef Media::GetStream(const Guid& inType) const
{
    QELCORE_REQUIRE(inType != kMediaType_Any);
    if (inType == kMediaType_Video) return mVideoStream;
    if (inType == kMediaType_Audio) return mAudioStream;
    return {};
}

TickTime Media::GetDuration() const
{
    QELCORE_ASSERT(mVideoStream != NULL || mAudioStream != NULL);
    const TickTime videoDuration = mVideoStream ? mVideoStream->GetDuration() : kTime_Zero;
    return mAudioStream ? std::max(videoDuration, mAudioStream->GetDuration()) : videoDuration;
}

TickTime Media::GetVidDurationAtArbFrameRate(const FrameRate& inFrameRate) const
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    QELCORE_ASSERT(mediaInfo != NULL);
    if (!mediaInfo || mSettings.mIgnoreVideo) return kTime_Zero;
    QELCORE_ASSERT(mVideoStream != NULL);
    if (!mVideoStream) return kTime_Zero;
    const ZB::ISourceRef source = mVideoStream->GetSource();
    QELCORE_ASSERT(source != NULL);
    if (!source || inFrameRate == qelmediatypes::kFrameRate_Zero) return kTime_Zero;
    return source->GetDuration(mVideoStream->GetFrameRate().GetValue() / inFrameRate.GetValue());
}

IActionRef Media::CreateSetDurationAction(const TickTime& inDuration)
{
    QELCORE_REQUIRE(inDuration > qelmediatypes::kTime_Zero);
    QELCORE_REQUIRE(IsOffline());
    const auto action = CompoundAction::Create();
    if (mVideoStream) action->AddAction(mVideoStream->CreateSetDurationAction(inDuration));
    if (mAudioStream) action->AddAction(mAudioStream->CreateSetDurationAction(inDuration));
    return action;
}

void Media::SetStart(const TickTime& inStart)
{
    mStart = inStart;
    Notify(MediaChangedMessage(this));
}

MediaInfoStatus Media::GetMediaInfoStatus(bool inRequestRelink)
{
    const MediaInfoOwner::State state = GetMediaInfoState();
    if (state == kLinked) return IsOffline() ? kMediaInfo_Offline : kMediaInfo_Online;
    if (inRequestRelink && state == kStale) RequestRelink(kRelink_Foreground);
    return kMediaInfo_Pending;
}

void Media::RequestMediaInfoRelink(bool inUrgent)
{
    if (GetMediaInfoState() == kStale) RequestRelink(inUrgent ? kRelink_Urgent : kRelink_Foreground);
}

void Media::RequestRelink(RelinkPriority inPriority)
{
    if (const auto relinker = MediaRelinker::GetInstance()) relinker->Request(this, inPriority);
}

void Media::RequestRelinkAnew()
{
    MarkMediaInfoStale(); // overtakes a look-up under way, which went by what is out of date
    RequestRelink(kRelink_Background);
}

bool Media::IsOffline() const { return !mHasBeenReplaced && !GetMediaInfo(); }

bool Media::IsFileMedia() const
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    return !mediaInfo || IMediaFileRef(mediaInfo);
}

bool Media::IsFileBased() const { return IsOffline() || IMediaFileRef(GetMediaInfo()); }

bool Media::IsFileAvailable() const
{
    if (GetMediaInfoState() == kLinked && !GetMediaInfo()) return false;
    return Ulvo::PathUtils::ExistsOnDisk(mInstanceString);
}

bool Media::IsMediaFileOnDisk() const
{
    const IMediaFileRef file(GetMediaInfo());
    return file && Ulvo::PathUtils::ExistsOnDisk(file->GetFilePath());
}

bool Media::IsVideoFileMedia() const { return mVideoStream && !mInfinite && IMediaFileRef(GetMediaInfo()); }

bool Media::IsStandardRateVideoFile() const
{
    using namespace qelmediatypes;
    static constexpr FrameRate kRates[] = {kFrameRate_23976,        kFrameRate_Film24,  kFrameRate_VideoPAL,
                                           kFrameRate_VideoNTSC,    kFrameRate_Video30, kFrameRate_VideoPAL_HD,
                                           kFrameRate_VideoNTSC_HD, kFrameRate_Video60};
    const IMediaFileRef file(GetMediaInfo());
    if (!file || !file->IsVideoFile() || mInfinite || !mVideoStream || mVideoStream->HasSourcePulldown()) return false;
    return std::find(std::begin(kRates), std::end(kRates), mVideoStream->GetNativeFrameRate()) != std::end(kRates);
}

void Media::RegisterFilePath(const UTF16String& inFilePath)
{
    const IFileCacheRef fileCache = GetCorvel()->GetFileCache();
    const bool isWatched = inFilePath == mWatchedPath && !fileCache->GetFileKey(inFilePath).empty();
    UTF16String fileKey;
    fileCache->RegisterFile(inFilePath, mFileKey, fileKey);
    mFileKey = fileKey;
    if (isWatched) return; // the cache asks an owner as often as it has registered
    fileCache->RegisterFileInterest(inFilePath, this);
    mWatchedPath = inFilePath;
}

BinaryData Media::GetModificationState()
{
    const IMediaInfoRef mediaInfo = GetMediaInfoStatus(true) == kMediaInfo_Online ? GetMediaInfo() : IMediaInfoRef();
    return mediaInfo ? mediaInfo->GetModificationState() : mModificationState;
}

BinaryData Media::GetMediaOpaqueData() const
{
    const Ulvo::CriticalSectionLock lock(mMediaLock, "Media::GetMediaOpaqueData");
    return mMediaOpaqueData;
}

void Media::StoreMediaOpaqueData(const BinaryData& inData)
{
    const Ulvo::CriticalSectionLock lock(mMediaLock, "Media::SetMediaOpaqueData");
    mMediaOpaqueData = inData;
}

void Media::SetMediaOpaqueData(const BinaryData& inData)
{
    StoreMediaOpaqueData(inData);
    if (GetMediaInfoState() != kLinked) RequestRelinkAnew();
    else if (GetMediaInfo()) {
        PassOnSettings();
        ReadMediaInfoAgain();
    }
    Notify(MediaChangedMessage(this));
}

PluginDependencyMap Media::GetDependencyMap() const
{
    PluginDependencyMap dependencies;
    const_cast<Media*>(this)->GetDependencies(dependencies);
    return dependencies;
}

void Media::PassOnSettings()
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    if (const IImporterSettingsRef settings(mediaInfo); settings)
        settings->SetSettings(GetDependencyMap(), GetMediaOpaqueData());
    std::set<SInt32> shared;
    if (const IMediaFileRef file(mediaInfo); file) RefreshFile(file->GetFilePath(), shared);
}

void Media::OnDependenciesChanged()
{
    RunOnMainThread([this] {
        if (GetMediaInfoState() != kLinked) RequestRelinkAnew();
        else if (const IImporterSettingsRef settings(GetMediaInfo()); settings)
            settings->SetSettings(GetDependencyMap(), GetMediaOpaqueData());
        Notify(MediaChangedMessage(this));
    });
}

Result Media::OpenPreferences(const IMediaInfoProviderRef& inProvider)
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    QELCORE_ASSERT(mediaInfo != NULL);
    if (!mediaInfo) return -1;
    BinaryData opaqueData = GetMediaOpaqueData();
    bool needsNewMediaInfo = false;
    const Result result = mediaInfo->OpenPreferences(GetDependencyMap(), opaqueData, needsNewMediaInfo);
    if (!ResultSucceeded(result)) return result;

    MediaLookUp lookUp = PrepareLookUp();
    lookUp.mDescription.mOpaqueData = opaqueData;
    IMediaInfoRef newMediaInfo;
    if (needsNewMediaInfo &&
        (!ResultSucceeded(inProvider->CreateMediaInfo(lookUp.mDescription, newMediaInfo)) || !newMediaInfo))
        return result;
    MessagePool pool;
    {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "Media::OpenPreferences");
        StoreMediaOpaqueData(opaqueData);
        if (needsNewMediaInfo) Attach(lookUp, newMediaInfo);
        else ReadMediaInfoAgain();
        Notify(MediaChangedMessage(this));
    }
    pool.BroadcastMessages();
    return result;
}

void Media::GetProperties(UTF16String& outText)
{
    using namespace qelmediatypes;
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    const IImporterPropertiesRef properties(mediaInfo);
    if (!properties) return;
    const auto getDisplay = [](const FrameRate& inFrameRate, bool inDropFrame) {
        const TimeDisplay display = TimeDisplayFromFrameRate(inFrameRate, inDropFrame);
        return display == kTimeDisplay_None ? kTimeDisplay_2997DropTimecode : display;
    };
    const IMediaMetaDataRef metaData(mediaInfo);
    MediaProperties values{};
    values.mVideoDisplay = mVideoStream ? getDisplay(mVideoStream->GetFrameRate(), !metaData || metaData->IsDropFrame())
                                        : kTimeDisplay_None;
    values.mAudioDisplay = mAudioStream ? getDisplay(mAudioStream->GetFrameRate(), false) : kTimeDisplay_None;
    if (HasStream(kMediaType_Any)) values.mDuration = GetDuration();
    values.mOpaqueData = GetMediaOpaqueData();
    values.mStreamNumber = mSettings.mStreamNumber;
    values.mConformedAudioRate = mConformedAudioRate;
    if (mVideoStream) {
        if (mVideoStream->IsPAROverridden()) values.mPixelAspectRatio = mVideoStream->GetPixelAspectRatio();
        values.mHasPulldown = mVideoStream->HasSourcePulldown();
    }
    properties->GetProperties(values, outText);
    if (qelcore::debug::DebugDatabase::GetBool("CV.Media.GetProperties.GetImporterTestingInfo", false))
        properties->GetTestingInfo(outText);
}

bool Media::ForwardMetaDataQuery() const
{
    const IMediaMetaDataRef metaData(GetMediaInfo());
    return !mIsPreviewMedia && metaData && metaData->CanWriteXMPPacket();
}

bool Media::ForwardMediaInfoQueryA() const
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    return !mIsPreviewMedia && mediaInfo && mediaInfo->QueryA();
}

bool Media::ForwardMediaInfoQueryB() const
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    return mediaInfo && mediaInfo->QueryB();
}

bool Media::ForwardMediaInfoQueryC() const
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    return mediaInfo && mediaInfo->QueryC();
}

void Media::ReplaceMedia(const UTF16String& inFilePath, const UTF16String& inTitle, const BinaryData& inMediaOpaqueData,
                         bool inKeepVideo, bool inKeepAudio, bool inRebuildAudioSource,
                         const BinaryData& inModificationState)
{
    if (mHasBeenReplaced) return;
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    if (IMediaFileRef(mediaInfo)) RegisterFilePath(inFilePath);
    else mFileKey.clear();
    mInstanceString = inFilePath;
    mTitle = inTitle;
    RemoveStreams(inKeepVideo, inKeepAudio);
    if (inRebuildAudioSource && mediaInfo && mAudioStream) {
        SInt32 audioIndex = -1, videoIndex = -1;
        mediaInfo->GetStreamIndices(mSettings.mStreamNumber, audioIndex, videoIndex);
        const SN::IAudioSourceRef source(audioIndex < 0 ? ZB::ISourceRef()
                                                        : mediaInfo->GetStreamSource(kMediaType_Audio, audioIndex));
        if (source) mAudioStream->SetAudioSource(source, mSettings.mSingleAudioChannel);
        mAudioStream->AssignConformedAudioPath({}); // nothing was conformed: the file itself must not be taken for that
    }
    if (mediaInfo) {
        mReplacedMediaInfo.reset(
            new ReplacedMediaInfo{mediaInfo, mediaInfo->IsCacheable(), mediaInfo->GetHashFlag(), inModificationState});
        mHasBeenReplaced = true;
        SetMediaInfo({});
        ListenTo({});
    }
    StoreMediaOpaqueData(inMediaOpaqueData);
    mModificationState = inModificationState;
}

ReplacedMediaInfo Media::GetReplacedMediaInfo() const
{
    QELCORE_REQUIRE(mHasBeenReplaced != false);
    return *mReplacedMediaInfo;
}

bool Media::IsMediaEquivalentForProxy(const IMediaRef& inProxyMedia, const Guid& inMediaType) const
{
    if (inMediaType == kMediaType_Video) {
        const IVideoStreamRef proxyVideoStream(inProxyMedia->GetStream(kMediaType_Video));
        QELCORE_ASSERT(mVideoStream != NULL);
        QELCORE_ASSERT(proxyVideoStream != NULL);
        return mVideoStream && proxyVideoStream && mVideoStream->GetFrameRate() == proxyVideoStream->GetFrameRate() &&
               mVideoStream->GetDuration() == proxyVideoStream->GetDuration();
    }
    if (inMediaType != kMediaType_Audio) return true;
    const IMediaStreamRef proxyStream = inProxyMedia->GetStream(kMediaType_Audio);
    const IAudioStreamRef proxyAudioStream(proxyStream);
    QELCORE_ASSERT(mAudioStream != NULL);
    QELCORE_ASSERT(proxyAudioStream != NULL);
    if (!mAudioStream || !proxyAudioStream) return false;
    const FrameRate frameRate = mAudioStream->GetFrameRate();
    if (FrameRate(frameRate.GetValue() * mAudioStream->GetSpeed()) != proxyAudioStream->GetFrameRate()) return false;
    const TickTime duration = mAudioStream->GetDuration(), proxyDuration = proxyStream->GetDuration();
    if (duration == proxyDuration) return true;
    return mVideoStream && proxyDuration < duration &&
           proxyDuration.AddFrames(10, frameRate) >= duration; // its sound ends with a picture
}

MediaLookUp Media::PrepareLookUp() const
{
    MediaLookUp lookUp;
    MediaDescription& description = lookUp.mDescription;
    description.mImplementationID = mImplementationID;
    description.mFilePath = mInstanceString;
    description.mTitle = mTitle;
    description.mOpaqueData = GetMediaOpaqueData();
    description.mDependencies = GetDependencyMap();
    if (mVideoStream) {
        description.mIsNumberedStills = mVideoStream->IsNumberedStills();
        description.mFrameRate = mVideoStream->GetFrameRate();
        description.mPixelAspectRatio = mVideoStream->GetPixelAspectRatio();
        description.mFrameRect = mVideoStream->GetFrameRect();
    }
    if (mAudioStream) {
        description.mAudioFrameRate = mAudioStream->GetFrameRate();
        lookUp.mConformedAudioPath = mAudioStream->GetFilePath();
    }
    lookUp.mStreamNumber = mSettings.mStreamNumber;
    lookUp.mIgnoreVideo = mSettings.mIgnoreVideo;
    lookUp.mIgnoreAudio = mSettings.mIgnoreAudio;
    lookUp.mConformedAudioRate = mConformedAudioRate;
    return lookUp;
}

void Media::TakeLookUp(const MediaLookUp& inLookUp)
{
    if (LinkTo(inLookUp)) {
        if (mLoadedByProjectOpen) ConformAudio();
        Notify(MediaOnlineMessage(this));
        return;
    }
    QELCORE_ASSERT(!ResultSucceeded(inLookUp.mResult), "The importer could not be attached to the media!");
    Notify(MediaOfflineMessage(this));
}

void Media::RelinkMediaInfoIfNeeded()
{
    const UInt32 number = BeginRelink();
    if (number == 0) return;
    MediaLookUp lookUp = PrepareLookUp();
    lookUp.Find();
    const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "Media::RelinkMediaInfo");
    if (EndRelink(number, lookUp.mMediaInfo) && LinkTo(lookUp) && mLoadedByProjectOpen) ConformAudio();
}

void Media::UpdateMediaInfoStatusHandler()
{
    if (GetMediaInfoState() != kLinked) return;
    if (const UInt32 count = mRelinkingCount.exchange(0)) ReportRelinkedMedia(count, mInstanceString);
}

void Media::AttachMediaInfo(const IMediaInfoRef& inMediaInfo)
{
    QELCORE_REQUIRE(inMediaInfo != NULL);
    MediaLookUp lookUp = PrepareLookUp();
    if (!Attach(lookUp, inMediaInfo)) return;
    Notify(MediaChangedMessage(this));
    Notify(MediaOnlineMessage(this));
}

bool Media::Attach(MediaLookUp& ioLookUp, const IMediaInfoRef& inMediaInfo)
{
    ReleaseConformedFile();
    ioLookUp.Read(inMediaInfo);
    const bool isAttached = LinkTo(ioLookUp);
    QELCORE_ASSERT(isAttached, "The importer could not be attatched to the media!");
    if (isAttached) ConformAudio();
    else Notify(MediaOfflineMessage(this));
    return isAttached;
}

void Media::SetOffline(UInt32 inReason)
{
    QELCORE_REQUIRE(inReason > 0);
    GoOffline(inReason);
    Notify(MediaOfflineMessage(this));
}

void Media::GoOffline(UInt32 inReason)
{
    if (mAudioStream) mAudioStream->DetachAudioSource();
    if (mVideoStream) mVideoStream->ReleaseVideoSource();
    SetMediaInfo({});
    ListenTo({});
    mOfflineReason = inReason;
}

bool Media::LinkTo(const MediaLookUp& inLookUp)
{
    if (ResultSucceeded(inLookUp.mResult) && HasAllStreams(inLookUp)) {
        if (inLookUp.mHasVideo && !mVideoStream) AttachVideoStream(IMediaStreamRef(VideoStream::Create()));
        if (inLookUp.mHasAudio && !mAudioStream) AttachAudioStream(IMediaStreamRef(AudioStream::Create()));
    }
    if (!Apply(inLookUp)) return false;
    if (!mVideoStream || !mAudioStream) return true;

    double speed = 1.0; // the sound runs along with pictures whose frame rate is overridden
    if (const Override<FrameRate> frameRate = mVideoStream->GetFrameRateOverride(); frameRate.mIsOn) {
        const FrameRate originalFrameRate = mVideoStream->GetNativeFrameRate();
        QELCORE_ASSERT(originalFrameRate != qelmediatypes::kFrameRate_Zero);
        if (originalFrameRate != qelmediatypes::kFrameRate_Zero)
            speed = frameRate.mValue.GetValue() / originalFrameRate.GetValue();
    }
    mAudioStream->SetSpeed(speed == 0.0 ? 1.0 : speed);
    return true;
}

bool Media::HasAllStreams(const MediaLookUp& inLookUp) const
{
    return (inLookUp.mHasVideo || !mVideoStream) && (inLookUp.mHasAudio || !mAudioStream);
}

bool Media::Apply(const MediaLookUp& inLookUp)
{
    UInt32 reason = kMediaOffline_StreamMissing;
    if (!ResultSucceeded(inLookUp.mResult)) reason = GetReasonOf(inLookUp.mResult, mOfflineReason);
    else if (HasAllStreams(inLookUp)) {
        try {
            ApplyFacts(inLookUp);
            return true;
        } catch (const std::exception& error) { // the importer's sources are asked, too
            QELCORE_ASSERT(false, error.what());
        } catch (...) {
            QELCORE_ASSERT(false);
        }
        reason = kMediaOffline_Unreadable;
    }
    GoOffline(reason);
    return false;
}

void Media::ApplyFacts(const MediaLookUp& inLookUp)
{
    if (const IVideoSourceRef& source = inLookUp.mVideoSource; mVideoStream && source) {
        mVideoStream->SetVideoSource(source);
        mInfinite = source->IsInfinite();
        if (source->HasPulldown() && mVideoStream->GetRemovePulldown() < VideoStream::kKept)
            mVideoStream->SetRemovePulldown(VideoStream::kRemoved);
    }
    if (!mVideoStream) mInfinite = false;
    if (mAudioStream && inLookUp.mAudioSource)
        mAudioStream->SetAudioSource(inLookUp.mAudioSource, mSettings.mSingleAudioChannel);

    const MediaDescription& found = inLookUp.mDescription;
    mImplementationID = found.mImplementationID;
    mInstanceString = found.mFilePath;
    mTitle = found.mTitle;
    StoreMediaOpaqueData(found.mOpaqueData);
    if (found.mDependencies != GetDependencyMap()) SetDependencies(found.mDependencies, false);
    if (mActualMediaFilePath.empty())
        mActualMediaFilePath = inLookUp.mActualFilePath.empty() ? mInstanceString : inLookUp.mActualFilePath;
    if (inLookUp.mHasMetaData) ApplyMetaData(inLookUp);
    mConformedAudioRate = inLookUp.mConformedAudioRate;
    mModificationState = inLookUp.mModificationState;
    mOfflineReason = kMediaOffline_Never;
    Hold(inLookUp.mMediaInfo);
}

void Media::ApplyMetaData(const MediaLookUp& inLookUp)
{
    mStart = inLookUp.mStart;
    mAlternateStart = inLookUp.mAlternateStart;
    mUseAlternateStart = inLookUp.mUseAlternateStart;
    mLogComment = inLookUp.mLogComment;
    mTapeName = inLookUp.mTapeName;
    mAlternateTapeName = inLookUp.mAlternateTapeName;
}

void Media::Hold(const IMediaInfoRef& inMediaInfo)
{
    SetMediaInfo(inMediaInfo);
    ListenTo(inMediaInfo);
    const IMediaFileRef file(inMediaInfo);
    const UTF16String filePath = file ? file->GetFilePath() : UTF16String();
    if (filePath.empty()) mFileKey.clear();
    else RegisterFilePath(filePath);
}

void Media::ListenTo(const IMediaInfoRef& inMediaInfo)
{
    using Ulvo::StationUtils;
    const ImmutableString proxyStationID = ProxyPool::GetInstance()->GetStationID();
    if (inMediaInfo) StationUtils::AddListener(proxyStationID, *this);
    else StationUtils::RemoveListener(proxyStationID, *this);

    const ImmutableString stationID =
        inMediaInfo ? inMediaInfo->GetStationID() : ImmutableString(); // a generator may have none
    if (stationID == mStationID) return;
    if (!mStationID.empty()) StationUtils::RemoveListener(mStationID, *this);
    mStationID = stationID;
    if (!mStationID.empty()) StationUtils::AddListener(mStationID, *this);
}

void Media::ReadMediaInfoAgain()
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    if (!mediaInfo) return;
    ReleaseConformedFile();
    MediaLookUp lookUp = PrepareLookUp();
    lookUp.Read(mediaInfo);
    if (mVideoStream && lookUp.mHasVideo && !lookUp.mHasAudio)
        RemoveStreams(true, false); // the pictures stay when a file loses its sound
    if (Apply(lookUp)) ConformAudio();
    else Notify(MediaOfflineMessage(this));
}

ObjectPtr<const Media::Snapshot> Media::TakeSnapshot() const
{
    const auto snapshot = std::make_shared<Snapshot>();
    snapshot->mFacts = *this;
    snapshot->mMediaOpaqueData = GetMediaOpaqueData();
    snapshot->mMediaInfo = GetMediaInfo();
    snapshot->mIsPending = GetMediaInfoState() != kLinked;
    if (mVideoStream) {
        snapshot->mVideoStream = mVideoStream;
        snapshot->mVideoState = VideoStream::Create();
        snapshot->mVideoState->CopyState(*mVideoStream.Get());
    }
    if (mAudioStream) {
        snapshot->mAudioStream = mAudioStream;
        snapshot->mAudioState = AudioStream::Create();
        snapshot->mAudioState->CopyState(*mAudioStream.Get());
    }
    return snapshot;
}

static bool IsModified(const IMediaInfoRef& inMediaInfo, const BinaryData& inModificationState)
{
    try {
        return inMediaInfo && !(inMediaInfo->GetModificationState() == inModificationState);
    } catch (const std::exception&) {
        return false;
    }
}

void Media::PutBack(const Snapshot& inSnapshot)
{
    if (mHasBeenReplaced) return; // for good
    const bool isOtherMediaInfo = GetMediaInfo().Get() != inSnapshot.mMediaInfo.Get();
    ReleaseConformedFile();
    if (mVideoStream.Get() != inSnapshot.mVideoStream.Get()) SetStream(mVideoStream, inSnapshot.mVideoStream);
    if (mAudioStream.Get() != inSnapshot.mAudioStream.Get()) SetStream(mAudioStream, inSnapshot.mAudioStream);
    if (mVideoStream) mVideoStream->CopyState(*inSnapshot.mVideoState.Get());
    if (mAudioStream) mAudioStream->CopyState(*inSnapshot.mAudioState.Get());
    const bool hasOtherSettings = !(GetMediaOpaqueData() == inSnapshot.mMediaOpaqueData);
    StoreMediaOpaqueData(inSnapshot.mMediaOpaqueData);
    static_cast<MediaFacts&>(*this) = inSnapshot.mFacts;
    if (inSnapshot.mMediaInfo) Hold(inSnapshot.mMediaInfo);
    else {
        SetMediaInfo({});
        ListenTo({});
    }
    if (inSnapshot.mIsPending) RequestRelinkAnew();
    if (hasOtherSettings) PassOnSettings();
    if (IsModified(inSnapshot.mMediaInfo, mModificationState)) ReadMediaInfoAgain(); // nobody has listened meanwhile
    else ConformAudio();

    Notify(MediaChangedMessage(this));
    if (!isOtherMediaInfo) return;
    if (GetMediaInfo()) Notify(MediaOnlineMessage(this));
    else Notify(MediaOfflineMessage(this));
}

SN::IAudioSourceFileRef Media::GetUnfinishedAudioFile() const
{
    if (!mAudioStream || !GetMediaInfo()) return {};
    const SN::IAudioSourceFileRef file(mAudioStream->GetSource());
    return file && !file->IsValid(false) ? file : SN::IAudioSourceFileRef();
}

void Media::ConformAudio()
{
    if (const SN::IAudioSourceFileRef file = GetUnfinishedAudioFile(); file) file->StartConforming();
}

void Media::StopConforming()
{
    if (const SN::IAudioSourceFileRef file = GetUnfinishedAudioFile(); file) file->StopConforming();
}

void Media::ReleaseConformedFile()
{
    StopConforming();
    if (const IMediaFileRef file(mAudioStream ? mAudioStream->GetSource() : ZB::ISourceRef()); file)
        file->QuietFile(file->GetFilePath(), 0, GetMediaOpaqueData());
}

void Media::FinishAudioConform()
{
    const SN::IAudioSourceFileRef file(mAudioStream ? mAudioStream->GetSource() : ZB::ISourceRef());
    if (file && file->IsValid(false)) file->FinishConforming();
}

void Media::StartAudioConform()
{
    if (GetProjectKey().empty() || !mAudioStream) return;
    mAudioStream->SetRemovedFromProject(false);
    ConformAudio();
}

void Media::OnRemoveFromProject()
{
    const SN::IAudioSourceFileRef file = GetUnfinishedAudioFile();
    if (!file) return;
    file->StopConforming();
    if (file->GetConformedDuration() !=
        kTime_Zero) { // another project may conform the same file: this part is not for both
        MediaLookUp lookUp = PrepareLookUp();
        lookUp.mIgnoreVideo = true;
        lookUp.mConformedAudioPath.clear();
        lookUp.Read(GetMediaInfo());
        if (lookUp.mAudioSource) mAudioStream->SetAudioSource(lookUp.mAudioSource, mSettings.mSingleAudioChannel);
    }
    mAudioStream->SetRemovedFromProject(true);
}

void Media::VisitParts(const PartVisitor& inVisit)
{
    inVisit(mVideoStream);
    inVisit(mAudioStream);
}

void Media::PrepareSave(PreProcessContext& ioContext)
{
    ProjectPasses::PrepareSave(ioContext);
    mRelativePath = ioContext.GetRelativePath(mInstanceString);
}

void Media::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    mLoadedByProjectOpen = inLoadSupport->GetLoadType() == kProjectLoadType_Open;
    mRelativePath.clear();
    if (!mLoadedByProjectOpen) MakeIDUnique();
    if (mOfflineReason != kMediaOffline_UserRequest && mOfflineReason != 8) {
        if (mInstanceString.empty()) mOfflineReason = kMediaOffline_FileNotFound;
        else FindFileAfterLoad(inLoadSupport->GetLoadStatus());
    }
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
}

void Media::FindFileAfterLoad(const IProjectLoadStatusRef& inLoadStatus)
{
    const bool isFilePath =
        mInstanceString.find_first_of(u"/\\") != UTF16String::npos; // else the identifier of a generator
    if (inLoadStatus && isFilePath && !IsQvxrlPath(mInstanceString) && !Ulvo::PathUtils::ExistsOnDisk(mInstanceString))
        inLoadStatus->AddMissingItem(IMediaRef(this));
    MarkMediaInfoStale();
    if (mLoadedByProjectOpen && isFilePath && MediaRelinker::GetInstance() && IsAsyncMediaRelinkingAllowed()) {
        mRelinkingCount = CountMediaToRelink();
        RequestRelink(kRelink_Background);
    } else RelinkMediaInfoIfNeeded();
    Utils::AppendMissingDependencies(inLoadStatus, this, mTitle);
}

void Media::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(2, "Media");
    const UInt32 version = ioPart.GetVersion();
    if (ioPart.IsReading()) mIsFromDocument = true;
    if (ioPart.IsReading() && version == 2) mConformedAudioRate = qelmediatypes::kFrameRate_Audio48000;
    Node::Serialize(ioPart);
    ioPart.Value("FilePath", mInstanceString);
    ioPart.Value("RelativePath", mRelativePath, {});
    if (version >= 12) ioPart.Value("ImplementationID", mImplementationID);
    ioPart.Value("Title", mTitle);
    ioPart.Value("FileKey", mFileKey);
    ioPart.Value("Start", mStart);
    ioPart.Value("AlternateStart", mAlternateStart);
    ioPart.Value("TapeName", mTapeName);
    ioPart.Value("AlternateTapeName", mAlternateTapeName);
    ioPart.Value("LogComment", mLogComment);
    ioPart.Value("Infinite", mInfinite);
    ioPart.Value("OfflineReason", mOfflineReason);
    ioPart.Value("CaptureStatus", AsUnsigned(mCaptureStatus));
    SerializeStreams(ioPart);
    ioPart.Value("ConformedAudioRate", mConformedAudioRate);
    if (version >= 4) {
        ioPart.Value("IgnoreVideo", mSettings.mIgnoreVideo);
        ioPart.Value("IgnoreAudio", mSettings.mIgnoreAudio);
        ioPart.Value("SingleAudioChannel", mSettings.mSingleAudioChannel);
    }
    ioPart.Value("StreamNumber", mSettings.mStreamNumber);
    ioPart.Value("ImporterPrefs", mMediaOpaqueData);
    if (version >= 17) {
        ioPart.Value("IsProxy", mIsProxy);
        ioPart.Value("ModificationState", mModificationState);
    }
    if (version >= 19) ioPart.Value("ActualMediaFilePath", mActualMediaFilePath);
    if (version >= 11) SerializeDependencies(ioPart);
    if (version < 14) ReadGenerator(ioPart);
}

void Media::SerializeStreams(StoredPart& ioPart)
{
    InterfaceRef<VideoStream> videoStream = mVideoStream;
    InterfaceRef<AudioStream> audioStream = mAudioStream;
    if (ioPart.GetVersion() >= 15) {
        ioPart.Object("AudioStream", audioStream);
        ioPart.Object("VideoStream", videoStream);
    } else {
        std::vector<IMediaStreamRef> streams;
        ioPart.Objects("Streams", "Stream", streams);
        for (const IMediaStreamRef& stream : streams) {
            if (stream->GetMediaType() == kMediaType_Video) videoStream = InterfaceRef<VideoStream>(stream);
            if (stream->GetMediaType() == kMediaType_Audio) audioStream = InterfaceRef<AudioStream>(stream);
        }
    }
    if (ioPart.IsWriting()) return;
    SetStream(mVideoStream, videoStream);
    SetStream(mAudioStream, audioStream);
}

// Generated media and importers before they had GUIDs.
void Media::ReadGenerator(StoredPart& ioPart)
{
    const UInt32 version = ioPart.GetVersion();
    bool isSynthetic = mInstanceString.empty();
    if (version >= 7) ioPart.Value("Synthetic", isSynthetic, false);
    if (version < 12)
        mImplementationID =
            Guid(isSynthetic ? "42008e7a-de6f-4270-96de-7e287abb9b4b" : "1fa18bfa-255c-44b1-ad73-56bcd99fceaf");
    if (version > 12 || !isSynthetic) return;
    QELCORE_ASSERT(mInstanceString.empty());
    UInt32 streamType = 0;
    ioPart.Value("StreamType", streamType);
    mInstanceString = qelcore::utility::NumberToString(streamType);
}

// On the main thread the update is done when this returns; elsewhere it may still wait for its turn.
void Media::RunOnMainThread(std::function<void()> inUpdate)
{
    if (qelcore::threads::IsMainThread()) {
        const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "Media::RunOnMainThread");
        inUpdate();
    } else if (const auto relinker = MediaRelinker::GetInstance()) relinker->Update(this, std::move(inUpdate));
}

InterfaceRef<AudioStream> Media::GetConformedFile() const
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "Media::GetConformedFile");
    return mAudioStream;
}

void Media::QuietFile(const UTF16String& inFilePath, SInt32 inValue)
{
    const BinaryData opaqueData = GetMediaOpaqueData();
    if (const IMediaFileRef file(GetMediaInfo()); file) file->QuietFile(inFilePath, inValue, opaqueData);
    if (const auto conformed = GetConformedFile(); conformed)
        conformed->QuietFile(conformed->GetFilePath(), inValue, opaqueData);
}

Result Media::RefreshFile(const UTF16String& inFilePath, std::set<SInt32>& ioShared)
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    const BinaryData opaqueData = GetMediaOpaqueData();
    const PluginDependencyMap dependencies = GetDependencyMap();
    Result result = 0;
    if (const IMediaFileRef file(mediaInfo); file) {
        result = file->RefreshFile(inFilePath, ioShared, opaqueData, dependencies);
        UInt32 reason = result == kResult_FileUnreadable ? kMediaOffline_Unreadable : kMediaOffline_Never;
        if (reason == kMediaOffline_Never && !HasStreamsOf(mediaInfo)) reason = kMediaOffline_StreamMissing;
        if (reason != kMediaOffline_Never) {
            RunOnMainThread([this, mediaInfo, reason] {
                if (GetMediaInfo() == mediaInfo) SetOffline(reason);
            });
            if (reason == kMediaOffline_StreamMissing) return result;
        }
    }
    const auto conformed = GetConformedFile();
    if (conformed && result != kResult_MediaFileNotFound)
        conformed->RefreshFile(conformed->GetFilePath(), ioShared, opaqueData, dependencies);
    return result;
}

bool Media::HasStreamsOf(const IMediaInfoRef& inMediaInfo) const
{
    SInt32 audioIndex = -1, videoIndex = -1;
    inMediaInfo->GetStreamIndices(mSettings.mStreamNumber, audioIndex, videoIndex);
    const Ulvo::CriticalSectionLock lock(GetCorvelLock(), "Media::HasStreamsOf");
    return (!mVideoStream || videoIndex >= 0) && (!mAudioStream || audioIndex >= 0);
}

Result Media::DeleteFile(const UTF16String& inFilePath)
{
    const IMediaFileRef file(GetMediaInfo());
    const Result result = file ? file->DeleteFile(inFilePath) : Ulvo::kResult_Failure; // then the file cache does it
    if (const auto conformed = GetConformedFile(); conformed) conformed->DeleteFile(inFilePath);
    return result;
}

void Media::OnChildMessage(const Message& inMessage)
{
    if (MessageCast<MediaStreamChangedMessage>(inMessage)) Notify(MediaChangedMessage(this));
}

void Media::OnMessage(const Message& inMessage)
{
    if (const auto* const added = MessageCast<ProxyAddedToPoolMessage>(inMessage)) { // main thread
        if (added->mParam1 == mInstanceString) Notify(*added);
        return;
    }
    const auto relinker = MediaRelinker::GetInstance();
    UlvoUnknown* const object = relinker ? GetReferenceBroker()->AcquireObject() : nullptr; // null while it is going
    if (!object) return;
    const MediaRef media(this);
    object->Release();

    std::function<void()> update;
    bool merges = true;
    if (MessageCast<MediaInfoChangedMessage>(inMessage)) {
        update = [this] {
            ReadMediaInfoAgain();
            Notify(MediaChangedMessage(this));
        };
    } else if (MessageCast<MediaInfoDeletedMessage>(inMessage)) {
        update = [this] {
            SetOffline(kMediaOffline_FileNotFound);
            Notify(MediaChangedMessage(this));
        };
    } else if (const auto* const changed = MessageCast<MediaMetaDataChangedMessage>(inMessage)) {
        update = [this, writeID = changed->mParam2] { ReadMetaDataAgain(writeID); };
        merges = false;
    } else if (MessageCast<MediaMetaDataLoggingInfoChangedMessage>(inMessage)) {
        update = [this] { ReadMetaDataAgain(0); };
        merges = false;
    } else if (const auto* const written = MessageCast<MediaMetaDataWriteCompleteMessage>(inMessage)) {
        update = [this, message = *written] { Notify(message); };
        merges = false;
    } else if (const auto* const waveform = MessageCast<SN::AudioWaveformChangedMessage>(inMessage)) {
        update = [this, streamNumber = waveform->mParam1] {
            if (streamNumber == static_cast<SInt32>(mSettings.mStreamNumber))
                Notify(MediaPropertiesChangedMessage(this));
        };
    } else return;
    const auto updateWhenHeld = [this, mediaInfo = GetMediaInfo(), update = std::move(update)] {
        if (GetMediaInfo().Get() == mediaInfo.Get()) update(); // else another one has taken its place
    };
    relinker->Update(media, updateWhenHeld, merges);
}

void Media::ReadMetaDataAgain(UInt32 inWriteID)
{
    MediaLookUp lookUp;
    lookUp.ReadMetaData(GetMediaInfo());
    if (lookUp.mHasMetaData) ApplyMetaData(lookUp);
    Notify(MediaMetaDataChangedMessage(this, inWriteID));
}

}
