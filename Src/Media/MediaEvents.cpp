/*
 * Turns calls and messages that may come on other threads into updates on the main thread. Calls
 * about a file do nothing to the media unless it owns the path. OnMessage chooses an update, ties
 * it to the media info held at that moment and hands it to the relinker; if another info has come
 * by the time it runs, it does nothing. Streams are reached through a reference copied under the
 * lock of the Corvel object.
 */
#include <CV/Corvel/Corvel.h>
#include <CV/Media/IMediaInfo.h>
#include <Content/ProxyPool.h>
#include <Core/ChangeModel.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/MediaLookUp.h>
#include <Media/MediaRelinker.h>
#include <Media/VideoStream.h>
#include <Sonarium/AudioWaveform.h>
#include <qelcore/Threads.h>
#include <utility>

// What a media does when the file cache, its importer or its streams tell it something.
namespace CV {

// On the main thread the update is done when this returns; elsewhere it may still wait for its turn.
void Media::RunOnMainThread(std::function<void()> inUpdate)
{
    // On another thread the relinker is the only way, so without one the update is dropped.
    if (qelcore::threads::IsMainThread()) {
        ChangeModel(GetDataLock(), inUpdate);
    } else if (const auto relinker = MediaRelinker::GetInstance()) relinker->Update(this, std::move(inUpdate));
}

InterfaceRef<AudioStream> Media::GetConformedFile() const
{
    // The returned reference keeps the stream alive for the caller, even if the main thread takes
    // it out of the media meanwhile.
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    return mAudioStream;
}

void Media::QuietFile(const UTF16String& inFilePath, SInt32 inValue)
{
    if (!IsOwnerOf(inFilePath)) return;
    const BinaryData opaqueData = GetMediaOpaqueData();
    if (const IMediaFileRef file(GetMediaInfo()); file) file->QuietFile(inFilePath, inValue, opaqueData);
    if (const auto conformed = GetConformedFile(); conformed)
        conformed->QuietFile(conformed->GetFilePath(), inValue, opaqueData);
}

Result Media::RefreshFile(const UTF16String& inFilePath, std::set<SInt32>& ioShared)
{
    // Not being an owner is no failure here, unlike in DeleteFile.
    if (!IsOwnerOf(inFilePath)) return kResult_Success;
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    const BinaryData opaqueData = GetMediaOpaqueData();
    const PluginDependencyMap dependencies = GetDependencyMap();
    Result result = kResult_Success;
    if (const IMediaFileRef file(mediaInfo); file) {
        result = file->RefreshFile(inFilePath, ioShared, opaqueData, dependencies);
        if (result == kResult_FileUnreadable) {
            RunOnMainThread([this, mediaInfo] {
                // The update may have waited, so it is dropped if the media has another info by
                // now.
                if (GetMediaInfo() == mediaInfo) SetOffline(kMediaOffline_Unreadable);
            });
        } else if (!HasStreamsOf(mediaInfo)) {
            // The file no longer has a stream that this media uses. FollowFile takes over, and the
            // conformed sound is not refreshed.
            FollowFile();
            return result;
        }
    }
    const auto conformed = GetConformedFile();
    // Without its file the conformed sound is left as it is. Its own result is not passed on.
    if (conformed && result != kResult_MediaFileNotFound)
        conformed->RefreshFile(conformed->GetFilePath(), ioShared, opaqueData, dependencies);
    return result;
}

bool Media::HasStreamsOf(const IMediaInfoRef& inMediaInfo) const
{
    SInt32 audioIndex = -1, videoIndex = -1;
    inMediaInfo->GetStreamIndices(mSettings.mStreamNumber, audioIndex, videoIndex);
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    // A stream the media does not have cannot be missed: with audio 0 and video -1, a media with
    // sound alone passes and one with pictures fails.
    return (!mVideoStream || videoIndex >= 0) && (!mAudioStream || audioIndex >= 0);
}

Result Media::DeleteFile(const UTF16String& inFilePath)
{
    if (!IsOwnerOf(inFilePath)) return Ulvo::kResult_Failure; // then the file cache does it
    const IMediaFileRef file(GetMediaInfo());
    const Result result = file ? file->DeleteFile(inFilePath) : Ulvo::kResult_Failure;
    // The result stays that of the media file, whatever becomes of the conformed one.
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
        Notify(*added);
        return;
    }
    const auto relinker = MediaRelinker::GetInstance();
    UlvoUnknown* const object = relinker ? GetReferenceBroker()->AcquireObject() : nullptr; // null while it is going
    if (!object) return;
    // Takes its own reference before the acquired one is given back, so the media cannot go in
    // between.
    const MediaRef media(this);
    object->Release();

    if (MessageCast<MediaInfoChangedMessage>(inMessage)) {
        FollowFile();
        return;
    }
    std::function<void()> update;
    // Stays true where one run can stand for several. The three metadata messages clear it, so
    // that each is answered on its own.
    bool merges = true;
    if (MessageCast<MediaStreamChangedMessage>(inMessage)) {
        update = [this] { Notify(MediaChangedMessage(this)); };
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
        // The message is copied, since the update may run after the original is gone.
        update = [this, message = *written] { Notify(message); };
        merges = false;
    } else if (const auto* const waveform = MessageCast<SN::AudioWaveformChangedMessage>(inMessage)) {
        update = [this, streamNumber = waveform->mParam1] {
            // The info can serve several stream numbers: a media for stream 1 ignores the waveform
            // of stream 0.
            if (streamNumber == static_cast<SInt32>(mSettings.mStreamNumber))
                Notify(MediaPropertiesChangedMessage(this));
        };
    } else return;
    // Holds a reference to the info, so no new one can get the same address and pass the
    // comparison by chance.
    const auto updateWhenHeld = [this, mediaInfo = GetMediaInfo(), update = std::move(update)] {
        if (GetMediaInfo().Get() == mediaInfo.Get()) update(); // else another one has taken its place
    };
    relinker->Update(media, updateWhenHeld, merges);
}

void Media::ReadMetaDataAgain(UInt32 inWriteID)
{
    MediaLookUp lookUp;
    lookUp.ReadMetaData(GetMediaInfo());
    // Without metadata the media keeps what it has, yet listeners still hear of the write ID.
    if (lookUp.mHasMetaData) TakeMetaData(lookUp);
    Notify(MediaMetaDataChangedMessage(this, inWriteID));
}

}
