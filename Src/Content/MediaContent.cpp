/*
 * Plays one stream of a media file and keeps the proxy in step with that file. Messages from the
 * film and from its proxy both arrive in OnChildMessage, so each is compared with mMedia before it
 * counts as one about the film. A changed film updates the length, then the proxy, and is
 * announced last. A document that has lost a stream gets a substitute on loading, which GetStream
 * returns from then on.
 */
#include <CV/Core/SerializationErrors.h>
#include <Content/MediaContent.h>
#include <Media/Media.h>
#include <Media/MediaStreamOld.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>

namespace CV {

IMediaStreamRef MediaContent::GetStream() const
{
    const IMediaStreamRef stream = mMedia ? mMedia->GetStream(mMediaType) : IMediaStreamRef();
    // The film's own stream goes first; the substitute counts only while the film has none of this
    // type.
    return stream ? stream : mMissingStream;
}

TickTime MediaContent::GetPartDuration() const
{
    const IMediaStreamRef stream = GetStream();
    return stream ? stream->GetDuration() : kTime_Invalid;
}

UTF16String MediaContent::GetName() const
{
    if (mMedia) return mMedia->GetTitle();
    QELCORE_ASSERT(false, "The content has no media.");
    return {};
}

TickTime MediaContent::GetOffset() const
{
    if (mMedia) return mMedia->GetStart();
    QELCORE_ASSERT(false, "The content has no media.");
    return kTime_Zero;
}

TickTime MediaContent::GetSourceStart() const
{
    TickTime start = kTime_Zero, end;
    GetBoundaries(start, end);
    // With a film that starts at 1000 and a start boundary of 50 this gives 1050. Without
    // boundaries start keeps its zero and the result is 1000.
    return mMedia ? mMedia->GetStart() + start : start;
}

void MediaContent::SetTarget(const UlvoUnknownRef& inNewTarget)
{
    QELCORE_REQUIRE(inNewTarget != NULL);
    QELCORE_REQUIRE(IMediaRef(inNewTarget) != NULL || IMediaStreamRef(inNewTarget) != NULL);
    const IMediaRef media(inNewTarget);
    if (!media) return;
    const bool hasStream = bool(media->GetStream(mMediaType));
    // The media of a damaged document is being copied, or one whose file has lost its sound.
    const bool goesOnWithout = !hasStream && (mMissingStream || LacksPart());
    QELCORE_CONTRACT(hasStream || goesOnWithout, "mStream != NULL", qelcore::config::kOutputContractViolation);
    // A substitute is made only where there was one before. It is finished before the members
    // change, so a failure up to here leaves the old film in place.
    const IMediaStreamRef missingStream = goesOnWithout && mMissingStream ? CreateMissingStream() : IMediaStreamRef();
    if (missingStream) InterfaceRef<MediaStreamOld>(missingStream)->SetMedia(media);
    mMedia = media;
    mMissingStream = missingStream;
    // The present proxy was made of the former film, so another may fit now.
    ChooseProxy();
}

void MediaContent::ReleaseReferences()
{
    mMedia.Set({});
    mMissingStream.Clear();
}

void MediaContent::CopyTarget(const Content& inSource, bool inNoPendingPropagation)
{
    // Clone makes the copy from the class ID of its source, so both are of the same class and the
    // cast holds.
    const auto& source = static_cast<const MediaContent&>(inSource);
    mMedia.Set(source.mMedia, inNoPendingPropagation);
    mMissingStream = source.mMissingStream;
}

BinaryData MediaContent::GetMediaModificationState() const
{
    return mMedia ? mMedia->GetModificationState() : BinaryData();
}

void MediaContent::VisitParts(const PartVisitor& inVisit)
{
    inVisit(mMedia);
    Content::VisitParts(inVisit);
}

void MediaContent::OnChildMessage(const Message& inMessage)
{
    if (const auto* const properties = MessageCast<MediaPropertiesChangedMessage>(inMessage)) {
        if (properties->mParam1 == mMedia.Get()) Notify(ContentInfoChangedMessage(this));
    } else if (const auto* const metaData = MessageCast<MediaMetaDataChangedMessage>(inMessage)) {
        if (metaData->mParam1 == mMedia.Get()) Notify(ContentMetadataChangedMessage(this, metaData->mParam2));
    } else if (const auto* const written = MessageCast<MediaMetaDataWriteCompleteMessage>(inMessage)) {
        const IMediaFileRef file(mMedia ? mMedia->GetMediaInfo() : IMediaInfoRef());
        // This message is matched by path, which has to be normalized before the two can be
        // compared.
        if (file && Ulvo::PathUtils::ToNormalizedPath(file->GetFilePath()) == written->mParam2)
            Notify(ContentMetadataWriteCompleteMessage(written->mParam1, written->mParam2, written->mParam3));
    } else {
        const auto* const online = MessageCast<MediaOnlineMessage>(inMessage);
        if (online && online->mParam1 == mMedia.Get()) { // after a load nothing else tells how the file is now
            UpdateOriginalDuration();
            // The film itself is the same, so contents are told only if another proxy came into
            // place.
            if (ChooseProxy()) NotifyContentChanged();
        }
        Content::OnChildMessage(inMessage);
    }
}

// Another media can only matter as the proxy, which the base class checks. For the film itself the
// order counts: delete a proxy of overwritten material, choose among the rest, record the path,
// and only then look in the pool.
void MediaContent::OnMediaChanged(const IMediaRef& inMedia)
{
    if (!(inMedia == mMedia.Get())) {
        Content::OnMediaChanged(inMedia);
        return;
    }
    UpdateOriginalDuration();
    // The same path with another state means that the file was overwritten in place. An offline
    // film proves nothing, so its proxy stays.
    const bool isFileChanged = mProxy.mMedia && IsOfPresentPath(mProxy) && IsOutdated(mProxy) && !mMedia->IsOffline();
    if (isFileChanged && !MediaRef(mMedia.Get())->IsChangedByEdit()) DeleteProxy();
    ChooseProxy();
    // Only after ChooseProxy: what is left in mProxy fits the film. Given the new path earlier, a
    // proxy of another film would pass for one of this path.
    if (mProxy.mMedia) mProxy.mSourcePath = GetMediaPath(); // the film was moved
    AdoptProxy();
    NotifyContentChanged();
}

bool MediaContent::DoesFit(const Proxy& inProxy) const
{
    // A proxy made from this path stays even if it doesn't run along at the moment;
    // IsProxyAvailable then keeps it from being used. One from another path has to run along.
    return !IsOutdated(inProxy) && (IsOfPresentPath(inProxy) || DoesRunAlong(inProxy.mMedia));
}

bool MediaContent::IsProxyAvailable() const { return Content::IsProxyAvailable() && DoesRunAlong(mProxy.mMedia); }

// Not while the user has another speed for the film.
bool MediaContent::DoesRunAlong(const IMediaRef& inProxyMedia) const
{
    const MediaRef media(mMedia.Get());
    if (!media) return true;
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
        if (inProxyMedia->HasStream(mediaType)) return media->IsMediaEquivalentForProxy(inProxyMedia, mediaType);
    return true;
}

void MediaContent::Serialize(StoredPart& ioPart)
{
    ioPart.RequireVersion(1, mMediaType == kMediaType_Video ? "VideoMediaContent" : "AudioMediaContent");
    StoredPart part = ioPart.Section("MediaSource", 3);
    // Sections before version 3 hold no data of the base class, so boundaries and proxy keep their
    // initial values.
    if (part.GetVersion() >= 3) Content::Serialize(part);
    else Node::Serialize(part);
    part.Object("Media", mMedia);
    ioPart.Value("OriginalDuration", mOriginalDuration);
    if (ioPart.IsWriting()) return;
    QELCORE_ASSERT(mMedia.Get() != NULL);
    // The points of reversed clips count from the end, so any film has to come back as long as it was.
    if (mOriginalDuration >= kTime_Max) mOriginalDuration = kStillMediaDuration;
    // An invalid length becomes zero, and CompleteLoad then raises it to that of the stream.
    mOriginalDuration = std::max(mOriginalDuration, kTime_Zero);
    if (mMedia && !mMedia->GetStream(mMediaType)) AddMissingStream();
}

// Lets a document load although its film lacks the stream this content needs. With the setting
// turned off loading fails with an exception instead.
void MediaContent::AddMissingStream()
{
    if (!qelcore::debug::DebugDatabase::GetBool("ProjectLoadAllowAddMissingStream", /*inDefault=*/true))
        throw exIllegalData(mMediaType == kMediaType_Video
                                ? u"VideoMediaContent did not find a needed video stream object."
                                : u"AudioMediaContent did not find a needed audio stream object.");
    QELCORE_ASSERT(false, "A stream was missing in the project!\n We're trying to fix loading a project that was saved "
                          "in an invalid state!\r\n");
    mMissingStream = CreateMissingStream();
    InterfaceRef<MediaStreamOld>(mMissingStream)->SetMedia(mMedia);
}

}
