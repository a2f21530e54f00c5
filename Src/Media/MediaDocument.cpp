/*
 * Stores a media with one method for both directions, in which the version decides what is read
 * and in what form. PrepareSave runs before the write, works out the relative path and reports the
 * file as one to keep. CompleteLoad runs after the read: it registers the file with the cache and
 * then has it searched for, in the background when a project is opened and a relinker allows it,
 * else through RelinkMediaInfoIfNeeded.
 */
#include <CV/Media/IMediaInfo.h>
#include <CV/Media/MediaRelinking.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <Content/Played.h>
#include <Core/OneOwner.h>
#include <FileCache/OwnFiles.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/MediaRelinker.h>
#include <Media/VideoStream.h>
#include <UlvoFoundation/Path.h>

// The stored form of a media, and what it does before a save and after a load.
namespace CV {

// Whether the path names a service, and no place on a disk.
static bool IsQvxrlPath(UTF16String inPath)
{
    // Works on its own copy of the path, so capitals in the scheme match too. The form with
    // backslashes is accepted as well.
    for (char16_t& unit : inPath)
        if (unit >= u'A' && unit <= u'Z') unit += u'a' - u'A';
    return inPath.find(u"qvxrl://") != UTF16String::npos || inPath.find(u"qvxrl:\\\\") != UTF16String::npos;
}

// Without a slash it is the identifier of a generator.
static bool IsFilePath(const UTF16String& inText) { return inText.find_first_of(u"/\\") != UTF16String::npos; }

void Media::VisitParts(const PartVisitor& inVisit)
{
    inVisit(mVideoStream);
    inVisit(mAudioStream);
}

// It may be a rendered one that the user has imported.
static void KeepFileOf(const IMediaRef& inMedia, const PreProcessContext& inContext)
{
    const UTF16String path = inMedia->GetFilePath();
    // A media without a path has nothing to keep.
    if (path.empty()) return;
    KeepFile(inContext, path);
    if (inContext.mDeletionTag != 0 && IsFootage(inMedia)) OwnFiles::KeepFootage(inContext, path);
}

void Media::PrepareSave(PreProcessContext& ioContext)
{
    ProjectPasses::PrepareSave(ioContext);
    // Worked out anew for each save, as CompleteLoad clears it.
    mRelativePath = ioContext.GetRelativePath(mInstanceString);
    KeepFileOf(this, ioContext);
}

void Media::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    const bool isOpening = inLoadSupport->GetLoadType() == kProjectLoadType_Open;
    // A host may hand its proxies over again, and then close the project without a save.
    if (const PreProcessContext* const document = ioContext.GetDocument(); document) KeepFileOf(this, *document);
    mRelativePath.clear();
    if (!isOpening) {
        // What is added to a project may have the ID of a media that is there already.
        MakeIDUnique();
        if (mAudioStream) mAudioStream->SetRemovedFromProject(true); // until an item or a clip of it joins a project
    }
    if (IsFilePath(mInstanceString) && !mIsPreviewMedia) { // nobody else may delete it, whether it is found or not
        // RegisterFilePath replaces the key with the one of the cache. The key from the document
        // is put back afterwards.
        const UTF16String fileKey = mFileKey;
        RegisterFilePath(mInstanceString);
        mFileKey = fileKey;
    }
    // These two reasons are kept as they are, and no file is searched for.
    if (mOfflineReason != kMediaOffline_UserRequest && mOfflineReason != kMediaOffline_KeptByHost) {
        if (mInstanceString.empty()) mOfflineReason = kMediaOffline_FileNotFound;
        else FindFileAfterLoad(inLoadSupport->GetLoadStatus(), isOpening);
    }
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
}

// Reports a missing file and starts the look-up. Called by CompleteLoad once the file is
// registered and the path is known not to be empty.
void Media::FindFileAfterLoad(const IProjectLoadStatusRef& inLoadStatus, bool inIsOpening)
{
    const bool isFilePath = IsFilePath(mInstanceString);
    // Generators and services have no place on a disk, so they are not looked for there and not
    // reported.
    if (inLoadStatus && isFilePath && !IsQvxrlPath(mInstanceString) && !Ulvo::PathUtils::ExistsOnDisk(mInstanceString))
        inLoadStatus->AddMissingItem(IMediaRef(this));
    MarkMediaInfoStale();
    if (inIsOpening && isFilePath && MediaRelinker::GetInstance() && IsAsyncMediaRelinkingAllowed()) {
        // Counted before the request, so that the count is there when the answer comes. A media
        // that goes earlier reports it in its destructor.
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
    // Set before ConformedAudioRate is read below, so that a stored rate replaces it.
    if (ioPart.IsReading() && version == 2) mConformedAudioRate = qelmediatypes::kFrameRate_Audio48000;
    Node::Serialize(ioPart);
    ioPart.Value("FilePath", mInstanceString);
    ioPart.Value("RelativePath", mRelativePath, {});
    ioPart.Value("ImplementationID", mImplementationID, Since{12});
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
    // For older documents these settings keep the values they have.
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
    ioPart.Value("ActualMediaFilePath", mActualMediaFilePath, Since{19});
    if (version >= 11) SerializeDependencies(ioPart);
    // Comes last, as it judges by the path read above and may replace the implementation ID.
    if (version < 14) ReadGenerator(ioPart);
}

void Media::SerializeStreams(StoredPart& ioPart)
{
    InterfaceRef<VideoStream> videoStream = mVideoStream;
    // A lost audio stream is written in the place of the missing one, so a save does not drop it.
    InterfaceRef<AudioStream> audioStream = mAudioStream ? mAudioStream : mLostAudioStream;
    if (ioPart.GetVersion() >= 15) {
        ioPart.Object("AudioStream", audioStream);
        ioPart.Object("VideoStream", videoStream);
    } else {
        std::vector<IMediaStreamRef> streams;
        ioPart.Objects("Streams", "Stream", streams);
        // The old form is one list for both, in which the stream's own type tells its place. With
        // two of a type, the last one counts.
        for (const IMediaStreamRef& stream : streams) {
            if (stream->GetMediaType() == kMediaType_Video) videoStream = InterfaceRef<VideoStream>(stream);
            if (stream->GetMediaType() == kMediaType_Audio) audioStream = InterfaceRef<AudioStream>(stream);
        }
    }
    // Writing leaves the node tree alone; just a read puts the streams in their places.
    if (ioPart.IsWriting()) return;
    SetStream(mVideoStream, Unshare(videoStream));
    SetStream(mAudioStream, Unshare(audioStream));
}

// Generated media and importers before they had GUIDs.
void Media::ReadGenerator(StoredPart& ioPart)
{
    const UInt32 version = ioPart.GetVersion();
    // Before version 7 nothing else tells: an empty path means generated. From 7 on the stored
    // value decides.
    bool isSynthetic = mInstanceString.empty();
    if (version >= 7) ioPart.Value("Synthetic", isSynthetic, false);
    // Version 12 stores the ID itself, so it is not touched from there on.
    if (version < 12)
        mImplementationID =
            Guid(isSynthetic ? "42008e7a-de6f-4270-96de-7e287abb9b4b" : "1fa18bfa-255c-44b1-ad73-56bcd99fceaf");
    if (version > 12 || !isSynthetic) return;
    QELCORE_ASSERT(mInstanceString.empty());
    UInt32 streamType = 0;
    ioPart.Value("StreamType", streamType);
    // A stream type of 2 becomes the text "2". Without a slash, IsFilePath takes it for a
    // generator and no file is registered for it.
    mInstanceString = qelcore::utility::NumberToString(streamType);
}

}
