/*
 * Takes a media from stale to linked, with a file or offline. PrepareLookUp copies what the media
 * knows, the look-up works on that copy, and EndRelink decides whether its answer still counts.
 * GoOnlineOrOffline then takes over streams, facts and importer, or drops the sources and keeps a
 * reason. Offline is a linked state with empty media information, so it isn't looked up again
 * until something marks it stale. A changed file is read again while the media stays linked.
 */
#include <CV/Corvel/Corvel.h>
#include <CV/Media/IMediaInfo.h>
#include <CV/Media/MediaRelinking.h>
#include <Content/ProxyPool.h>
#include <Core/ChangeModel.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/MediaLookUp.h>
#include <Media/MediaRelinker.h>
#include <Media/VideoStream.h>
#include <new>
#include <string>

// How a media gets its media information, and loses it.
namespace CV {

// A look-up that found no provider says nothing about the file, so the reason from before stays. A
// result that isn't listed is reported and counts as unreadable.
static UInt32 GetReasonOf(Result inResult, UInt32 inReasonBefore)
{
    switch (inResult) {
    case kResult_MediaNotSupported: return kMediaOffline_NotSupported;
    case kResult_MediaFileNotFound:
    case kResult_MediaFileMissing: return kMediaOffline_FileNotFound;
    case kResult_FileUnreadable: return kMediaOffline_Unreadable;
    case kResult_MediaUnavailable: return kMediaOffline_Unavailable;
    case kResult_MediaNotLookedUp: return inReasonBefore;
    }
    static std::atomic<bool> sReported{false};
    qelcore::debug::BreakAfterAssertDialog(sReported,
                                           "An unrecognized return code was returned from FindMediaInfo(), result = " +
                                               std::to_string(inResult));
    return kMediaOffline_Unreadable;
}

// Pending covers both stale and relinking, but a request goes out for a stale one alone: the other
// has a look-up under way.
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
    // Without a relinker the request is dropped and the media keeps its state, so a stale one can
    // be asked for again.
    if (const auto relinker = MediaRelinker::GetInstance()) relinker->Request(this, inPriority);
}

void Media::RequestRelinkAnew()
{
    MarkMediaInfoStale(); // overtakes a look-up under way, which went by what is out of date
    RequestRelink(kRelink_Background);
}

MediaLookUp Media::PrepareLookUp() const
{
    MediaLookUp lookUp;
    // With media information the look-up just reads it again; without, it searches by the
    // description. A stale media may still hold its old information, which must not be used here.
    if (GetMediaInfoState() == kLinked) lookUp.mMediaInfo = GetMediaInfo();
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
        lookUp.mIsConformedAudioPathFromDocument = mAudioStream->IsConformedAudioPathFromDocument();
    }
    lookUp.mStreamNumber = mSettings.mStreamNumber;
    lookUp.mIgnoreVideo = mSettings.mIgnoreVideo;
    lookUp.mIgnoreAudio = mSettings.mIgnoreAudio;
    lookUp.mConformedAudioRate = mConformedAudioRate;
    return lookUp;
}

// Ends a look-up of the relinker. If the media was linked already, its file was read again and
// listeners hear of a change; otherwise they hear that it is online or offline.
void Media::TakeLookUp(UInt32 inNumber, MediaLookUp& ioLookUp)
try {
    // Asked before EndRelink, which makes the state linked in either case.
    const bool hadFile = GetMediaInfoState() == kLinked;
    // One that has changed since it was read may have been half written. Nobody goes offline for that.
    const bool wasHalfWritten = hadFile && HasFileChanged() && !CanPlay(ioLookUp);
    // For a half-written file the media gets back the information it has. That ends the number, so
    // that FollowFile can have the file read once more.
    if (!EndRelink(inNumber, wasHalfWritten ? GetMediaInfo() : ioLookUp.mMediaInfo)) {
        if (hadFile && IsInProject()) ConformAudio(); // the worker has stopped it
        return;
    }
    if (wasHalfWritten) {
        FollowFile();
    } else if (hadFile) {
        ioLookUp.mDescription.mDependencies = GetDependencyMap(); // the user may have changed them meanwhile
        GoOnlineOrAnnounceOffline(ioLookUp);
        Notify(MediaChangedMessage(this));
    } else if (GoOnlineOrOffline(ioLookUp)) {
        Notify(MediaOnlineMessage(this));
        if (IsFileModified()) FollowFile(); // nobody has listened until now
    } else {
        QELCORE_ASSERT(!ResultSucceeded(ioLookUp.mResult), "The importer could not be attached to the media!");
        Notify(MediaOfflineMessage(this));
    }
} catch (const std::bad_alloc&) { // says nothing about the file
    MarkMediaInfoStale();
    throw;
}

// The mark has to come before the request: BeginRelink turns down a linked media whose file hasn't
// changed.
void Media::FollowFile()
try {
    MarkFileChanged();
    RequestRelink(kRelink_Changed);
} catch (const std::bad_alloc&) {
    MarkMediaInfoStale(); // whoever asks for it next has it looked up
}

// Does the whole look-up on the calling thread, for those who can't wait for the relinker. If
// another look-up is under way, it returns without waiting for it.
void Media::RelinkMediaInfoIfNeeded()
{
    // BeginRelink would also accept a linked media with a changed file. The test for stale leaves
    // that one to the relinker.
    const UInt32 number = GetMediaInfoState() == kStale ? BeginRelink() : 0;
    if (number == 0) return;
    try {
        MediaLookUp lookUp = PrepareLookUp();
        lookUp.Find();
        // The file is looked at before the model is locked. EndRelink is asked inside, because the
        // media may have been linked or marked stale meanwhile.
        ChangeModel(GetDataLock(), [&] {
            if (EndRelink(number, lookUp.mMediaInfo)) GoOnlineOrOffline(lookUp);
        });
    } catch (const std::bad_alloc&) { // a project must open, and the next question looks again
        MarkMediaInfoStale();
    }
}

void Media::UpdateMediaInfoStatusHandler()
{
    if (GetMediaInfoState() != kLinked) return;
    // The exchange takes the count and resets it in one step, so that no relinking is reported
    // twice.
    if (const UInt32 count = mRelinkingCount.exchange(0)) ReportRelinkedMedia(count, mInstanceString);
}

void Media::AttachMediaInfo(const IMediaInfoRef& inMediaInfo)
{
    QELCORE_REQUIRE(inMediaInfo != NULL);
    const bool isAttached = ReadAndTake(inMediaInfo);
    QELCORE_ASSERT(isAttached, "The importer could not be attatched to the media!");
    // Listeners have been told already, since ReadAndTake announces that the media is offline.
    if (!isAttached) return;
    Notify(MediaChangedMessage(this));
    Notify(MediaOnlineMessage(this));
}

void Media::SetOffline(UInt32 inReason)
{
    QELCORE_REQUIRE(inReason > 0);
    GoOffline(inReason);
    Notify(MediaOfflineMessage(this));
}

// Sends no message; that is left to the callers. The streams stay attached without their sources,
// so the media still knows what it consists of when its file comes back.
void Media::GoOffline(UInt32 inReason)
{
    if (mAudioStream) mAudioStream->DetachAudioSource();
    if (mVideoStream) mVideoStream->ReleaseVideoSource();
    // Empty information still makes the state linked, and overtakes a look-up under way.
    SetMediaInfo({});
    ListenTo({});
    mOfflineReason = inReason;
}

bool Media::GoOnlineOrOffline(const MediaLookUp& inLookUp)
{
    mConsequences.reset();
    // Holds if the look-up succeeded but the file lacks a stream that the media needs.
    UInt32 reason = kMediaOffline_StreamMissing;
    if (!ResultSucceeded(inLookUp.mResult)) reason = GetReasonOf(inLookUp.mResult, mOfflineReason);
    else if (CanPlay(inLookUp)) {
        try {
            // The order matters: facts need the streams to give their sources to, the speed needs
            // the native frame rate of the new pictures, and Hold listens under the path that
            // TakeFacts has stored. If a step throws, GoOffline clears away what was taken so far.
            TakeStreams(inLookUp);
            TakeFacts(inLookUp);
            AlignSoundToPictures();
            Hold(inLookUp.mMediaInfo);
            if (IsInProject()) ConformAudio();
            return true;
        } catch (const std::bad_alloc&) { // an edit must not count as done
            GoOffline(kMediaOffline_Unreadable);
            throw;
        } catch (const std::exception& error) { // the importer's sources are asked, too
            QELCORE_ASSERT(false, error.what());
        } catch (...) {
            QELCORE_ASSERT(false, "Taking over a file has thrown an unknown exception.");
        }
        reason = kMediaOffline_Unreadable;
    }
    GoOffline(reason);
    return false;
}

// Pictures must not get lost, sound may. A media with both streams still plays a file that has
// only video, but not one that has only audio. A media without streams takes what it gets.
bool Media::CanPlay(const MediaLookUp& inLookUp) const
{
    if (!ResultSucceeded(inLookUp.mResult)) return false;
    return mVideoStream ? inLookUp.mHasVideo : inLookUp.mHasAudio || !mAudioStream;
}

void Media::TakeStreams(const MediaLookUp& inLookUp)
{
    if (inLookUp.mHasVideo && !mVideoStream) AttachVideoStream(IMediaStreamRef(VideoStream::Create()));
    if (inLookUp.mHasAudio && !mAudioStream) {
        // Sound that went missing comes back as the same stream object, so what was set on it
        // isn't lost.
        const InterfaceRef<AudioStream> stream = mLostAudioStream ? mLostAudioStream : AudioStream::Create();
        AttachAudioStream(IMediaStreamRef(stream));
        mLostAudioStream.Clear();
    } else if (!inLookUp.mHasAudio && mAudioStream) {
        // Keeps the stream alive while the media lets go of it.
        const InterfaceRef<AudioStream> stream = mAudioStream;
        SetStream(mAudioStream, {});
        stream->DetachAudioSource();
        mLostAudioStream = stream;
    }
}

void Media::TakeFacts(const MediaLookUp& inLookUp)
{
    if (const IVideoSourceRef& source = inLookUp.mVideoSource; mVideoStream && source) {
        mVideoStream->SetVideoSource(source);
        mInfinite = source->IsInfinite();
        // A choice from kKept upwards stays as it is; below that, pulldown in the source switches
        // its removal on.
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
    if (found.mDependencies != GetDependencyMap()) SetDependencies(found.mDependencies, /*inNotify=*/false);
    // Set once and then kept, even if a later look-up finds another path. It falls back on
    // mInstanceString, which therefore has to be stored before.
    if (mActualMediaFilePath.empty())
        mActualMediaFilePath = inLookUp.mActualFilePath.empty() ? mInstanceString : inLookUp.mActualFilePath;
    // A file without metadata leaves start, tape name and comment as the media has them.
    if (inLookUp.mHasMetaData) TakeMetaData(inLookUp);
    mConformedAudioRate = inLookUp.mConformedAudioRate;
    mModificationState = inLookUp.mModificationState;
    mOfflineReason = kMediaOffline_Never;
}

// Pictures that are played at another rate take the sound along: 24 frames a second overridden
// with 25 give 25 / 24, about 1.042. Without an override the speed goes back to 1.0, and so it
// does if either rate is zero.
void Media::AlignSoundToPictures()
{
    if (!mVideoStream || !mAudioStream) return;
    double speed = 1.0;
    if (const Override<FrameRate> frameRate = mVideoStream->GetFrameRateOverride(); frameRate.mIsOn) {
        const FrameRate originalFrameRate = mVideoStream->GetNativeFrameRate();
        QELCORE_ASSERT(originalFrameRate != qelmediatypes::kFrameRate_Zero);
        if (originalFrameRate != qelmediatypes::kFrameRate_Zero)
            speed = frameRate.mValue.GetValue() / originalFrameRate.GetValue();
    }
    mAudioStream->SetSpeed(speed == 0.0 ? 1.0 : speed);
}

void Media::TakeMetaData(const MediaLookUp& inLookUp)
{
    mStart = inLookUp.mStart;
    mAlternateStart = inLookUp.mAlternateStart;
    mUseAlternateStart = inLookUp.mUseAlternateStart;
    mLogComment = inLookUp.mLogComment;
    mTapeName = inLookUp.mTapeName;
    mAlternateTapeName = inLookUp.mAlternateTapeName;
}

// Expects that TakeFacts has run. The state is linked before FollowFile asks for another reading,
// which BeginRelink would otherwise refuse.
void Media::Hold(const IMediaInfoRef& inMediaInfo)
{
    SetMediaInfo(inMediaInfo);
    ListenTo(inMediaInfo);
    if (HasFileChanged()) FollowFile(); // while this was read
    const IMediaFileRef file(inMediaInfo);
    const UTF16String filePath = file ? file->GetFilePath() : UTF16String();
    if (!filePath.empty()) RegisterFilePath(filePath);
    else {
        mFileKey.clear();
        LeaveFile();
    }
}

// Empty information gives two empty IDs, which ends the listening to both stations. If AddListener
// throws, the old ID is still stored and still listened to.
void Media::ListenTo(const IMediaInfoRef& inMediaInfo)
{
    const auto moveTo = [this](const ImmutableString& inStationID, ImmutableString& ioStationID) {
        if (inStationID == ioStationID) return;
        // Listening comes first, since it may fail.
        if (!inStationID.empty()) Ulvo::StationUtils::AddListener(inStationID, *this);
        if (!ioStationID.empty()) Ulvo::StationUtils::RemoveListener(ioStationID, *this);
        ioStationID = inStationID;
    };
    moveTo(inMediaInfo ? ProxyPool::GetStationID(mInstanceString) : ImmutableString(), mProxyStationID);
    moveTo(inMediaInfo ? inMediaInfo->GetStationID() : ImmutableString(), mStationID); // a generator may have none
}

// Reads on the calling thread, for an importer that is at hand. The conformed file is released
// first, as the new sources may write to it.
bool Media::ReadAndTake(const IMediaInfoRef& inMediaInfo)
{
    ReleaseConformedFile();
    MediaLookUp lookUp = PrepareLookUp();
    lookUp.Read(inMediaInfo);
    return GoOnlineOrAnnounceOffline(lookUp);
}

bool Media::IsFileModified() const
{
    const IMediaInfoRef mediaInfo = GetMediaInfo();
    try {
        // No media information counts as not modified, and so does an importer that throws. Only a
        // lack of memory is passed on, which is why it is caught before its base class.
        return mediaInfo && !(mediaInfo->GetModificationState() == mModificationState);
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception&) {
        return false;
    }
}

void Media::NoticeFileChange()
{
    if (!IsFileModified()) return;
    // IsFileModified was true, so there is media information. With the new state stored, the same
    // change isn't noticed twice.
    mModificationState = GetMediaInfo()->GetModificationState(); // a save may come before the file is read again
    FollowFile();
}

bool Media::GoOnlineOrAnnounceOffline(const MediaLookUp& inLookUp)
{
    const bool isOnline = GoOnlineOrOffline(inLookUp);
    if (!isOnline) Notify(MediaOfflineMessage(this));
    return isOnline;
}

}
