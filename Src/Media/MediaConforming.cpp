/*
 * Steers the conversion through the audio stream's source file. The stream's mark for being
 * removed from the project decides: OnRemoveFromProject sets it, StartAudioConform clears it, and
 * ConformAudio starts nothing while it is set.
 */
#include <CV/Corvel/Corvel.h>
#include <CV/Media/IMediaInfo.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/MediaLookUp.h>
#include <Media/VideoStream.h>
#include <Sonarium/AudioSource.h>
#include <qelcore/Threads.h>

// When an importer converts a media's sound into a file that plays at once, and when it stops.
namespace CV {

SN::IAudioSourceFileRef Media::GetUnfinishedAudioFile() const
{
    if (!mAudioStream || !GetMediaInfo()) return {};
    const SN::IAudioSourceFileRef file(mAudioStream->GetSource());
    // A file that is valid already needs neither start nor stop, so it gives an empty reference.
    return file && !file->IsValid(/*inCheckDisk=*/false) ? file : SN::IAudioSourceFileRef();
}

void Media::ConformAudio()
{
    const SN::IAudioSourceFileRef file = GetUnfinishedAudioFile();
    if (file && !mAudioStream->IsRemovedFromProject()) file->StartConforming();
}

void Media::StopConforming()
{
    if (const SN::IAudioSourceFileRef file = GetUnfinishedAudioFile(); file) file->StopConforming();
}

void Media::ReleaseConformedFile()
{
    ZB::ISourceRef sound;
    {
        // Covers just the copying of the reference; the file is stopped and quieted without the
        // lock.
        const Ulvo::CriticalSectionLock lock(GetCorvelLock());
        if (mAudioStream) sound = mAudioStream->GetSource();
    }
    if (const SN::IAudioSourceFileRef file(sound); file) file->StopConforming();
    if (const IMediaFileRef file(sound); file) file->QuietFile(file->GetFilePath(), 0, GetMediaOpaqueData());
}

void Media::FinishAudioConform()
{
    const SN::IAudioSourceFileRef file(mAudioStream ? mAudioStream->GetSource() : ZB::ISourceRef());
    if (file && file->IsValid(/*inCheckDisk=*/false)) file->FinishConforming();
}

void Media::StartAudioConform()
{
    if (!IsInProject() || !mAudioStream) return;
    // Must come before ConformAudio, which checks the mark.
    mAudioStream->SetRemovedFromProject(false);
    ConformAudio();
}

void Media::StartAudioConformSoon()
try {
    // The weak reference does not keep the media alive: if it is gone by then, nothing happens.
    qelcore::threads::AsyncCallFromMainThread([waiting = Ulvo::WeakReference(MediaRef(this))] {
        if (const MediaRef media(waiting.Get()); media) media->StartAudioConform();
    });
} catch (const std::bad_alloc&) { // a renderer converts what it needs
}

void Media::OnRemoveFromProject()
{
    const SN::IAudioSourceFileRef file = GetUnfinishedAudioFile();
    if (!file) return;
    file->StopConforming();
    // Another project may conform the same file: this part is not for both.
    if (file->GetConformedDuration() != kTime_Zero) {
        MediaLookUp lookUp = PrepareLookUp();
        lookUp.mIgnoreVideo = true;
        // Cleared before Read, so that the new source does not take up the unfinished part.
        lookUp.mConformedAudioPath.clear();
        lookUp.Read(GetMediaInfo());
        if (lookUp.mAudioSource) mAudioStream->SetAudioSource(lookUp.mAudioSource, mSettings.mSingleAudioChannel);
    }
    // Just for unfinished files: SetRootNode starts the conversion again when it finds this mark.
    mAudioStream->SetRemovedFromProject(true);
}

}
