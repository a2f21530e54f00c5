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
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("trackitem");
        AddTest(*suite, "CreateVideo", [](Ulvo::TestContext&) {
            const IClipTrackItemRef clipTrackItem = CreateItem(kMediaType_Video);
            ULVO_CHECK(ITrackItemRef(clipTrackItem) != NULL);
            ULVO_CHECK(IVideoClipTrackItemRef(clipTrackItem) != NULL);
            ULVO_CHECK(IComponentOwnerRef(clipTrackItem) != NULL);
            CheckIsModelObject(clipTrackItem);
        });
        AddTest(*suite, "CreateAudio", [](Ulvo::TestContext&) {
            const IClipTrackItemRef clipTrackItem = CreateItem(kMediaType_Audio);
            ULVO_CHECK(ITrackItemRef(clipTrackItem) != NULL);
            ULVO_CHECK(IAudioClipTrackItemRef(clipTrackItem) != NULL);
            ULVO_CHECK(IAudioRenderableRef(clipTrackItem) != NULL);
            ULVO_CHECK(IComponentOwnerRef(clipTrackItem) != NULL);
            CheckIsModelObject(clipTrackItem);
        });
        AddTest(*suite, "SetVideoMuted", [](Ulvo::TestContext&) { InternalTest_SetMuted(kMediaType_Video); });
        AddTest(*suite, "SetAudioMuted", [](Ulvo::TestContext&) { InternalTest_SetMuted(kMediaType_Audio); });
        return suite;
    }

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

Ulvo::TestPtr CreateSequenceTrackItemTestSuite() { return SequenceTrackItemTests::CreateSuite(); }

}
