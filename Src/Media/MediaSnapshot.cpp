#include <CV/Media/IMediaInfo.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/VideoStream.h>
#include <exception>

// What undo keeps of a media, and how it puts that back.
namespace CV {

struct Media::Snapshot {
    MediaFacts mFacts;
    BinaryData mMediaOpaqueData;
    IMediaInfoRef mMediaInfo;
    bool mIsPending;
    InterfaceRef<VideoStream> mVideoStream, mVideoState; // the one that is there, and what it was
    InterfaceRef<AudioStream> mAudioStream, mAudioState;
};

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

}
