#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/EditOptions.h>
#include <Zephyrbase/AudioChannels.h>

namespace CV {
/// What the self-tests of sequences start from, and the checks that a sequence is still as it was made. A fixture is
/// built as a host would build it, but on executors of its own: no test finds these edits in its history. Unless the
/// caller chooses, video has 30 frames a second and audio is stereo at 48 kHz. Whatever goes wrong fails the test.
class SequenceTestUtils {
public:
    /// With a video and an audio track group, and no tracks.
    static ISequenceRef CreateSequence(const FrameRate& inVideoFrameRate, const FrameRate& inAudioFrameRate,
                                       ZB::AudioChannelType inChannelType);
    static IClipTrackRef CreateClipTrack(const Guid& inMediaType, const FrameRate& inFrameRate,
                                         ZB::AudioChannelType inChannelType);
    static void AddClipTracks(const ISequenceEditorRef& inEditor, const Guid& inMediaType, UInt32 inCount,
                              const FrameRate& inFrameRate, ZB::AudioChannelType inChannelType);
    static void AddSubMixTracks(const IAudioTrackGroupRef& inTrackGroup, UInt32 inCount, const FrameRate& inFrameRate,
                                ZB::AudioChannelType inChannelType);

    /// With inTrackCount video tracks and as many audio tracks.
    static ISequenceRef CreateEmptySequence(UInt32 inTrackCount, const FrameRate& inVideoFrameRate,
                                            const FrameRate& inAudioFrameRate, ZB::AudioChannelType inChannelType);
    static void CheckEmptySequence(const ISequenceRef& inSequence, UInt32 inTrackCount);
    /// There is no persistent group. Links are not counted.
    static void CheckEmptySequenceGroups(const ISequenceRef& inSequence);

    /// Every track has clips end to end from zero, each video clip linked with the audio clip in the same place.
    static ISequenceRef CreateFilledSequence(UInt32 inTrackCount, SInt32 inTrackItemCount,
                                             const TickTime& inItemDuration);
    static void CheckFilledSequence(const ISequenceRef& inSequence, UInt32 inTrackCount, SInt32 inTrackItemCount,
                                    const TickTime& inItemDuration);
    /// Checks the links, of a sequence with one track of each kind only.
    static void CheckFilledSequenceGroups(const ISequenceRef& inSequence, UInt32 inTrackCount, SInt32 inTrackItemCount,
                                          const TickTime& inItemDuration);

    /// A filled sequence whose clips have inHandleDuration of media left before and after them.
    static ISequenceRef CreateTrimmedSequence(UInt32 inTrackCount, SInt32 inTrackItemCount,
                                              const TickTime& inItemDuration, const TickTime& inHandleDuration);
    static void CheckTrimmedSequence(const ISequenceRef& inSequence, UInt32 inTrackCount, SInt32 inTrackItemCount,
                                     const TickTime& inItemDuration, const TickTime& inHandleDuration);

    /// A trio is three linked clips end to end, and a gap as long as one of them.
    static ISequenceRef CreateTrioPatternSequence(UInt32 inTrackCount, SInt32 inTrioCount,
                                                  const TickTime& inItemDuration);
    static void CheckTrioPatternSequence(const ISequenceRef& inSequence, UInt32 inTrackCount, SInt32 inTrioCount,
                                         const TickTime& inItemDuration);

    /// Trios with a transition at both ends and over both cuts. It must be shorter than half a clip.
    static ISequenceRef CreateTransitionPatternSequence(UInt32 inTrackCount, SInt32 inTrioCount,
                                                        const TickTime& inItemDuration,
                                                        const TickTime& inTransitionDuration);
    /// Reads the items of the video tracks only.
    static void CheckTransitionPatternSequence(const ISequenceRef& inSequence, UInt32 inTrackCount, SInt32 inTrioCount,
                                               const TickTime& inItemDuration, const TickTime& inTransitionDuration);

    static IUndoStackRef CreateUndoStack();
    /// Appends flags for the first ten audio tracks and the first ten video tracks.
    static void CreateAllTrackFlags(TrackFlagList& ioTracks);

    /// Streams, media and master clips of files that do not exist.
    static IMediaStreamRef CreateTestVideoStream(const FrameRate& inFrameRate, const TickTime& inDuration);
    static IMediaStreamRef CreateTestAudioStream(const FrameRate& inFrameRate, const TickTime& inDuration);
    static IMediaRef CreateTestAVMedia(const UTF16String& inName, const TickTime& inDuration);
    static IMediaRef CreateTestVideoMedia(const UTF16String& inName, const TickTime& inDuration);
    static IMediaRef CreateTestAudioMedia(const UTF16String& inName, const TickTime& inDuration);
    static IMasterClipRef CreateTestAVMasterClip(const TickTime& inDuration);
    static IMasterClipRef CreateTestVideoMasterClip(const TickTime& inDuration);
    static IMasterClipRef CreateTestAudioMasterClip(const TickTime& inDuration);
    static IChildClipRef CreateTestChildClip(const IMasterClipRef& inMasterClip, const Guid& inMediaType);

    /// Selections of new items from time zero. The video and the audio of one master clip are linked.
    static ITrackItemSelectionRef CreateSingleAVClipSelection(const TickTime& inDuration, const FrameRate& inFrameRate);
    static ITrackItemSelectionRef CreateTrimmedSingleAVClipSelection(const TickTime& inMediaDuration,
                                                                     const TickTime& inInPoint,
                                                                     const TickTime& inOutPoint,
                                                                     const FrameRate& inFrameRate);
    static ITrackItemSelectionRef CreateSingleVideoClipSelection(const TickTime& inDuration,
                                                                 const FrameRate& inFrameRate);
    static ITrackItemSelectionRef CreateMultipleAVClipSelection(UInt32 inCount, const TickTime& inDuration,
                                                                const FrameRate& inFrameRate);

    /// An effect that does nothing, in place of a host's.
    static ITransitionRef CreateTestTransition(const Guid& inMediaType, const UTF16String& inDisplayName);
};
}
