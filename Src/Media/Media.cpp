/*
 * Holds one media: up to one video and one audio stream as child nodes, the importer's media info
 * behind them, and the path and settings that lead to it. A new media and a copy take the same
 * way: a look-up is prepared, reads the media info and is handed to GoOnlineOrOffline.
 * ReplaceMedia goes the other way, swaps the path and lets go of the info after keeping a record
 * of it. Removing or replacing streams runs in ChangeModel with the data lock, while mMediaLock
 * guards the reference to that lock and the owned path.
 */
#include <CV/Corvel/Corvel.h>
#include <CV/Media/IMediaInfo.h>
#include <CV/Media/MediaRelinking.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <Core/CompoundAction.h>
#include <Core/CreatableClass.h>
#include <Core/DataLock.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/MediaLookUp.h>
#include <Media/MediaRelinker.h>
#include <Media/VideoStream.h>
#include <Sonarium/AudioSource.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <iterator>
#include <qelcore/Threads.h>
#include <utility>

namespace CV {

CV_CREATABLE_CLASS(Media)

Media::Media() : Node("Media") {}

Media::~Media()
{
    StopListening(); // before anything goes: other threads may be in OnMessage
    // Finds the file through mAudioStream, so it has to come before the streams are cleared.
    StopConforming();
    // Without RemoveStreams, whose messages need memory: nobody is left to hear them.
    SetStream(mVideoStream, {});
    SetStream(mAudioStream, {});
    // A load that counts its media must not wait for this one.
    if (const UInt32 count = mRelinkingCount) ReportReleasedMedia(count, std::move(mInstanceString));
}

// Memory can only run out for a sequence without a project, which makes its executor here. It has no players, and so the
// media can do without.
static DataLockRef FindDataLock(INodePrivate* inRoot)
try {
    return DataLockRef(inRoot->GetExecutor()->GetDataLock());
} catch (const std::bad_alloc&) {
    return {};
}

void Media::SetRootNode(INodePrivate* inRoot)
{
    // Has to be asked before the base class takes over the new root, or the two would be equal.
    const bool isJoining = inRoot && inRoot != GetRootNode();
    Node::SetRootNode(inRoot);
    // The mark comes from OnRemoveFromProject, or from a load that does not open a project.
    // Conforming goes on once the media has a root again.
    if (isJoining && mAudioStream && mAudioStream->IsRemovedFromProject()) StartAudioConformSoon();
    DataLockRef dataLock = inRoot ? FindDataLock(inRoot) : DataLockRef();
    // Without a root, or when memory ran out, the former data lock stays in use.
    if (!dataLock) return;
    const Ulvo::CriticalSectionLock lock(mMediaLock);
    if (mDataLock) dataLock->ShareWith(*mDataLock.Get()); // players of both may read it now
    // The former lock ends up in the local variable. That was declared before the critical section
    // guard, so it is released after mMediaLock is free.
    mDataLock.Swap(dataLock);
}

IDataLockRef Media::GetDataLock()
{
    const Ulvo::CriticalSectionLock lock(mMediaLock);
    return mDataLock;
}

MediaRef Media::Create() { return MakeObject<Media>(); }

MediaRef Media::CreateFromMediaInfo(const IMediaInfoRef& inMediaInfo, const BinaryData& inMediaOpaqueData,
                                    const PluginDependencyMap& inPluginDependencies, const ImportSettings& inSettings)
{
    QELCORE_REQUIRE(inMediaInfo != NULL);
    const MediaRef media = Create();
    media->mSettings = inSettings;
    media->mMediaOpaqueData = inMediaOpaqueData;
    media->SetDependencies(inPluginDependencies, /*inNotify=*/false);
    // Settings, opaque data and dependencies are in place by now, so the look-up can start from
    // them.
    MediaLookUp lookUp = media->PrepareLookUp();
    lookUp.Read(inMediaInfo);
    media->GoOnlineOrOffline(lookUp);
    return media;
}

IMediaRef Media::CreateStreamMedia(const IMediaRef& inMedia, UInt32 inStreamNumber)
{
    // Another stream number gives a copy without pictures, as Copy clones streams just for the
    // same number.
    return MediaRef(inMedia)->Copy(inStreamNumber);
}
IMediaRef Media::Clone() const { return Copy(mSettings.mStreamNumber); }

// Builds the copy in three steps: plain facts and settings, then the streams, then the media info.
// The streams must be attached before HoldCopyOf, which decides by them what the look-up has to
// read.
MediaRef Media::Copy(UInt32 inStreamNumber) const
{
    const MediaRef copy = Create();
    copy->CopyInit(*this);
    // Assigns just the MediaFacts part of the object; the lines after it copy the rest one by one.
    static_cast<MediaFacts&>(*copy.Get()) = *this;
    copy->mSettings = mSettings;
    copy->mSettings.mStreamNumber = inStreamNumber;
    copy->mCaptureStatus = mCaptureStatus;
    copy->mIsProxy = mIsProxy;
    copy->mIsFromDocument = mIsFromDocument;
    copy->mIsPreviewMedia = mIsPreviewMedia;
    copy->mMediaOpaqueData = GetMediaOpaqueData();
    copy->SetDependencies(GetDependencyMap(), /*inNotify=*/false);
    // The record is owned by one media, so the copy gets a record of its own.
    if (mReplacedMediaInfo) copy->mReplacedMediaInfo = std::make_unique<ReplacedMediaInfo>(*mReplacedMediaInfo);
    copy->mHasBeenReplaced = mHasBeenReplaced.load();

    const bool isSameStream = inStreamNumber == mSettings.mStreamNumber;
    if (mVideoStream && isSameStream) copy->AttachVideoStream(mVideoStream->Clone());
    // For another stream number the sound of this one would be wrong, so an empty audio stream
    // keeps the place until the look-up has read the right sound.
    if (mAudioStream)
        copy->AttachAudioStream(isSameStream ? mAudioStream->Clone() : IMediaStreamRef(AudioStream::Create()));
    if (mLostAudioStream && isSameStream) copy->mLostAudioStream = InterfaceRef<AudioStream>(mLostAudioStream->Clone());

    // A copy of an online media gets its own clone of the info. Otherwise it asks for a new
    // look-up, unless the state is kLinked already.
    if (const IMediaInfoRef mediaInfo = GetMediaInfo(); mediaInfo) copy->HoldCopyOf(mediaInfo);
    else if (GetMediaInfoState() != kLinked) copy->RequestRelinkAnew();
    return copy;
}

// Gives a fresh copy its own media info while it keeps the pictures that were cloned from the
// original. Called by Copy after the streams are attached.
void Media::HoldCopyOf(const IMediaInfoRef& inMediaInfo)
{
    IMediaInfoRef mediaInfo;
    const Result result = inMediaInfo->Clone(GetMediaOpaqueData(), mediaInfo);
    QELCORE_ASSERT(Ulvo::ResultSucceeded(result));
    // After a failure nothing half made is read: the look-up goes on with an empty reference.
    if (!Ulvo::ResultSucceeded(result)) mediaInfo.Clear();
    MediaLookUp lookUp = PrepareLookUp();
    lookUp.mIgnoreVideo = true; // pictures are shared, sound is conformed for each media
    // A lost audio stream counts as well, so its sound is still looked for.
    lookUp.mIgnoreAudio = !mAudioStream && !mLostAudioStream;
    lookUp.Read(mediaInfo);
    // Read was told to ignore the pictures and cannot answer this, so the attached stream does.
    lookUp.mHasVideo = bool(mVideoStream);
    lookUp.mHasMetaData = false; // it was copied, with what the user has changed
    // Keeps the state that belongs to the shared pictures. With a newer one, the check for a
    // modified file below could miss a change.
    lookUp.mModificationState = mModificationState;
    if (!GoOnlineOrOffline(lookUp)) return;
    ConformAudio();
    if (IsFileModified()) FollowFile(); // since the pictures were read
}

// Puts a stream in its place, or takes it out when inStream is empty. ReplaceChild needs the
// former stream, so ioStream is assigned after it; the node tree and the member then agree again.
template <class T> void Media::SetStream(InterfaceRef<T>& ioStream, const InterfaceRef<T>& inStream)
{
    ReplaceChild(INodePrivateRef(ioStream), INodePrivateRef(inStream));
    ioStream = inStream;
    if (inStream) inStream->SetMedia(this);
}

// The template is defined here but is also used where a media is read from a document, hence the
// explicit instantiations.
template void Media::SetStream(InterfaceRef<VideoStream>&, const InterfaceRef<VideoStream>&);
template void Media::SetStream(InterfaceRef<AudioStream>&, const InterfaceRef<AudioStream>&);

void Media::AttachVideoStream(const IMediaStreamRef& inVideoStream)
{
    // Fills an empty place and never replaces a stream; a caller with a new one has to remove the
    // former first.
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
    ChangeModel(GetDataLock(), [&] {
        if (!inKeepVideo) SetStream(mVideoStream, {});
        // A kept audio stream keeps the lost one too; otherwise both go.
        if (inKeepAudio) return;
        SetStream(mAudioStream, {});
        mLostAudioStream.Clear();
    });
}

UInt32 Media::GetStreamCount(const Guid& inMediaType) const
{
    // With both streams present, kMediaType_Any gives 2 and kMediaType_Video gives 1. A lost audio
    // stream is not counted.
    const bool isAny = inMediaType == kMediaType_Any;
    return (mVideoStream && (isAny || inMediaType == kMediaType_Video) ? 1 : 0) +
           (mAudioStream && (isAny || inMediaType == kMediaType_Audio) ? 1 : 0);
}

IMediaStreamRef Media::GetStream(const Guid& inType) const
{
    // Any would be ambiguous with two streams, so the caller must choose. An unknown type gives an
    // empty reference.
    QELCORE_REQUIRE(inType != kMediaType_Any);
    if (inType == kMediaType_Video) return mVideoStream;
    if (inType == kMediaType_Audio) return mAudioStream;
    return {};
}

TickTime Media::GetDuration() const
{
    QELCORE_ASSERT(mVideoStream != NULL || mAudioStream != NULL);
    const TickTime videoDuration = mVideoStream ? mVideoStream->GetDuration() : kTime_Zero;
    // The longer stream decides: 10 seconds of pictures with 12 seconds of sound give 12.
    return mAudioStream ? std::max(videoDuration, mAudioStream->GetDuration()) : videoDuration;
}

// Asks the video source for its length at another rate. Whatever is missing on the way, be it
// info, stream or source, gives zero.
TickTime Media::GetVidDurationAtArbFrameRate(const FrameRate& inFrameRate) const
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    QELCORE_ASSERT(mediaInfo != NULL);
    if (!mediaInfo || mSettings.mIgnoreVideo) return kTime_Zero;
    QELCORE_ASSERT(mVideoStream != NULL);
    if (!mVideoStream) return kTime_Zero;
    const ZB::ISourceRef source = mVideoStream->GetSource();
    QELCORE_ASSERT(source != NULL);
    // The rate is the divisor below, so zero has to leave here.
    if (!source || inFrameRate == qelmediatypes::kFrameRate_Zero) return kTime_Zero;
    // The source gets the ratio of the two rates: values of 24 and 48 give 0.5.
    return source->GetDuration(mVideoStream->GetFrameRate().GetValue() / inFrameRate.GetValue());
}

IActionRef Media::CreateSetDurationAction(const TickTime& inDuration)
{
    QELCORE_REQUIRE(inDuration > qelmediatypes::kTime_Zero);
    // An online media takes its length from its sources, so a duration can be set just while it is
    // offline. Both streams get the same one within a single compound action.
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

// A replaced media has given up its info on purpose, so the flag keeps it from counting as
// offline.
bool Media::IsOffline() const { return !mHasBeenReplaced && !GetMediaInfo(); }

bool Media::IsFileMedia() const
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    return !mediaInfo || IMediaFileRef(mediaInfo);
}

// Differs from IsFileMedia for a replaced media: it has no info but is not offline, so this says
// no where IsFileMedia says yes.
bool Media::IsFileBased() const { return IsOffline() || IMediaFileRef(GetMediaInfo()); }

bool Media::IsFileAvailable() const
{
    // Linked without an info means no, even if a file exists at the path.
    if (GetMediaInfoState() == kLinked && !GetMediaInfo()) return false;
    return Ulvo::PathUtils::ExistsOnDisk(mInstanceString);
}

bool Media::IsMediaFileOnDisk() const
{
    // Goes by the path of the media info, not by mInstanceString, so without an info the answer is
    // no.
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
    // The native rate must equal one of the list: 25 passes, 15 does not.
    return std::find(std::begin(kRates), std::end(kRates), mVideoStream->GetNativeFrameRate()) != std::end(kRates);
}

// Makes this media an owner of the file in the file cache, and gives up the file it owned before.
void Media::RegisterFilePath(const UTF16String& inFilePath)
{
    const IFileCacheRef fileCache = GetCorvel()->GetFileCache();
    UTF16String fileKey;
    // The former key goes in while the new one is written to a local variable, so the cache does
    // not overwrite its own input.
    fileCache->RegisterFile(inFilePath, mFileKey, fileKey);
    mFileKey = fileKey;
    LeaveFile(); // also the same one: the cache may have forgotten its owners, or would ask this one twice
    fileCache->RegisterFileInterest(inFilePath, this);
    mFormerFootage.Clear();
    const Ulvo::CriticalSectionLock lock(mMediaLock);
    // Set last: between LeaveFile and here IsOwnerOf does not match the new path, and calls about
    // it are ignored.
    mOwnedPath = inFilePath;
}

void Media::LeaveFile()
{
    UTF16String path;
    {
        const Ulvo::CriticalSectionLock lock(mMediaLock);
        // The path is taken out under the lock, but the cache is called without it. A second call
        // finds an empty path and does nothing.
        path.swap(mOwnedPath);
    }
    if (!path.empty()) GetCorvel()->GetFileCache()->RemoveFileInterest(path, this);
}

bool Media::IsOwnerOf(const UTF16String& inFilePath) const
{
    const Ulvo::CriticalSectionLock lock(mMediaLock);
    return inFilePath == mOwnedPath;
}

BinaryData Media::GetModificationState()
{
    // It requests no look-up: a load asks all films, and one that is on the screen would come after them.
    const IMediaInfoRef mediaInfo =
        GetMediaInfoStatus(/*inRequestRelink=*/false) == kMediaInfo_Online ? GetMediaInfo() : IMediaInfoRef();
    // Unless the media is online, the last known state answers.
    return mediaInfo ? mediaInfo->GetModificationState() : mModificationState;
}

// Points the media at another file. Streams that are not kept are removed. A media that held an
// info counts as replaced from then on; one without just gets the new path and may be replaced
// again.
void Media::ReplaceMedia(const UTF16String& inFilePath, const UTF16String& inTitle, const BinaryData& inMediaOpaqueData,
                         bool inKeepVideo, bool inKeepAudio, bool inRebuildAudioSource,
                         const BinaryData& inModificationState)
{
    // Happens once for a media with an info: a second call would overwrite the record of the
    // first.
    if (mHasBeenReplaced) return;
    ChangeModel(GetDataLock(), [&] {
        const IMediaInfoRef mediaInfo = GetMediaInfo();
        if (IMediaFileRef(mediaInfo)) RegisterFilePath(inFilePath);
        else mFileKey.clear();
        mInstanceString = inFilePath;
        mTitle = inTitle;
        RemoveStreams(inKeepVideo, inKeepAudio);
        if (inRebuildAudioSource && mediaInfo && mAudioStream) {
            SInt32 audioIndex = -1, videoIndex = -1;
            mediaInfo->GetStreamIndices(mSettings.mStreamNumber, audioIndex, videoIndex);
            // An index of -1 means the info has no sound for this stream number; the audio stream
            // then keeps the source it has.
            const SN::IAudioSourceRef source(audioIndex < 0 ? ZB::ISourceRef()
                                                            : mediaInfo->GetStreamSource(kMediaType_Audio, audioIndex));
            if (source) mAudioStream->SetAudioSource(source, mSettings.mSingleAudioChannel);
            mAudioStream->AssignConformedAudioPath(
                {}); // nothing was conformed: the file itself must not be taken for that
        }
        if (mediaInfo) {
            // The record comes before the flag, since GetReplacedMediaInfo trusts the flag and
            // then reads the record. It also holds the info that SetMediaInfo lets go of below.
            mReplacedMediaInfo.reset(new ReplacedMediaInfo{mediaInfo, mediaInfo->IsCacheable(),
                                                           mediaInfo->GetHashFlag(), inModificationState});
            mHasBeenReplaced = true;
            SetMediaInfo({});
            ListenTo({});
        }
        StoreMediaOpaqueData(inMediaOpaqueData);
        mModificationState = inModificationState;
        Notify(MediaChangedMessage(this));
    });
}

ReplacedMediaInfo Media::GetReplacedMediaInfo() const
{
    QELCORE_REQUIRE(mHasBeenReplaced != false);
    return *mReplacedMediaInfo;
}

// Compares rate and duration of the stream a proxy would stand in for. Types other than video and
// audio are not compared and pass.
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
    // The speed of the sound is part of its rate: a value of 48000 at speed 0.5 needs a proxy of
    // 24000.
    if (FrameRate(frameRate.GetValue() * mAudioStream->GetSpeed()) != proxyAudioStream->GetFrameRate()) return false;
    const TickTime duration = mAudioStream->GetDuration(), proxyDuration = proxyStream->GetDuration();
    if (duration == proxyDuration) return true;
    // A proxy's sound ends with a whole picture, so it may be a little shorter.
    constexpr SInt32 kMostMissingFrames = 10;
    // Frames are those of the sound. For a duration of 48000 frames a proxy of 47992 passes, as
    // 48002 is enough, and one of 47989 fails with 47999. A longer proxy fails, and so does a
    // shorter one for a media without pictures.
    return mVideoStream && proxyDuration < duration &&
           proxyDuration.AddFrames(kMostMissingFrames, frameRate) >= duration;
}

}
