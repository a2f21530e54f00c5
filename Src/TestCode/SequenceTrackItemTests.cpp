#include "ModelChecks.h"
#include "SelfTests.h"
#include <CV/Audio/IAudioRenderable.h>
#include <CV/Audio/ISourceFactory.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/TrackItemFactory.h>
#include <TestCode/SequenceTestUtils.h>

namespace CV {

/// Clip items that are on no track.
class SequenceTrackItemTests : public SequenceTestUtils {
public:
    static Ulvo::TestPtr CreateSuite();

    void Test_CreateVideo(Ulvo::TestContext&)
    {
        const IClipTrackItemRef clipTrackItem = CreateItem(kMediaType_Video);
        ULVO_CHECK(ITrackItemRef(clipTrackItem) != NULL);
        ULVO_CHECK(IVideoClipTrackItemRef(clipTrackItem) != NULL);
        ULVO_CHECK(IComponentOwnerRef(clipTrackItem) != NULL);
        CheckIsModelObject(clipTrackItem);
    }

    void Test_CreateAudio(Ulvo::TestContext&)
    {
        const IClipTrackItemRef clipTrackItem = CreateItem(kMediaType_Audio);
        ULVO_CHECK(ITrackItemRef(clipTrackItem) != NULL);
        ULVO_CHECK(IAudioClipTrackItemRef(clipTrackItem) != NULL);
        ULVO_CHECK(IAudioRenderableRef(clipTrackItem) != NULL);
        ULVO_CHECK(IComponentOwnerRef(clipTrackItem) != NULL);
        CheckIsModelObject(clipTrackItem);
    }

    void Test_SetVideoMuted(Ulvo::TestContext&) { InternalTest_SetMuted(kMediaType_Video); }
    void Test_SetAudioMuted(Ulvo::TestContext&) { InternalTest_SetMuted(kMediaType_Audio); }

private:
    static IClipTrackItemRef CreateItem(const Guid& inMediaType)
    {
        const IChildClipRef childClip = CreateTestChildClip(CreateTestAVMasterClip(TickTime(1.0)), inMediaType);
        ULVO_CHECK(childClip != NULL);
        return TrackItemFactory::CreateClipTrackItem(childClip, qelmediatypes::kFrameRate_Video30, {},
                                                     /*inTrackIndex=*/0);
    }

    static void InternalTest_SetMuted(const Guid& inMediaType)
    {
        const IClipTrackItemRef clipTrackItem = CreateItem(inMediaType);
        CheckFlagIsSetUndoably(clipTrackItem->CreateSetMutedAction(true), [&] { return clipTrackItem->IsMuted(); });
    }
};

Ulvo::TestPtr SequenceTrackItemTests::CreateSuite()
{
    auto suite = std::make_unique<Ulvo::TestSuite>("trackitem");
    suite->AddTest("CreateVideo", &SequenceTrackItemTests::Test_CreateVideo);
    suite->AddTest("CreateAudio", &SequenceTrackItemTests::Test_CreateAudio);
    suite->AddTest("SetVideoMuted", &SequenceTrackItemTests::Test_SetVideoMuted);
    suite->AddTest("SetAudioMuted", &SequenceTrackItemTests::Test_SetAudioMuted);
    return suite;
}

Ulvo::TestPtr CreateSequenceTrackItemTestSuite() { return SequenceTrackItemTests::CreateSuite(); }

}
