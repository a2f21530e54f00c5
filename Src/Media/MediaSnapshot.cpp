#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IMediaInfo.h>
#include <Content/Played.h>
#include <FileCache/OwnFiles.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/VideoStream.h>
#include <Utils/WholeStep.h>
#include <exception>
#include <new>

// What undo keeps of a media, and how it puts that back.
namespace CV {

struct Media::Snapshot {
    MediaFacts mFacts;
    BinaryData mMediaOpaqueData;
    IMediaInfoRef mMediaInfo;
    bool mIsPending;
    InterfaceRef<VideoStream> mVideoStream, mVideoState; // the one that is there, and what it was
    InterfaceRef<AudioStream> mAudioStream, mAudioState, mLostAudioStream;
    UTF16String mOwnedPath;
    IFileOwnerRef mFormerFootage;
};

ObjectPtr<const Media::Snapshot> Media::TakeSnapshot()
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
    snapshot->mLostAudioStream = mLostAudioStream;
    snapshot->mOwnedPath = mOwnedPath;
    // It may be a proxy, whose content no longer needs it.
    if (IsFootage(IMediaRef(this)))
        snapshot->mFormerFootage = mFormerFootage ? mFormerFootage : OwnFiles::KeepForUndo(GetProjectKey(), mOwnedPath);
    return snapshot;
}

// Going back to what was there a moment ago needs no memory: texts and lists still have their room.
void Media::PutBackState(const Snapshot& inSnapshot)
{
    if (mVideoStream.Get() != inSnapshot.mVideoStream.Get()) SetStream(mVideoStream, inSnapshot.mVideoStream);
    if (mAudioStream.Get() != inSnapshot.mAudioStream.Get()) SetStream(mAudioStream, inSnapshot.mAudioStream);
    mLostAudioStream = inSnapshot.mLostAudioStream;
    if (mVideoStream) mVideoStream->CopyState(*inSnapshot.mVideoState.Get());
    if (mAudioStream) mAudioStream->CopyState(*inSnapshot.mAudioState.Get());
    StoreMediaOpaqueData(inSnapshot.mMediaOpaqueData);
    static_cast<MediaFacts&>(*this) = inSnapshot.mFacts;
    SetMediaInfo(inSnapshot.mMediaInfo);
    if (inSnapshot.mIsPending) MarkMediaInfoStale();
}

void Media::PutBack(const Snapshot& inSnapshot)
{
    if (mHasBeenReplaced) return; // for good
    const bool isOtherMediaInfo = GetMediaInfo().Get() != inSnapshot.mMediaInfo.Get();
    const bool hasOtherSettings = !(GetMediaOpaqueData() == inSnapshot.mMediaOpaqueData);
    mConsequences.reset();

    // Telling the importer and the file cache may run out of memory, like a message. It fails the edit as a lost
    // message does, so that a roll-back still gets the state back.
    const auto tellOthers = [this](const auto& inTell) {
        NotifyWith([&] {
            inTell();
            return MediaChangedMessage(this);
        });
    };
    tellOthers([&] { ReleaseConformedFile(); });
    PutBackState(inSnapshot);
    mFormerFootage = inSnapshot.mFormerFootage;
    tellOthers([&] {
        const OnFailure lookAgain([&] {
            if (inSnapshot.mIsPending) MarkMediaInfoStale();
        });
        if (inSnapshot.mMediaInfo) Hold(inSnapshot.mMediaInfo);
        else {
            ListenTo({});
            if (inSnapshot.mOwnedPath.empty()) LeaveFile();
            else RegisterFilePath(inSnapshot.mOwnedPath);
        }
        if (inSnapshot.mIsPending) RequestRelinkAnew();
        if (hasOtherSettings) PassOnSettings();
        if (IsFileModified()) ReadAndTake(GetMediaInfo()); // nobody has listened meanwhile
        else ConformAudio();
    });

    if (!isOtherMediaInfo) return;
    if (GetMediaInfo()) Notify(MediaOnlineMessage(this));
    else Notify(MediaOfflineMessage(this));
}

}
