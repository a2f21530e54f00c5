/*
 * Builds a media in one of three ways: from the description of a file that is offline, from an
 * importer's media information, or from a video source that brings its own information. A local
 * media is filled first and handed out through outMedia near the end, so a call that returns early
 * leaves the caller's reference as it was. Linking, reading and going offline are left to Media.
 */
#include <CV/Media/IMediaInfo.h>
#include <CV/Media/MediaFactory.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/VideoStream.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>

namespace CV::Deprecated::MediaFactory {

Result CreateOfflineMedia(const OfflineMediaInfo& inOfflineMediaInfo, UInt32 inMediaOfflineReason, IMediaRef& outMedia)
{
    // Together these three allow one video stream, one audio stream, or one of each: 0 + 0 fails
    // the first, 2 + 0 the second.
    QELCORE_REQUIRE((inOfflineMediaInfo.mVideoStreams.size() + inOfflineMediaInfo.mAudioStreams.size()) > 0);
    QELCORE_REQUIRE(inOfflineMediaInfo.mVideoStreams.size() <= 1);
    QELCORE_REQUIRE(inOfflineMediaInfo.mAudioStreams.size() <= 1);
    QELCORE_REQUIRE(inMediaOfflineReason == kMediaOffline_FileNotFound ||
                    inMediaOfflineReason == kMediaOffline_UserRequest);
    const auto& videoStreams = inOfflineMediaInfo.mVideoStreams;
    const bool isNumberedStills = std::any_of(videoStreams.begin(), videoStreams.end(),
                                              [](const VideoStreamInfo& inInfo) { return inInfo.mIsNumberedStills; });

    const MediaRef media = Media::Create();
    media->SetOffline(inMediaOfflineReason);
    media->SetFilePath(inOfflineMediaInfo.mFilePath);
    media->SetImplementationID(inOfflineMediaInfo.mImplementationID);
    media->SetTitle(inOfflineMediaInfo.mTitle);
    media->SetStart(inOfflineMediaInfo.mStart);
    // Numbered stills don't become infinite, even if the description says so.
    media->SetInfinite(inOfflineMediaInfo.mInfinite && !isNumberedStills);
    media->SetMediaOpaqueData(inOfflineMediaInfo.mOpaqueData);
    media->SetTapeName(inOfflineMediaInfo.mTapeName);
    media->SetLogComment(inOfflineMediaInfo.mLogComment);
    for (const VideoStreamInfo& info : videoStreams) {
        const InterfaceRef<VideoStream> stream = VideoStream::Create();
        stream->SetStreamInfo(info);
        media->AttachVideoStream(IMediaStreamRef(stream));
        if (info.mIsFrameRateOverridden) stream->SetFrameRateOverride({true, info.mOverriddenFrameRate});
    }
    for (const AudioStreamInfo& info : inOfflineMediaInfo.mAudioStreams) {
        const InterfaceRef<AudioStream> stream = AudioStream::Create();
        stream->SetStreamInfo(info, -1);
        media->AttachAudioStream(IMediaStreamRef(stream));
    }
    outMedia = media;
    return kResult_Success;
}

Result CreateFileMedia(const IMediaInfoRef& inMediaInfo, const BinaryData& inMediaOpaqueData,
                       const PluginDependencyMap& inPluginDependencies, const FrameRate&, bool inIgnoreVideo,
                       bool inIgnoreAudio, SInt32 inSingleAudioChannel, UInt32 inStreamNumber, IMediaRef& outMedia)
{
    QELCORE_REQUIRE(inMediaInfo != NULL);
    QELCORE_ASSERT(IMediaFileRef(inMediaInfo) || !Ulvo::PathUtils::ExistsOnDisk(inMediaInfo->GetFilePath()),
                   "The media information of a file should answer IMediaFile, or the media counts as generated.");
    const MediaRef media =
        Media::CreateFromMediaInfo(inMediaInfo, inMediaOpaqueData, inPluginDependencies,
                                   {inIgnoreVideo, inIgnoreAudio, inSingleAudioChannel, inStreamNumber});
    // A media without a stream isn't handed out: outMedia keeps what it had, and the result tells
    // the caller why.
    if (!media->HasStream(kMediaType_Any)) return kResult_NothingToPlay;
    outMedia = media;
    return kResult_Success;
}

Result CreateGeneratedMedia(const UTF16String&, const IVideoSourceRef& inVideoSource, IMediaRef& outMedia)
{
    // The source has to answer IMediaInfo as well, since the result is used at once.
    const IMediaInfoRef mediaInfo(inVideoSource);
    const MediaRef media = Media::Create();
    media->SetFilePath(mediaInfo->GetFilePath());
    media->SetInfinite(false);
    media->AttachMediaInfo(mediaInfo);
    const InterfaceRef<VideoStream> stream = VideoStream::Create();
    stream->SetVideoSource(inVideoSource);
    // Attaching the information reads it, which may have attached streams with sources of their
    // own. They go first, so that the stream with the caller's source is the one that stays.
    // Attached any earlier, it would be removed with them.
    media->RemoveStreams(/*inKeepVideo=*/false, /*inKeepAudio=*/false);
    media->AttachVideoStream(IMediaStreamRef(stream));
    outMedia = media;
    return kResult_Success;
}

}
