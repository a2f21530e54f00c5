/*
 * Keeps the importer's settings in step with the media, and answers questions by asking the
 * importer that is linked. New settings are stored under mMediaLock first and then take one of two
 * ways: a linked importer gets them at once, while a media that isn't linked is marked stale and
 * looked up anew. An offline media counts as linked but has no media information, so nothing is
 * passed on and the queries answer false.
 */
#include <CV/Media/IMediaInfo.h>
#include <Core/ChangeModel.h>
#include <Media/AudioStream.h>
#include <Media/Media.h>
#include <Media/MediaLookUp.h>
#include <Media/VideoStream.h>
#include <qelmediatypes/TimeDisplay.h>

// The importer's settings, and the questions that a media passes on to it.
namespace CV {

BinaryData Media::GetMediaOpaqueData() const
{
    const Ulvo::CriticalSectionLock lock(mMediaLock);
    return mMediaOpaqueData;
}

// The lock covers just the copy. Callers that must also tell the importer or the listeners do so
// afterwards, without holding it.
void Media::StoreMediaOpaqueData(const BinaryData& inData)
{
    const Ulvo::CriticalSectionLock lock(mMediaLock);
    mMediaOpaqueData = inData;
}

void Media::SetMediaOpaqueData(const BinaryData& inData)
{
    // Stored before anything else, because both ways below read it back: PassOnSettings directly,
    // and a look-up through PrepareLookUp.
    StoreMediaOpaqueData(inData);
    if (GetMediaInfoState() != kLinked) RequestRelinkAnew();
    else if (GetMediaInfo()) {
        // The importer has to know the new settings before its file is read again, or the facts
        // taken over would be those of the old ones.
        PassOnSettings();
        ReadAndTake(GetMediaInfo());
    }
    Notify(MediaChangedMessage(this));
}

// The cast is needed since GetDependencies isn't const; it fills a map that belongs to this call.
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

// The state is asked inside the call, so it is the one that holds when the main thread gets there.
// Unlike SetMediaOpaqueData, this doesn't read the file again when the media is linked.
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
    if (!mediaInfo) return kResult_Unspecified;
    // The importer edits this copy. If its dialog fails, the function returns before anything of
    // the media has changed.
    BinaryData opaqueData = GetMediaOpaqueData();
    bool needsNewMediaInfo = false;
    const Result result = mediaInfo->OpenPreferences(GetDependencyMap(), opaqueData, needsNewMediaInfo);
    if (!ResultSucceeded(result)) return result;

    MediaLookUp lookUp = PrepareLookUp();
    lookUp.mDescription.mOpaqueData = opaqueData;
    IMediaInfoRef newMediaInfo = mediaInfo;
    if (needsNewMediaInfo &&
        (!ResultSucceeded(inProvider->CreateMediaInfo(lookUp.mDescription, newMediaInfo)) || !newMediaInfo))
        return result;
    // Reading makes new sources, and an importer may write to the conformed file for them, so the
    // media lets go of it first.
    ReleaseConformedFile();
    lookUp.Read(newMediaInfo); // it may take its time: no lock is held
    const auto takeSettings = [&] {
        // TakeFacts stores the data too, but not if the media goes offline. Stored here, the new
        // settings survive that as well.
        StoreMediaOpaqueData(opaqueData);
        GoOnlineOrAnnounceOffline(lookUp);
        Notify(MediaChangedMessage(this));
    };
    ChangeModel(GetDataLock(), takeSettings, Delivery::kAtOnce);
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
    // Without metadata the pictures count as drop frame. A rate that has no display of its own is
    // shown as 29.97 drop timecode.
    values.mVideoDisplay = mVideoStream ? getDisplay(mVideoStream->GetFrameRate(), !metaData || metaData->IsDropFrame())
                                        : kTimeDisplay_None;
    values.mAudioDisplay = mAudioStream ? getDisplay(mAudioStream->GetFrameRate(), false) : kTimeDisplay_None;
    if (HasStream(kMediaType_Any)) values.mDuration = GetDuration();
    values.mOpaqueData = GetMediaOpaqueData();
    values.mStreamNumber = mSettings.mStreamNumber;
    values.mConformedAudioRate = mConformedAudioRate;
    if (mVideoStream) {
        // Filled in for an override alone; otherwise the field keeps its initial value.
        if (mVideoStream->IsPAROverridden()) values.mPixelAspectRatio = mVideoStream->GetPixelAspectRatio();
        values.mHasPulldown = mVideoStream->HasSourcePulldown();
    }
    properties->GetProperties(values, outText);
    if (qelcore::debug::DebugDatabase::GetBool("CV.Media.GetProperties.GetImporterTestingInfo", /*inDefault=*/false))
        properties->GetTestingInfo(outText);
}

bool Media::ForwardMetaDataQuery() const
{
    const IMediaMetaDataRef metaData(GetMediaInfo());
    // A preview media answers false before the importer is asked. Queries B and C below don't make
    // that difference.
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

}
