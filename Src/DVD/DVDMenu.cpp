/*
 * Manages a DVD menu: its items, background clips and their times, with or without a menu info
 * behind it. Getters and setters turn to the info if there is one and to mStored otherwise;
 * SetMenuInfo switches from one to the other. The times travel as one set, so each setter reads
 * the set through GetTimes, changes its part and writes it back through SetTimes. The menu also
 * listens to the station of its background video clip, and when missing media turns up again it
 * refreshes the info and announces the change.
 */
#include "DVDMenu.h"
#include <CV/Clip/IClip.h>
#include <CV/Content/IContent.h>
#include <CV/Core/INode.h>
#include <CV/Corvel/IPreferences.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <CV/Media/IMedia.h>
#include <Content/Played.h>
#include <Core/CreatableClass.h>
#include <Core/DoUnlessShort.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>

namespace CV {
namespace {

// An item with its bounds, fetched once so that comparing pairs does not ask the item again.
struct PlacedButton {
    IDVDMenuItemRef mItem;
    ParamRect mBounds;
    // Edges count as part of a button, so two that merely touch overlap: one ending at 0.5 and one
    // starting at 0.5 share that column. They must share rows as well.
    bool Overlaps(const PlacedButton& inOther) const
    {
        const ParamRect& other = inOther.mBounds;
        const bool sharesColumns = mBounds.left <= other.right && other.left <= mBounds.right;
        const bool sharesRows = mBounds.top <= other.bottom && other.top <= mBounds.bottom;
        return sharesColumns && sharesRows;
    }
};

std::vector<PlacedButton> GetButtonsThatCanOverlap(const std::vector<IDVDMenuItemRef>& inItems)
{
    std::vector<PlacedButton> buttons;
    for (const IDVDMenuItemRef& item : inItems) {
        const IDVDMenuItemInfoRef info = item->GetMenuItemInfo();
        // An item without an info is left out, so a menu whose items have none reports no
        // overlaps.
        if (!info || !info->CanOverlap()) continue;
        const MenuItemType type = item->GetMenuItemType();
        // Text and pictures may lie under or over a button, so they are not compared.
        if (type != kMenuItemType_Text && type != kMenuItemType_Image) buttons.push_back({item, item->GetBounds()});
    }
    return buttons;
}

bool IsMediaMissing(const IMasterClipRef& inMasterClip)
{
    // The first clip of any media type stands for the whole master clip.
    const IClipRef clip = inMasterClip ? inMasterClip->GetClip(kMediaType_Any, 0) : IClipRef();
    const IMediaRef media = GetPlayedMedia(clip ? clip->GetContent() : IContentRef());
    const UTF16String path = media ? media->GetFilePath() : UTF16String();
    // No clip, no media or no path means there is no file to miss, so this counts as not missing.
    if (path.empty()) return false;
    if (!Ulvo::PathUtils::ExistsOnDisk(path)) return true;
    const IMediaInfoRef mediaInfo = media->GetMediaInfo();
    // A path that exists is not enough: the media info may still report its file as missing.
    return mediaInfo && mediaInfo->IsFileMissing();
}

}

CV_CREATABLE_CLASS(DVDMenu)

DVDMenu::DVDMenu() { Ulvo::StationUtils::AddListener(kPreferencesStation, *this); }

void DVDMenu::SetMenuInfo(const IDVDMenuInfoRef& inMenuInfo)
{
    // Moves the listening to the new info's video clip. The info must not be null, as it is used
    // here at once.
    ResetMasterClipNotification(inMenuInfo->GetBackgroundVideoClip());
    mMenuInfo = inMenuInfo;
    // From now on the info answers, so the stored values are let go.
    mStored = {};
}

IDVDMenuRef DVDMenu::Clone() const
{
    const auto copy = MakeObject<DVDMenu>();
    // The info has to be in place before SetMenuItems below, which passes the items on to it.
    if (mMenuInfo) copy->SetMenuInfo(mMenuInfo->Clone());
    else copy->mStored = mStored;
    std::vector<IDVDMenuItemRef> items;
    for (const IDVDMenuItemRef& item : mItemList) items.push_back(item->Clone());
    copy->SetMenuItems(items);
    return copy;
}

void DVDMenu::SetMenuItems(const std::vector<IDVDMenuItemRef>& inItems)
{
    // Checks the whole list before anything changes, so a null item does not leave the menu half
    // updated.
    for (const IDVDMenuItemRef& item : inItems) QELCORE_REQUIRE(item != NULL);
    mItemList = inItems;
    for (const IDVDMenuItemRef& item : inItems) item->SetParentMenu(this);
    // The info gets the same list, so that its items match those of the menu.
    if (mMenuInfo) mMenuInfo->SetMenuItems(inItems);
}

void DVDMenu::AddMenuItem(const IDVDMenuItemRef& inDVDMenuBGItem)
{
    QELCORE_REQUIRE(inDVDMenuBGItem != NULL);
    // Only appends. Unlike SetMenuItems it sets no parent and does not tell the info.
    mItemList.push_back(inDVDMenuBGItem);
}

UInt32 DVDMenu::CountItems(MenuItemType inType, std::size_t inEnd) const
{
    const auto isOfType = [&](const IDVDMenuItemRef& inItem) { return inItem->GetMenuItemType() == inType; };
    // Looks at the items before inEnd, which must not exceed the size of the list.
    return static_cast<UInt32>(std::count_if(mItemList.begin(), mItemList.begin() + inEnd, isOfType));
}

IDVDMenuItemRef DVDMenu::GetMenuItem(UInt32 inIndex) const
{
    return inIndex < mItemList.size() ? mItemList[inIndex] : IDVDMenuItemRef();
}

IDVDMenuItemRef DVDMenu::GetMenuItem(MenuItemType inType, UInt32 inIndex) const
{
    // Advances for items of the wanted type only, so inIndex counts within that type.
    UInt32 index = 0;
    for (const IDVDMenuItemRef& item : mItemList)
        if (item->GetMenuItemType() == inType && index++ == inIndex) return item;
    return {};
}

IDVDMenuItemRef DVDMenu::GetMenuButton(MenuItemType inType) const
{
    QELCORE_ASSERT(IsNavigationButton(inType), "Only navigation buttons are found by their type alone.");
    // The first item of the type is taken, or null if the menu has none.
    const IDVDMenuItemRef item = GetMenuItem(inType, 0);
    if (item) QELCORE_ASSERT(IDVDButtonRef(item) != NULL, "The item of this type is no button.");
    return item;
}

UInt32 DVDMenu::GetIndexRealativeToType(UInt32 inAbsoluteIndex) const
{
    QELCORE_ASSERT(inAbsoluteIndex < mItemList.size(), "The menu has no item with this index.");
    const IDVDMenuItemRef item = GetMenuItem(inAbsoluteIndex);
    // Counts the items of the same type that come before this one. In a list of text, button,
    // text, the absolute index 2 gives 1, as one text stands before it.
    return item ? CountItems(item->GetMenuItemType(), inAbsoluteIndex) : 0;
}

bool DVDMenu::HasOverlappingButtons() const
{
    const std::vector<PlacedButton> buttons = GetButtonsThatCanOverlap(mItemList);
    // Compares each pair once, as the inner loop starts behind the outer button.
    for (auto button = buttons.begin(); button != buttons.end(); ++button)
        for (auto later = button + 1; later != buttons.end(); ++later)
            if (button->Overlaps(*later)) return true;
    return false;
}

bool DVDMenu::GetOverlappingButtons(std::vector<IDVDMenuItemRef>& ioItems) const
{
    const std::vector<PlacedButton> buttons = GetButtonsThatCanOverlap(mItemList);
    for (auto button = buttons.begin(); button != buttons.end(); ++button) {
        const std::size_t countBefore = ioItems.size();
        // Adds the later partners first and the button itself after them, so an item can appear
        // more than once. If A, B and C all overlap one another, the result is B, C, A, C, B.
        for (auto later = button + 1; later != buttons.end(); ++later)
            if (button->Overlaps(*later)) ioItems.push_back(later->mItem);
        if (ioItems.size() > countBefore) ioItems.push_back(button->mItem);
    }
    // Items that were already in ioItems on entry count here too.
    return !ioItems.empty();
}

DVDMenu::Clips DVDMenu::GetClips() const
{
    if (!mMenuInfo) return mStored.mClips;
    // The values are matched to the members of Clips by position, so the two orders have to stay
    // the same.
    return {mMenuInfo->GetDefaultBackgroundClip(), mMenuInfo->GetDefaultBackgroundAudioClip(),
            mMenuInfo->GetBackgroundVideoClip(), mMenuInfo->GetBackgroundAudioClip()};
}

DVDMenu::Times DVDMenu::GetTimes() const
{
    if (!mMenuInfo) return mStored.mTimes;
    Times times;
    mMenuInfo->GetBackgroundVideoInPointAndDuration(times.mVideoInPoint, times.mVideoDuration);
    mMenuInfo->GetBackgroundAudioInPointAndDuration(times.mAudioInPoint, times.mAudioDuration);
    times.mMotionButtonDuration = mMenuInfo->GetMotionButtonDuration();
    times.mVideoTransition = mMenuInfo->HasBackgroundTransition(kMediaType_Video);
    times.mAudioTransition = mMenuInfo->HasBackgroundTransition(kMediaType_Audio);
    return times;
}

// Without an info the values are stored and this counts as success; otherwise the info decides.
bool DVDMenu::SetTimes(const Times& inTimes)
{
    if (!mMenuInfo) {
        mStored.mTimes = inTimes;
        return true;
    }
    return mMenuInfo->SetBackgroundTimes(inTimes.mVideoInPoint, inTimes.mVideoDuration, inTimes.mAudioInPoint,
                                         inTimes.mAudioDuration, inTimes.mMotionButtonDuration,
                                         inTimes.mVideoTransition, inTimes.mAudioTransition);
}

void DVDMenu::ResetMasterClipNotification(const IMasterClipRef& inClip)
{
    // Checked first, while the old station is still registered.
    const bool isMissing = IsMediaMissing(inClip);
    // Without a clip the station is a default one, which stands for not listening to any clip.
    const ImmutableString station = inClip ? INotificationRef(inClip)->GetStationID() : ImmutableString();
    // The same station again would only add the listener a second time.
    if (station != mClipStation) {
        // The new station is joined before the old one is left, so if joining throws, the old
        // registration and mClipStation still agree.
        if (inClip) Ulvo::StationUtils::AddListener(station, *this);
        if (mClipStation != ImmutableString()) Ulvo::StationUtils::RemoveListener(mClipStation, *this);
        mClipStation = station;
    }
    // Set even if the station is unchanged, since the file may have come or gone meanwhile.
    // OnMessage depends on this flag.
    mBackgroundMediaMissing = isMissing;
}

void DVDMenu::SetBackgroundVideoClip(const IMasterClipRef& inClip)
{
    DoUnlessShort([&] { ResetMasterClipNotification(inClip); });
    if (mMenuInfo) mMenuInfo->SetBackgroundVideoClip(inClip);
    else mStored.mClips.mVideo = inClip;
}

// Only the video clip is listened to and checked for missing media, so an audio clip is just
// handed on.
void DVDMenu::SetBackgroundAudioClip(const IMasterClipRef& inClip)
{
    if (mMenuInfo) mMenuInfo->SetBackgroundAudioClip(inClip);
    else mStored.mClips.mAudio = inClip;
}

void DVDMenu::GetBackgroundVideoInPointAndDuration(TickTime& outInPoint, TickTime& outDuration) const
{
    const Times times = GetTimes();
    outInPoint = times.mVideoInPoint;
    outDuration = times.mVideoDuration;
}

bool DVDMenu::SetBackgroundVideoInPointAndDuration(const TickTime& inInPoint, const TickTime& inDuration)
{
    Times times = GetTimes();
    // False means that nothing had to change.
    if (times.mVideoInPoint == inInPoint && times.mVideoDuration == inDuration) return false;
    times.mVideoInPoint = inInPoint;
    times.mVideoDuration = inDuration;
    // While the two are synched, the audio takes the same in point and duration as the video.
    if (IsBackgroundAudioVideoSynched()) {
        times.mAudioInPoint = inInPoint;
        times.mAudioDuration = inDuration;
    }
    return SetTimes(times);
}

void DVDMenu::GetBackgroundAudioInPointAndDuration(TickTime& outInPoint, TickTime& outDuration) const
{
    const Times times = GetTimes();
    outInPoint = times.mAudioInPoint;
    outDuration = times.mAudioDuration;
}

bool DVDMenu::SetBackgroundAudioInPointAndDuration(const TickTime& inInPoint, const TickTime& inDuration)
{
    Times times = GetTimes();
    if (times.mAudioInPoint == inInPoint && times.mAudioDuration == inDuration) return false;
    // The video times stay as they are, whether or not the two are synched.
    times.mAudioInPoint = inInPoint;
    times.mAudioDuration = inDuration;
    return SetTimes(times);
}

bool DVDMenu::IsBackgroundAudioVideoSynched() const
{
    return mMenuInfo ? mMenuInfo->IsBackgroundAudioVideoSynched() : mStored.mIsSynched;
}

bool DVDMenu::SetMotionButtonDuration(const TickTime& inDuration)
{
    Times times = GetTimes();
    if (times.mMotionButtonDuration == inDuration) return false;
    times.mMotionButtonDuration = inDuration;
    return SetTimes(times);
}

bool DVDMenu::HasBackgroundTransition(const Guid& inMediaType) const
{
    if (mMenuInfo) return mMenuInfo->HasBackgroundTransition(inMediaType);
    if (inMediaType == kMediaType_Video) return mStored.mTimes.mVideoTransition;
    // A media type other than video and audio has no transition here.
    return inMediaType == kMediaType_Audio && mStored.mTimes.mAudioTransition;
}

void DVDMenu::SetBackgroundTransition(bool inTransition, const Guid& inMediaType)
{
    Times times = GetTimes();
    if (inMediaType == kMediaType_Video) times.mVideoTransition = inTransition;
    if (inMediaType == kMediaType_Audio) times.mAudioTransition = inTransition;
    // All times are written back, though only one flag may differ. With another media type no flag
    // changes.
    SetTimes(times);
}

bool DVDMenu::GetBackgroundUseStillFrame() const
{
    return mMenuInfo ? mMenuInfo->GetBackgroundUseStillFrame() : mStored.mUseStillFrame;
}

bool DVDMenu::SetBackgroundUseStillFrame(bool inUseStillFrame)
{
    if (mMenuInfo) return mMenuInfo->SetBackgroundUseStillFrame(inUseStillFrame);
    mStored.mUseStillFrame = inUseStillFrame;
    return true;
}

// Takes over what was chosen for the other menu, not what its template supplied: a clip that
// equals the default is skipped, and this menu keeps its own.
void DVDMenu::CopyBackgroundFrom(const IDVDMenuRef& inMenu)
{
    const IMasterClipRef defaultClip = inMenu->GetDefaultBackgroundClip();
    TickTime inPoint, duration;
    if (const IMasterClipRef video = inMenu->GetBackgroundVideoClip(); video && video != defaultClip) {
        SetBackgroundVideoClip(video);
        inMenu->GetBackgroundVideoInPointAndDuration(inPoint, duration);
        SetBackgroundVideoInPointAndDuration(inPoint, duration);
        // The transitions go along with the video clip and are not copied without it.
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio})
            SetBackgroundTransition(inMenu->HasBackgroundTransition(mediaType), mediaType);
    }
    const IMasterClipRef audio = inMenu->GetBackgroundAudioClip();
    // Audio that comes from the default video background is a default as well, so it is compared
    // with both.
    if (audio && audio != inMenu->GetDefaultBackgroundAudioClip() && audio != defaultClip) {
        SetBackgroundAudioClip(audio);
        inMenu->GetBackgroundAudioInPointAndDuration(inPoint, duration);
        // Has to follow the video part, which overwrites the audio times while the two are
        // synched.
        SetBackgroundAudioInPointAndDuration(inPoint, duration);
    }
    if (inMenu->UsesMotionButtonDuration()) SetMotionButtonDuration(inMenu->GetMotionButtonDuration());
}

void DVDMenu::GetMenuTexts(UTF16String& outFirst, UTF16String& outSecond, UTF16String& outThird) const
{
    outFirst = mMenuTexts[0];
    outSecond = mMenuTexts[1];
    outThird = mMenuTexts[2];
}

void DVDMenu::SetMenuTexts(const UTF16String& inFirst, const UTF16String& inSecond, const UTF16String& inThird)
{
    mMenuTexts = {inFirst, inSecond, inThird};
}

UTF16String DVDMenu::MakeUniqueTempPath() const { return Ulvo::File::MakeUniqueTempPath(u"Menu"); }

void DVDMenu::Retire()
{
    // An info that is absent or cannot be retired is passed over.
    if (const IRetireClassRef info{mMenuInfo}) info->Retire();
}

void DVDMenu::Unretire()
{
    if (const IRetireClassRef info{mMenuInfo}) info->Unretire();
}

void DVDMenu::OnMessage(const Message& inMessage)
{
    // Both reactions refresh the info, so without one there is nothing to do.
    if (!mMenuInfo) return;
    if (MessageCast<PreferencesDefaultVideoTransitionChangedMessage>(inMessage)) {
        mMenuInfo->Refresh();
    } else if (const auto* const changed = MessageCast<MasterClipClipChangedMessage>(inMessage)) {
        // Acts only while the media is known to be missing and the changed clip is the current
        // background.
        if (!mBackgroundMediaMissing || changed->mParam1 != mMenuInfo->GetBackgroundVideoClip()) return;
        // The clip changed but its file is still not there, so the menu goes on waiting.
        if (IsMediaMissing(changed->mParam1)) return;
        const DVDLayoutTreeChangedMessage message(std::set{IDVDMenuRef(this)}); // keeps the menu while the host acts
        // Cleared before the refresh, so that another clip message arriving during it is turned
        // away by the check above.
        mBackgroundMediaMissing = false;
        mMenuInfo->Refresh();
        // Sent last, so that listeners find the info already refreshed.
        Ulvo::StationUtils::BroadcastMessage(kDVDLayoutStation, message);
    }
}

}
