#include "ModelChecks.h"
#include "SelfTests.h"
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackGroup.h>
#include <Core/Executor.h>
#include <TestCode/SequenceTestUtils.h>

namespace CV {

/// How a track group reports its clip tracks.
class SequenceTrackGroupTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("trackgroup");
        AddTest(*suite, "GetVideoTrackCount",
                [](Ulvo::TestContext&) { SequenceTrackGroupTests().InternalTest_GetTrackCount(kMediaType_Video); });
        AddTest(*suite, "GetAudioTrackCount",
                [](Ulvo::TestContext&) { SequenceTrackGroupTests().InternalTest_GetTrackCount(kMediaType_Audio); });
        AddTest(*suite, "GetVideoTrack",
                [](Ulvo::TestContext&) { SequenceTrackGroupTests().InternalTest_GetTrack(kMediaType_Video); });
        AddTest(*suite, "GetAudioTrack",
                [](Ulvo::TestContext&) { SequenceTrackGroupTests().InternalTest_GetTrack(kMediaType_Audio); });
        AddTest(*suite, "GetVideoTrackList",
                [](Ulvo::TestContext&) { SequenceTrackGroupTests().InternalTest_GetTrackList(kMediaType_Video); });
        AddTest(*suite, "GetAudioTrackList",
                [](Ulvo::TestContext&) { SequenceTrackGroupTests().InternalTest_GetTrackList(kMediaType_Audio); });
        return suite;
    }

private:
    void InternalTest_GetTrackCount(const Guid& inMediaType)
    {
        const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(inMediaType);
        ULVO_CHECK(trackGroup->GetClipTrackCount() == 0);
        AddClipTracks(mEditor, inMediaType, 3, trackGroup->GetFrameRate(), ZB::kAudioChannelType_Stereo);
        ULVO_CHECK(trackGroup->GetClipTrackCount() == 3);
        AddClipTracks(mEditor, inMediaType, 2, trackGroup->GetFrameRate(), ZB::kAudioChannelType_Stereo);
        ULVO_CHECK(trackGroup->GetClipTrackCount() == 5);
    }

    void InternalTest_GetTrack(const Guid& inMediaType)
    {
        const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(inMediaType);
        const ClipTrackList tracks = AppendThreeTracks(trackGroup);
        for (UInt32 index = 0; index < tracks.size(); ++index) {
            ULVO_CHECK(trackGroup->GetClipTrack(index) == tracks[index]);
            ULVO_CHECK(ITrackRef(trackGroup->GetClipTrack(index))->GetIndex() == static_cast<SInt32>(index));
        }
        ULVO_CHECK(Throws<exInvalidTrackIndex>([&] { trackGroup->GetClipTrack(3); }));
        ULVO_CHECK(Throws<exInvalidTrackIndex>([&] { trackGroup->GetClipTrack(static_cast<UInt32>(-1)); }));
    }

    void InternalTest_GetTrackList(const Guid& inMediaType)
    {
        const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(inMediaType);
        ULVO_CHECK(trackGroup->GetClipTracks().size() == 0);
        const ClipTrackList tracks = AppendThreeTracks(trackGroup);
        ULVO_CHECK(trackGroup->GetClipTracks() == tracks);
    }

    ClipTrackList AppendThreeTracks(const ITrackGroupRef& inTrackGroup)
    {
        const IExecutorRef executor(Executor::Create());
        ClipTrackList tracks(3);
        for (IClipTrackRef& track : tracks) {
            track = CreateClipTrack(inTrackGroup->GetMediaType(), inTrackGroup->GetFrameRate(),
                                    ZB::kAudioChannelType_Stereo);
            executor->Execute(mEditor->CreateAppendClipTrackAction(ITrackRef(track)));
        }
        return tracks;
    }

    const ISequenceRef mSequence = CreateSequence(qelmediatypes::kFrameRate_VideoNTSC,
                                                  qelmediatypes::kFrameRate_Audio48000, ZB::kAudioChannelType_Stereo);

    const ISequenceEditorRef mEditor{mSequence};
};

Ulvo::TestPtr CreateSequenceTrackGroupTestSuite() { return SequenceTrackGroupTests::CreateSuite(); }

}
