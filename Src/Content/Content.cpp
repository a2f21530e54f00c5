/*
 * Holds what contents of files and of sequences have in common: boundaries, the known length and a
 * proxy film that can stand in for the original. Changes are stored first and announced
 * afterwards, either directly or by actions built from a getter, a setter and the notification.
 * TakeProxy puts a proxy in place, ChooseProxy exchanges it with former ones when the content's
 * film is another one, and LoseProxy drops it. Contents of the same source share a proxy through
 * ProxyPool, whose messages come back in OnChildMessage.
 */
#include <CV/FileCache/IFileCache.h>
#include <Content/Content.h>
#include <Content/Played.h>
#include <Content/ProxyPool.h>
#include <Core/Action.h>
#include <Core/ChangeModel.h>
#include <FileCache/OwnFiles.h>
#include <Media/Media.h>
#include <UlvoFoundation/ClassFactory.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <utility>

namespace CV {

using SetBoundariesAction =
    SetValueAction<&Content::GetStoredBoundaries, &Content::StoreBoundaries, &Content::NotifyContentChanged>;
using SetProxyEnabledAction =
    SetValueAction<&Content::GetStoredProxyEnabled, &Content::StoreProxyEnabled, &Content::NotifyContentChanged>;

void Content::NotifyContentChanged() { Notify(ContentChangedMessage(this, kTime_Min, kTime_Max)); }

TickTime Content::GetDuration() const
{
    if (!HasBoundaries() && LacksPart()) return kTime_Zero;
    QELCORE_ENSURE(HasBoundaries() || mOriginalDuration != qelmediatypes::kTime_Invalid);
    return GetKnownDuration();
}

TickTime Content::GetKnownDuration() const
{
    // The invalid time is below zero, so a length that is not known yet comes out as zero here,
    // while GetDuration insists on a valid one.
    return HasBoundaries() ? mBoundaries.mEnd - mBoundaries.mStart : std::max(mOriginalDuration, kTime_Zero);
}

// Asks the part for its length now, where GetDuration uses the remembered one. With 100 remembered
// and a part that has shrunk to 80, this gives 80 and GetDuration gives 100.
TickTime Content::GetCurrentDuration() const
{
    if (HasBoundaries()) return mBoundaries.mEnd - mBoundaries.mStart;
    const TickTime partDuration = GetPartDuration();
    const TickTime currentDuration = partDuration != kTime_Invalid ? partDuration : mOriginalDuration;
    QELCORE_ENSURE(currentDuration != qelmediatypes::kTime_Invalid);
    return currentDuration;
}

void Content::UpdateOriginalDuration()
{
    // The remembered length only grows here: 100 stays 100 when the part has 80, and becomes 120
    // when it has 120. A part without a length changes nothing.
    mOriginalDuration = std::max(mOriginalDuration, GetPartDuration());
} // the invalid time is the lowest

bool Content::GetBoundaries(TickTime& outStart, TickTime& outEnd) const
{
    // The outputs stay untouched without boundaries, and MediaContent::GetSourceStart relies on
    // that for its default of zero.
    if (!HasBoundaries()) return false;
    outStart = mBoundaries.mStart;
    outEnd = mBoundaries.mEnd;
    return true;
}

void Content::StoreBoundaries(const Boundaries& inBoundaries)
{
    // Boundaries are either both set or both invalid. Their order is not checked here.
    QELCORE_REQUIRE((inBoundaries.mStart == qelmediatypes::kTime_Invalid) ==
                    (inBoundaries.mEnd == qelmediatypes::kTime_Invalid));
    mBoundaries = inBoundaries;
}

void Content::SetBoundaries(const TickTime& inStart, const TickTime& inEnd, bool inNotify)
{
    StoreBoundaries({inStart, inEnd});
    if (inNotify) NotifyContentChanged();
}

void Content::SetWaiting(bool inIsWaiting)
{
    // Setting the value it already has sends no message.
    if (std::exchange(mIsWaiting, inIsWaiting) != inIsWaiting) NotifyContentChanged();
}

IActionRef Content::CreateSetBoundariesAction(const TickTime& inStart, const TickTime& inEnd)
{
    return CreateAction(SetBoundariesAction(this, {inStart, inEnd}));
}

IActionRef Content::CreateSetProxyEnabledAction(bool inEnabled)
{
    return CreateAction(SetProxyEnabledAction(this, inEnabled));
}

IContentRef Content::Clone(bool inNoPendingPropagation) const
{
    const InterfaceRef<Content> copy(Ulvo::CreateClassInstanceRef(GetClassID()));
    copy->mBoundaries = mBoundaries;
    copy->mProxy.mMedia.Set(mProxy.mMedia, inNoPendingPropagation);
    copy->mProxy.mSourcePath = mProxy.mSourcePath;
    copy->mProxy.mSourceState = mProxy.mSourceState;
    copy->mProxy.mIsEnabled = mProxy.mIsEnabled;
    // Former proxies are not copied. The copy only gets room for its own, because ChooseProxy may
    // have to put the copied proxy aside.
    if (mProxy.mMedia) ReserveMore(copy->mFormerProxies);
    copy->mOriginalDuration = mOriginalDuration;
    copy->mFilmStream = mFilmStream;
    // The subclass copies its film or sequence here.
    copy->CopyTarget(*this, inNoPendingPropagation);
    return copy;
}

// A step comes to these before the content hears that its film is another one.
bool Content::GetStoredProxyEnabled()
{
    // The flag belongs to the proxy, so the one that fits the present film has to be in place
    // before it is read or stored.
    ChooseProxy();
    return mProxy.mIsEnabled;
}

void Content::StoreProxyEnabled(bool inEnabled)
{
    ChooseProxy();
    mProxy.mIsEnabled = inEnabled;
}

// Makes mProxy the one that fits the present film and returns whether it changed. If the film goes
// from A to B, the proxy of A moves to the former ones and mProxy becomes empty. Back at A, the
// swap returns it with its own path, state and enabled flag.
bool Content::ChooseProxy()
{
    const auto fits = [&](const Proxy& inProxy) { return inProxy.mMedia && DoesFit(inProxy); };
    if (fits(mProxy)) return false;
    const auto chosen = std::ranges::find_if(mFormerProxies, fits);
    if (chosen != mFormerProxies.end()) std::swap(mProxy, *chosen);
    else if (mProxy.mMedia) mFormerProxies.push_back(std::exchange(mProxy, Proxy{ChildRef<IMedia>(this)}));
    else return false;
    // A swap with an empty mProxy leaves an empty entry behind. TakeProxy reads the media of each
    // former proxy unchecked, so none may stay.
    std::erase_if(mFormerProxies, [](const Proxy& inProxy) { return !inProxy.mMedia; });
    return true;
}

// Replaces the present proxy without putting it among the former ones. The path and state of the
// film are read only after it was told to notice a change of its file, since they record which
// film the proxy was made of.
void Content::TakeProxy(const IMediaRef& inProxyMedia, bool inIsEnabled)
{
    if (const MediaRef film(GetPlayedMedia(this)); film) film->NoticeFileChange();
    UTF16String path = GetMediaPath();
    const BinaryData state = GetMediaModificationState();
    // Done before mProxy changes, so that ChooseProxy later finds room to put this proxy aside.
    ReserveMore(mFormerProxies);
    // A host may have written it over one that it made of another film.
    const auto overwritten = std::ranges::find(mFormerProxies, inProxyMedia->GetFilePath(),
                                               [](const Proxy& inFormer) { return inFormer.mMedia->GetFilePath(); });
    if (overwritten != mFormerProxies.end()) mFormerProxies.erase(overwritten);
    mProxy.mMedia = inProxyMedia;
    mProxy.mSourcePath.swap(path);
    mProxy.mSourceState = state;
    mProxy.mIsEnabled = inIsEnabled;
    OnProxyChanged();
    NotifyContentChanged();
}

void Content::SetProxyMedia(const IMediaRef& inProxyMedia)
{
    QELCORE_REQUIRE(inProxyMedia != NULL);
    ChangeModel(GetDataLock(), [&] {
        inProxyMedia->SetIsProxy(true);
        OwnFiles::AcceptFileOf(inProxyMedia);
        OwnFiles::DeleteWithProject(GetProjectKey(), inProxyMedia->GetFilePath(), IFileOwnerRef(inProxyMedia));
        // Taken before the pool hears of it. The pool's message leads to AdoptProxy, which would
        // take the proxy as disabled if this content still had none.
        TakeProxy(inProxyMedia, /*inIsEnabled=*/true);
        ProxyPool::GetInstance()->AddProxyMedia(inProxyMedia, this);
        NotifyDirect(ContentChangedMessage(this, kTime_Min, kTime_Max));
    });
}

static bool IsHeldByContent(const IMediaRef& inMedia)
{
    const NodeRef node(inMedia);
    return node &&
           std::ranges::any_of(node->GetParents(), [](const NodeRef& inParent) { return bool(IContentRef(inParent)); });
}

void Content::DeleteProxy()
{
    // This reference keeps the proxy for the steps that follow LoseProxy, which empties mProxy.
    const IMediaRef proxyMedia = mProxy.mMedia;
    if (!proxyMedia) return;
    ChangeModel(GetDataLock(), [&] {
        // Out of the pool first, so that AdoptProxy can't bring it back while the contents are
        // giving it up.
        ProxyPool::GetInstance()->RemoveProxyMedia(proxyMedia);
        // The message reaches all contents that hold the proxy.
        if (const NodeRef proxy(proxyMedia); proxy)
            proxy->NotifyDirect(ProxyDeletedFromPoolMessage(proxyMedia, GetProjectKey()));
        LoseProxy(proxyMedia); // without a root nobody has heard that
        // Another project may play it, or an undo bring back a film that has it.
        if (IsHeldByContent(proxyMedia)) return;
        // Last, since it can't be taken back. Not by its key: copies of a file elsewhere may have the same.
        OwnFiles::Delete(proxyMedia->GetFilePath(), IFileOwnerRef(proxyMedia));
    });
}

void Content::AdoptProxy()
{
    if (mProxy.mMedia) return;
    const IMediaRef proxyMedia = ProxyPool::GetInstance()->FindProxyMedia(this);
    // A proxy found in the pool comes in disabled, so finding one doesn't switch the content over
    // to it.
    if (proxyMedia) TakeProxy(proxyMedia, /*inIsEnabled=*/false);
}

void Content::LoseProxy(const IMediaRef& inProxyMedia)
{
    // A second call for the same proxy does nothing, which DeleteProxy needs: its message may have
    // made this content lose the proxy already.
    if (!mProxy.mMedia || mProxy.mMedia.Get().Get() != inProxyMedia.Get()) return;
    mProxy = Proxy{ChildRef<IMedia>(this)};
    NotifyDirect(ContentChangedMessage(this, kTime_Min, kTime_Max));
    NotifyContentChanged();
}

void Content::OnChildMessage(const Message& inMessage)
{
    if (const auto* const changed = MessageCast<MediaChangedMessage>(inMessage)) OnMediaChanged(changed->mParam1);
    else if (const auto* const offline = MessageCast<MediaOfflineMessage>(inMessage)) OnMediaChanged(offline->mParam1);
    else if (MessageCast<MediaOnlineMessage>(inMessage)) Notify(ContentMediaOnlineMessage(this));
    else if (MessageCast<ProxyAddedToPoolMessage>(inMessage)) AdoptProxy();
    else if (const auto* const deleted = MessageCast<ProxyDeletedFromPoolMessage>(inMessage)) {
        const ConstString project = GetProjectKey();
        const bool isOfAnother = !project.empty() && !(project == deleted->mParam2);
        // A content of another project keeps a proxy that it has enabled. One without a project
        // key loses it in any case.
        if (!(isOfAnother && IsProxyEnabled())) LoseProxy(deleted->mParam1);
    }
}

void Content::OnMediaChanged(const IMediaRef& inMedia)
{
    // Only the proxy is looked at here; subclasses handle their own film before they come to this.
    if (mProxy.mMedia && mProxy.mMedia.Get().Get() == inMedia.Get()) NotifyContentChanged();
}

void Content::PrepareSave(PreProcessContext& ioContext)
{
    ProjectPasses::PrepareSave(ioContext);
    if (mProxy.mMedia) KeepFile(ioContext, mProxy.mMedia->GetFilePath());
}

void Content::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
    // The proxy's source path is not stored, so it is taken from the film as loaded. That is right
    // only for a proxy that is not outdated, and an outdated one is dropped.
    if (IsOutdated(mProxy)) mProxy.mMedia.Set({});
    else if (mProxy.mMedia) {
        ReserveMore(mFormerProxies);
        mProxy.mSourcePath = GetMediaPath();
        OnProxyChanged();
    }
    UpdateOriginalDuration();
}

void Content::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("Content", 6);
    Node::Serialize(part);
    part.Value("StartBoundary", mBoundaries.mStart);
    part.Value("EndBoundary", mBoundaries.mEnd);
    part.Object("ProxyMedia", mProxy.mMedia);
    part.Value("ProxyEnabled", mProxy.mIsEnabled);
    part.Value("ProxyModificationState", mProxy.mSourceState);
    part.Value("FilmRecorder", mFilmStream.mRecorder, 0);
    part.Value("FilmStreamNumber", mFilmStream.mNumber, -1);
    part.Value("FilmMoved", mFilmStream.mMoved, kTime_Zero);
    part.Value("IsWaiting", mIsWaiting, false);
    if (part.IsWriting()) return;
    const bool isDamaged = mFilmStream.mRecorder < 0 || mFilmStream.mMoved == kTime_Invalid;
    // A negative number, such as the default of -1 above, means that there is no link, so the
    // recorder and the shift are reset with it.
    if (isDamaged || mFilmStream.mNumber < 0) mFilmStream = {}; // as before the first link
    // A single valid boundary, say a start of 10 with an invalid end, is dropped too, which keeps
    // the rule of StoreBoundaries.
    if (mBoundaries.mStart == kTime_Invalid || mBoundaries.mEnd == kTime_Invalid) mBoundaries = {};
}

}
