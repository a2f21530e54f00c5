/*
 * Stands in for the host that draws and stores DVD menus. Its info classes keep state in public
 * fields that tests read and set directly, and many of their methods add a word to one shared log,
 * so that a test can compare the order of calls as a single string. Setters that log nothing can
 * be checked by their values alone. DVDLoadSupport hands out the same infos when a project is
 * loaded, or withholds them to imitate a host that cannot supply them.
 */
#pragma once
#include <CV/Clip/IMasterClip.h>
#include <CV/DVD/IDVDLayoutTree.h>
#include <CV/DVD/IDVDMenuInfo.h>
#include <Project/TestLoadSupport.h>
#include <string>
#include <utility>

// The host's side of DVD menus: infos that keep what they are told, and write down the calls whose order matters.
namespace TestDVDHost {
using namespace CV;

inline constexpr const char16_t* kDefaultText = u"Title"; // of every item of the template

// One string for the whole test program, as the variable is inline. Entries are parted by single
// spaces: Note("Select") and then Note("Move", 10, -5) leave "Select Move(10,-5)".
inline std::string sCalls;
inline void Note(const std::string& inCall) { sCalls += (sCalls.empty() ? "" : " ") + inCall; }
inline void Note(const char* inCall, SInt32 inFirst, SInt32 inSecond)
{
    Note(inCall + ("(" + std::to_string(inFirst)) + "," + std::to_string(inSecond) + ")");
}
// Returns the log and empties it in one step, so a call is reported once.
inline std::string TakeCalls() { return std::exchange(sCalls, {}); }

// The data a test gives to a distorting edit; the undo brings it back through SetInternalData.
struct FormerBounds : IInternalData {
    ULVO_OBJECT(FormerBounds, IInternalData)
public:
    explicit FormerBounds(const ParamRect& inBounds) : mBounds(inBounds) {}
    ParamRect mBounds;
};

class ItemInfo : public IDVDMenuItemInfo, public IRetireClass {
    ULVO_OBJECT(ItemInfo, IDVDMenuItemInfo, IRetireClass, ItemInfo)
public:
    // An ID for the concrete class, beside those of its interfaces, so that InterfaceRef<ItemInfo>
    // can be asked for.
    static constexpr Guid kInterfaceID{"0D7D0001-0000-4000-8000-000000000001"};
    UInt32 GetMenuItemInfoID() const override { return mID; }
    void Initialize(UInt32 inID, const IDVDMenuRef& inMenu) override
    {
        Note("Initialize");
        mID = inID;
        SetParentMenu(inMenu);
    }
    // Keeps a plain pointer, so the info does not hold its menu alive.
    void SetParentMenu(const IDVDMenuRef& inMenu) override { mMenu = inMenu.Get(); }
    ParamRect GetBounds() const override { return mBounds; }
    void SetBounds(const ParamRect& inBounds) override
    {
        Note("Bounds");
        mBounds = inBounds;
    }
    bool CanOverlap() const override { return mCanOverlap; }
    // Copies every field, the ID and the pointer to the menu included.
    IDVDMenuItemInfoRef Clone() const override { return MakeObject<ItemInfo>(*this); }
    // Imitates a distortion by widening the item: with 8 as the first number, a right edge of 50
    // becomes 58. The field is written directly, so the log shows no Bounds.
    void SetDistortParams(const DistortParams& inParams) override { mBounds.right += inParams.mNumbers[0]; }
    void SetInternalData(const IInternalDataRef& inData) override
    {
        // The cast is unchecked, so the data has to be a FormerBounds. Going through SetBounds
        // puts Bounds into the log.
        SetBounds(static_cast<FormerBounds*>(inData.Get())->mBounds);
    }
    void Retire() override { Note("Retire"); }
    void Unretire() override { Note("Unretire"); }

    UInt32 mID = 0;
    ParamRect mBounds;
    const IDVDMenu* mMenu = nullptr;
    bool mCanOverlap = true;
};

// Text items and buttons have separate interfaces with the same text methods, so one template
// serves both. Looks are kept per character in the maps of mRecord, keyed by position.
template <class Interface> class TextInfoOf : public ItemInfo, public Interface {
public:
    TextInfoOf() { mRecord.mDefaultText = mRecord.mCurrentText = kDefaultText; }
    UTF16String GetDefaultText() const override { return mRecord.mDefaultText; }
    UTF16String GetText() const override { return mRecord.mCurrentText; }
    void SetText(const UTF16String& inText) override
    {
        Note("Text");
        mRecord.mCurrentText = inText;
    }
    // Hands out a copy, so a record fetched before an edit keeps the old looks while mRecord
    // changes.
    ObjectPtr<DVDTextRecord> GetTextRecord() const override { return std::make_shared<DVDTextRecord>(mRecord); }
    void GetSelectedRun(SInt32& outStart, SInt32& outLength) const override
    {
        outStart = mSelectionStart;
        outLength = mSelectionLength;
    }
    void GetFont(UTF16String& outFamilyName, UTF16String& outStyleName, FontStyle& outStyle) const override
    {
        // A selection of mixed looks is answered with the look of its first character, here as for
        // size, colour and underline.
        const DVDTextRecord::FontEntry font = GetSelected(mRecord.mFontMap);
        outFamilyName = font.mFamilyName;
        outStyleName = font.mStyleName;
        outStyle = font.mStyle;
    }
    void SetFontRun(SInt32 inStart, SInt32 inLength, const UTF16String& inFamilyName, const UTF16String& inStyleName,
                    FontStyle inStyle) override
    {
        SetRun("Font", mRecord.mFontMap, inStart, inLength, {inFamilyName, inStyleName, inStyle});
    }
    double GetSize() const override { return GetSelected(mRecord.mSizeMap); }
    void SetSizeRun(SInt32 inStart, SInt32 inLength, double inSize) override
    {
        SetRun("Size", mRecord.mSizeMap, inStart, inLength, inSize);
    }
    ParamColor GetColor() const override { return GetSelected(mRecord.mColorMap); }
    void SetColorRun(SInt32 inStart, SInt32 inLength, ParamColor inColor) override
    {
        SetRun("Color", mRecord.mColorMap, inStart, inLength, inColor);
    }
    bool GetUnderline() const override { return GetSelected(mRecord.mUnderlineMap); }
    void SetUnderlineRun(SInt32 inStart, SInt32 inLength, bool inUnderline) override
    {
        SetRun("Underline", mRecord.mUnderlineMap, inStart, inLength, inUnderline);
    }
    TextJustification GetJustification() const override { return mRecord.mJustification; }
    void SetJustification(TextJustification inJustification) override
    {
        Note("Justification");
        mRecord.mJustification = inJustification;
    }

    DVDTextRecord mRecord;
    // Selects characters 1 to 3. With the five characters of Decorate that leaves one untouched on
    // either side, where an edit that reaches too far would show.
    SInt32 mSelectionStart = 1, mSelectionLength = 3;

private:
    template <class T> T GetSelected(const std::map<UInt32, T>& inEntries) const
    {
        // A position without an entry gives the default value, such as 0 for a size or false for
        // underline. The map is not changed by asking.
        return inEntries.contains(mSelectionStart) ? inEntries.at(mSelectionStart) : T();
    }
    template <class T>
    static void SetRun(const char* inName, std::map<UInt32, T>& ioEntries, SInt32 inStart, SInt32 inLength,
                       const T& inValue)
    {
        // Logged once per run, not per character, so the log shows how an edit divided its work.
        // An empty run is logged too, although it sets nothing.
        Note(inName, inStart, inLength);
        // Start 2 and length 2 write positions 2 and 3. The run is not cut to the length of the
        // text, and missing entries are created.
        for (SInt32 position = inStart; position < inStart + inLength; ++position) ioEntries[position] = inValue;
    }
};

class TextInfo : public TextInfoOf<IDVDTextItemInfo> {
    ULVO_DERIVED_OBJECT(TextInfo, ItemInfo, IDVDTextItemInfo, TextInfo)
public:
    static constexpr Guid kInterfaceID{"0D7D0001-0000-4000-8000-000000000002"};
    // Overridden because the inherited version would copy just the ItemInfo part and lose text and
    // selection.
    IDVDMenuItemInfoRef Clone() const override { return MakeObject<TextInfo>(*this); }
};

class ButtonInfo : public TextInfoOf<IDVDButtonInfo> {
    ULVO_DERIVED_OBJECT(ButtonInfo, ItemInfo, IDVDButtonInfo, ButtonInfo)
public:
    static constexpr Guid kInterfaceID{"0D7D0001-0000-4000-8000-000000000003"};
    // Each setting is a member with getter and setter, as in Link, GetLink and SetLink.
    CV_SETTING(ButtonLink, Link, ButtonLink())
    CV_SETTING(ButtonYHInfo, YHInfo, ButtonYHInfo())
    CV_SETTING(ButtonOrderInfo, OrderInfo)
    bool HasText() const override { return mHasText; }
    void Update() override { Note("Update"); }
    IDVDMenuItemInfoRef Clone() const override
    {
        const auto copy = MakeObject<ButtonInfo>(*this);
        copy->SetLink(ButtonLink()); // handing it over is the button's job
        return copy;
    }
    // A test sets this to false to get a button without text; the text fields keep their contents.
    bool mHasText = true;
};

class MenuInfo : public IDVDMenuInfo, public IRetireClass {
    ULVO_OBJECT(MenuInfo, IDVDMenuInfo, IRetireClass, MenuInfo)
public:
    static constexpr Guid kInterfaceID{"0D7D0001-0000-4000-8000-000000000004"};
    // These settings do not write to the log, so replacing the audio clip alone leaves no entry
    // there.
    CV_SETTING(UTF16String, MenuInfoInstanceString)
    CV_SETTING(DVDMenuType, MenuType)
    CV_SETTING(IMasterClipRef, DefaultBackgroundClip)
    CV_SETTING(IMasterClipRef, DefaultBackgroundAudioClip)
    CV_SETTING(IMasterClipRef, BackgroundAudioClip)
    void Init(DVDMenuType inMenuType, const IMasterClipRef& inDefaultClip, const IMasterClipRef& inDefaultAudioClip,
              const IProjectSettingsRef&) override
    {
        Note("Init");
        mMenuType = inMenuType;
        mDefaultBackgroundClip = inDefaultClip;
        mDefaultBackgroundAudioClip = inDefaultAudioClip;
    }
    // The items are not kept; the log entry is the sole trace.
    void SetMenuItems(const std::vector<IDVDMenuItemRef>& inItems) override { Note("Items"); }
    // The copy refers to the same clips and the same selected item as the original.
    IDVDMenuInfoRef Clone() const override { return MakeObject<MenuInfo>(*this); }
    void Notify() override { Note("Notify"); }
    void Refresh() override { Note("Refresh"); }
    void Retire() override { Note("Retire"); }
    void Unretire() override { Note("Unretire"); }

    IDVDMenuItemRef GetSelectedItem() const override { return mSelectedItem; }
    void SelectItem(const IDVDMenuItemRef& inItem) override
    {
        Note("Select");
        mSelectedItem = inItem;
    }
    void DeselectItem(const IDVDMenuItemRef&) override
    {
        // Clears the selection whichever item is passed, even one that was not selected.
        Note("Deselect");
        mSelectedItem = {};
    }
    void BeginMoveSelection() override { Note("Begin"); }
    void MoveSelection(SInt32 inHorizontal, SInt32 inVertical) override
    {
        Note("Move", inHorizontal, inVertical);
        // Moves the selected item, so SelectItem has to come first: with nothing selected there is
        // no info to reach. The bounds are changed in place and no Bounds is logged.
        ParamRect& at = InterfaceRef<ItemInfo>(mSelectedItem->GetMenuItemInfo())->mBounds;
        // The new values are worked out before any is stored. Moving {0, 0, 50, 50} by (10, -5)
        // gives {10, -5, 60, 45}.
        at = {at.left + inHorizontal, at.top + inVertical, at.right + inHorizontal, at.bottom + inVertical};
    }
    void EndMoveSelection() override { Note("End"); }

    IMasterClipRef GetBackgroundVideoClip() const override { return mVideoClip; }
    // As hosts do, it plays a new clip from its start, and with its own sound.
    void SetBackgroundVideoClip(const IMasterClipRef& inClip) override
    {
        Note("Clip");
        // Whoever sets a video clip and wants a different sound, or the former times and flags,
        // has to set them afterwards. Durations and the audio transition are left as they were.
        mVideoClip = mBackgroundAudioClip = inClip;
        mVideoInPoint = mAudioInPoint = TickTime();
        mVideoTransition = mUseStillFrame = false;
    }
    void GetBackgroundVideoInPointAndDuration(TickTime& outInPoint, TickTime& outDuration) const override
    {
        outInPoint = mVideoInPoint;
        outDuration = mVideoDuration;
    }
    void GetBackgroundAudioInPointAndDuration(TickTime& outInPoint, TickTime& outDuration) const override
    {
        outInPoint = mAudioInPoint;
        outDuration = mAudioDuration;
    }
    TickTime GetMotionButtonDuration() const override { return mMotionButtonDuration; }
    bool UsesMotionButtonDuration() const override { return mUsesMotionButtonDuration; }
    bool HasBackgroundTransition(const Guid& inMediaType) const override
    {
        // Any type other than video is answered with the audio flag.
        return inMediaType == kMediaType_Video ? mVideoTransition : mAudioTransition;
    }
    // Takes all times and both transitions at once, so a caller that changes one value has to pass
    // the present ones for the rest.
    bool SetBackgroundTimes(const TickTime& inVideoInPoint, const TickTime& inVideoDuration,
                            const TickTime& inAudioInPoint, const TickTime& inAudioDuration,
                            const TickTime& inMotionButtonDuration, bool inVideoTransition,
                            bool inAudioTransition) override
    {
        Note("Times");
        // A negative video duration is refused before anything is stored, so the old values stay
        // whole. The call has been logged by then, and the other times are not checked.
        if (inVideoDuration < TickTime()) return false;
        mVideoInPoint = inVideoInPoint;
        mVideoDuration = inVideoDuration;
        mAudioInPoint = inAudioInPoint;
        mAudioDuration = inAudioDuration;
        mMotionButtonDuration = inMotionButtonDuration;
        mVideoTransition = inVideoTransition;
        mAudioTransition = inAudioTransition;
        return true;
    }
    bool IsBackgroundAudioVideoSynched() const override { return mIsSynched; }
    void SetBackgroundAudioVideoSynched(bool inSynched) override { mIsSynched = inSynched; }
    bool GetBackgroundUseStillFrame() const override { return mUseStillFrame; }
    bool SetBackgroundUseStillFrame(bool inUseStillFrame) override
    {
        // Not logged, so a test sees this change through the getter or the saved project.
        mUseStillFrame = inUseStillFrame;
        return true;
    }

    IMasterClipRef mVideoClip;
    // Video and motion buttons start with 30 seconds, the other times with the default TickTime.
    TickTime mVideoInPoint, mVideoDuration{30.0}, mAudioInPoint, mAudioDuration, mMotionButtonDuration{30.0};
    bool mVideoTransition = false, mAudioTransition = false, mIsSynched = false, mUseStillFrame = false;
    // No method here changes this flag; a test that needs false writes the field.
    bool mUsesMotionButtonDuration = true;
    IDVDMenuItemRef mSelectedItem;
};

// Supplies the infos that loading a project asks for. The Lacks value picks the kind for which it
// returns an empty reference, so that tests can see how loading copes.
class DVDLoadSupport : public TestLoadSupport {
public:
    enum Lacks { kNothing, kMenus, kItems };
    DVDLoadSupport(const IProjectRef& inProject, Lacks inLacks)
        : TestLoadSupport(kProjectLoadType_Open, inProject), mLacks(inLacks)
    {
    }
    IDVDMenuInfoRef CreateDVDMenuInfo(const UTF16String& inInstanceString) override
    {
        if (mLacks == kMenus) return {};
        const auto info = MakeObject<MenuInfo>();
        // Keeps the string it was asked with, so a test can compare it after loading.
        info->SetMenuInfoInstanceString(inInstanceString);
        return info;
    }
    IDVDMenuItemInfoRef CreateDVDMenuItemInfo(UInt32, UInt32 inMenuItemType) override
    {
        if (mLacks == kItems) return {};
        // The item's ID is ignored and not stored here. Any type besides text and image gets a
        // ButtonInfo.
        if (inMenuItemType == kMenuItemType_Text) return MakeObject<TextInfo>();
        if (inMenuItemType == kMenuItemType_Image) return MakeObject<ItemInfo>();
        return MakeObject<ButtonInfo>();
    }

private:
    const Lacks mLacks;
};

}
