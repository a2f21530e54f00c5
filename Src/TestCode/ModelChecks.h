#pragma once
#include <CV/Core/IAction.h>
#include <CV/Core/IProperties.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Sequence/ITrack.h>
#include <UlvoUnitTesting/Test.h>
#include <functional>
#include <vector>

namespace CV {

/// What clip tracks and submix tracks have in common: a list in which each track knows its place.
struct TrackOrderChecks {
    using Tracks = std::vector<ITrackRef>;

    std::function<ITrackRef()> mCreateTrack;
    std::function<void(UInt32 inCount)> mAddTracks;
    std::function<UInt32()> mGetCount;
    std::function<ITrackRef(UInt32 inIndex)> mGetTrack;
    std::function<IActionRef(const ITrackRef& inTrack)> mAppend;
    std::function<IActionRef(const ITrackRef& inTrack, UInt32 inIndex)> mInsert;
    std::function<IActionRef(UInt32 inIndex)> mRemove;

    /// Each starts from an empty list, and undoes and redoes its edits.
    void CheckAppend() const;
    void CheckInsert() const;
    void CheckRemove() const;

    Tracks AddFiveTracks() const;
    void CheckOrder(const Tracks& inExpected) const;
};

/// Whether the call throws that exception. Any other one passes through.
template <class Exception, class Call> bool Throws(const Call& inCall)
{
    try {
        inCall();
    } catch (const Exception&) {
        return true;
    }
    return false;
}

/// Every object of a sequence can be stored, and has properties with their actions.
void CheckIsModelObject(const UlvoUnknownRef& inObject);

/// The flag is off. The action switches it on, undo off and redo on again.
void CheckFlagIsSetUndoably(const IActionRef& inAction, const std::function<bool()>& inIsSet);

}
