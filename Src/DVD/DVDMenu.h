/*
 * Models a DVD menu that works with or without the info of a template. With mMenuInfo set, values
 * such as the menu type come from it; otherwise they come from mStored, which Serialize fills from
 * a document. After a load, CompleteLoad asks the host for an info by the stored string and hands
 * it the stored values, which moves the menu from the second source to the first. GetClips,
 * GetTimes and GetRecord return copies, so a caller can hold the old state while the source
 * changes.
 */
#pragma once
#include <CV/Clip/IMasterClip.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <Core/ProjectPasses.h>
#include <UlvoMessaging/Station.h>
#include <array>

namespace CV {

/// A menu of a DVD. It owns its items. All else is its info's while it has one, and stands in mStored otherwise.
/// It listens to the preferences, and to the video clip of its background.
class DVDMenu : public IDVDMenu,
                public IRetireClass,
                public ISerializeable,
                public IDVDLinkableItem,
                public Ulvo::IWeakReferenceCapable,
                public ProjectPasses,
                public Ulvo::Listener {
    // Items point back at their menu through weak references, so the menu has to support them.
    // Strong ones would form a cycle with mItemList and keep both alive.
    ULVO_WEAK_OBJECT(DVDMenu, IDVDMenu, IRetireClass, ISerializeable, IDVDLinkableItem, Ulvo::IWeakReferenceCapable,
                     ProjectPasses)
public:
    // The last number is the newest version that Serialize accepts: a part of version 6 leaves the
    // menu as it was. A new field needs a higher number here and a version test there.
    static constexpr StoredClass kStored{"DVDMenu", kDVDMenuClassID, 5};
    DVDMenu();
    // Listening ends here while the fields still exist, so that OnMessage isn't called on a menu
    // that is half gone.
    ~DVDMenu() override { StopListening(); }

    void SetMenuInfo(const IDVDMenuInfoRef& inMenuInfo) override;
    IDVDMenuInfoRef GetMenuInfo() const override { return mMenuInfo; }
    // A menu with neither info nor document counts as a main menu, the initial value in Record.
    DVDMenuType GetMenuType() const override { return mMenuInfo ? mMenuInfo->GetMenuType() : mStored.mMenuType; }
    IDVDMenuRef Clone() const override;

    void SetMenuItems(const std::vector<IDVDMenuItemRef>& inItems) override;
    void AddMenuItem(const IDVDMenuItemRef& inDVDMenuBGItem) override;
    UInt32 GetMenuItemCount() const override { return static_cast<UInt32>(mItemList.size()); }
    // The end passed is the size of the list, so the whole list is searched.
    UInt32 GetMenuItemCount(MenuItemType inType) const override { return CountItems(inType, mItemList.size()); }
    IDVDMenuItemRef GetMenuItem(UInt32 inIndex) const override;
    IDVDMenuItemRef GetMenuItem(MenuItemType inType, UInt32 inIndex) const override;
    IDVDMenuItemRef GetMenuButton(MenuItemType inType) const override;
    UInt32 GetIndexRealativeToType(UInt32 inAbsoluteIndex) const override;
    bool HasOverlappingButtons() const override;
    bool GetOverlappingButtons(std::vector<IDVDMenuItemRef>& ioItems) const override;

    // Each of these getters gathers all four clips to return one. Code that needs several should
    // take a single GetClips() copy, as VisitParts does.
    IMasterClipRef GetDefaultBackgroundClip() const override { return GetClips().mDefaultVideo; }
    IMasterClipRef GetDefaultBackgroundAudioClip() const override { return GetClips().mDefaultAudio; }
    IMasterClipRef GetBackgroundVideoClip() const override { return GetClips().mVideo; }
    void SetBackgroundVideoClip(const IMasterClipRef& inClip) override;
    IMasterClipRef GetBackgroundAudioClip() const override { return GetClips().mAudio; }
    void SetBackgroundAudioClip(const IMasterClipRef& inClip) override;
    bool HasBackgroundAudioClip() const override { return bool(GetBackgroundAudioClip()); }
    void GetBackgroundVideoInPointAndDuration(TickTime& outInPoint, TickTime& outDuration) const override;
    bool SetBackgroundVideoInPointAndDuration(const TickTime& inInPoint, const TickTime& inDuration) override;
    void GetBackgroundAudioInPointAndDuration(TickTime& outInPoint, TickTime& outDuration) const override;
    bool SetBackgroundAudioInPointAndDuration(const TickTime& inInPoint, const TickTime& inDuration) override;
    bool IsBackgroundAudioVideoSynched() const override;
    TickTime GetMotionButtonDuration() const override { return GetTimes().mMotionButtonDuration; }
    bool SetMotionButtonDuration(const TickTime& inDuration) override;
    // Without an info the answer is true.
    bool UsesMotionButtonDuration() const override { return !mMenuInfo || mMenuInfo->UsesMotionButtonDuration(); }
    bool HasBackgroundTransition(const Guid& inMediaType) const override;
    void SetBackgroundTransition(bool inTransition, const Guid& inMediaType) override;
    bool GetBackgroundUseStillFrame() const override;
    bool SetBackgroundUseStillFrame(bool inUseStillFrame) override;
    void CopyBackgroundFrom(const IDVDMenuRef& inMenu) override;

    void GetMenuTexts(UTF16String& outFirst, UTF16String& outSecond, UTF16String& outThird) const override;
    void SetMenuTexts(const UTF16String& inFirst, const UTF16String& inSecond, const UTF16String& inThird) override;
    UTF16String MakeUniqueTempPath() const override;
    void Retire() override;
    void Unretire() override;
    void OnMessage(const Message& inMessage) override;

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override;

private:
    // Serves as the initial value of two durations, and CompleteLoad compares the stored motion
    // button duration with it. Changing it therefore also changes which loaded menus hand their
    // times to the info.
    static constexpr double kUsualSeconds = 30.0;

    // Any of the four may be empty.
    struct Clips {
        IMasterClipRef mDefaultVideo, mDefaultAudio, mVideo, mAudio;
    };
    /// What an info takes in one call.
    struct Times {
        // Video starts with a duration of 30 seconds, while the audio duration below starts as a
        // default TickTime.
        TickTime mVideoInPoint, mVideoDuration{kUsualSeconds};
        TickTime mAudioInPoint, mAudioDuration;
        TickTime mMotionButtonDuration{kUsualSeconds};
        bool mVideoTransition = false, mAudioTransition = false;
    };
    /// All that documents keep of a menu besides its items.
    struct Record {
        // CompleteLoad gives this string to the host to get the info. Documents hold it in another
        // form, which TemplatePaths converts.
        UTF16String mMenuInfoInstanceString;
        DVDMenuType mMenuType = kDVDMenuType_Main;
        Clips mClips;
        Times mTimes;
        bool mIsSynched = false, mUseStillFrame = false;
        // Turns the path as a document of the given version has it into mMenuInfoInstanceString.
        void SetStoredPath(const UTF16String& inStoredPath, UInt32 inVersion);
    };
    Clips GetClips() const;
    Times GetTimes() const;
    // The info's present values while there is one, else a copy of mStored.
    Record GetRecord() const;
    bool SetTimes(const Times& inTimes);

    UInt32 CountItems(MenuItemType inType, std::size_t inEnd) const;
    void ResetMasterClipNotification(const IMasterClipRef& inClip);
    void VisitParts(const PartVisitor& inVisit) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    // The items in menu order, held by strong references. Serialize reads straight into this list,
    // not into the Record.
    std::vector<IDVDMenuItemRef> mItemList;
    IDVDMenuInfoRef mMenuInfo;
    // Replaced as a whole at the end of a read. Writing works on a copy and leaves it alone.
    Record mStored;
    // Not part of Record, and Serialize doesn't write them, so they don't survive a save and load.
    std::array<UTF16String, 3> mMenuTexts;
    ImmutableString mClipStation;         // empty: it listens to no clip
    bool mBackgroundMediaMissing = false; // when the video clip was last looked at
};

}
