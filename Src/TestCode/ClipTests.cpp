/*
 * Builds the "clip" test suite, covering master clips, child clips, in and out points, markers,
 * undo and redo, and offline media. CreateClipTests hands out the suite, CreateSuite registers one
 * lambda per test, and the lambdas lean on the private static helpers for their fixtures. Those
 * helpers check what they build before returning it, so several tests do nothing more than call
 * them. Every test makes its own master clip, and a test that edits also makes its own executor,
 * so no undo history passes from one test to the next.
 */
#include "SelfTests.h"
#include "TestFactory.h"
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Clip/IClipLoggingInfo.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <CV/Marker/IMarkers.h>
#include <CV/Media/IMedia.h>
#include <CV/Media/MediaFactory.h>
#include <CV/Project/Settings.h>
#include <Clip/IClipPrivate.h>
#include <Core/Executor.h>
#include <UlvoFoundation/ClassFactory.h>
#include <algorithm>

namespace CV {

// Holds no data and has only static members. Its use is to group the tests with their helpers: the
// lambdas are written inside a member function, so they may call the private functions without
// capturing anything.
class ClipTests {
public:
    // Adds the tests under unique names to one suite. The suite belongs to a local unique_ptr
    // until the return statement converts it to Ulvo::TestPtr, which passes it to the caller.
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("clip");
        // The returned clip is dropped on purpose, because the checks that make up this test are
        // inside the helper.
        AddTest(*suite, "CreateVideoMediaMasterClip", [](Ulvo::TestContext&) { CreateVideoMediaMasterClip(); });
        AddTest(*suite, "CreateAudioMediaMasterClip", [](Ulvo::TestContext&) {
            // The settings object is not passed to the helper. As a local it stays referenced
            // until the lambda ends, so it exists for the whole time the master clip is being made
            // and checked.
            const IProjectSettingsRef projectSettings(Ulvo::CreateClassInstanceRef(kProjectSettingsClassID));
            ULVO_CHECK(projectSettings != NULL);
            CreateAudioMediaMasterClip();
        });
        AddTest(*suite, "CreateAudioVideoMediaMasterClip", [](Ulvo::TestContext&) {
            const IProjectSettingsRef projectSettings(Ulvo::CreateClassInstanceRef(kProjectSettingsClassID));
            ULVO_CHECK(projectSettings != NULL);
            CreateAudioVideoMediaMasterClip();
        });
        AddTest(*suite, "CreateVideoMediaChildClip", [](Ulvo::TestContext&) {
            const IMasterClipRef masterClip = CreateVideoMediaMasterClip();
            // The child clip is a temporary here, and it lives until the end of the full
            // statement, which covers the whole comparison.
            CheckSameMedia(CreateVideoMediaChildClip(masterClip), masterClip);
        });
        AddTest(*suite, "CreateAudioMediaChildClip", [](Ulvo::TestContext&) {
            const IMasterClipRef masterClip = CreateAudioMediaMasterClip();
            CheckSameMedia(CreateAudioMediaChildClip(masterClip), masterClip);
        });
        AddTest(*suite, "CreateAudioVideoMediaChildClip", [](Ulvo::TestContext&) {
            const IMasterClipRef masterClip = CreateAudioVideoMediaMasterClip();
            const IChildClipRef videoChildClip = CreateVideoMediaChildClip(masterClip);
            // The video child is already in use at this point, so the helper's check with
            // kMediaType_Any would hold without the audio child. Its count for kMediaType_Audio is
            // the check that depends on this call.
            const IChildClipRef audioChildClip = CreateAudioMediaChildClip(masterClip);
            CheckSameMedia(videoChildClip, masterClip);
            CheckSameMedia(audioChildClip, masterClip);
            // The two checks above compare each child with the master's clip of its own type. This
            // one compares across types: picture and sound were made from a single media object,
            // so both children must lead back to it.
            ULVO_CHECK(GetMedia(videoChildClip->GetClip()) == GetMedia(audioChildClip->GetClip()));
        });
        AddTest(*suite, "SetVideoInOutPoints", [](Ulvo::TestContext&) {
            const IMasterClipRef masterClip = CreateVideoMediaMasterClip();
            // Index 0 is valid because the helper has checked that there is exactly one video
            // clip.
            const IClipRef clip = masterClip->GetClip(kMediaType_Video, 0);
            ULVO_CHECK(clip != NULL);
            // Both points must start out unset, on the clip and on the master, or the equalities
            // further down would not prove that the actions had set them.
            ULVO_CHECK(!clip->IsInPointSet());
            ULVO_CHECK(!clip->IsOutPointSet());
            ULVO_CHECK(!masterClip->IsInPointSet(kMediaType_Any));
            ULVO_CHECK(!masterClip->IsOutPointSet(kMediaType_Any));

            const TickTime inPoint(10.), outPoint(20.); // beyond the end of the media
            const IExecutorRef executor(Executor::Create());
            // The clip only builds the action; handing it to the executor is what applies it.
            // Changes made this way can be taken back, as UndoAudioInOutPoints shows.
            executor->Execute(clip->CreateSetInPointAction(inPoint));
            executor->Execute(clip->CreateSetOutPointAction(outPoint));
            ULVO_CHECK(clip->GetInPoint() == inPoint);
            ULVO_CHECK(clip->GetOutPoint() == outPoint);
            // The master derives its range from its clips. With a single clip the smallest in
            // point and the largest out point are simply that clip's own, 10 and 20.
            ULVO_CHECK(masterClip->GetMinInPoint(kMediaType_Any) == inPoint);
            ULVO_CHECK(masterClip->GetMaxOutPoint(kMediaType_Any) == outPoint);
        });
        AddTest(*suite, "SetAudioVideoInOutPoints", [](Ulvo::TestContext&) {
            const IMasterClipRef masterClip = CreateAudioVideoMediaMasterClip();
            // Both clips come from one master but carry separate in and out points, so each can be
            // moved without moving the other.
            const IClipRef videoClip = masterClip->GetClip(kMediaType_Video, 0),
                           audioClip = masterClip->GetClip(kMediaType_Audio, 0);
            ULVO_CHECK(videoClip != NULL);
            ULVO_CHECK(audioClip != NULL);
            ULVO_CHECK(!videoClip->IsInPointSet());
            ULVO_CHECK(!videoClip->IsOutPointSet());
            ULVO_CHECK(!audioClip->IsInPointSet());
            ULVO_CHECK(!audioClip->IsOutPointSet());
            ULVO_CHECK(!masterClip->IsInPointSet(kMediaType_Any));
            ULVO_CHECK(!masterClip->IsOutPointSet(kMediaType_Any));

            // The ranges overlap without one containing the other: video runs from 10 to 40 and
            // audio from 20 to 50. The earliest in point therefore belongs to video and the latest
            // out point to audio, and a master that looked at one type alone would fail one of the
            // checks.
            const TickTime videoInPoint(10.), videoOutPoint(40.), audioInPoint(20.), audioOutPoint(50.);
            const IExecutorRef executor(Executor::Create());
            executor->Execute(videoClip->CreateSetInPointAction(videoInPoint));
            executor->Execute(videoClip->CreateSetOutPointAction(videoOutPoint));
            executor->Execute(audioClip->CreateSetInPointAction(audioInPoint));
            executor->Execute(audioClip->CreateSetOutPointAction(audioOutPoint));
            ULVO_CHECK(videoClip->GetInPoint() == videoInPoint);
            ULVO_CHECK(videoClip->GetOutPoint() == videoOutPoint);
            ULVO_CHECK(audioClip->GetInPoint() == audioInPoint);
            ULVO_CHECK(audioClip->GetOutPoint() == audioOutPoint);
            // With kMediaType_Any the master spans both types: min(10, 20) gives 10 and max(40,
            // 50) gives 50.
            ULVO_CHECK(masterClip->GetMinInPoint(kMediaType_Any) == std::min(videoInPoint, audioInPoint));
            ULVO_CHECK(masterClip->GetMaxOutPoint(kMediaType_Any) == std::max(videoOutPoint, audioOutPoint));
            // Moving the audio out point from 50 back to 30 puts it before the video's 40, so the
            // maximum has to drop from 50 to 40. A stored maximum that could only grow would still
            // answer 50.
            executor->Execute(audioClip->CreateSetOutPointAction(TickTime(30.)));
            ULVO_CHECK(masterClip->GetMaxOutPoint(kMediaType_Any) == videoOutPoint);
        });
        AddTest(*suite, "UndoAudioInOutPoints", [](Ulvo::TestContext&) {
            const IMasterClipRef masterClip = CreateAudioMediaMasterClip();
            const IClipRef clip = masterClip->GetClip(kMediaType_Audio, 0);
            ULVO_CHECK(clip != NULL);
            ULVO_CHECK(!clip->IsInPointSet());
            ULVO_CHECK(!clip->IsOutPointSet());
            ULVO_CHECK(!masterClip->IsInPointSet(kMediaType_Any));
            ULVO_CHECK(!masterClip->IsOutPointSet(kMediaType_Any));

            const TickTime inPoint(10.), outPoint(20.);
            const IExecutorRef executor(Executor::Create());
            // Two separate Execute calls give two undo steps, in point first and out point second.
            // The rest of the test depends on that order.
            executor->Execute(clip->CreateSetInPointAction(inPoint));
            executor->Execute(clip->CreateSetOutPointAction(outPoint));
            ULVO_CHECK(clip->GetInPoint() == inPoint);
            ULVO_CHECK(clip->GetOutPoint() == outPoint);
            ULVO_CHECK(masterClip->GetMinInPoint(kMediaType_Any) == inPoint);
            ULVO_CHECK(masterClip->GetMaxOutPoint(kMediaType_Any) == outPoint);

            // The latest action goes first, so only the out point is taken back. It returns to
            // being unset, not to some default time, and the master must report the same.
            executor->Undo();
            ULVO_CHECK(clip->GetInPoint() == inPoint);
            ULVO_CHECK(!clip->IsOutPointSet());
            ULVO_CHECK(masterClip->GetMinInPoint(kMediaType_Any) == inPoint);
            ULVO_CHECK(!masterClip->IsOutPointSet(kMediaType_Any));

            // The second undo removes the in point too, which brings back the state checked at the
            // start of the test.
            executor->Undo();
            ULVO_CHECK(!clip->IsInPointSet());
            ULVO_CHECK(!clip->IsOutPointSet());
            ULVO_CHECK(!masterClip->IsInPointSet(kMediaType_Any));
            ULVO_CHECK(!masterClip->IsOutPointSet(kMediaType_Any));

            // Redo replays in the original order, the reverse of undo, so the in point comes back
            // while the out point is still unset.
            executor->Redo();
            ULVO_CHECK(clip->GetInPoint() == inPoint);
            ULVO_CHECK(!clip->IsOutPointSet());
            ULVO_CHECK(masterClip->GetMinInPoint(kMediaType_Any) == inPoint);
            ULVO_CHECK(!masterClip->IsOutPointSet(kMediaType_Any));

            // After the second redo clip and master must match the state before the first undo,
            // with 10 and 20 in place.
            executor->Redo();
            ULVO_CHECK(clip->GetInPoint() == inPoint);
            ULVO_CHECK(clip->GetOutPoint() == outPoint);
            ULVO_CHECK(masterClip->GetMinInPoint(kMediaType_Any) == inPoint);
            ULVO_CHECK(masterClip->GetMaxOutPoint(kMediaType_Any) == outPoint);
        });
        AddTest(*suite, "SetMarkers", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IMasterClipRef masterClip = CreateVideoMediaMasterClip();
            const IClipRef clip = masterClip->GetClip(kMediaType_Video, 0);
            ULVO_CHECK(clip != NULL);
            // Gathers all the marker additions so that a single Execute call applies them
            // together.
            const ICompoundActionRef compoundAction(Ulvo::CreateClassInstanceRef(kCompoundActionClassID));
            ULVO_CHECK(compoundAction != NULL);
            // Markers are reached through another interface of the clip, so the clip reference is
            // converted to IMarkerOwnerRef first.
            const IMarkersRef clipMarkers = IMarkerOwnerRef(clip)->GetMarkers();
            ULVO_CHECK(clipMarkers != NULL);

            // Fourteen markers with rising times and uneven gaps. CreateMarker makes each one
            // second long, so those from 30 to 38 follow one another without a break.
            const std::pair<UTF16String, double> markers[] = {
                {u"0", 20.}, {u"1", 22.}, {u"2", 24.}, {u"3", 27.},  {u"4", 28.},  {u"5", 30.}, {u"6", 31.},
                {u"7", 32.}, {u"8", 33.}, {u"9", 34.}, {u"10", 35.}, {u"11", 36.}, {u"A", 37.}, {u"B", 38.}};
            for (const auto& [name, seconds] : markers)
                compoundAction->AddAction(clipMarkers->CreateAddMarkerAction(CreateMarker(name, seconds)));
            // The markers exist on the clip only once this has run; until then the loop has merely
            // filled the compound action.
            executor->Execute(IActionRef(compoundAction));

            // Each marker is looked up by its full name and must give back its own time. The names
            // "1", "10" and "11" share a beginning, so matching on a prefix would mix up 22, 35
            // and 36.
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("0"))->GetTime() == qelmediatypes::TickTime(20.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("1"))->GetTime() == qelmediatypes::TickTime(22.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("2"))->GetTime() == qelmediatypes::TickTime(24.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("3"))->GetTime() == qelmediatypes::TickTime(27.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("4"))->GetTime() == qelmediatypes::TickTime(28.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("5"))->GetTime() == qelmediatypes::TickTime(30.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("6"))->GetTime() == qelmediatypes::TickTime(31.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("7"))->GetTime() == qelmediatypes::TickTime(32.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("8"))->GetTime() == qelmediatypes::TickTime(33.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("9"))->GetTime() == qelmediatypes::TickTime(34.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("10"))->GetTime() == qelmediatypes::TickTime(35.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("11"))->GetTime() == qelmediatypes::TickTime(36.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("A"))->GetTime() == qelmediatypes::TickTime(37.));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("B"))->GetTime() == qelmediatypes::TickTime(38.));
            // A time between two markers finds the later one: 36.5 lies between 36 and 37, so the
            // answer is 37.
            ULVO_CHECK(clipMarkers->GetNextMarker(qelmediatypes::TickTime(36.5))->GetTime() ==
                       qelmediatypes::TickTime(37.));
            // The search is strict. Asking from 37, where "A" itself stands, skips "A" and gives
            // "B" at 38.
            ULVO_CHECK(clipMarkers->GetNextMarker(qelmediatypes::TickTime(37.))->GetTime() ==
                       qelmediatypes::TickTime(38.));
            // Only start times count. "A" lasts from 37 to 38 and so covers 37.5, yet the answer
            // is still the marker that starts next.
            ULVO_CHECK(clipMarkers->GetNextMarker(qelmediatypes::TickTime(37.5))->GetTime() ==
                       qelmediatypes::TickTime(38.));
        });
        AddTest(*suite, "UndoMarkers", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IMasterClipRef masterClip = CreateAudioMediaMasterClip();
            const IClipRef clip = masterClip->GetClip(kMediaType_Audio, 0);
            ULVO_CHECK(clip != NULL);
            const IMarkersRef clipMarkers = IMarkerOwnerRef(clip)->GetMarkers();
            ULVO_CHECK(clipMarkers != NULL);
            // GetMarker can be asked by name or by time, and both forms give null when nothing
            // matches. Both must be null now so that the later finds are due to the actions.
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("3")) == NULL);
            ULVO_CHECK(clipMarkers->GetMarker(qelmediatypes::TickTime(50.)) == NULL);

            // Executed one by one, unlike the compound action in SetMarkers, so that each marker
            // can be undone separately.
            executor->Execute(clipMarkers->CreateAddMarkerAction(CreateMarker(u"3", 25.)));
            executor->Execute(clipMarkers->CreateAddMarkerAction(CreateMarker(u"A", 50.)));
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("3"))->GetTime() == qelmediatypes::TickTime(25.));
            ULVO_CHECK(clipMarkers->GetMarker(qelmediatypes::TickTime(50.))->GetTime() == qelmediatypes::TickTime(50.));

            // Takes back "A" at 50 and leaves "3" at 25 as the only marker.
            executor->Undo();
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("3"))->GetTime() == qelmediatypes::TickTime(25.));
            ULVO_CHECK(clipMarkers->GetPreviousMarker(qelmediatypes::TickTime(50.))->GetTime() ==
                       qelmediatypes::TickTime(25.));
            // The backward search is strict as well: from 25 it passes over the marker standing at
            // 25, and with nothing earlier the result is null.
            ULVO_CHECK(clipMarkers->GetPreviousMarker(qelmediatypes::TickTime(25.)) == NULL);

            // Removes the last marker, so the lookups by name and by time must both give null
            // again.
            executor->Undo();
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("3")) == NULL);
            ULVO_CHECK(clipMarkers->GetMarker(qelmediatypes::TickTime(50.)) == NULL);

            // Brings back "3" first, since it was added first; "A" needs the second redo further
            // down.
            executor->Redo();
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("3"))->GetTime() == qelmediatypes::TickTime(25.));
            ULVO_CHECK(clipMarkers->GetPreviousMarker(qelmediatypes::TickTime(50.))->GetTime() ==
                       qelmediatypes::TickTime(25.));

            executor->Redo();
            ULVO_CHECK(clipMarkers->GetMarker(Ulvo_STR("3"))->GetTime() == qelmediatypes::TickTime(25.));
            ULVO_CHECK(clipMarkers->GetMarker(qelmediatypes::TickTime(50.))->GetTime() == qelmediatypes::TickTime(50.));
        });
        // Builds a clip from a description alone: the streams are filled in by hand below, and
        // TestFactory is not involved.
        AddTest(*suite, "OfflineClip", [](Ulvo::TestContext&) {
            const IClipLoggingInfoRef clipLoggingInfo(Ulvo::CreateClassInstanceRef(kClipLoggingInfoClassID));
            ULVO_CHECK(clipLoggingInfo != NULL);
            clipLoggingInfo->SetClipName(u"OfflineClip.avi");

            VideoStreamInfo videoInfo;
            videoInfo.mFrameRate = qelmediatypes::kFrameRate_VideoNTSC;
            // The audio stream further down gets the same five seconds, so picture and sound are
            // equally long.
            videoInfo.mDuration = TickTime(5.);
            videoInfo.mFrameRect = {0, 0, 720, 480};
            AudioStreamInfo audioInfo;
            audioInfo.mFrameRate = qelmediatypes::kFrameRate_Audio48000;
            audioInfo.mDuration = TickTime(5.);
            audioInfo.mChannelType = ZB::kAudioChannelType_Stereo;
            audioInfo.mSampleType = 3;
            MediaFactory::OfflineMediaInfo offlineMediaInfo;
            // The start belongs to the media as a whole, whereas durations and rates are set on
            // each stream.
            offlineMediaInfo.mStart = TickTime(1.5);
            offlineMediaInfo.mVideoStreams.push_back(videoInfo);
            offlineMediaInfo.mAudioStreams.push_back(audioInfo);
            IMediaRef offlineMedia;
            // The return value reports success, and the media itself arrives through the last
            // argument. The two are checked separately before the media is used.
            const Result result =
                MediaFactory::CreateOfflineMedia(offlineMediaInfo, kMediaOffline_UserRequest, offlineMedia);
            ULVO_CHECK(Ulvo::ResultSucceeded(result));
            ULVO_CHECK(offlineMedia != NULL);

            // Offline clips go through their own factory function, which also takes the logging
            // information holding the clip name set above.
            const IMasterClipRef masterClip = MasterClipFactory::CreateOfflineClip(
                {offlineMedia}, qelmediatypes::kTimeDisplay_2997DropTimecode, clipLoggingInfo);
            ULVO_CHECK(masterClip != NULL);
        });
        return suite;
    }

private:
    // Follows clip to content to media. The conversion to IMediaContentRef must succeed, so this
    // is meant for clips whose content is media.
    static IMediaRef GetMedia(const IClipRef& inClip)
    {
        const IMediaContentRef content(inClip->GetContent());
        ULVO_CHECK(content != NULL);
        return content->GetMedia();
    }

    // The child's own media type selects the master clip to compare with: a video child is held
    // against video clip 0, an audio child against audio clip 0. Index 0 is right because the
    // child clip helpers create their children from index 0.
    static void CheckSameMedia(const IChildClipRef& inChildClip, const IMasterClipRef& inMasterClip)
    {
        const IClipRef clip = inChildClip->GetClip();
        ULVO_CHECK(GetMedia(clip) == GetMedia(inMasterClip->GetClip(clip->GetMediaType(), 0)));
    }

    // Only the name and the time vary between tests. The duration is fixed at one second, which
    // the GetNextMarker checks in SetMarkers make use of. The literal text goes to the parameter
    // after inComment, which itself is left empty.
    static IMarkerRef CreateMarker(const UTF16String& inName, double inSeconds)
    {
        return MarkerFactory::CreateMarker(inName, TickTime(inSeconds), /*inDuration=*/TickTime(1.), /*inSpeed=*/1.0,
                                           /*inTimeOffset=*/TickTime(1.), /*inComment=*/{}, u"Comment");
    }

    // Uses the same file as CreateAudioVideoMedia. The two flags decide which streams are wanted,
    // and here sound is left out.
    static IMediaRef CreateVideoMedia()
    {
        const IMediaRef media =
            TestFactory::CreateTestMedia(u"fashion.avi", /*inWithVideo=*/true, /*inWithAudio=*/false);
        ULVO_CHECK(media != NULL);
        return media;
    }

    static IMediaRef CreateAudioMedia()
    {
        const IMediaRef media = TestFactory::CreateTestMedia(u"test.wav", /*inWithVideo=*/false, /*inWithAudio=*/true);
        ULVO_CHECK(media != NULL);
        return media;
    }

    static IMediaRef CreateAudioVideoMedia()
    {
        const IMediaRef media =
            TestFactory::CreateTestMedia(u"fashion.avi", /*inWithVideo=*/true, /*inWithAudio=*/true);
        ULVO_CHECK(media != NULL);
        return media;
    }

    // Callers may rely on what is checked here: exactly one video clip at index 0, no audio clip,
    // and no child clip in use.
    static IMasterClipRef CreateVideoMediaMasterClip()
    {
        const IMasterClipRef masterClip =
            MasterClipFactory::CreateMasterClip({CreateVideoMedia()}, qelmediatypes::kTimeDisplay_2997DropTimecode);
        ULVO_CHECK(masterClip != NULL);
        // ContainsMedia and GetClipCount have to agree for each type, so a missing type must
        // report false and a count of 0.
        ULVO_CHECK(masterClip->ContainsMedia(kMediaType_Video) == true);
        ULVO_CHECK(masterClip->ContainsMedia(kMediaType_Audio) == false);
        ULVO_CHECK(masterClip->GetClipCount(kMediaType_Video) == 1);
        ULVO_CHECK(masterClip->GetClipCount(kMediaType_Audio) == 0);
        ULVO_CHECK(masterClip->GetClip(kMediaType_Video, 0) != NULL);
        // No child clip has been made from this master yet, so the in-use state must be empty. The
        // child clip helpers later check that it no longer is.
        ULVO_CHECK(masterClip->HasChildClipsInUse(kMediaType_Any) == false);
        ULVO_CHECK(masterClip->CountChildClipsInUse(kMediaType_Video) == 0);
        ULVO_CHECK(masterClip->CountChildClipsInUse(kMediaType_Audio) == 0);
        return masterClip;
    }

    // The mirror image of CreateVideoMediaMasterClip: one audio clip at index 0 and no video clip.
    static IMasterClipRef CreateAudioMediaMasterClip()
    {
        const IMasterClipRef masterClip =
            MasterClipFactory::CreateMasterClip({CreateAudioMedia()}, qelmediatypes::kTimeDisplay_2997DropTimecode);
        ULVO_CHECK(masterClip != NULL);
        ULVO_CHECK(masterClip->ContainsMedia(kMediaType_Video) == false);
        ULVO_CHECK(masterClip->ContainsMedia(kMediaType_Audio) == true);
        ULVO_CHECK(masterClip->GetClipCount(kMediaType_Video) == 0);
        ULVO_CHECK(masterClip->GetClipCount(kMediaType_Audio) == 1);
        ULVO_CHECK(masterClip->GetClip(kMediaType_Audio, 0) != NULL);
        ULVO_CHECK(masterClip->HasChildClipsInUse(kMediaType_Any) == false);
        ULVO_CHECK(masterClip->CountChildClipsInUse(kMediaType_Video) == 0);
        ULVO_CHECK(masterClip->CountChildClipsInUse(kMediaType_Audio) == 0);
        return masterClip;
    }

    static IMasterClipRef CreateAudioVideoMediaMasterClip()
    {
        const IMasterClipRef masterClip = MasterClipFactory::CreateMasterClip(
            {CreateAudioVideoMedia()}, qelmediatypes::kTimeDisplay_2997DropTimecode);
        ULVO_CHECK(masterClip != NULL);
        ULVO_CHECK(masterClip->ContainsMedia(kMediaType_Video) == true);
        ULVO_CHECK(masterClip->ContainsMedia(kMediaType_Audio) == true);
        // A single media object with picture and sound yields two clips, one per type, each at
        // index 0 of its type.
        ULVO_CHECK(masterClip->GetClipCount(kMediaType_Video) == 1);
        ULVO_CHECK(masterClip->GetClipCount(kMediaType_Audio) == 1);
        ULVO_CHECK(masterClip->GetClip(kMediaType_Video, 0) != NULL);
        ULVO_CHECK(masterClip->GetClip(kMediaType_Audio, 0) != NULL);
        ULVO_CHECK(masterClip->HasChildClipsInUse(kMediaType_Any) == false);
        ULVO_CHECK(masterClip->CountChildClipsInUse(kMediaType_Video) == 0);
        ULVO_CHECK(masterClip->CountChildClipsInUse(kMediaType_Audio) == 0);
        return masterClip;
    }

    static IChildClipRef CreateVideoMediaChildClip(const IMasterClipRef& inMasterClip) // in use
    {
        const IChildClipRef childClip = inMasterClip->CreateVideoChildClip(0);
        ULVO_CHECK(childClip != NULL);
        ULVO_CHECK(childClip->GetClip() != NULL);
        const IClipPrivateRef privateClip(childClip->GetClip());
        ULVO_CHECK(privateClip != NULL);
        // This has to come before the two checks that follow, as they ask the master for child
        // clips in use. The setter is reached through IClipPrivate, and the flag is not reset
        // here, so the child is returned still in use.
        privateClip->SetInUse(true);
        ULVO_CHECK(inMasterClip->HasChildClipsInUse(kMediaType_Any) == true);
        // Compared with 0 and not with 1, so the helper also works on a master that already has
        // other video children in use.
        ULVO_CHECK(inMasterClip->CountChildClipsInUse(kMediaType_Video) != 0);
        return childClip;
    }

    // Needs a master with an audio clip at index 0, because that clip is used straight away
    // without a null check. CreateAudioMediaMasterClip and CreateAudioVideoMediaMasterClip both
    // guarantee it.
    static IChildClipRef CreateAudioMediaChildClip(const IMasterClipRef& inMasterClip)
    {
        // Creating an audio child requires a frame rate, which the video version does not. Passing
        // the master clip's own rate keeps the two the same.
        const FrameRate frameRate = inMasterClip->GetClip(kMediaType_Audio, 0)->GetFrameRate();
        const IChildClipRef childClip = inMasterClip->CreateAudioChildClip(0, frameRate);
        ULVO_CHECK(childClip != NULL);
        ULVO_CHECK(childClip->GetClip() != NULL);
        const IClipPrivateRef privateClip(childClip->GetClip());
        ULVO_CHECK(privateClip != NULL);
        privateClip->SetInUse(true);
        ULVO_CHECK(inMasterClip->HasChildClipsInUse(kMediaType_Any) == true);
        ULVO_CHECK(inMasterClip->CountChildClipsInUse(kMediaType_Audio) != 0);
        return childClip;
    }
};

// ClipTests is defined in this source file, so code elsewhere gets the suite through this
// function.
Ulvo::TestPtr CreateClipTests() { return ClipTests::CreateSuite(); }

}
