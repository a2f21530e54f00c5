/*
 * Lets contents that play the same source find a proxy already made for it. The key is computed
 * from the film's path, state, stream number and media type, so a changed file no longer finds its
 * old proxy. The pool holds weak references and does not keep a proxy alive. Adding one broadcasts
 * to the station of the film's path, and contents that hear it search with their own key.
 */
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <Content/Played.h>
#include <Content/ProxyPool.h>
#include <UlvoMessaging/Station.h>

namespace CV {

static IMediaRef GetOnlineMedia(const IContentRef& inContent)
{
    const IMediaRef media = GetPlayedMedia(inContent);
    // An offline film counts as none, so nothing is added or found for it.
    return media && !media->IsOffline() ? media : IMediaRef();
}

static Ulvo::HashValue ComputeSourceKey(const IMediaRef& inMedia, const Guid& inMediaType)
{
    Ulvo::HashData data;
    const UTF16String filePath = inMedia->GetFilePath();
    data.AddData(filePath.data(), filePath.size() * sizeof(char16_t));
    const BinaryData modificationState = inMedia->GetModificationState();
    data.AddData(modificationState.GetData(), modificationState.GetSize());
    data.AddValue(inMedia->GetStreamNumber());
    data.AddValue(inMediaType);
    return data.GetHash();
}

ImmutableString ProxyPool::GetStationID(const UTF16String& inMediaPath)
{
    return ImmutableString::CreateDynamic(u"CV.ProxyPool." + inMediaPath);
}

void ProxyPool::AddProxyMedia(const IMediaRef& inProxyMedia, const IContentRef& inContent)
{
    const IMediaRef media = GetOnlineMedia(inContent);
    if (!media) return;
    const Ulvo::IWeakReferenceCapableRef weakReferenceCapable(inProxyMedia);
    QELCORE_ASSERT(weakReferenceCapable != NULL);
    if (!weakReferenceCapable) return;
    // A source with a living proxy keeps it. If the former one is gone, its weak reference gives
    // null and the entry is overwritten below.
    if (FindProxyMedia(inContent)) return;
    const Ulvo::HashValue source = ComputeSourceKey(media, inContent->GetMediaType());
    {
        const Ulvo::CriticalSectionLock lock(mLock);
        // One proxy can be noted for several sources, and RemoveProxyMedia goes through all of
        // them.
        mSources.emplace(inProxyMedia.Get(), source);
        mProxyMedia[source] = Ulvo::WeakReference(weakReferenceCapable);
    }
    // Sent after the lock is released, because contents answer this message by calling
    // FindProxyMedia, which takes it.
    const UTF16String path = media->GetFilePath();
    Ulvo::StationUtils::BroadcastMessage(GetStationID(path), ProxyAddedToPoolMessage(path));
}

IMediaRef ProxyPool::FindProxyMedia(const IContentRef& inContent) const
{
    const IMediaRef media = GetOnlineMedia(inContent);
    if (!media) return {};
    const Ulvo::HashValue source = ComputeSourceKey(media, inContent->GetMediaType());
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto found = mProxyMedia.find(source);
    return found == mProxyMedia.end() ? IMediaRef() : IMediaRef(found->second.Get());
}

void ProxyPool::RemoveProxyMedia(const IMediaRef& inProxyMedia)
{
    const Ulvo::CriticalSectionLock lock(mLock);
    const auto [first, last] = mSources.equal_range(inProxyMedia.Get());
    for (auto source = first; source != last; ++source) {
        const auto entry = mProxyMedia.find(source->second);
        // Another one may have had its address before, and a third one that source since.
        if (entry != mProxyMedia.end() && IMediaRef(entry->second.Get()) == inProxyMedia) mProxyMedia.erase(entry);
    }
    // The notes of this address go even where the entry now belongs to another proxy and stays.
    mSources.erase(first, last);
}

}
