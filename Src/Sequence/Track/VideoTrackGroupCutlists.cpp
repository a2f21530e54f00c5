// The cut lists of a video track group, and the rendered preview files in them.
#include <CV/Corvel/Corvel.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <FileCache/OwnFiles.h>
#include <Media/IMediaPrivate.h>
#include <Media/MissingFootage.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/Hash.h>
#include <Video/AlphaCorrect.h>
#include <algorithm>
#include <string_view>
#include <tuple>

namespace CV {

using Ulvo::CriticalSectionLock;

// Makes a new reference on each call and doesn't check it. Callers use the result at once, so they
// rely on the class being registered.
static IVideoPreviewCacheRef GetPreviewCache()
{
    return IVideoPreviewCacheRef(Ulvo::CreateClassInstanceRef(kVideoPreviewCacheClassID));
}

// The name goes into the hash first, so two kinds of identifier made from equal values still
// differ. Values are mixed in as their raw bytes and in argument order. A type with padding or
// pointers would give another Guid for an equal value, and reordering the arguments would orphan
// the previews filed under the old identifiers.
template <class... Values> static Guid HashToGuid(std::string_view inName, const Values&... inValues)
{
    Ulvo::MixHash hash;
    hash.MixIn(inName.data(), static_cast<UInt32>(inName.size()));
    (hash.MixIn(&inValues, sizeof(inValues)), ...);
    return hash.AsGuid();
}

Guid VideoTrackGroup::GetSequencePropertiesIdentifier() const
{
    // These values become part of each preview ID. After a change to one of them the group looks
    // under other IDs, so files rendered for the old frame or rate are no longer found. Setting
    // the old value again leads back to them.
    return HashToGuid("VideoTrackGroup::GetSequencePropertiesIdentifier", mFrameRect, mPixelAspectRatio, mFieldType,
                      GetFrameRate());
}

Guid VideoTrackGroup::MakeVideoPreviewID(const Guid& inID, const Guid& inSequenceGUID,
                                         const Guid& inPropertiesIdentifier, const Guid& inPreviewFormatIdentifier)
{
    // A format identifier takes the place of the sequence. Two sequences with the same format and
    // equal properties therefore get the same ID for the same segment and can share its preview.
    // With a default Guid as the format, the sequence GUID goes in and their IDs differ.
    const Guid& owner = inPreviewFormatIdentifier == Guid() ? inSequenceGUID : inPreviewFormatIdentifier;
    return HashToGuid("VideoTrackGroup::MakeVideoPreviewID", inID, owner, inPropertiesIdentifier);
}

Guid VideoTrackGroup::GetPreviewID(const Guid& inID) const
{
    return MakeVideoPreviewID(inID, GetSequenceGUID(), GetSequencePropertiesIdentifier(), GetPreviewFormatIdentifier());
}

void VideoTrackGroup::SegmentsValidated(const TickTime& inStart, const TickTime& inEnd)
{
    // Only the plain cut list is marked here. The two preview lists are dropped later, when
    // GetRenderableCutlist finds the plain one out of date.
    mCutlist.Invalidate(inStart, inEnd);
}

// The list and its media go together, because GetPreviewCutlist checks the media to decide whether
// the list still holds. What was played stays in mPlayedPreviewMedia, which outlives these lists.
void VideoTrackGroup::DropPreviewCutlists()
{
    for (PreviewCutlist* const list : {&mPreviewCutlist, &mAlphaCorrectPreviewCutlist}) {
        list->mCutlist.Clear();
        list->mMedia.clear();
    }
}

Result VideoTrackGroup::GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    const CriticalSectionLock lock(GetCorvelLock());
    CheckSegments(0);
    // This has to be asked before Update brings the list up to date. Afterwards nothing would show
    // that the preview lists were built from an older edit, and they would go on being played.
    if (mCutlist.IsOutOfDate()) DropPreviewCutlists();
    return mCutlist.Update(UlvoUnknownRef(this), outCutlist);
}

// Empty when the factory can't make it.
static ZB::IRenderableCutlistRef AddPreviews(const ZB::IRenderableCutlistRef& inCutlist,
                                             const ZB::PreviewMap& inPreviews)
{
    const ZB::IRenderableCutlistFactoryRef factory = ZB::GetCutlistFactory();
    ZB::IRenderableCutlistRef cutlist;
    if (!factory || !ResultSucceeded(factory->CreateCutlistWithPreviews(inCutlist, inPreviews, cutlist))) return {};
    return cutlist;
}

// The map is keyed by the plain IDs of the list and its segments, as the factory gets them, while
// the cache is asked with the hashed preview IDs.
ZB::PreviewMap VideoTrackGroup::CollectPreviews(const ZB::IRenderableCutlistRef& inCutlist, bool inIncludeAll)
{
    const IVideoPreviewCacheRef previewCache = GetPreviewCache();
    const ConstString projectKey = GetProjectKey();
    ZB::PreviewMap previews;
    const auto collect = [&](const Guid& inID) {
        const auto [ranges, isNew] = previews.try_emplace(inID);
        // Segments with equal content can share an ID. Only the first of them asks the cache, and
        // the others find their entry in place.
        if (isNew) previewCache->GetPreviewRanges(GetPreviewID(inID), inIncludeAll, ranges->second, projectKey);
    };
    collect(inCutlist->GetID());
    ZB::CutlistSegment segment;
    // GetSegment fails past the last segment, which ends the loop. No count is needed.
    for (UInt32 index = 0; inCutlist->GetSegment(index, segment); ++index) collect(segment.mID);
    return previews;
}

// Footage that is being looked up, or was, may have changed the names of the pictures.
static void KeepOffline(std::set<IMediaRef>& ioFootage)
{
    std::erase_if(ioFootage, [](const IMediaRef& inMedia) {
        return inMedia->GetMediaInfoStatus(/*inRequestRelink=*/false) != kMediaInfo_Offline;
    });
}

void VideoTrackGroup::NotePlayed(const std::vector<IMediaRef>& inPreviewMedia)
{
    if (inPreviewMedia.empty()) return;
    // The first preview noted fixes which footage was missing at the time. Later calls only shrink
    // that set: with A and B missing at first and B back online, A remains. GetPreviewMediaToKeep
    // compares it with what is missing at a save.
    if (mPlayedPreviewMedia.empty()) mMissingFootage = FindMissingFootage({INodePrivateRef(this)});
    KeepOffline(mMissingFootage);
    mPlayedPreviewMedia.insert(inPreviewMedia.begin(), inPreviewMedia.end());
}

Result VideoTrackGroup::GetPreviewCutlist(PreviewCutlist& ioPreview, ZB::IRenderableCutlistRef& outCutlist)
{
    const CriticalSectionLock lock(GetCorvelLock());
    // Must run first: after an edit it empties ioPreview, so that the test below sees a list to
    // build. It takes the same lock again, which therefore has to be re-entrant.
    const Result result = GetRenderableCutlist(outCutlist, /*inCreate=*/true);
    if (!outCutlist) return result;
    const auto isOffline = [](const IMediaRef& inMedia) { return inMedia->IsOffline(); };
    // A preview that has gone offline also forces a new list, since the old one still refers to
    // its file.
    if (!ioPreview.mCutlist || std::ranges::any_of(ioPreview.mMedia, isOffline)) {
        const ZB::PreviewMap previews = CollectPreviews(outCutlist, ioPreview.mIncludesAll);
        ioPreview.mMedia.clear();
        // Takes the media of every range found, whether or not the list ends up using it. One of
        // them going offline is enough for a rebuild.
        for (const auto& [id, ranges] : previews)
            for (const ZB::PreviewRange& range : ranges) ioPreview.mMedia.emplace_back(range.mMedia);
        ioPreview.mCutlist = AddPreviews(outCutlist, previews);
        NotePlayed(ioPreview.mMedia);
    }
    // If the factory failed, the caller still gets the plain list, and the next call tries again
    // because mCutlist is empty.
    if (ioPreview.mCutlist) outCutlist = ioPreview.mCutlist;
    return result;
}

Result VideoTrackGroup::GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    return GetPreviewCutlist(mPreviewCutlist, outCutlist);
}

Result VideoTrackGroup::GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                                         bool inCreate)
{
    // Differs from the list above only in the PreviewCutlist passed, whose mIncludesAll decides
    // which previews are collected. Each is cached by itself.
    return GetPreviewCutlist(mAlphaCorrectPreviewCutlist, outCutlist);
}

// A preview is filed for the whole cut list and for the segment in its middle, which keeps it through other edits.
ZB::PreviewMap VideoTrackGroup::FilePreview(const ZB::IRenderableCutlistRef& inCutlist, const TickTime& inStart,
                                            const TickTime& inEnd, const IMediaRef& inPreviewMedia)
{
    const IVideoPreviewCacheRef previewCache = GetPreviewCache();
    const ConstString projectKey = GetProjectKey();
    const UlvoUnknownRef media(inPreviewMedia);
    ZB::PreviewMap previews;

    const Guid listPreviewID = GetPreviewID(inCutlist->GetID());
    previewCache->AddPreviewMedia(listPreviewID, inStart, inEnd, inPreviewMedia, projectKey);
    // The entry for the whole list is in sequence time and is made before any return, so
    // SetPreviewFile can count on finding it.
    previews[inCutlist->GetID()].push_back({inStart, inEnd, listPreviewID, media});

    ZB::CutlistSegment segment;
    // The middle decides which segment the preview belongs to, even if its ends reach into the
    // neighbours: a preview from 10 to 20 goes to the segment at 15. If there is none, the entry
    // of the whole list is all.
    if (!inCutlist->FindSegment(inStart + (inEnd - inStart) / 2, segment)) return previews;
    // Turns sequence time into the node's own time, which stays the same when the segment is
    // moved. A segment from 10 to 30 with node time 100 gives 90. A preview from 5 to 25 is cut to
    // 10 to 25 and filed as 100 to 115.
    const TickTime toNodeTime = segment.mNodeTime - segment.mStart;
    const TickTime start = std::max(inStart, segment.mStart) + toNodeTime;
    const TickTime end = std::min(inEnd, segment.mEnd) + toNodeTime;
    const Guid previewID = GetPreviewID(segment.mID);
    const ZB::IRenderableNodeRef node = inCutlist->GetNode(segment.mID);
    const UInt32 flags = node ? node->GetFlags() : 0;
    if (flags & ZB::kRenderableNode_PreviewAtNodeTime)
        previewCache->AddPreviewMedia(previewID, start, end, inPreviewMedia, projectKey);
    // The two flags are tested separately, so a node with both gets two entries. In the example
    // above this one runs from 0 to 15. A node that can't be found has no flags and gets neither.
    if (flags & ZB::kRenderableNode_PreviewFromZero)
        previewCache->AddPreviewMedia(previewID, kTime_Zero, end - start, inPreviewMedia, projectKey);
    previews[segment.mID].push_back({start, end, previewID, media});
    return previews;
}

void VideoTrackGroup::SetPreviewFile(const TickTime& inStart, const TickTime& inEnd, const IMediaRef& inPreviewMedia)
{
    {
        const CriticalSectionLock lock(GetCorvelLock());
        ZB::IRenderableCutlistRef cutlist;
        GetRenderableCutlist(cutlist, /*inCreate=*/true);
        // Leaves the whole method, so without a cut list nothing is filed and no status is posted.
        if (!cutlist) return;
        const ZB::PreviewMap filed = FilePreview(cutlist, inStart, inEnd, inPreviewMedia);
        if (const IMediaPrivateRef media(inPreviewMedia); media) media->SetIsPreviewMedia(true);

        for (PreviewCutlist* const list : {&mPreviewCutlist, &mAlphaCorrectPreviewCutlist}) {
            // A list that isn't built yet needs no patch, as it will collect this preview from the
            // cache. The alpha-correct list also passes over media that don't qualify.
            if (!list->mCutlist || !(list->mIncludesAll || IsAlphaCorrect(inPreviewMedia))) continue;
            const ZB::IRenderableCutlistRef current = std::exchange(list->mCutlist, {});
            ZB::PreviewMap previews = filed;
            // The list being patched may have another ID than the plain one, so the range of the
            // whole list is entered under that ID as well. Where the IDs are equal, try_emplace
            // changes nothing.
            previews.try_emplace(current->GetID(), filed.at(cutlist->GetID()));
            // On failure the list stays empty, and the next GetPreviewCutlist builds it from the
            // cache, where the preview has already been filed.
            list->mCutlist = AddPreviews(current, previews);
            list->mMedia.push_back(inPreviewMedia);
        }
        NotePlayed({inPreviewMedia});

        OwnFiles::AcceptFileOf(inPreviewMedia);
        OwnFiles::DeleteWithProject(GetProjectKey(), inPreviewMedia->GetFilePath(), IFileOwnerRef(inPreviewMedia));
    }
    // Runs after the block has given up its lock.
    PostPreviewStatusChangedForAll();
}

IMediaRef VideoTrackGroup::FindPreviewMedia(const ZB::IRenderableCutlistRef& inCutlist, const Guid& inSegmentID)
{
    // The conversion gives an empty reference for a node that isn't a preview, so segments
    // rendered from their clips return no media.
    const IPreviewNodeRef node(inCutlist->GetNode(inSegmentID));
    return node ? node->GetPreviewMedia() : IMediaRef();
}

template <class Visit>
void VideoTrackGroup::VisitPreviewSegments(const TickTime& inStart, const TickTime& inEnd, const Visit& inVisit)
{
    ZB::IRenderableCutlistRef cutlist;
    GetRenderableCutlistWithPreviewFiles(cutlist, /*inCreate=*/true);
    ZB::CutlistSegment segment;
    // Stops at the first segment that starts after inEnd, which relies on the segments being in
    // order of time. Both ends count: a range from 10 to 20 also visits the segments 0 to 10 and
    // 20 to 30, which only touch it.
    for (UInt32 index = 0; cutlist && cutlist->GetSegment(index, segment) && segment.mStart <= inEnd; ++index)
        if (segment.mEnd >= inStart) inVisit(cutlist, segment.mID);
}

void VideoTrackGroup::GetInUsePreviewMedia(std::vector<IMediaRef>& ioPreviewMedia)
{
    GetPreviewMedia(kTime_Min, kTime_Max, ioPreviewMedia);
}

void VideoTrackGroup::GetPreviewMedia(const TickTime& inStart, const TickTime& inEnd,
                                      std::vector<IMediaRef>& ioPreviewMedia)
{
    VisitPreviewSegments(inStart, inEnd, [&](const ZB::IRenderableCutlistRef& inCutlist, const Guid& inSegmentID) {
        // A media that plays in several segments is added once for each. KeepPreviews sorts out
        // the repeats.
        if (const IMediaRef media = FindPreviewMedia(inCutlist, inSegmentID)) ioPreviewMedia.push_back(media);
    });
}

void VideoTrackGroup::GetPreviewSegmentIDs(const TickTime& inStart, const TickTime& inEnd,
                                           std::vector<Guid>& ioSegmentIDs)
{
    VisitPreviewSegments(inStart, inEnd, [&](const ZB::IRenderableCutlistRef&, const Guid& inSegmentID) {
        ioSegmentIDs.push_back(inSegmentID);
    });
}

// The files that a save keeps though they may not be played now, since a disk is away or media are being looked up. Those
// that were played while the same footage was missing have been replaced by an edit, and go: the footage may be lost for
// good. Without a cut list nobody can tell.
std::vector<IMediaRef> VideoTrackGroup::GetPreviewMediaToKeep(const std::set<IMediaRef>& inPlayed)
{
    // Starts with all previews known to the group and strikes out those that can go.
    std::vector<IMediaRef> media = mKnownPreviewMedia;
    ZB::IRenderableCutlistRef cutlist;
    GetRenderableCutlist(cutlist, /*inCreate=*/true);
    if (!cutlist) return media;
    std::set<IMediaRef> missing = FindMissingFootage({INodePrivateRef(this)});
    // Footage that went missing since the last note makes the record of what was played worthless,
    // as the pictures now have other names. With A recorded, A and B missing clears it, while A
    // alone leaves it. std::includes needs both ranges sorted alike, which the sets ensure.
    if (!std::includes(mMissingFootage.begin(), mMissingFootage.end(), missing.begin(), missing.end()))
        mPlayedPreviewMedia.clear();
    const auto isReplaced = [&](const IMediaRef& inMedia) {
        // With no footage missing, the cut list alone tells what is in use. Otherwise only a
        // preview that was played before and isn't now counts as replaced.
        return missing.empty() || (mPlayedPreviewMedia.contains(inMedia) && !inPlayed.contains(inMedia));
    };

    std::set<Guid> previewIDs{GetPreviewID(cutlist->GetID())};
    ZB::CutlistSegment segment;
    for (UInt32 index = 0; cutlist->GetSegment(index, segment); ++index) previewIDs.insert(GetPreviewID(segment.mID));
    std::vector<ZB::PreviewRange> ranges;
    std::erase_if(media, [&](const IMediaRef& inMedia) {
        if (!isReplaced(inMedia)) return false;
        // A replaced preview that is online can go, because if it were in use it would be among
        // the played ones, which KeepPreviews adds again. An offline one can't show that, so it
        // stays as long as the cache has a range of it under an ID of the current cut list.
        if (!inMedia->IsOffline()) return true;
        GetPreviewCache()->GetPreviewMediaRanges(inMedia, ranges);
        return std::ranges::none_of(
            ranges, [&](const Guid& inID) { return previewIDs.contains(inID); }, &ZB::PreviewRange::mID);
    });
    mPlayedPreviewMedia.insert(inPlayed.begin(), inPlayed.end());
    // Has to come after the erasing: isReplaced refers to this set, and once it was moved from, an
    // empty one would make every preview look replaced.
    mMissingFootage = std::move(missing);
    KeepOffline(mMissingFootage);
    return media;
}

void VideoTrackGroup::KeepPreviews(const PreProcessContext& inContext)
{
    const CriticalSectionLock lock(GetCorvelLock()); // renderers may add files meanwhile
    mPreviewMediaSerializers.clear();                // of a save that has failed
    const IVideoPreviewCacheRef previewCache = GetPreviewCache();
    const bool isSave = inContext.mDeletionTag != 0;
    // A project that is opened again while the cache lives adds its ranges again, each with another media of the file.
    std::set<std::tuple<UTF16String, Guid, TickTime, TickTime>> written;
    std::vector<ZB::PreviewRange> ranges;
    std::vector<IMediaRef> played;
    // Builds the preview list if needed, which also notes its media in mPlayedPreviewMedia. Both
    // are read below.
    GetInUsePreviewMedia(played);
    std::set<IMediaRef> kept, known(mKnownPreviewMedia.begin(), mKnownPreviewMedia.end());
    const auto remember = [&](const auto& inPlayed) {
        // The set finds duplicates, while the vector keeps the order in which media were first
        // seen.
        for (const IMediaRef& media : inPlayed)
            if (known.insert(media).second) mKnownPreviewMedia.push_back(media);
    };
    remember(played); // in their order
    remember(mPlayedPreviewMedia);
    std::vector<IMediaRef> mediaToSave = GetPreviewMediaToKeep({played.begin(), played.end()});
    mediaToSave.insert(mediaToSave.end(), played.begin(), played.end());
    for (const IMediaRef& media : mediaToSave) {
        // A played media can also be among those to keep. It is handled once, at its first place.
        if (!kept.insert(media).second) continue;
        const UTF16String path = media->GetFilePath();
        previewCache->GetPreviewMediaRanges(media, ranges, isSave ? ConstString() : inContext.mKey);
        // The cache's own order differs after a load, and the document must not.
        std::ranges::sort(ranges, {}, [](const ZB::PreviewRange& inRange) {
            return std::tie(inRange.mStart, inRange.mEnd, inRange.mID);
        });
        for (const ZB::PreviewRange& range : ranges) {
            // Unlike the check on the media above, this one spans all of them: a second media
            // object with the same path, ID and times adds no record.
            if (!written.emplace(path, range.mID, range.mStart, range.mEnd).second) continue;
            const auto preview = MakeObject<PreviewMediaSerializer>();
            preview->Set(media, range.mID, range.mStart, range.mEnd);
            mPreviewMediaSerializers.push_back(preview);
        }
        // A media without ranges in the cache, or without a path, leaves its file unclaimed.
        if (!ranges.empty() && !path.empty()) KeepFile(inContext, path);
    }
    // Other passes walk the same way only to claim the files. Their records are dropped, since
    // nothing will write them.
    if (!isSave) mPreviewMediaSerializers.clear();
}

void VideoTrackGroup::WatchOfflinePreviews()
{
    // Empties the member while taking its records, so a second call finds nothing to do and a
    // later save starts without them.
    for (const auto& preview : std::exchange(mPreviewMediaSerializers, {})) {
        const IMediaRef media = preview->GetMedia();
        if (!media) continue;
        mKnownPreviewMedia.push_back(media);
        // The set lets each media be registered only once, to match the single UnregisterChild in
        // OnMediaChanged.
        if (media->IsOffline() && mOfflinePreviewMedia.insert(media).second) RegisterChild(INodePrivateRef(media));
    }
}

void VideoTrackGroup::OnMediaChanged(const IMediaRef& inMedia)
{
    const bool wasWatched = mOfflinePreviewMedia.erase(inMedia) > 0;
    QELCORE_ASSERT(wasWatched, "A media has come online that is none of the group's previews.");
    // A media that isn't in the set was never registered here, so it must not be unregistered.
    if (!wasWatched) return;
    UnregisterChild(INodePrivateRef(inMedia));
    OnPictureChanged();
}

void VideoTrackGroup::GetChildren(bool inDocumentOnly, NodeList& outChildren)
{
    // Offline previews that are being watched are registered as children too, but the document's
    // children are the clip tracks alone.
    if (inDocumentOnly) outChildren.insert(outChildren.end(), GetClipTrackList().begin(), GetClipTrackList().end());
    else TrackGroup::GetChildren(inDocumentOnly, outChildren);
}

}
