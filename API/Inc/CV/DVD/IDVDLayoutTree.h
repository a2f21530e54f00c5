#pragma once
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/Project/Setting.h>
#include <UlvoMessaging/Message.h>
#include <set>

namespace CV {

/// Asks a list about all its chapter points. What the types below it mean is up to the host.
inline constexpr UInt32 kDVDChapterPointType_Any = 3;

/// A place in the film that buttons can lead to; it answers IDVDLinkableItem too. Its setters change it at once,
/// without undo or message.
class IDVDChapterPoint : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"9E93FE69-A847-401F-B8EA-77EE459430DC"};
    CV_SETTING(UInt32, Type) // 0, 1 or 2
    CV_SETTING(UTF16String, Text)
    CV_SETTING(TickTime, EndTime)
    CV_SETTING(TickTime, PlaybackTime)
    CV_SETTING(TickTime, ThumbnailOffsetTime)
    CV_SETTING(bool, HasMotion)
    bool HasMotion() const { return mHasMotion; }
    TickTime GetTime() const { return mTime; }
    /// Sets the playback time too.
    void SetTime(const TickTime& inTime) { mTime = mPlaybackTime = inTime; }

protected:
    TickTime mTime;
};

/// Chapter points in the order of adding. Nothing sorts them: add them in the order of their times. A question is about
/// the points that have inType now; an unknown type is reported and taken for kDVDChapterPointType_Any. A look-up that
/// finds no point gives an empty reference.
class IDVDChapterPoints : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"657688F6-AC10-4656-A9C6-9BB70B1D82AB"};
    virtual UInt32 GetChapterPointCount(UInt32 inType) const = 0;
    virtual IDVDChapterPointRef GetChapterPoint(UInt32 inIndex, UInt32 inType) const = 0;
    virtual void AddChapterPoint(const IDVDChapterPointRef& inChapterPoint) = 0;
    /// Removes it as often as it was added.
    virtual void RemoveChapterPoint(const IDVDChapterPointRef& inChapterPoint) = 0;
    /// Removes it and appends it to the target, which may be this list.
    virtual void MoveChapterPoint(const IDVDChapterPointRef& inChapterPoint,
                                  const IDVDChapterPointsRef& inTargetList) = 0;
    /// The first one that is later than inTime.
    virtual IDVDChapterPointRef GetNextChapterPoint(const TickTime& inTime, UInt32 inType) const = 0;
    /// The last one before the first that is at or after inTime.
    virtual IDVDChapterPointRef GetPreviousChapterPoint(const TickTime& inTime, UInt32 inType) const = 0;
};

/// The template that the menus were built from.
struct DVDTemplateInfo {
    /// Full paths. Below the application's folder they are stored without it, so that they hold on other machines.
    UTF16String mDirectoryPath, mMainMenuPath, mSubMenuPath;
    /// Stored as they are.
    UTF16String mMainMenuBackgroundPath, mSubMenuBackgroundPath;
    /// For the host's own use; not stored.
    UTF16String mFirstText, mSecondText;
    UTF16String mTemplateName, mThemeName;
    bool mAutoPlay = false;
};

/// The DVD of one sequence: its menus, its chapter points and their template. It also answers IRetireClass.
/// ISequenceEditor::CreateAddDVDLayoutTreeAction gives it to a sequence. Its own operations change it at once, without
/// undo or message. An index counts the menus of the type that comes with it.
/// If the template's main or sub menu file is missing after a load, the menus get no infos and stay as stored.
class IDVDLayoutTree : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"4373598B-79C8-47C4-987D-9B8EB722EF09"};

    /// The record is shared, not copied.
    virtual void SetTemplateInfo(const ObjectPtr<DVDTemplateInfo>& inDVDTemplateInfo) = 0;
    /// Null in a new tree.
    virtual ObjectPtr<DVDTemplateInfo> GetTemplateInfo() const = 0;

    /// Empty past the last one.
    virtual IDVDMenuRef GetMenu(UInt32 inIndex, DVDMenuType inType) const = 0;
    virtual UInt32 GetMenuCount(DVDMenuType inType) const = 0;
    /// A disc without menus plays by itself. Asking such a tree about its active menu is reported.
    virtual bool HasMenus() const = 0;

    /// The menu that the user works on: the first main menu at first, and after a load. Empty if there is none.
    virtual IDVDMenuRef GetActiveMenu() const = 0;
    /// False, and nothing changes, if there is no such menu. kDVDMenuType_Any is reported, and taken all the same.
    virtual bool SetActiveMenuIndex(UInt32 inIndex, DVDMenuType inType) = 0;
    /// False if there is no active menu.
    virtual bool GetActiveMenuIndex(UInt32& outIndex, DVDMenuType& outType) const = 0;

    virtual void AddMenu(const IDVDMenuRef& inMenu) = 0;
    /// If no menu is left at the active index, the one before it becomes active, or else the first main menu.
    virtual void RemoveMenu(const IDVDMenuRef& inMenu) = 0;
    virtual void RemoveAllMenus() = 0;

    /// Whether any menu has.
    virtual bool HasOverlappingButtons() const = 0;

    virtual void SetChapterPoints(const IDVDChapterPointsRef& inChapterPoints) = 0;
    /// Empty in a new tree.
    virtual IDVDChapterPointsRef GetChapterPoints() const = 0;

    /// Calls IDVDMenuInfo::Notify for every menu.
    virtual void NotifyMenuInfos() = 0;
};

/// New, empty objects. Menus and items have no info yet.
namespace DVDFactory {
IDVDLayoutTreeRef CreateDVDLayoutTree();
IDVDMenuRef CreateDVDMenu();
IDVDChapterPointsRef CreateDVDChapterPoints();
IDVDChapterPointRef CreateDVDChapterPoint();
IDVDTextItemRef CreateDVDTextItem();
IDVDImageItemRef CreateDVDImageItem();
IDVDButtonRef CreateDVDButton();
}

/// The station of DVDLayoutTreeChangedMessage, for all sequences.
inline const ImmutableString kDVDLayoutStation = ImmutableString::CreateStatic("cv.dvdlayout");

class DVDLayoutTreeChangedMessagePooler;

/// Menus look different: mParam1 holds all that one edit has changed. It is broadcast when that edit ends, without
/// waiting for the main thread to be pumped. Edits of a background send none.
struct DVDLayoutTreeChangedMessage : Ulvo::ParamMessage<DVDLayoutTreeChangedMessage, std::set<IDVDMenuRef>> {
    using Pooler = DVDLayoutTreeChangedMessagePooler;
    using ParamMessage::ParamMessage;
};

/// Announces a change of one menu of the sequence; while an edit runs, together with its other changes.
void SendDVDLayoutTreeChangedMessage(const ISequenceRef& inSequence, const IDVDMenuRef& inDVDMenu);
}
