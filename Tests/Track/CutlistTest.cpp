/*
 * Checks that a renderable cutlist which is patched after an edit ends up equal to one built from
 * nothing, for single tracks and for a group. The installed test factory logs the ranges it
 * updates, and its hooks let a test fail, throw or edit in the middle of a request. Fixed
 * scenarios come first, then random edits with undo and redo, and last the same edits while two
 * other threads read the model.
 */
#include "TestCutlistFactory.h"
#include "TestTracks.h"
#include <Core/CompoundAction.h>
#include <atomic>
#include <random>
#include <thread>

namespace CV {
namespace {

class CutlistTest : public TrackTest {
protected:
    template <class T> static ZB::IRenderableCutlistRef GetCutlist(const InterfaceRef<T>& inProvider)
    {
        ZB::IRenderableCutlistRef cutlist;
        inProvider->GetRenderableCutlist(cutlist, true);
        return cutlist;
    }
    template <class T> bool IsUpToDate(const InterfaceRef<T>& inProvider) const
    {
        // Equality goes by ID, so a patched list and a whole new one match without being the same
        // object.
        return GetCutlist(inProvider)->GetID() == mFactory->MakeWhole(inProvider)->GetID();
    }
    std::string TakeUpdates() const
    {
        std::string text;
        // The exchange empties the log, so a call returns what was recorded since the previous
        // call.
        for (const auto& [start, end] : std::exchange(mFactory->mUpdates, {}))
            text += (text.empty() ? "" : " ") + Text(start, end);
        return text;
    }

    /// One edit, undo or redo on whole seconds.
    void EditAtRandom()
    {
        const auto pick = [&](std::size_t inCount) { return static_cast<int>(mRandom() % inCount); };
        const ClipTrackRef track = mGroup->GetClipTrackList()[pick(mGroup->GetClipTrackCount())];
        const int start = pick(40), end = start + 1 + pick(5);
        const ClipTrackItemList clips = track->GetClipItems();
        const IExecutorRef executor = mProject.GetExecutor();
        // An empty track gets an overwrite and so fills up again. Otherwise 0 to 11 is drawn: 0 to
        // 2 overwrite, while 10, 11 and a 5 whose target second is occupied end up at redo or
        // undo.
        const int kind = clips.empty() ? 0 : pick(12);
        const ClipTrackItemRef clip = clips.empty() ? MakeClip(0, 1) : clips[pick(clips.size())];
        if (kind <= 2) {
            const TrackItemRef item = MakeClip(start, end, pick(50));
            item->SetTrackIndex(track->GetIndex());
            executor->Execute(track->CreateOverwriteItemAction(item));
        } else if (kind == 3) {
            executor->Execute(track->CreateLiftAction(Seconds(start), Seconds(end)));
        } else if (kind == 4) {
            executor->Execute(track->CreateInsertAction(Seconds(start), Seconds(end)));
        } else if (kind == 5 && track->IsEmptyRange(kTrackItemType_Clip, Seconds(start), Seconds(start + 1))) {
            // Both ends travel in one compound action, so the history has no step in which the
            // start has moved but the end has not.
            executor->Execute(CompoundAction::Create(
                {clip->CreateSetStartAction(Seconds(start)), clip->CreateSetEndAction(Seconds(start + 1))}));
        } else if (kind == 6) {
            executor->Execute(clip->GetClip()->CreateSetInPointAction(Seconds(pick(10))));
        } else if (kind == 7) {
            executor->Execute(clip->CreateSetMutedAction(!clip->IsMuted()));
        } else if (kind == 8) {
            executor->Execute(track->CreateSetMutedAction(pick(4) == 0));
        } else if (kind == 9) {
            executor->Execute(track->CreateRemoveItemAction(clip));
        } else if (executor->CanRedo()) {
            executor->Redo();
        } else {
            executor->Undo(std::min<UInt32>(executor->GetUndoableActionCount(), 1 + pick(3)));
        }
    }

    const TestCutlistFactory::Installed mFactory;
    // The fixed seed repeats the same series of draws, so the edit number of a failure can be
    // found again.
    std::mt19937 mRandom{7};
};

TEST_F(CutlistTest, AContentIsReadUnderTheModelLock)
{
    const ZB::IRenderableCutlistProviderRef content(AddClip(2, 5)->GetClip()->GetContent());
    ZB::IRenderableCutlistRef cutlist;
    EXPECT_EQ(content->GetRenderableCutlist(cutlist, true), kResult_Success);
}

TEST_F(CutlistTest, OnlyWhatHasChangedIsMadeAnew)
{
    const ClipTrackItemRef item = AddClip(2, 5);
    const auto check = [&](const auto& inProvider) {
        const ZB::IRenderableCutlistRef first = GetCutlist(inProvider);
        // The first request builds everything. The second must hand back the very same object
        // without asking the factory, so the log stays empty.
        EXPECT_EQ(TakeUpdates(), "min-max");
        EXPECT_EQ(GetCutlist(inProvider), first);
        EXPECT_EQ(TakeUpdates(), "");
        mProject.Execute(item->CreateSetMutedAction(!item->IsMuted()));
        EXPECT_TRUE(IsUpToDate(inProvider));
        // Muting touches the range of the clip, 2 to 5, and no more. The comparison list made
        // inside IsUpToDate leaves no entry in the log.
        EXPECT_EQ(TakeUpdates(), "2-5");
        mGroup->SetFieldType(qelmediatypes::kFieldType_Progressive);
        GetCutlist(inProvider);
        EXPECT_EQ(TakeUpdates(), "min-max");
    };
    check(mGroup);
    check(mTrack);
}

TEST_F(CutlistTest, ATrackOutsideAGroupKeepsItsOwnListUpToDate)
{
    const VideoClipTrackRef track(TrackFactory::CreateVideoClipTrack(kRate));
    const TrackItemRef item = MakeClip(2, 5);
    GetCutlist(track);
    track->AddItem(item);
    EXPECT_TRUE(IsUpToDate(track));
    track->MoveItems({item}, Seconds(10));
    EXPECT_TRUE(IsUpToDate(track));
    track->RemoveItem(item);
    EXPECT_TRUE(IsUpToDate(track));
}

TEST_F(CutlistTest, AfterAFailureTheNextListIsWhole)
{
    AddClip(2, 5);
    GetCutlist(mGroup);
    // This edit is still pending when the factory fails. If the failed request marked it as done,
    // the next list would lack the clip at 10.
    AddClip(10, 12);
    ZB::IRenderableCutlistRef cutlist;
    mFactory->mResult = Ulvo::kResult_Failure;
    EXPECT_EQ(mGroup->GetRenderableCutlistWithPreviewFiles(cutlist, true), Ulvo::kResult_Failure);
    EXPECT_FALSE(cutlist);
    mFactory->mResult = kResult_Success;
    EXPECT_TRUE(IsUpToDate(mGroup));

    AddClip(20, 22);
    // An exception must reach the caller and, like a failure code, must not leave the unfinished
    // update counted as done.
    mFactory->mAfterUpdate = [] { throw std::bad_alloc(); };
    EXPECT_THROW(GetCutlist(mGroup), std::bad_alloc);
    EXPECT_TRUE(IsUpToDate(mGroup));

    ZB::SetCutlistFactory({});
    EXPECT_EQ(mTrack->GetRenderableCutlist(cutlist, true), ZB::kResult_NoCutlistFactory);
}

TEST_F(CutlistTest, WhatChangesWhileAListIsMadeIsNotForgotten)
{
    // The hook adds a clip while the request is running, so the list being returned may lack it.
    // The change must stay pending for the next request, which IsUpToDate makes.
    mFactory->mAfterUpdate = [&] { AddClip(2, 5); };
    GetCutlist(mGroup);
    EXPECT_TRUE(IsUpToDate(mGroup));
    mFactory->mAfterUpdate = [&] { AddClip(10, 12); };
    GetCutlist(mTrack);
    EXPECT_TRUE(IsUpToDate(mTrack));
    EXPECT_EQ(mReports.Take().size(), 2u); // the factory has edited while it held the model
}

TEST_F(CutlistTest, AListThatWasKeptUpToDateEqualsANewOne)
{
    const VideoClipTrackRef upper = AddTrack();
    // With the history cleared, the undo steps of EditAtRandom cannot reach back before the loop.
    mProject.GetExecutor()->Clear();
    for (int edit = 0; edit < 400; ++edit) {
        EditAtRandom();
        ASSERT_TRUE(IsSound(mGroup)) << edit;
        ASSERT_TRUE(IsUpToDate(mGroup)) << edit;
        ASSERT_TRUE(IsUpToDate(mTrack)) << edit;
        ASSERT_TRUE(IsUpToDate(upper)) << edit;
    }
}

TEST_F(CutlistTest, RenderersMayAskWhileTheMainThreadEdits)
{
    AddTrack();
    mProject.GetExecutor()->Clear();
    std::atomic<int> rounds{0};
    {
        const std::jthread player([&](const std::stop_token& inStop) {
            for (; !inStop.stop_requested(); ++rounds) {
                GetCutlist(mTrack);
                mGroup->PushSegmentStatus({{Seconds(rounds % 40), Seconds(41), kSegmentStatus_Playable}});
                std::this_thread::yield();
            }
        });
        const std::jthread drawer([&](const std::stop_token& inStop) {
            for (TrackItemList items; !inStop.stop_requested(); std::this_thread::yield()) {
                mTrack->GetTrackItems(kTrackItemType_Clip, items);
                std::vector<IMediaRef> previews;
                mGroup->GetInUsePreviewMedia(previews);
            }
        });
        // Goes on past 200 edits until the player has finished 20 rounds, so the threads do
        // overlap even if they start late.
        for (int edit = 0; edit < 200 || rounds < 20; ++edit) EditAtRandom();
        const MasterClipRef otherFilm = ImportFilm({});
        // The switches run while both threads are still reading. The threads are stopped and
        // joined at the closing brace, so the checks below run alone.
        for (const ClipTrackItemRef& clip : mTrack->GetClipItems())
            clip->SwitchMasterClip(otherFilm, Seconds(1), {}, false, {});
    }
    EXPECT_TRUE(IsUpToDate(mGroup));
    EXPECT_TRUE(IsUpToDate(mTrack));
}

}
}
