/*
 * Finds the importer for a description and collects what a media needs to go online, without
 * touching the media itself. Find searches through the provider, or goes straight to Read if an
 * importer is known; Read has the facts, the metadata and the sources fetched. The outcome is in
 * mResult, and the media takes over the rest afterwards. Exceptions become a result, except for a
 * lack of memory, which is passed on.
 */
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/MediaRelinking.h>
#include <FileCache/OwnFiles.h>
#include <Media/MediaLookUp.h>
#include <UlvoFoundation/Path.h>
#include <Zephyrbase/Source.h>
#include <algorithm>
#include <exception>
#include <iterator>
#include <new>

namespace CV {

// The rates must ascend: the search below takes the first multiple as the lowest one, and
// upper_bound relies on the order.
static constexpr FrameRate kNativeAudioRates[] = {
    qelmediatypes::kFrameRate_Audio8000,  qelmediatypes::kFrameRate_Audio11025, qelmediatypes::kFrameRate_Audio22050,
    qelmediatypes::kFrameRate_Audio32000, qelmediatypes::kFrameRate_Audio44100, qelmediatypes::kFrameRate_Audio48000,
    qelmediatypes::kFrameRate_Audio88200, qelmediatypes::kFrameRate_Audio96000};

static bool IsNativeAudioRate(const FrameRate& inRate)
{
    return std::find(std::begin(kNativeAudioRates), std::end(kNativeAudioRates), inRate) != std::end(kNativeAudioRates);
}

// The rate that sound of another rate is conformed to: a multiple when there is one, so that samples need no
// interpolation.
static FrameRate GetBestNativeAudioRate(const FrameRate& inRate)
{
    constexpr double kTwice88200 = 176400;
    constexpr SInt64 kHighestMultiple = 16;
    if (IsNativeAudioRate(inRate)) return inRate;
    // Too high for the table: 176400 is halved to 88200, and others, such as 192000, become 96000.
    if (inRate > qelmediatypes::kFrameRate_Audio96000)
        return inRate == FrameRate(kTwice88200) ? qelmediatypes::kFrameRate_Audio88200
                                                : qelmediatypes::kFrameRate_Audio96000;
    const auto whole = static_cast<SInt64>(inRate.GetValue());
    // For 16000 this passes over 22050 and finds 32000, twice the rate. The native rate must be
    // higher, as a rate of 22050.5 is cut to 22050 and would otherwise match 22050 itself.
    const auto isMultiple = [&](const FrameRate& inNative) {
        const auto native = static_cast<SInt64>(inNative.GetValue());
        return inNative > inRate && native % whole == 0 && native <= kHighestMultiple * whole;
    };
    const FrameRate* bestNativeRate = std::end(kNativeAudioRates);
    // A rate below 1 is cut to 0, by which nothing can be divided.
    if (whole > 0)
        bestNativeRate = std::find_if(std::begin(kNativeAudioRates), std::end(kNativeAudioRates), isMultiple);
    // No multiple within reach, so the next higher rate is taken: 37800 becomes 44100. There
    // always is one, since rates from 96000 up have returned above.
    if (bestNativeRate == std::end(kNativeAudioRates))
        bestNativeRate = std::upper_bound(std::begin(kNativeAudioRates), std::end(kNativeAudioRates), inRate);
    return *bestNativeRate;
}

// The importer writes to that file, and a document can name any.
static bool MayConformTo(const UTF16String& inPath, bool inIsFromDocument)
{
    if (inPath.empty() || !Ulvo::PathUtils::ExistsOnDisk(inPath)) return false;
    return !inIsFromDocument || OwnFiles::IsInMediaCache(inPath);
}

void MediaLookUp::Find()
{
    // Read gets a copy of the reference, because it assigns and may clear mMediaInfo while it uses
    // its argument.
    if (mMediaInfo) return Read(IMediaInfoRef(mMediaInfo));
    const IMediaInfoProviderRef provider = GetMediaInfoProvider();
    if (!provider) {
        // GetReasonOf keeps the earlier offline reason for this result.
        mResult = kResult_MediaNotLookedUp;
        return;
    }
    try {
        // The provider works on a copy, so a search that fails or throws leaves the description as
        // it was.
        MediaDescription found = mDescription;
        IMediaInfoRef mediaInfo;
        mResult = provider->FindMediaInfo(found, mediaInfo);
        if (!ResultSucceeded(mResult)) return;
        QELCORE_ASSERT(mediaInfo != NULL);
        mDescription = std::move(found);
        Read(mediaInfo);
    } catch (const std::bad_alloc&) {
        throw; // says nothing about the file
    } catch (const std::exception& error) {
        QELCORE_ASSERT(false, std::string("FindMediaInfo: ") + error.what());
        mResult = kResult_FileUnreadable;
    } catch (...) {
        QELCORE_ASSERT(false, "FindMediaInfo");
        mResult = kResult_FileUnreadable;
    }
}

void MediaLookUp::Read(const IMediaInfoRef& inMediaInfo)
{
    // Failure is assumed first. ReadFacts sets success as its last step, so an early return or an
    // exception leaves this result, and the importer is let go below.
    mResult = kResult_FileUnreadable;
    if (!inMediaInfo) return;
    mMediaInfo = inMediaInfo;
    try {
        ReadFacts();
    } catch (const std::bad_alloc&) {
        throw; // says nothing about the file
    } catch (const std::exception& error) {
        QELCORE_ASSERT(false, std::string("An importer can't tell what a file is: ") + error.what());
    } catch (...) {
        QELCORE_ASSERT(false, "An importer can't tell what a file is");
    }
    if (!ResultSucceeded(mResult)) mMediaInfo.Clear();
}

void MediaLookUp::ReadFacts()
{
    SInt32 audioIndex = -1, videoIndex = -1;
    mMediaInfo->GetStreamIndices(mStreamNumber, audioIndex, videoIndex);
    // Neither kind has a stream under this number, so the file counts as unreadable.
    if (audioIndex < 0 && videoIndex < 0) return;
    mHasVideo = !mIgnoreVideo && videoIndex >= 0 && mMediaInfo->HasMediaType(kMediaType_Video);
    mHasAudio = !mIgnoreAudio && audioIndex >= 0 && mMediaInfo->HasMediaType(kMediaType_Audio);

    mDescription.mImplementationID = mMediaInfo->GetImplementationID();
    // A media without one could never be found again.
    if (const UTF16String path = mMediaInfo->GetFilePath(); !path.empty()) mDescription.mFilePath = path;
    mDescription.mTitle = mMediaInfo->GetTitle(mStreamNumber);
    mActualFilePath = mMediaInfo->GetActualFilePath(mStreamNumber);
    // Fetched before the sources are made: if the file changes after this, IsFileModified can tell
    // by the difference.
    mModificationState = mMediaInfo->GetModificationState();
    ReadMetaData(mMediaInfo);

    // Has to come before CreateSource, which passes the path on to the importer. An empty path
    // remains if the file doesn't exist, or if a document names one outside the media cache.
    if (!MayConformTo(mConformedAudioPath, mIsConformedAudioPathFromDocument)) mConformedAudioPath.clear();
    if (mHasVideo) mVideoSource = CreateSource<IVideoSource>(kMediaType_Video, videoIndex);
    if (mHasAudio) {
        // The rate is settled before the audio source is made, since CreateSource passes it on.
        // Sound of 48000 keeps its rate, 16000 is conformed to 32000. If the importer gives no
        // such source here, the rate that the media had stays.
        if (const SN::IAudioSourceRef file(mMediaInfo->GetStreamSource(kMediaType_Audio, audioIndex)); file)
            mConformedAudioRate = GetBestNativeAudioRate(file->GetFrameRate());
        mAudioSource = CreateSource<SN::IAudioSource>(kMediaType_Audio, audioIndex);
    }
    mResult = kResult_Success;
}

void MediaLookUp::ReadMetaData(const IMediaInfoRef& inMediaInfo)
{
    const IMediaMetaDataRef metaData(inMediaInfo);
    // Tells TakeFacts whether the values below were read or the media should keep its own.
    mHasMetaData = bool(metaData);
    if (!metaData) return;
    mStart = metaData->GetStart();
    mAlternateStart = metaData->GetAlternateStart();
    mLogComment = metaData->GetLogComment();
    mTapeName = metaData->GetTapeName();
    mAlternateTapeName = metaData->GetAlternateTapeName();
    mUseAlternateStart = metaData->GetUseAlternateStart();
}

// Gives an empty reference if the importer fails or its source doesn't answer T. ReadFacts goes on
// even so, and TakeFacts passes over an empty source.
template <class T> InterfaceRef<T> MediaLookUp::CreateSource(const Guid& inMediaType, SInt32 inIndex)
{
    ZB::ISourceRef made;
    const Result result = mMediaInfo->CreateSource(inMediaType, inIndex, mDescription.mOpaqueData, mConformedAudioRate,
                                                   mConformedAudioPath, made);
    const InterfaceRef<T> source(ResultSucceeded(result) ? made : ZB::ISourceRef());
    QELCORE_ASSERT(source != NULL, "The source that IMediaInfo::GetStreamSource or CreateSource gives must answer "
                                   "ZB::ISource, and IVideoSource for pictures or SN::IAudioSource for sound.");
    return source;
}

}
