/*
 * Checks that the undoable actions on a media object, such as those for its start, offline state,
 * opaque data, info and duration, take effect and can be taken back exactly. ExecuteAndUndo does
 * the main work: it compares the saved text, and the identity of info, streams and source, around
 * undo and redo. Other tests count the messages sent, change the file between an action and its
 * undo, and try actions that have to be refused.
 */
#include <CV/Core/IProgress.h>
#include <Core/Serializer.h>
#include <Media/AudioStream.h>
#include <Media/TestMedia.h>
#include <Media/VideoStream.h>
#include <gtest/gtest.h>
#include <qelcore/TestReports.h>

using namespace CV;

namespace {

class MediaActions : public testing::Test {
protected:
    MediaActions()
    {
        mInfo->mFilePath = u"/film.mov";
        mInfo->mTitle = u"Film";
        mInfo->mStart = TickTime(5);
        mMedia = mProject.AddMedia(mInfo);
    }
    std::string Save()
    {
        std::string text;
        Serializer::SaveObject(IMediaRef(mMedia), ImmutableString::CreateStatic("Media"), {}, 1, text);
        return text;
    }
    // Two rounds, because a redo may leave something behind that only the second undo would
    // reveal. inCheck runs three times, and the action ends undone, so the next one starts from
    // the same state.
    template <class Check> void ExecuteAndUndo(const IActionRef& inAction, const Check& inCheck) // and again
    {
        const std::string before = Save();
        // The saved text cannot tell an object from an equal new one, so these references are kept
        // to compare identity.
        const IMediaInfoRef mediaInfo = mMedia->GetMediaInfo();
        const IMediaStreamRef video = mMedia->GetStream(kMediaType_Video), audio = mMedia->GetStream(kMediaType_Audio);
        const ZB::ISourceRef source = video ? video->GetSource() : ZB::ISourceRef();
        mProject.Execute(inAction);
        inCheck();
        const std::string after = Save();
        for (int round = 0; round < 2; ++round) {
            mProject.Undo();
            EXPECT_EQ(Save(), before);
            EXPECT_EQ(mMedia->GetMediaInfo(), mediaInfo);
            EXPECT_EQ(mMedia->GetStream(kMediaType_Video), video);
            EXPECT_EQ(mMedia->GetStream(kMediaType_Audio), audio);
            EXPECT_TRUE(!video || video->GetSource() == source);
            mProject.Redo();
            EXPECT_EQ(Save(), after);
            inCheck();
        }
        mProject.Undo();
    }
    TestMediaProject mProject;
    const TestMediaInfo::Ref mInfo = TestMediaInfo::CreateFilm(250);
    MediaRef mMedia;
};

}

TEST_F(MediaActions, PutBackExactlyWhatWasThere)
{
    mMedia->SetStart(TickTime(77)); // by the user, so that the importer says something else
    ExecuteAndUndo(mMedia->CreateSetMediaStartAction(TickTime(10)),
                   [&] { EXPECT_EQ(mMedia->GetStart(), TickTime(10)); });
    ExecuteAndUndo(mMedia->CreateSetOfflineAction(kMediaOffline_UserRequest), [&] {
        EXPECT_TRUE(mMedia->IsOffline());
        EXPECT_EQ(mMedia->GetOfflineReason(), kMediaOffline_UserRequest);
        EXPECT_FALSE(mMedia->GetStream(kMediaType_Video)->GetSource());
    });
    ExecuteAndUndo(mMedia->CreateSetMediaOpaqueDataAction(BinaryData("new", 3)),
                   [&] { EXPECT_EQ(mMedia->GetMediaOpaqueData(), BinaryData("new", 3)); });
    const auto other = TestMediaInfo::CreateFilm(50);
    other->mFilePath = u"/other.mov";
    ExecuteAndUndo(mMedia->CreateSetMediaInfoAction(other, FrameRate()), [&] {
        EXPECT_EQ(mMedia->GetFilePath(), u"/other.mov");
        EXPECT_EQ(mMedia->GetDuration(), TickTime(2));
    });

    // Offline, then a file that brings sound along: later steps count on the stream that it made.
    mMedia = Media::Create();
    mProject.mRoot->AddChild(mMedia);
    mMedia->AttachVideoStream(IMediaStreamRef(VideoStream::Create()));
    mMedia->SetOffline(kMediaOffline_FileNotFound);
    IMediaStreamRef audio;
    ExecuteAndUndo(mMedia->CreateSetMediaInfoAction(mInfo, FrameRate()), [&] {
        EXPECT_FALSE(mMedia->IsOffline());
        // Remembers the stream of the first execution; each redo has to bring back that very
        // object and not make a new one.
        if (!audio) audio = mMedia->GetStream(kMediaType_Audio);
        EXPECT_EQ(mMedia->GetStream(kMediaType_Audio), audio);
    });
    EXPECT_EQ(mMedia->GetOfflineReason(), kMediaOffline_FileNotFound);
}

TEST_F(MediaActions, SayWhatChanged)
{
    struct Counts {
        std::size_t mChanged, mOnline, mOffline;
        bool operator==(const Counts&) const = default;
    };
    const auto count = [&] {
        return Counts{mProject.Count<MediaChangedMessage>(), mProject.Count<MediaOnlineMessage>(),
                      mProject.Count<MediaOfflineMessage>()};
    };
    // Drops the messages of the set-up; each count covers just what came since the one before.
    count();
    mProject.Execute(mMedia->CreateSetMediaStartAction(TickTime(1)));
    // The parentheses keep the macro from splitting its arguments at the commas within the braces.
    EXPECT_EQ(count(), (Counts{1, 0, 0}));
    mProject.Undo();
    EXPECT_EQ(count(), (Counts{1, 0, 0}));
    mProject.Execute(mMedia->CreateSetOfflineAction(kMediaOffline_UserRequest));
    // Going offline sends just its own message, while coming back online sends a change besides.
    EXPECT_EQ(count(), (Counts{0, 0, 1}));
    mProject.Undo();
    EXPECT_EQ(count(), (Counts{1, 1, 0}));
    mProject.Execute(mMedia->CreateSetMediaInfoAction(TestMediaInfo::CreateFilm(5), FrameRate()));
    EXPECT_EQ(count(), (Counts{1, 1, 0}));
    mProject.Execute(mMedia->CreateSetMediaOpaqueDataAction(BinaryData("new", 3)));
    EXPECT_EQ(count(), (Counts{1, 0, 0}));
    mProject.Execute(mMedia->GetStream(kMediaType_Video)->CreateOverrideFrameRateAction(true, FrameRate(50)));
    EXPECT_EQ(count(), (Counts{1, 0, 0}));
}

TEST_F(MediaActions, UndoFindsOutWhatHappenedToTheFileMeanwhile)
{
    mProject.Execute(mMedia->CreateSetOfflineAction(kMediaOffline_UserRequest));
    mInfo->mVideo[0]->mDuration = TickTime(20);
    mInfo->mModificationState = BinaryData("edited", 6);
    // The undo does not put back the 10 seconds it knew, but takes what the info says now.
    mProject.Undo();
    EXPECT_EQ(mMedia->GetDuration(), TickTime(20));

    mMedia->MarkMediaInfoStale(); // a look-up that was still to come, comes again
    // Going offline must not lose that a look-up is pending: the undo has to give Pending again.
    mProject.Execute(mMedia->CreateSetOfflineAction(kMediaOffline_UserRequest));
    EXPECT_EQ(mMedia->GetMediaInfoStatus(false), kMediaInfo_Offline);
    mProject.Undo();
    EXPECT_EQ(mMedia->GetMediaInfoStatus(false), kMediaInfo_Pending);
}

TEST_F(MediaActions, RefusedOnesChangeNothing)
{
    TestReports reports;
    const std::string before = Save();
    // A reason of 0 and a missing info are refused. A duration can't be set while the media is
    // online, and that already throws when the action is made.
    EXPECT_THROW(mProject.Execute(mMedia->CreateSetOfflineAction(0)), std::exception);
    EXPECT_THROW(mProject.Execute(mMedia->CreateSetMediaInfoAction({}, FrameRate())), std::exception);
    EXPECT_THROW(mMedia->CreateSetDurationAction(TickTime(1)), std::exception);
    EXPECT_EQ(Save(), before);
    EXPECT_EQ(mMedia->GetMediaInfo(), mInfo);
    // Called directly and so no step of the history: the undo below takes back the duration alone,
    // and the media, still offline, tells the film's 10 seconds.
    mMedia->SetOffline(1);
    EXPECT_THROW(mMedia->CreateSetDurationAction(kTime_Zero), std::exception);
    mProject.Execute(mMedia->CreateSetDurationAction(TickTime(3)));
    EXPECT_EQ(mMedia->GetDuration(), TickTime(3));
    mProject.Undo();
    EXPECT_EQ(mMedia->GetDuration(), TickTime(10));
}
