/*
 * Builds the undoable edits of a DVD menu's background and of its motion button duration. A small
 * setting type knows how to get and set one value of a menu; Change pairs it with a place and a
 * new value and reads the former value for undo while the action is being constructed. DVDMenuEdit
 * keeps the result and turns it into a step at the commit. Changing a clip or the pictures' span
 * can alter other values too, so these edits also read the dependent values at the commit and
 * extend undo with them.
 */
#include "DVDMenuChange.h"
#include <CV/Clip/IMasterClip.h>

namespace CV {
namespace {

// In point and duration form one value, so that Change and AlsoRestore can treat them like a flag
// or a clip. AlsoRestore needs the comparison, and both members count in it.
struct Span {
    TickTime mInPoint, mDuration;
    bool operator==(const Span&) const = default;
};

// One value of a menu each. A media type that is neither video nor audio has nothing to get or to set.
struct UseStillFrame {
    bool Get(const IDVDMenuRef& inMenu) const { return inMenu->GetBackgroundUseStillFrame(); }
    void Set(const IDVDMenuRef& inMenu, bool inValue) const { inMenu->SetBackgroundUseStillFrame(inValue); }
};

struct MotionButtonDuration {
    TickTime Get(const IDVDMenuRef& inMenu) const { return inMenu->GetMotionButtonDuration(); }
    void Set(const IDVDMenuRef& inMenu, const TickTime& inValue) const { inMenu->SetMotionButtonDuration(inValue); }
};

// The media type goes to the menu as it is; unlike the clip and the span, nothing is filtered
// here.
struct CrossDissolve {
    Guid mMediaType;
    bool Get(const IDVDMenuRef& inMenu) const { return inMenu->HasBackgroundTransition(mMediaType); }
    void Set(const IDVDMenuRef& inMenu, bool inValue) const { inMenu->SetBackgroundTransition(inValue, mMediaType); }
};

struct BackgroundClip {
    Guid mMediaType;
    IMasterClipRef Get(const IDVDMenuRef& inMenu) const
    {
        if (mMediaType == kMediaType_Video) return inMenu->GetBackgroundVideoClip();
        return mMediaType == kMediaType_Audio ? inMenu->GetBackgroundAudioClip() : IMasterClipRef();
    }
    void Set(const IDVDMenuRef& inMenu, const IMasterClipRef& inClip) const
    {
        if (mMediaType == kMediaType_Video) inMenu->SetBackgroundVideoClip(inClip);
        if (mMediaType == kMediaType_Audio) inMenu->SetBackgroundAudioClip(inClip);
    }
};

struct BackgroundSpan {
    Guid mMediaType;
    Span Get(const IDVDMenuRef& inMenu) const
    {
        // For another media type the span stays as constructed, and Set ignores it in turn, so do
        // and undo both leave the menu alone.
        Span span;
        if (mMediaType == kMediaType_Video) inMenu->GetBackgroundVideoInPointAndDuration(span.mInPoint, span.mDuration);
        if (mMediaType == kMediaType_Audio) inMenu->GetBackgroundAudioInPointAndDuration(span.mInPoint, span.mDuration);
        return span;
    }
    void Set(const IDVDMenuRef& inMenu, const Span& inSpan) const
    {
        const auto& [inPoint, duration] = inSpan;
        if (mMediaType == kMediaType_Video) inMenu->SetBackgroundVideoInPointAndDuration(inPoint, duration);
        if (mMediaType == kMediaType_Audio) inMenu->SetBackgroundAudioInPointAndDuration(inPoint, duration);
    }
};

template <class Setting, class Value> DVDMenuChange::Call Set(const Setting& inSetting, const Value& inValue)
{
    // Setting and value are captured by copy, because the call runs long after the constructor's
    // arguments are gone. The menu is not captured: it comes with the target, which is looked up
    // for each run.
    return [=](const DVDMenuTarget& inTarget) { inSetting.Set(inTarget.mMenu, inValue); };
}

template <class Setting, class Value>
DVDMenuChange Change(const ISequenceRef& inSequence, const DVDMenuPlace& inPlace, const Setting& inSetting,
                     const Value& inValue)
{
    const std::optional<DVDMenuTarget> target = inPlace.Find(inSequence);
    // Read at construction, so the action has to be made while the menu still has the value that
    // undo should bring back. With a still frame flag of false and a new value of true, do sets
    // true and undo sets false. Without a target the default value takes its place, and the calls
    // do not run as long as the place finds nothing.
    const Value former = target ? inSetting.Get(target->mMenu) : Value();
    return {.mPlace = inPlace, .mDo = Set(inSetting, inValue), .mUndo = Set(inSetting, former)};
}

// Extends undo: if the setting is then not as it is now, it is set back too.
template <class Setting> void AlsoRestore(const Setting& inSetting, const IDVDMenuRef& inMenu, DVDMenuChange& ioChange)
{
    // The capture copies the present undo before the assignment replaces it, so repeated calls
    // nest and the settings are restored in the order in which they were added. The undo that is
    // there must not be empty, since calling an empty std::function throws; Change provides one.
    ioChange.mUndo = [inSetting, former = inSetting.Get(inMenu), undo = ioChange.mUndo](const DVDMenuTarget& inTarget) {
        undo(inTarget);
        // Compared only after the inner undo has run, because that may itself have changed this
        // setting.
        if (inSetting.Get(inTarget.mMenu) != former) inSetting.Set(inTarget.mMenu, former);
    };
}

// An info fits other values to a new clip, and does that again when undo brings the former clip back.
DVDMenuChange ChangeClip(const ISequenceRef& inSequence, const DVDMenuPlace& inPlace, const Guid& inMediaType,
                         const IMasterClipRef& inClip)
{
    DVDMenuChange change = Change(inSequence, inPlace, BackgroundClip{inMediaType}, inClip);
    // Runs on the step's copy at the commit, so it also sees what was changed in the menu since
    // the action was constructed.
    change.mAtCommit = [inMediaType](const DVDMenuTarget& inTarget, DVDMenuChange& ioChange) {
        // The order matters, as setting a clip refits the other values. For a new video clip, undo
        // sets the video clip, then the audio clip, then span and dissolve of video and of audio,
        // and last the still frame flag. Were the audio clip restored after the spans, it could
        // overwrite them. A new audio clip does not need the video clip restored.
        if (inMediaType == kMediaType_Video) AlsoRestore(BackgroundClip{kMediaType_Audio}, inTarget.mMenu, ioChange);
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
            AlsoRestore(BackgroundSpan{mediaType}, inTarget.mMenu, ioChange);
            AlsoRestore(CrossDissolve{mediaType}, inTarget.mMenu, ioChange);
        }
        AlsoRestore(UseStillFrame(), inTarget.mMenu, ioChange);
    };
    return change;
}

// The sound follows the pictures' span where the menu keeps them in step, also when undo brings the former one back.
DVDMenuChange ChangeSpan(const ISequenceRef& inSequence, const DVDMenuPlace& inPlace, const Guid& inMediaType,
                         const Span& inSpan)
{
    DVDMenuChange change = Change(inSequence, inPlace, BackgroundSpan{inMediaType}, inSpan);
    if (inMediaType == kMediaType_Video)
        change.mAtCommit = [](const DVDMenuTarget& inTarget, DVDMenuChange& ioChange) {
            // Say the pictures lasted 10 seconds and the sound 8. If undo sets the pictures back
            // to 10 and the sound follows to 10, this sets the sound to 8 again.
            AlsoRestore(BackgroundSpan{kMediaType_Audio}, inTarget.mMenu, ioChange);
        };
    return change;
}

DVDMenuPlace MenuAt(DVDMenuType inMenuType, UInt32 inMenuIndex)
{
    // With kMenu the search ends at the menu and the item index is not read. The target then has
    // no item, so these edits send no layout tree message.
    return {DVDMenuPlace::kMenu, inMenuType, inMenuIndex};
}

}

UseStillFrameAsDVDBackgroundAction::UseStillFrameAsDVDBackgroundAction(bool inUseStillFrame,
                                                                       const ISequenceRef& inSequence,
                                                                       UInt32 inMenuIndex, DVDMenuType inMenuType)
    : DVDMenuEdit(inSequence, Change(inSequence, MenuAt(inMenuType, inMenuIndex), UseStillFrame(), inUseStillFrame))
{
}

ChangeDVDMotionButtonDurationAction::ChangeDVDMotionButtonDurationAction(const TickTime& inDuration,
                                                                         const ISequenceRef& inSequence,
                                                                         UInt32 inMenuIndex, DVDMenuType inMenuType)
    : DVDMenuEdit(inSequence, Change(inSequence, MenuAt(inMenuType, inMenuIndex), MotionButtonDuration(), inDuration))
{
}

// The former state comes from the caller and is not read from the menu, so undo sets inOld
// whatever the menu had before do.
SetCrossDissolveInDVDBackgroundAction::SetCrossDissolveInDVDBackgroundAction(const ISequenceRef& inSequence,
                                                                             UInt32 inMenuIndex, DVDMenuType inMenuType,
                                                                             bool inOld, bool inNew,
                                                                             const Guid& inMediaType)
    : DVDMenuEdit(inSequence, {.mPlace = MenuAt(inMenuType, inMenuIndex),
                               .mDo = Set(CrossDissolve{inMediaType}, inNew),
                               .mUndo = Set(CrossDissolve{inMediaType}, inOld)})
{
}

ChangeDVDBackgroundAction::ChangeDVDBackgroundAction(const IMasterClipRef& inClip, const ISequenceRef& inSequence,
                                                     UInt32 inMenuIndex, DVDMenuType inMenuType,
                                                     const Guid& inMediaType)
    : DVDMenuEdit(inSequence, ChangeClip(inSequence, MenuAt(inMenuType, inMenuIndex), inMediaType, inClip))
{
}

// Both times go into one Span, so that a single undo brings them back together.
ChangeDVDBackgroundDurationAction::ChangeDVDBackgroundDurationAction(const TickTime& inInPoint,
                                                                     const TickTime& inDuration,
                                                                     const ISequenceRef& inSequence, UInt32 inMenuIndex,
                                                                     DVDMenuType inMenuType, const Guid& inMediaType)
    : DVDMenuEdit(inSequence,
                  ChangeSpan(inSequence, MenuAt(inMenuType, inMenuIndex), inMediaType, {inInPoint, inDuration}))
{
}

}
