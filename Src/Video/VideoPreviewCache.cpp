/*
 * Keeps a table of rendered previews that can be searched by sequence, by media object or by file
 * path, and uses the project keys of an entry to decide whether its file may go. Adding a preview
 * and asking for ranges both mark entries with the project concerned; removing a project takes its
 * mark away again. Deletion first takes the entries out of the table and then deletes the file.
 * Compact can run at any time between these calls to join entries that cover one another.
 */
#include <CV/Core/IExecutor.h>
#include <CV/FileCache/IFileCache.h>
#include <CV/Media/IMedia.h>
#include <CV/Video/IVideoPreviewCache.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <Core/CompoundAction.h>
#include <Core/CreatableClass.h>
#include <Core/ExecutorHandlers.h>
#include <FileCache/OwnFiles.h>
#include <FileCache/ProjectKeys.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoFoundation/Object.h>
#include <Video/AlphaCorrect.h>
#include <algorithm>
#include <boost/multi_index/mem_fun.hpp>
#include <boost/multi_index/member.hpp>
#include <boost/multi_index/ordered_index.hpp>
#include <boost/multi_index_container.hpp>
#include <set>
#include <tuple>
#include <vector>

namespace CV {

// Which range of which sequence was rendered into which file, for all open projects. Its lock guards the entries alone:
// media are called, and entries that go are released, without it.
class VideoPreviewCache : public IVideoPreviewCache, public Ulvo::SingletonSupport<VideoPreviewCache> {
    ULVO_SINGLETON(VideoPreviewCache, IVideoPreviewCache)
public:
    SInt32 GetPreviewCount() override;
    void AddPreviewMedia(const Guid& inID, const TickTime& inStartTime, const TickTime& inEndTime,
                         const IMediaRef& inPreviewMedia, const ConstString& inProjectKey) override;
    void GetPreviewMediaRanges(const IMediaRef& inPreviewMedia, std::vector<PreviewRange>& outRanges,
                               const ConstString& inProjectKey) override;
    void GetPreviewRanges(const Guid& inID, bool inIncludeAll, std::vector<PreviewRange>& ioRanges,
                          const ConstString& inProjectKey) override;
    bool HasPreviews(const Guid& inID) override;
    void SetAllPreviewMediaOffline(const ConstString& inProjectKey) override;
    Result DeleteAllPreviewFiles(const std::vector<ConstString>& inKeepFor) override;
    Result DeletePreviewFiles(const IMediaRef& inPreviewMedia, const std::vector<ConstString>& inKeepFor) override;
    void RemoveProject(const ConstString& inProjectKey) override;
    void Compact() override;

private:
    // What queries copy of an entry.
    struct RenderedRange {
        Guid mID;
        TickTime mStart, mEnd;
        IMediaRef mMedia;
        IMedia* GetMedia() const { return mMedia.Get(); }
        PreviewRange GetRange() const { return {mStart, mEnd, mID, UlvoUnknownRef(mMedia)}; }
    };
    // A table entry: the range that queries copy, plus the projects that use it.
    struct PreviewMediaEntry : RenderedRange {
        // Mutable because the container hands out its elements as const. No index is ordered by
        // the keys, but the third one reads the path from this same object, so a change of keys
        // must leave the path as it is.
        mutable ProjectKeys mProjectKeys;
        const UTF16String& GetFilePath() const { return mProjectKeys.GetFilePath(); }
    };
    using Entries = boost::multi_index_container<
        PreviewMediaEntry,
        boost::multi_index::indexed_by<boost::multi_index::ordered_non_unique<
                                           boost::multi_index::member<RenderedRange, Guid, &RenderedRange::mID>>,
                                       boost::multi_index::ordered_non_unique<boost::multi_index::const_mem_fun<
                                           RenderedRange, IMedia*, &RenderedRange::GetMedia>>,
                                       boost::multi_index::ordered_non_unique<boost::multi_index::const_mem_fun<
                                           PreviewMediaEntry, const UTF16String&, &PreviewMediaEntry::GetFilePath>>>>;

    // Index selects the search key: 0 is the sequence ID and 1 the media pointer. The default
    // argument is evaluated where the function is called, so the lock carries the name of the
    // calling method and not of this helper.
    template <int Index, class Key>
    std::vector<RenderedRange> FindRanges(const Key& inKey, const ConstString& inProjectKey,
                                          const char* inLockName = std::source_location::current().function_name());

    Ulvo::CriticalSection mLock;
    Entries mEntries;
};

CV_CREATABLE_CLASS(VideoPreviewCache)

SInt32 VideoPreviewCache::GetPreviewCount()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return static_cast<SInt32>(mEntries.size());
}

void VideoPreviewCache::AddPreviewMedia(const Guid& inID, const TickTime& inStartTime, const TickTime& inEndTime,
                                        const IMediaRef& inPreviewMedia, const ConstString& inProjectKey)
{
    QELCORE_REQUIRE(inPreviewMedia != NULL);
    QELCORE_REQUIRE(inStartTime < inEndTime);
    OwnFiles::AcceptFileOf(inPreviewMedia);
    // Asks the media for its path, and therefore stands before the lock.
    const ProjectKeys projectKeys(inPreviewMedia->GetFilePath(), inProjectKey);
    const Ulvo::CriticalSectionLock lock(mLock);
    // No index is unique, so adding the same range twice gives two entries until Compact joins
    // them.
    mEntries.insert({{inID, inStartTime, inEndTime, inPreviewMedia}, projectKeys});
}

template <int Index, class Key>
std::vector<VideoPreviewCache::RenderedRange>
VideoPreviewCache::FindRanges(const Key& inKey, const ConstString& inProjectKey, const char* inLockName)
{
    const Ulvo::CriticalSectionLock lock(mLock, inLockName);
    const auto [first, last] = mEntries.get<Index>().equal_range(inKey);
    // A project that asks for a preview counts as one of its users from here on. This is what
    // later keeps the file when that project is in the inKeepFor list of a deletion.
    for (auto entry = first; entry != last; ++entry) entry->mProjectKeys.Add(inProjectKey);
    // Copies just the RenderedRange part of the entries. The copies hold the media, so callers can
    // go on using them after the lock is gone.
    return {first, last};
}

// Replaces the contents of outRanges, where GetPreviewRanges adds to its vector. The search goes
// by media pointer: entries made through another media object of the same file are not found, and
// offline media are not filtered out.
void VideoPreviewCache::GetPreviewMediaRanges(const IMediaRef& inPreviewMedia, std::vector<PreviewRange>& outRanges,
                                              const ConstString& inProjectKey)
{
    outRanges.clear();
    for (const RenderedRange& range : FindRanges<1>(inPreviewMedia.Get(), inProjectKey))
        outRanges.push_back(range.GetRange());
}

// Adds to ioRanges, so the previews of several sequences can be gathered by repeated calls.
// Offline media are skipped, and without inIncludeAll so are those that IsAlphaCorrect turns down.
// These questions go to the copies from FindRanges, outside the lock.
void VideoPreviewCache::GetPreviewRanges(const Guid& inID, bool inIncludeAll, std::vector<PreviewRange>& ioRanges,
                                         const ConstString& inProjectKey)
{
    for (const RenderedRange& range : FindRanges<0>(inID, inProjectKey))
        if (!range.mMedia->IsOffline() && (inIncludeAll || IsAlphaCorrect(range.mMedia)))
            ioRanges.push_back(range.GetRange());
    // Sorts the caller's earlier ranges along with the new ones, by start and then by end: 0 to 5
    // comes before 0 to 10. Of equal ranges, those already in the vector stay in front.
    std::stable_sort(ioRanges.begin(), ioRanges.end(), [](const PreviewRange& a, const PreviewRange& b) {
        return std::tie(a.mStart, a.mEnd) < std::tie(b.mStart, b.mEnd);
    });
}

// Leaves the project keys alone and counts offline media too, so GetPreviewRanges may still return
// nothing after a true result.
bool VideoPreviewCache::HasPreviews(const Guid& inID)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    return mEntries.find(inID) != mEntries.end();
}

// An empty key means the media of all projects; otherwise a media is chosen if its entries belong
// to the given project alone. The media are gathered under the lock, set offline without it, and
// then their entries are removed.
void VideoPreviewCache::SetAllPreviewMediaOffline(const ConstString& inProjectKey)
{
    std::set<IMediaRef> allMedia;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        for (const PreviewMediaEntry& entry : mEntries) allMedia.insert(entry.mMedia);
        // A pass of its own, since one media can have several entries and a single shared one
        // rules it out. If M has an entry of P alone and another of P and Q, erasing during the
        // first pass could be undone by a later insert.
        for (const PreviewMediaEntry& entry : mEntries)
            if (!inProjectKey.empty() && !entry.mProjectKeys.IsOnly(inProjectKey)) allMedia.erase(entry.mMedia);
    }
    if (allMedia.empty()) return;
    // One action for all the media, so that the executor runs once and not once for each of them.
    const auto action = CompoundAction::Create();
    for (const IMediaRef& media : allMedia) action->AddAction(media->CreateSetOfflineAction(kMediaOffline_UserRequest));
    if (MessagePipe::GetForCurrentThread()) { // the executor is busy: the messages join those of its edit
        ChangeModel({}, [&] { RunHandler(ExecuteHandler(action, Transaction::Create())); });
    } else IExecutorRef(*allMedia.begin())->ExecuteWithoutUndo(action, /*inNotify=*/true, /*inQuiet=*/false);
    // The erase goes by media pointer and also removes entries added for these media in the
    // meantime. As allMedia is older than this lock, it still holds the media when the lock is
    // released.
    const Ulvo::CriticalSectionLock lock(mLock);
    for (const IMediaRef& media : allMedia) mEntries.get<1>().erase(media.Get());
}

// Picks the media that have an entry with a project outside inKeepFor. That is a first choice:
// DeletePreviewFiles still keeps a file if a project from the list uses it.
Result VideoPreviewCache::DeleteAllPreviewFiles(const std::vector<ConstString>& inKeepFor)
{
    std::set<IMediaRef> allMedia;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        for (const PreviewMediaEntry& entry : mEntries)
            if (!entry.mProjectKeys.AreAmong(inKeepFor)) allMedia.insert(entry.mMedia);
    }
    Result result = kResult_FileDeleted;
    // A failure does not stop the loop, and the last one is returned. If two media share a file,
    // the first call takes out the entries of both, so the second finds none and counts as
    // deleted.
    for (const IMediaRef& media : allMedia)
        if (const Result deletion = DeletePreviewFiles(media, inKeepFor); !ResultSucceeded(deletion)) result = deletion;
    return result;
}

Result VideoPreviewCache::DeletePreviewFiles(const IMediaRef& inPreviewMedia, const std::vector<ConstString>& inKeepFor)
{
    const UTF16String path = inPreviewMedia->GetFilePath();
    const auto isKept = [&](const PreviewMediaEntry& inEntry) { return inEntry.mProjectKeys.HasAny(inKeepFor); };
    // Lives outside the locked block, so the media taken over from the table are released after
    // the lock.
    std::vector<RenderedRange> ranges;
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        const auto [firstOfFile, lastOfFile] = mEntries.get<2>().equal_range(path);
        // The check and the removal share one lock, so no project can start to use an entry
        // between them. A kept file leaves the table unchanged.
        if (std::any_of(firstOfFile, lastOfFile, isKept)) return OwnFiles::TellWhetherGone(path);
        // Copies the entries before it erases them, because the table may hold the last reference
        // to a media.
        const auto takeOut = [&](auto& ioIndex, const auto& inKey) {
            const auto [first, last] = ioIndex.equal_range(inKey);
            ranges.insert(ranges.end(), first, last);
            ioIndex.erase(first, last);
        };
        takeOut(mEntries.get<1>(), inPreviewMedia.Get());
        // A version of the project that was opened too has another media of the file.
        if (!ranges.empty() && !path.empty()) takeOut(mEntries.get<2>(), path);
    }
    // The file is deleted only if the media had an entry here and has a path. In the other cases
    // nothing is done, and the answer is the same as for a deleted file.
    return ranges.empty() || path.empty() ? kResult_FileDeleted : OwnFiles::Delete(path, IFileOwnerRef(inPreviewMedia));
}

void VideoPreviewCache::RemoveProject(const ConstString& inProjectKey)
{
    // Older than the lock and therefore destroyed after it, which moves the release of the media
    // out of the locked section.
    std::vector<IMediaRef> released;
    const Ulvo::CriticalSectionLock lock(mLock);
    for (auto entry = mEntries.begin(); entry != mEntries.end();) {
        // The key is taken from the entry here; an entry that stays does so for other projects.
        if (!entry->mProjectKeys.RemoveLast(inProjectKey)) {
            ++entry;
            continue;
        }
        released.push_back(entry->mMedia);
        entry = mEntries.erase(entry);
    }
}

// Drops a range that lies inside another one of the same media and sequence. From 0 to 10, 0 to 4,
// 5 to 8 and 8 to 12, the second and third go into the first, while the last stays because it ends
// after 10.
void VideoPreviewCache::Compact()
{
    const Ulvo::CriticalSectionLock lock(mLock);
    std::vector<PreviewMediaEntry> entries(mEntries.begin(), mEntries.end());
    std::sort(entries.begin(), entries.end(), [](const PreviewMediaEntry& a, const PreviewMediaEntry& b) {
        // Of ranges with one start, the longest comes first.
        return std::tie(a.mMedia, a.mID, a.mStart, b.mEnd) < std::tie(b.mMedia, b.mID, b.mStart, a.mEnd);
    });
    const auto last = std::unique(entries.begin(), entries.end(),
                                  [](const PreviewMediaEntry& inKept, const PreviewMediaEntry& inNext) {
                                      // Starts need no test: the sort has put the kept range
                                      // first, so the next one cannot start earlier. Without that
                                      // order a range could slip through.
                                      const bool isInside = inNext.GetMedia() == inKept.GetMedia() &&
                                                            inNext.mID == inKept.mID && inNext.mEnd <= inKept.mEnd;
                                      // The kept entry takes over the users of the dropped one;
                                      // otherwise a file still in use could be deleted.
                                      if (isInside) inKept.mProjectKeys.Add(inNext.mProjectKeys);
                                      return isInside;
                                  });
    // A dropped entry has the same media as the one that covers it, so destroying the old table
    // under the lock releases no media for good.
    Entries(entries.begin(), last).swap(mEntries);
}

}
