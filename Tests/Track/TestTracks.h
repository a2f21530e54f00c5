#pragma once
#include "TestSoundness.h"
#include "TestTransition.h"
#include <CV/Sequence/TrackFactory.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <Clip/TestMasterClips.h>
#include <Sequence/Track/VideoTrackGroup.h>
#include <Sequence/Track/VideoTransitionTrackItem.h>
#include <sstream>

/// A video track group that is in use, with one empty track, and a film of 100 seconds to cut. Times are in seconds.
/// A test fails on any report that it does not take.
class TrackTest : public MasterClipTest {
protected:
    static constexpr CV::ParamRect kFrameRect{0, 0, 720, 576};
    static constexpr CV::PixelAspectRatio kRatio{12, 11};

    TrackTest()
    {
        mProject.mRoot->AddChild(mGroup);
        mProject.Execute(mGroup->CreateSetInUseAction(true));
        mTrack = AddTrack();
    }
    void TearDown() override { EXPECT_EQ(mReports.Take(), std::vector<std::string>()); }

    CV::VideoClipTrackRef AddTrack()
    {
        const CV::IClipTrackRef track = CV::TrackFactory::CreateVideoClipTrack(kRate);
        mProject.Execute(mGroup->CreateAppendClipTrackAction(track));
        return CV::VideoClipTrackRef(track);
    }

    /// An item on no track that shows the film from inInPoint on.
    CV::VideoClipTrackItemRef MakeClip(double inStart, double inEnd, double inInPoint = 10) const
    {
        const CV::IChildClipRef childClip = mFilm->CreateVideoChildClip(0);
        const CV::IClipPrivateRef clip(childClip->GetClip());
        clip->SetNativeInPoint(Seconds(inInPoint));
        clip->SetNativeOutPoint(Seconds(inInPoint + inEnd - inStart));
        return CV::VideoClipTrackItem::Create(childClip, Seconds(inStart), Seconds(inEnd), 0);
    }
    CV::VideoClipTrackItemRef AddClip(double inStart, double inEnd, double inInPoint = 10)
    {
        const CV::VideoClipTrackItemRef item = MakeClip(inStart, inEnd, inInPoint);
        mProject.Execute(mTrack->CreateAddItemAction(item));
        return item;
    }

    static CV::VideoTransitionTrackItemRef MakeTransition(double inStart, double inCut, double inEnd)
    {
        const CV::VideoTransitionTrackItemRef item(
            CV::TrackItemFactory::CreateTransitionTrackItem(CV::MakeObject<TestTransition>(), Seconds(1), 0));
        item->SetSpan(Seconds(inStart), Seconds(inEnd));
        item->SetAlignmentInternal(Seconds(inCut - inStart));
        return item;
    }
    /// Ties it to the clips that it reaches on either side of the cut. Without undo.
    CV::VideoTransitionTrackItemRef AddTransition(double inStart, double inCut, double inEnd)
    {
        const CV::VideoTransitionTrackItemRef item = MakeTransition(inStart, inCut, inEnd);
        item->SetHasOutgoingClip(inStart < inCut);
        item->SetHasIncomingClip(inCut < inEnd);
        mTrack->AddItem(item);
        if (inStart < inCut) mTrack->GetClipItems(Seconds(inStart), Seconds(inCut)).back()->SetTailTransition(item);
        if (inCut < inEnd) mTrack->GetClipItems(Seconds(inCut), Seconds(inEnd)).front()->SetHeadTransition(item);
        return item;
    }

    static std::string Text(const CV::TickTime& inStart, const CV::TickTime& inEnd)
    {
        std::ostringstream text;
        if (inStart == CV::kTime_Min) text << "min";
        else text << inStart.ToSeconds();
        if (inEnd == CV::kTime_Max) text << "-max";
        else text << '-' << inEnd.ToSeconds();
        return text.str();
    }
    /// "0-10" is a clip, "T8-12" a transition and "(10-max)" a gap.
    static std::string Text(const CV::ITrackItemRef& inItem)
    {
        const std::string range = Text(inItem->GetStart(), inItem->GetEnd());
        if (inItem->GetType() == CV::kTrackItemType_Empty) return '(' + range + ')';
        return inItem->GetType() == CV::kTrackItemType_Transition ? 'T' + range : range;
    }
    template <class Item> static std::string Text(const std::vector<Item>& inItems)
    {
        std::string text;
        for (const Item& item : inItems) text += (text.empty() ? "" : " ") + Text(item);
        return text;
    }
    static std::string Layout(const CV::ClipTrackRef& inTrack)
    {
        const std::string transitions = Text(inTrack->GetTransitionItems());
        return Text(inTrack->GetClipItems()) + (transitions.empty() ? "" : " " + transitions);
    }
    /// The ranges of the messages of one type that a node has heard since the last call.
    template <class Message> static std::string TakeRanges(TestNode& ioParent)
    {
        std::string text;
        for (const Message& message : ioParent.TakeMessages<Message>())
            text += (text.empty() ? "" : " ") + Text(message.mParam2, message.mParam3);
        return text;
    }
    /// A further parent, which hears what the object sends.
    template <class T> TestNode& Watch(const CV::InterfaceRef<T>& inObject)
    {
        const auto watcher = CV::MakeObject<TestNode>();
        mProject.mRoot->AddChild(watcher);
        watcher->AddChild(inObject);
        return *watcher.Get();
    }
    template <class Call> void ExpectBrokenContract(const Call& inCall)
    {
        EXPECT_THROW(inCall(), qelcore::config::Error);
        EXPECT_EQ(mReports.Take().size(), 1u);
    }

    TestReports mReports;
    const CV::MasterClipRef mFilm = ImportFilm({});
    const CV::VideoTrackGroupRef mGroup =
        CV::VideoTrackGroup::Create(kRate, kFrameRect, kRatio, qelmediatypes::kFieldType_UpperFirst);
    CV::VideoClipTrackRef mTrack;
};
