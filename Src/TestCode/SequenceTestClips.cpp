// The clips, selections and transitions of SequenceTestUtils.
#include <CV/Audio/ISourceFactory.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackItemSelection.h>
#include <CV/Sequence/ITransition.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <Clip/Clip.h>
#include <Media/Media.h>
#include <TestCode/SequenceTestUtils.h>
#include <UlvoUnitTesting/Test.h>

#include "TestFactory.h"

namespace CV {
namespace {

using qelmediatypes::kFrameRate_Audio48000;
using qelmediatypes::kFrameRate_Video30;

/// As documents number it.
constexpr UInt32 kAlphaType = 5;

// Gives back what it was built with. Clone returns an empty reference and not a copy, so a test
// can't use it to duplicate a transition.
class TestTransition : public ITransition {
public:
    TestTransition(const Guid& inClassID, const UTF16String& inDisplayName)
        : mClassID(inClassID), mDisplayName(inDisplayName)
    {
    }
    Guid GetClassID() const override { return mClassID; }
    UTF16String GetDisplayName() const override { return mDisplayName; }
    ImmutableString GetMatchName() const override { return ImmutableString::CreateStatic("matchname"); }
    ITransitionRef Clone() const override { return {}; }

private:
    // CreateTestTransition passes the media type here, so video and audio transitions report
    // different class IDs.
    Guid mClassID;
    UTF16String mDisplayName;
};

// Adds IVideoTransition, which TestAudioTransition lacks; apart from their interfaces the two
// behave alike.
class TestVideoTransition : public TestTransition, public IVideoTransition {
    ULVO_OBJECT(TestVideoTransition, ITransition, IVideoTransition)
public:
    using TestTransition::TestTransition;
};

class TestAudioTransition : public TestTransition {
    ULVO_OBJECT(TestAudioTransition, ITransition)
public:
    using TestTransition::TestTransition;
};

// Wraps a single media in the list that the factory takes. The check sits here so that the three
// master clip makers below can return the result as it is.
IMasterClipRef CreateMasterClip(const IMediaRef& inMedia)
{
    const IMasterClipRef masterClip =
        MasterClipFactory::CreateMasterClip({inMedia}, qelmediatypes::kTimeDisplay_2997DropTimecode);
    ULVO_CHECK(masterClip != NULL);
    return masterClip;
}

// Turns one master clip into a selection that stays attached to it. CreateMultipleAVClipSelection
// calls the factory itself, because it passes a list of master clips.
ITrackItemSelectionRef CreateSelection(const IMasterClipRef& inMasterClip, const FrameRate& inFrameRate)
{
    const ITrackItemSelectionRef selection =
        TrackItemSelectionFactory::CreateSelection(inMasterClip, inFrameRate, {}, /*inDetachFromMasterClip=*/false,
                                                   TrackItemSelectionMode::kTrackItemSelectionMode_Clip);
    ULVO_CHECK(selection != NULL);
    return selection;
}

}

IMediaStreamRef SequenceTestUtils::CreateTestVideoStream(const FrameRate& inFrameRate, const TickTime& inDuration)
{
    return TestFactory::CreateTestVideoStream(inFrameRate, inDuration, kAlphaType);
}

IMediaStreamRef SequenceTestUtils::CreateTestAudioStream(const FrameRate& inFrameRate, const TickTime& inDuration)
{
    return TestFactory::CreateTestAudioStream(inFrameRate, inDuration);
}

// Starts from the video media and attaches audio of the same duration, so both streams end
// together. The streams are attached through MediaRef, not through the interface that is returned.
IMediaRef SequenceTestUtils::CreateTestAVMedia(const UTF16String& inName, const TickTime& inDuration)
{
    const MediaRef media(CreateTestVideoMedia(inName, inDuration));
    media->AttachAudioStream(CreateTestAudioStream(kFrameRate_Audio48000, inDuration));
    return media;
}

IMediaRef SequenceTestUtils::CreateTestVideoMedia(const UTF16String& inName, const TickTime& inDuration)
{
    const MediaRef media(TestFactory::CreateMediaForPath(inName));
    media->AttachVideoStream(CreateTestVideoStream(kFrameRate_Video30, inDuration));
    return media;
}

IMediaRef SequenceTestUtils::CreateTestAudioMedia(const UTF16String& inName, const TickTime& inDuration)
{
    const MediaRef media(TestFactory::CreateMediaForPath(inName));
    media->AttachAudioStream(CreateTestAudioStream(kFrameRate_Audio48000, inDuration));
    return media;
}

IMasterClipRef SequenceTestUtils::CreateTestAVMasterClip(const TickTime& inDuration)
{
    return CreateMasterClip(CreateTestAVMedia(u"test.avi", inDuration));
}

IMasterClipRef SequenceTestUtils::CreateTestVideoMasterClip(const TickTime& inDuration)
{
    return CreateMasterClip(CreateTestVideoMedia(u"test.avi", inDuration));
}

IMasterClipRef SequenceTestUtils::CreateTestAudioMasterClip(const TickTime& inDuration)
{
    return CreateMasterClip(CreateTestAudioMedia(u"test.wav", inDuration));
}

// Makes a child of the first video or audio clip. Any type other than video takes the audio
// branch.
IChildClipRef SequenceTestUtils::CreateTestChildClip(const IMasterClipRef& inMasterClip, const Guid& inMediaType)
{
    IChildClipRef childClip;
    // Audio needs a frame rate, which is read from the master clip's own clip. If there is no such
    // clip, childClip stays empty and the check below fails the test.
    if (inMediaType == kMediaType_Video) childClip = inMasterClip->CreateVideoChildClip(0);
    else if (const IClipRef clip = inMasterClip->GetClip(inMediaType, 0))
        childClip = inMasterClip->CreateAudioChildClip(0, clip->GetFrameRate());
    ULVO_CHECK(childClip != NULL);
    return childClip;
}

ITrackItemSelectionRef SequenceTestUtils::CreateSingleAVClipSelection(const TickTime& inDuration,
                                                                      const FrameRate& inFrameRate)
{
    return CreateSelection(CreateTestAVMasterClip(inDuration), inFrameRate);
}

// Sets in and out points on the master clip's own clips, then builds the selection from it.
// CreateTrimmedSequence, with items of 1 and handles of 1, asks for media of 3 trimmed from 1 to
// 2.
ITrackItemSelectionRef SequenceTestUtils::CreateTrimmedSingleAVClipSelection(const TickTime& inMediaDuration,
                                                                             const TickTime& inInPoint,
                                                                             const TickTime& inOutPoint,
                                                                             const FrameRate& inFrameRate)
{
    const IMasterClipRef masterClip = CreateTestAVMasterClip(inMediaDuration);
    // Video and audio get the same points; otherwise the linked pair would differ in length.
    for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
        const IClipRef clip = masterClip->GetClip(mediaType, 0);
        ULVO_CHECK(clip != NULL);
        // The setters are called on the implementation class, so the interface reference is
        // converted and the conversion is checked.
        const ClipRef clipImpl(clip);
        ULVO_CHECK(clipImpl != NULL);
        clipImpl->SetInPointInternal(inInPoint);
        clipImpl->SetOutPointInternal(inOutPoint);
    }
    // Comes after the loop, so that the selection is made from clips whose points are already set.
    return CreateSelection(masterClip, inFrameRate);
}

ITrackItemSelectionRef SequenceTestUtils::CreateSingleVideoClipSelection(const TickTime& inDuration,
                                                                         const FrameRate& inFrameRate)
{
    return CreateSelection(CreateTestVideoMasterClip(inDuration), inFrameRate);
}

// Makes a new master clip, with media of its own, for each item rather than repeating one. The
// media all carry the same name, so a test can't tell them apart by it.
ITrackItemSelectionRef SequenceTestUtils::CreateMultipleAVClipSelection(UInt32 inCount, const TickTime& inDuration,
                                                                        const FrameRate& inFrameRate)
{
    std::vector<IMasterClipRef> masterClips;
    for (UInt32 index = 0; index < inCount; ++index) masterClips.push_back(CreateTestAVMasterClip(inDuration));
    const ITrackItemSelectionRef selection = TrackItemSelectionFactory::CreateSelection(
        masterClips, inFrameRate, {}, /*inTakeVideo=*/true, /*inTakeAudio=*/true, {}, /*inDetachFromMasterClip=*/false);
    ULVO_CHECK(selection != NULL);
    return selection;
}

ITransitionRef SequenceTestUtils::CreateTestTransition(const Guid& inMediaType, const UTF16String& inDisplayName)
{
    // With other types ruled out here, whatever is not video below must be audio.
    QELCORE_REQUIRE(inMediaType == kMediaType_Video || inMediaType == kMediaType_Audio);
    // The media type does double duty: it picks the class and becomes the transition's class ID.
    if (inMediaType == kMediaType_Video) return MakeObject<TestVideoTransition>(inMediaType, inDisplayName);
    return MakeObject<TestAudioTransition>(inMediaType, inDisplayName);
}

}
