/*
 * Checks what a stereo mix track can be queried as, then appends, inserts and removes submix
 * tracks in the audio track group of a sequence. The order checks themselves sit in
 * TrackOrderChecks: CreateTrackList fills it with functions that call the group, and a test runs
 * one check on the result. The append, insert and remove tests each build their own fixture
 * object, and with it a new sequence, so none sees the tracks another has added.
 */
#include "ModelChecks.h"
#include "SelfTests.h"
#include <CV/Audio/IAudioPanProcessor.h>
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/IAudioTrack.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Core/INode.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/TrackFactory.h>
#include <TestCode/SequenceTestUtils.h>

namespace CV {

/// Mix tracks, and their order among the submix tracks of a sequence.
class SequenceAudioTrackTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("audiotrack");
        AddTest(*suite, "CreateAudioMixTrack", [](Ulvo::TestContext&) {
            const ITrackRef track = CreateMixTrack();
            // Converting a reference asks the object for that interface and gives NULL where it
            // has none, so this line demands that a mix track is not a clip track.
            ULVO_CHECK(IClipTrackRef(track) == NULL);
            ULVO_CHECK(IAudioTrackRef(track) != NULL);
            ULVO_CHECK(IAudioRenderableRef(track) != NULL);
            ULVO_CHECK(IAudioPanRef(track) != NULL);
            ULVO_CHECK(IComponentOwnerRef(track) != NULL);
            ULVO_CHECK(INotificationRef(track) != NULL);
            CheckIsModelObject(track);
        });
        // The temporary fixture lives to the end of the full expression, so its sequence reference
        // is held until CheckAppend has returned.
        AddTest(*suite, "AppendSubMixTrack",
                [](Ulvo::TestContext&) { SequenceAudioTrackTests().CreateTrackList().CheckAppend(); });
        AddTest(*suite, "InsertSubMixTrack",
                [](Ulvo::TestContext&) { SequenceAudioTrackTests().CreateTrackList().CheckInsert(); });
        AddTest(*suite, "RemoveSubMixTrack",
                [](Ulvo::TestContext&) { SequenceAudioTrackTests().CreateTrackList().CheckRemove(); });
        return suite;
    }

private:
    static ITrackRef CreateMixTrack()
    {
        return ITrackRef(
            TrackFactory::CreateAudioMixTrack(ZB::kAudioChannelType_Stereo, qelmediatypes::kFrameRate_Audio48000, {}));
    }

    TrackOrderChecks CreateTrackList() const
    {
        const IAudioTrackGroupRef group(mSequence->GetTrackGroup(kMediaType_Audio));
        // The tracks added in bulk take the rate of the audio group itself, not a second constant
        // that would have to be kept in step with mSequence.
        const FrameRate rate = ITrackGroupRef(group)->GetFrameRate();
        // The lambdas capture by value, so their copies of the group reference and the rate stay
        // valid after this method has returned.
        return {
            .mCreateTrack = CreateMixTrack,
            .mAddTracks = [=](UInt32 inCount) { AddSubMixTracks(group, inCount, rate, ZB::kAudioChannelType_Stereo); },
            .mGetCount = [=] { return group->GetSubMixTrackCount(); },
            .mGetTrack = [=](UInt32 inIndex) { return ITrackRef(group->GetSubMixTrack(inIndex)); },
            .mAppend =
                [=](const ITrackRef& inTrack) { return group->CreateAppendSubMixTrackAction(IAudioTrackRef(inTrack)); },
            .mInsert =
                [=](const ITrackRef& inTrack, UInt32 inIndex) {
                    // The checks deal in plain track references, while the group's actions take
                    // audio tracks, hence the conversion on the way in.
                    return group->CreateInsertSubMixTrackAction(IAudioTrackRef(inTrack), inIndex);
                },
            .mRemove = [=](UInt32 inIndex) { return group->CreateRemoveSubMixTrackAction(inIndex); },
        };
    }

    const ISequenceRef mSequence = CreateSequence(qelmediatypes::kFrameRate_VideoNTSC,
                                                  qelmediatypes::kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo);
};

Ulvo::TestPtr CreateSequenceAudioTrackTestSuite() { return SequenceAudioTrackTests::CreateSuite(); }

}
