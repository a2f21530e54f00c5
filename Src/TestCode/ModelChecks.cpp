/*
 * Checks that tests of sequence objects share. TrackOrderChecks reaches its track list through the
 * callbacks a test supplies, so one set of checks fits different kinds of list. CheckOrder
 * compares the whole list with an expected one, and AddFiveTracks fills it for the insert and
 * remove checks. Checks that undo make their own executor, so they step through their own edits
 * alone.
 */
#include "ModelChecks.h"
#include <Core/Executor.h>

namespace CV {

void CheckIsModelObject(const UlvoUnknownRef& inObject)
{
    ULVO_CHECK(ISerializeableRef(inObject) != NULL);
    ULVO_CHECK(IPropertyActionsRef(inObject) != NULL);
    ULVO_CHECK(IPropertiesRef(inObject) != NULL);
}

void CheckFlagIsSetUndoably(const IActionRef& inAction, const std::function<bool()>& inIsSet)
{
    const IExecutorRef executor(Executor::Create());
    ULVO_CHECK(inIsSet() == false);
    executor->Execute(inAction);
    ULVO_CHECK(inIsSet() == true);
    executor->Undo();
    ULVO_CHECK(inIsSet() == false);
    executor->Redo();
    ULVO_CHECK(inIsSet() == true);
}

void TrackOrderChecks::CheckOrder(const Tracks& inExpected) const
{
    ULVO_CHECK(mGetCount() == inExpected.size());
    for (UInt32 index = 0; index < inExpected.size(); ++index) {
        ULVO_CHECK(mGetTrack(index) == inExpected[index]);
        // A track must also report its place itself, so an insert or remove has to renumber the
        // tracks behind it.
        ULVO_CHECK(mGetTrack(index)->GetIndex() == static_cast<SInt32>(index));
    }
}

TrackOrderChecks::Tracks TrackOrderChecks::AddFiveTracks() const
{
    CheckOrder({});
    mAddTracks(5);
    const Tracks tracks{mGetTrack(0), mGetTrack(1), mGetTrack(2), mGetTrack(3), mGetTrack(4)};
    CheckOrder(tracks);
    return tracks;
}

void TrackOrderChecks::CheckAppend() const
{
    const IExecutorRef executor(Executor::Create());
    const ITrackRef first = mCreateTrack(), second = mCreateTrack();
    CheckOrder({});
    executor->Execute(mAppend(first));
    CheckOrder({first});
    executor->Execute(mAppend(second));
    CheckOrder({first, second});

    executor->Undo();
    CheckOrder({first});
    executor->Undo();
    CheckOrder({});
    executor->Redo();
    CheckOrder({first});
    executor->Redo();
    CheckOrder({first, second});
}

void TrackOrderChecks::CheckInsert() const
{
    const IExecutorRef executor(Executor::Create());
    const Tracks before = AddFiveTracks();
    const ITrackRef created = mCreateTrack();
    // The new track takes index 3, so before[3] and before[4] move up to 4 and 5.
    executor->Execute(mInsert(created, 3));
    CheckOrder({before[0], before[1], before[2], created, before[3], before[4]});
    executor->Undo();
    CheckOrder(before);

    const Tracks appended{before[0], before[1], before[2], before[3], before[4], created};
    // An index equal to the count, here 5, is still valid and appends.
    executor->Execute(mInsert(created, 5));
    CheckOrder(appended);
    executor->Undo();
    CheckOrder(before);
    executor->Redo();
    CheckOrder(appended);

    // Made outside Throws, so only an exception from Execute counts. Six tracks are there, so 11
    // is out of range.
    const IActionRef pastTheEnd = mInsert(mCreateTrack(), 11);
    ULVO_CHECK(Throws<exInvalidTrackIndex>([&] { executor->Execute(pastTheEnd); }));
}

void TrackOrderChecks::CheckRemove() const
{
    const IExecutorRef executor(Executor::Create());
    const Tracks before = AddFiveTracks();
    executor->Execute(mRemove(3));
    CheckOrder({before[0], before[1], before[2], before[4]});
    executor->Execute(mRemove(0));
    CheckOrder({before[1], before[2], before[4]});
    // An index counts in the list as it is by then: 3 took before[3], 0 took before[0], and 2 now
    // takes before[4].
    executor->Execute(mRemove(2));
    CheckOrder({before[1], before[2]});

    for (int edit = 0; edit < 3; ++edit) executor->Undo();
    CheckOrder(before);
    for (int edit = 0; edit < 3; ++edit) executor->Redo();
    CheckOrder({before[1], before[2]});
    ULVO_CHECK(Throws<exInvalidTrackIndex>([&] { executor->Execute(mRemove(5)); }));
}

}
