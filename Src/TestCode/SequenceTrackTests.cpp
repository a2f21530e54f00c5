#include "ModelChecks.h"
#include "SelfTests.h"
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/ITrackItem.h>
#include <TestCode/SequenceTestUtils.h>

namespace CV {

/// Clip tracks: their order in a track group, their flags and their lists of items.
class SequenceTrackTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("track");
        AddTest(*suite, "CreateVideoClipTrack", [](Ulvo::TestContext&) {
            const IClipTrackRef track =
                CreateClipTrack(kMediaType_Video, qelmediatypes::kFrameRate_VideoNTSC, ZB::kAudioChannelType_Stereo);
            ULVO_CHECK(IVideoTrackRef(track) != NULL);
            CheckIsModelObject(track);
        });
        AddTest(*suite, "CreateAudioClipTrack", [](Ulvo::TestContext&) {
            const IClipTrackRef track =
                CreateClipTrack(kMediaType_Audio, qelmediatypes::kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo);
            ULVO_CHECK(IAudioTrackRef(track) != NULL);
            ULVO_CHECK(IAudioRenderableRef(track) != NULL);
            ULVO_CHECK(IAudioPanRef(track) != NULL);
            CheckIsModelObject(track);
        });
        AddTest(*suite, "AppendVideoTrack",
                [](Ulvo::TestContext&) { CreateTrackList(kMediaType_Video).CheckAppend(); });
        AddTest(*suite, "AppendAudioTrack",
                [](Ulvo::TestContext&) { CreateTrackList(kMediaType_Audio).CheckAppend(); });
        AddTest(*suite, "InsertVideoTrack",
                [](Ulvo::TestContext&) { CreateTrackList(kMediaType_Video).CheckInsert(); });
        AddTest(*suite, "InsertAudioTrack",
                [](Ulvo::TestContext&) { CreateTrackList(kMediaType_Audio).CheckInsert(); });
        AddTest(*suite, "RemoveVideoTrack",
                [](Ulvo::TestContext&) { CreateTrackList(kMediaType_Video).CheckRemove(); });
        AddTest(*suite, "RemoveAudioTrack",
                [](Ulvo::TestContext&) { CreateTrackList(kMediaType_Audio).CheckRemove(); });
        AddTest(*suite, "SetVideoTrackLocked", [](Ulvo::TestContext&) {
            InternalTest_SetTrackLocked(kMediaType_Video, qelmediatypes::kFrameRate_VideoNTSC);
        });
        AddTest(*suite, "SetAudioTrackLocked", [](Ulvo::TestContext&) {
            InternalTest_SetTrackLocked(kMediaType_Audio, qelmediatypes::kFrameRate_Audio48000);
        });
        AddTest(*suite, "SetVideoTrackMuted", [](Ulvo::TestContext&) {
            InternalTest_SetTrackMuted(kMediaType_Video, qelmediatypes::kFrameRate_VideoNTSC);
        });
        AddTest(*suite, "SetAudioTrackMuted", [](Ulvo::TestContext&) {
            InternalTest_SetTrackMuted(kMediaType_Audio, qelmediatypes::kFrameRate_Audio48000);
        });
        AddTest(*suite, "GetFullVideoTrackItemList",
                [](Ulvo::TestContext&) { InternalTest_GetFullTrackItemList(kMediaType_Video); });
        AddTest(*suite, "GetFullAudioTrackItemList",
                [](Ulvo::TestContext&) { InternalTest_GetFullTrackItemList(kMediaType_Audio); });
        AddTest(*suite, "GetPartialVideoTrackItemList",
                [](Ulvo::TestContext&) { InternalTest_GetPartialTrackItemList(kMediaType_Video); });
        AddTest(*suite, "GetPartialAudioTrackItemList",
                [](Ulvo::TestContext&) { InternalTest_GetPartialTrackItemList(kMediaType_Audio); });
        AddTest(*suite, "GetVideoTrackItem", [](Ulvo::TestContext&) { InternalTest_GetTrackItem(kMediaType_Video); });
        AddTest(*suite, "GetAudioTrackItem", [](Ulvo::TestContext&) { InternalTest_GetTrackItem(kMediaType_Audio); });
        return suite;
    }

private:
    static TrackOrderChecks CreateTrackList(const Guid& inMediaType)
    {
        const ISequenceRef sequence = CreateSequence(
            qelmediatypes::kFrameRate_VideoNTSC, qelmediatypes::kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo);
        const ISequenceEditorRef editor(sequence);
        const ITrackGroupRef trackGroup = sequence->GetTrackGroup(inMediaType);
        ULVO_CHECK(trackGroup->GetEnd() == qelmediatypes::kTime_Zero);
        const FrameRate rate = trackGroup->GetFrameRate();
        constexpr auto kStereo = ZB::kAudioChannelType_Stereo;
        return {
            .mCreateTrack = [=] { return ITrackRef(CreateClipTrack(inMediaType, rate, kStereo)); },
            .mAddTracks = [=](UInt32 inCount) { AddClipTracks(editor, inMediaType, inCount, rate, kStereo); },
            .mGetCount = [=] { return trackGroup->GetClipTrackCount(); },
            .mGetTrack = [=](UInt32 inIndex) { return ITrackRef(trackGroup->GetClipTrack(inIndex)); },
            .mAppend = [=](const ITrackRef& inTrack) { return editor->CreateAppendClipTrackAction(inTrack); },
            .mInsert = [=](const ITrackRef& inTrack,
                           UInt32 inIndex) { return editor->CreateInsertClipTrackAction(inTrack, inIndex); },
            .mRemove = [=](UInt32 inIndex) { return editor->CreateRemoveClipTrackAction(inMediaType, inIndex); },
        };
    }

    static void InternalTest_SetTrackLocked(const Guid& inMediaType, const FrameRate& inFrameRate)
    {
        const ITrackRef track(CreateClipTrack(inMediaType, inFrameRate, ZB::kAudioChannelType_Stereo));
        CheckFlagIsSetUndoably(track->CreateSetLockedAction(true), [&] { return track->IsLocked(); });
    }

    static void InternalTest_SetTrackMuted(const Guid& inMediaType, const FrameRate& inFrameRate)
    {
        const ITrackRef track(CreateClipTrack(inMediaType, inFrameRate, ZB::kAudioChannelType_Stereo));
        CheckFlagIsSetUndoably(track->CreateSetMutedAction(true), [&] { return track->IsMuted(); });
    }

    /// On two trios of one second, item n starts at n seconds. Items 3 and 7 are empty, and the last has no end.
    static void CheckTrioItem(const ITrackItemRef& inItem, int inNumber)
    {
        ULVO_CHECK(inItem->GetStart() == TickTime(inNumber));
        ULVO_CHECK(inItem->GetEnd() == (inNumber == 7 ? kTrackTime_Max : TickTime(inNumber + 1)));
        ULVO_CHECK(inItem->GetType() == (inNumber == 3 || inNumber == 7 ? kTrackItemType_Empty : kTrackItemType_Clip));
    }

    static void CheckTrioItems(const TrackItemList& inItems, int inFirst, std::size_t inCount)
    {
        ULVO_CHECK(inItems.size() == inCount);
        int number = inFirst;
        for (const ITrackItemRef& item : inItems) CheckTrioItem(item, number++);
    }

    static void InternalTest_GetFullTrackItemList(const Guid& inMediaType)
    {
        const ISequenceRef sequence = CreateTrioPatternSequence(1, 2, TickTime(1.0));
        TrackItemList itemList;
        sequence->GetTrackGroup(inMediaType)->GetClipTrack(0)->GetTrackItems(kTrackItemType_Clip, itemList);
        CheckTrioItems(itemList, 0, 8);
    }

    static void InternalTest_GetPartialTrackItemList(const Guid& inMediaType)
    {
        const ISequenceRef sequence = CreateTrioPatternSequence(1, 2, TickTime(1.0));
        const IClipTrackRef track = sequence->GetTrackGroup(inMediaType)->GetClipTrack(0);
        TrackItemList itemList;
        const auto query = [&](double inStart, double inEnd) {
            track->GetTrackItems(kTrackItemType_Clip, TickTime(inStart), TickTime(inEnd), itemList);
        };
        const struct {
            double mStart, mEnd;
            int mFirstItem;
            std::size_t mCount;
        } queries[] = {{0, 2.5, 0, 3},   {0.6, 0.6, 0, 1}, {0, 1, 0, 1},     {1.9, 3, 1, 2},  {2, 3.5, 2, 2},
                       {2.9, 4.1, 2, 3}, {3, 4, 3, 1},     {3.9, 5.5, 3, 3}, {4, 4.5, 4, 1},  {5, 7, 5, 2},
                       {5.5, 7.5, 5, 3}, {7, 10, 7, 1},    {55, 56, 7, 1},   {3.1, 100, 3, 5}};
        for (const auto& [start, end, firstItem, count] : queries) {
            query(start, end);
            CheckTrioItems(itemList, firstItem, count);
        }
        ULVO_CHECK(Throws<exInvalidTimeRange>([&] { query(-10, 10); }));
        ULVO_CHECK(Throws<exInvalidTimeRange>([&] { query(10, -10); }));
    }

    static void InternalTest_GetTrackItem(const Guid& inMediaType)
    {
        const ISequenceRef sequence = CreateTrioPatternSequence(2, 2, TickTime(1.0));
        const auto lookUp = [&](UInt32 inTrackIndex, double inTime) {
            const IClipTrackRef track = sequence->GetTrackGroup(inMediaType)->GetClipTrack(inTrackIndex);
            return track->GetTrackItem(kTrackItemType_Clip, TickTime(inTime));
        };
        const struct {
            UInt32 mTrackIndex;
            double mTime;
            int mItem;
        } lookUps[] = {{0, 0, 0}, {1, 0.7, 0}, {0, 1, 1},   {1, 1.999, 1}, {0, 2.7, 2}, {1, 3, 3},   {0, 3.5, 3},
                       {1, 4, 4}, {0, 5.5, 5}, {1, 6.9, 6}, {0, 7, 7},     {1, 7.1, 7}, {0, 99.5, 7}};
        for (const auto& [trackIndex, time, number] : lookUps) {
            const ITrackItemRef item = lookUp(trackIndex, time);
            CheckTrioItem(item, number);
            ULVO_CHECK(item->GetMediaType() == inMediaType);
            ULVO_CHECK(item->GetTrackIndex() == trackIndex);
        }
        ULVO_CHECK(Throws<exInvalidTime>([&] { lookUp(0, -10); }));
    }
};

Ulvo::TestPtr CreateSequenceTrackTestSuite() { return SequenceTrackTests::CreateSuite(); }

}
