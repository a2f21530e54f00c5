/*
 * Saves a DVD menu to a document and brings it back in two steps. Serialize first reads plain
 * values into mStored and links the items to the menu, without needing a template. CompleteLoad
 * then has the host make an info and passes the stored values on to it, while each clip and item
 * gets its own load pass in between. If no info can be made, the menu goes on with mStored. A save
 * takes the values from GetRecord, so it works in both states.
 */
#include "DVDMenu.h"
#include "TemplatePaths.h"
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectLoadSupport.h>
#include <CV/Project/Settings.h>
#include <DVD/DVDMenuItem.h>
#include <DVD/StoredNumber.h>

namespace CV {

// The first versions of a stored menu that have each of these.
constexpr UInt32 kVersionWithDefaultAudioClip = 5;
constexpr UInt32 kVersionWithCurrentPath = 5;

DVDMenu::Record DVDMenu::GetRecord() const
{
    // Later changes live in the info, so mStored counts only without one.
    if (!mMenuInfo) return mStored;
    return {.mMenuInfoInstanceString = mMenuInfo->GetMenuInfoInstanceString(),
            .mMenuType = GetMenuType(),
            .mClips = GetClips(),
            .mTimes = GetTimes(),
            .mIsSynched = IsBackgroundAudioVideoSynched(),
            .mUseStillFrame = GetBackgroundUseStillFrame()};
}

void DVDMenu::Record::SetStoredPath(const UTF16String& inStoredPath, UInt32 inVersion)
{
    // From version 5 on the stored path converts directly. Older documents need a search for the
    // menu file, which also depends on their version, and finding none is reported.
    if (inVersion >= kVersionWithCurrentPath) {
        mMenuInfoInstanceString = TemplatePaths::FromStored(inStoredPath);
        return;
    }
    mMenuInfoInstanceString = TemplatePaths::FindMenuFile(inStoredPath, inVersion);
    QELCORE_ASSERT(!mMenuInfoInstanceString.empty(), "A stored DVD menu names no template.");
}

void DVDMenu::Serialize(StoredPart& ioPart)
{
    const UInt32 version = ioPart.GetVersion();
    // This test comes before anything is touched, so a part that is too new changes neither
    // mItemList nor mStored.
    if (version > kStored.mVersion) return;
    // Reading and writing share the calls below. All values but the items go through this local
    // copy, so mStored isn't replaced until everything has been read.
    Record record = GetRecord();
    Times& times = record.mTimes;
    Clips& clips = record.mClips;
    UTF16String path = TemplatePaths::ToStored(record.mMenuInfoInstanceString);

    ioPart.Value("MenuInfo", path);
    SerializeAsUInt64(ioPart, "MenuType", record.mMenuType);
    ioPart.Value("BackgroundVideoClipInPoint", times.mVideoInPoint);
    ioPart.Value("BackgroundVideoClipDuration", times.mVideoDuration);
    ioPart.Value("BackgroundAudioClipInPoint", times.mAudioInPoint);
    ioPart.Value("BackgroundAudioClipDuration", times.mAudioDuration);
    ioPart.Value("MotionButtonpDuration", times.mMotionButtonDuration); // documents spell it so
    ioPart.Value("MenuBackgroundVideoTransition", times.mVideoTransition);
    ioPart.Value("MenuBackgroundAudioTransition", times.mAudioTransition);
    ioPart.Object("DefaultBackgroundClip", clips.mDefaultVideo);
    // Older documents have no such key, so for them the clip stays as the record had it.
    if (version >= kVersionWithDefaultAudioClip) ioPart.Object("DefaultBackgroundAudioClip", clips.mDefaultAudio);
    ioPart.Object("BackgroundVideoClip", clips.mVideo);
    ioPart.Object("BackgroundAudioClip", clips.mAudio);
    ioPart.Objects("DVDMenuItems", "DVDMenuItem", mItemList);
    ioPart.Value("MenuBackgroundSynchedAudioVideo", record.mIsSynched);
    ioPart.Value("MenuBackgroundUseStillFrame", record.mUseStillFrame, Since{2});
    if (ioPart.IsWriting()) return;

    record.SetStoredPath(path, version);
    mStored = std::move(record);
    // Only the link back to the menu is set. The items get their infos later, in CompleteLoad.
    for (const IDVDMenuItemRef& item : mItemList) item->AttachToMenu(this);
}

// The clips are among the parts so that a save keeps their files.
void DVDMenu::VisitParts(const PartVisitor& inVisit)
{
    // The copy holds the clips for the whole walk, even if a visitor makes the menu change its
    // own.
    const Clips clips = GetClips();
    inVisit(clips.mDefaultVideo);
    inVisit(clips.mDefaultAudio);
    for (const IDVDMenuItemRef& item : mItemList) inVisit(IDVDPrivateRef(item));
    inVisit(clips.mVideo);
    inVisit(clips.mAudio);
}

// Hosts rely on the order in which the new info hears of things.
void DVDMenu::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    const PartVisitor visit([&](IProjectPasses& inPart) { inPart.PostProcessLoad(inLoadSupport, ioContext); });
    // Must be taken before SetMenuInfo: from then on GetRecord would answer with the new info's
    // values, and the stored ones would not reach it.
    const Record stored = GetRecord();
    const Clips& clips = stored.mClips;
    const IDVDMenuInfoRef info = inLoadSupport->CreateDVDMenuInfo(stored.mMenuInfoInstanceString);
    visit(clips.mDefaultVideo);
    visit(clips.mDefaultAudio);
    // The menu keeps answering from what it read, so GetRecord still has those values for a later
    // save.
    if (!info) {
        // The items stay without infos too: their numbers mean something only within the template.
        visit(clips.mVideo);
        visit(clips.mAudio);
        return;
    }

    const IProjectSettingsRef settings = inLoadSupport->GetProject()->GetReadOnlyProjectSettings();
    // Init runs before SetMenuInfo so that the menu never answers from an info that isn't set up.
    info->Init(stored.mMenuType, clips.mDefaultVideo, clips.mDefaultAudio, settings);
    SetMenuInfo(info);
    // The loop runs over a copy because the calls in it reach other objects, and a change to
    // mItemList would invalidate its iterators.
    const std::vector<IDVDMenuItemRef> items = mItemList;
    for (const IDVDMenuItemRef& item : items) {
        // The parent has to be known before the item's pass, since CreateInfo gives it to the
        // item's new info.
        item->SetParentMenu(this);
        visit(IDVDPrivateRef(item));
    }
    // Comes after the loop, when the items have been through their pass and had their chance to
    // get infos.
    info->SetMenuItems(items);

    visit(clips.mVideo);
    // An empty video clip isn't handed on, but an empty audio clip is.
    if (clips.mVideo) SetBackgroundVideoClip(clips.mVideo);
    visit(clips.mAudio);
    SetBackgroundAudioClip(clips.mAudio);
    const bool hasClip = clips.mDefaultVideo || clips.mDefaultAudio || clips.mVideo || clips.mAudio;
    // With no clips and a motion button duration of 30 seconds, the info keeps its own times. With
    // 20 seconds, or with any clip, the whole stored set replaces them.
    if (hasClip || stored.mTimes.mMotionButtonDuration != TickTime(kUsualSeconds)) SetTimes(stored.mTimes);
    info->SetBackgroundAudioVideoSynched(stored.mIsSynched);
    info->SetBackgroundUseStillFrame(stored.mUseStillFrame);
}

}
