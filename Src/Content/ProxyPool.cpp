#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <Content/Played.h>
#include <Content/ProxyPool.h>
#include <UlvoMessaging/Station.h>

namespace CV {

static IMediaRef GetOnlineMedia(const IContentRef& inContent)
{
    const IMediaRef media = GetPlayedMedia(inContent);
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

ProxyPool::ProxyPool() : mStationID(Ulvo::StationRegistry::RegisterUniqueStation()) {}
ProxyPool::~ProxyPool() { Ulvo::StationRegistry::DisposeStation(mStationID); }

void ProxyPool::AddProxyMedia(const IMediaRef& inProxyMedia, const IContentRef& inContent)
{
    const IMediaRef media = GetOnlineMedia(inContent);
    if (!media) return;
    const Ulvo::IWeakReferenceCapableRef weakReferenceCapable(inProxyMedia);
    QELCORE_ASSERT(weakReferenceCapable != NULL);
    if (!weakReferenceCapable) return;
    Ulvo::WeakReference& entry = mProxyMedia[ComputeSourceKey(media, inContent->GetMediaType())];
    if (entry.Get()) return;
    entry = Ulvo::WeakReference(weakReferenceCapable);
    Ulvo::StationUtils::BroadcastMessage(mStationID, ProxyAddedToPoolMessage(media->GetFilePath()));
}

IMediaRef ProxyPool::FindProxyMedia(const IContentRef& inContent) const
{
    const IMediaRef media = GetOnlineMedia(inContent);
    if (!media) return {};
    const auto found = mProxyMedia.find(ComputeSourceKey(media, inContent->GetMediaType()));
    return found == mProxyMedia.end() ? IMediaRef() : IMediaRef(found->second.Get());
}

void ProxyPool::RemoveProxyMedia(const IMediaRef& inProxyMedia)
{
    std::size_t count = 0;
    std::erase_if(mProxyMedia, [&](const auto& inEntry) {
        const IMediaRef proxyMedia(inEntry.second.Get());
        if (proxyMedia && proxyMedia == inProxyMedia) ++count;
        else if (proxyMedia) return false;
        return true;
    });
    for (; count > 0; --count)
        Ulvo::StationUtils::BroadcastMessage(mStationID, ProxyDeletedFromPoolMessage(inProxyMedia));
}

}
