#pragma once
#include <CV/Core/Types.h>
#include <CV/DVD/IDVDMenu.h>
#include <CV/Project/Setting.h>
#include <UlvoMessaging/Message.h>
#include <set>

namespace CV {
class IDVDChapterPoint : public UlvoUnknown { // a place in the film that buttons link to; plain values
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
    void SetTime(const TickTime& inTime) { mTime = mPlaybackTime = inTime; }

protected:
    TickTime mTime;
};
inline constexpr UInt32 kDVDChapterPointType_Any = 3; // in questions only

class IDVDChapterPoints : public UlvoUnknown { // in the order of adding; keep it the order of time
public:
    static constexpr Guid kInterfaceID{"657688F6-AC10-4656-A9C6-9BB70B1D82AB"};
    virtual UInt32 GetChapterPointCount(UInt32 inType) const = 0;
    virtual IDVDChapterPointRef GetChapterPoint(UInt32 inIndex, UInt32 inType) const = 0; // empty past the last one
    virtual void AddChapterPoint(const IDVDChapterPointRef& inChapterPoint) = 0;
    virtual void RemoveChapterPoint(const IDVDChapterPointRef& inChapterPoint) = 0;
    virtual void MoveChapterPoint(const IDVDChapterPointRef& inChapterPoint,
                                  const IDVDChapterPointsRef& inTargetList) = 0;
    virtual IDVDChapterPointRef GetNextChapterPoint(const TickTime& inTime,
                                                    UInt32 inType) const = 0; // the first one later than inTime
    virtual IDVDChapterPointRef
    GetPreviousChapterPoint(const TickTime& inTime,
                            UInt32 inType) const = 0; // the last one before the first that is not earlier
};

struct DVDTemplateInfo { // full paths
    UTF16String mDirectoryPath, mMainMenuPath, mSubMenuPath, mMainMenuBackgroundPath, mSubMenuBackgroundPath;
    UTF16String mFirstText, mSecondText; // the host's; not stored
    UTF16String mTemplateName, mThemeName;
    bool mAutoPlay = false;
};

class IDVDLayoutTree
    : public UlvoUnknown { // the DVD of one sequence: its menus, chapter points, template. Changes send nothing
public:
    static constexpr Guid kInterfaceID{"4373598B-79C8-47C4-987D-9B8EB722EF09"};
    virtual void SetTemplateInfo(const ObjectPtr<DVDTemplateInfo>& inDVDTemplateInfo) = 0; // shared, not copied
    virtual ObjectPtr<DVDTemplateInfo> GetTemplateInfo() const = 0;                        // null at first
    virtual IDVDMenuRef GetMenu(UInt32 inIndex,
                                DVDMenuType inType) const = 0; // among those of the type; empty past the last one
    virtual UInt32 GetMenuCount(DVDMenuType inType) const = 0;
    virtual bool HasMenus() const = 0; // false: the disc plays by itself
    virtual IDVDMenuRef GetActiveMenu() const = 0;
    virtual bool SetActiveMenuIndex(UInt32 inIndex, DVDMenuType inType) = 0;
    virtual bool GetActiveMenuIndex(UInt32& outIndex, DVDMenuType& outType) const = 0;
    virtual void AddMenu(const IDVDMenuRef& inMenu) = 0;
    virtual void RemoveMenu(const IDVDMenuRef& inMenu) = 0;
    virtual void RemoveAllMenus() = 0;
    virtual bool HasOverlappingButtons() const = 0;
    virtual void SetChapterPoints(const IDVDChapterPointsRef& inChapterPoints) = 0;
    virtual IDVDChapterPointsRef GetChapterPoints() const = 0; // empty at first
    virtual void NotifyMenuInfos() = 0;
};

namespace DVDFactory { // empty objects
IDVDLayoutTreeRef CreateDVDLayoutTree();
IDVDMenuRef CreateDVDMenu();
IDVDChapterPointsRef CreateDVDChapterPoints();
IDVDChapterPointRef CreateDVDChapterPoint();
IDVDTextItemRef CreateDVDTextItem();
IDVDImageItemRef CreateDVDImageItem();
IDVDButtonRef CreateDVDButton();
}

class DVDLayoutTreeChangedMessagePooler; // unites the sets
struct DVDLayoutTreeChangedMessage
    : Ulvo::ParamMessage<DVDLayoutTreeChangedMessage, std::set<IDVDMenuRef>> { // to the station "cv.dvdlayout"
    using Pooler = DVDLayoutTreeChangedMessagePooler;
    using ParamMessage::ParamMessage;
};
void SendDVDLayoutTreeChangedMessage(const ISequenceRef& inSequence, const IDVDMenuRef& inDVDMenu);
}
