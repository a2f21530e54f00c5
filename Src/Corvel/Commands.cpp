/*
 * Defines console commands that try out timecode conversion and sixteen-channel sequences, and
 * registers them. Two command templates take their frame rate and display as a template argument,
 * so one body serves drop-frame, non-drop-frame and PAL. RegisterAll gives the registry a name, a
 * help text and a function that makes the command; the work happens in Execute, which reads its
 * argument text and writes to the stream it is given.
 */
#include "Commands.h"
#include <CV/Audio/IAudioTrack.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/SequenceFactory.h>
#include <CV/Sequence/TrackFactory.h>
#include <UlvoFoundation/Time.h>
#include <Utils/StringTokenizer.h>
#include <algorithm>
#include <qelcore/Console.h>

namespace CV::Commands {
namespace {

using qelcore::UTF16OutputStream;
using qelcore::console::Command;

// Instances are template arguments by reference, so they have to be constants with static storage,
// as the three below are.
struct TimecodeFormat {
    FrameRate mFrameRate;
    qelmediatypes::TimeDisplay mDisplay;
};
// Shares its frame rate with the next format and differs just in how frames are named. Frame 1800
// is frame 2 of minute one in drop-frame timecode, which skips two numbers there, and frame 0 of
// minute one in non-drop-frame timecode.
constexpr TimecodeFormat kDropFrame{qelmediatypes::kFrameRate_VideoNTSC, qelmediatypes::kTimeDisplay_2997DropTimecode};
constexpr TimecodeFormat kNonDropFrame{qelmediatypes::kFrameRate_VideoNTSC,
                                       qelmediatypes::kTimeDisplay_2997NonDropTimecode};
constexpr TimecodeFormat kPAL{qelmediatypes::kFrameRate_VideoPAL, qelmediatypes::kTimeDisplay_25Timecode};

/// Writes the timecode of each frame of "from[,to]".
template <const TimecodeFormat& kFormat> struct ListTimecodes : Command {
    // More than an hour. A console can't be interrupted, and "0,-1" asks for four thousand million lines.
    static constexpr SInt64 kMostFrames = 120'000;

    using Command::Command;
    void Execute(const UTF16String& inArguments, UTF16OutputStream& ioOutput) override
    {
        if (inArguments.empty()) {
            ioOutput << u"Please enter a frame or range of frames." << std::endl;
            return;
        }
        // The numbers are read as unsigned but kept in 64 signed bits, so that the sums and the
        // loop below can't wrap around near the upper end of 32 bits.
        StringTokenizer pieces(inArguments, u",");
        const SInt64 from = StringToUnsignedInt(pieces.NextToken());
        // An end before the start is raised to the start, so at least one line is written: "10,5"
        // lists frame 10 alone.
        const SInt64 to = std::max<SInt64>(from, StringToUnsignedInt(pieces.NextToken()));
        // Both ends count, hence the minus one: "0,200000" stops at frame 119999, after 120000
        // lines, and the message below follows because the last frame listed lies before the one
        // asked for.
        const SInt64 last = std::min(to, from + kMostFrames - 1);
        for (SInt64 frame = from; frame <= last; ++frame) {
            const Ulvo::Timecode timecode(TickTime(frame, kFormat.mFrameRate), kFormat.mFrameRate, kFormat.mDisplay);
            ioOutput << frame << u":  " << timecode.GetString() << std::endl;
        }
        if (last < to) ioOutput << u"Only the first " << kMostFrames << u" frames are listed." << std::endl;
    }
};
using DropFrameTimeCode = ListTimecodes<kDropFrame>;
using NonDropFrameTimeCode = ListTimecodes<kNonDropFrame>;
using FrameTimeCodePAL = ListTimecodes<kPAL>;

/// Writes the number of the frame that a timecode names.
template <const TimecodeFormat& kFormat> struct CountFrames : Command {
    using Command::Command;
    void Execute(const UTF16String& inArguments, UTF16OutputStream& ioOutput) override
    {
        // Goes from text to time and from time to a frame number with the same rate; different
        // rates would give the number of another frame. In PAL, two seconds and no frames give 2 *
        // 25 = 50.
        const TickTime time = Ulvo::Timecode::StringToTime(inArguments, kFormat.mFrameRate, kFormat.mDisplay);
        ioOutput << inArguments << u": " << time.ToFrame32(kFormat.mFrameRate) << std::endl;
    }
};
using DropFrameTimeCodeFrames = CountFrames<kDropFrame>;
using NonDropFrameTimeCodeFrames = CountFrames<kNonDropFrame>;
using PALTimeCodeFrames = CountFrames<kPAL>;

/// Routes a clip track and a submix track of each smaller channel type to a master of sixteen channels, in a sequence
/// that it drops again.
struct Create16ChannelSequence : Command {
    using Command::Command;
    void Execute(const UTF16String&, UTF16OutputStream&) override
    {
        constexpr SInt32 kChannelCount = 16;
        constexpr ParamRect kFrameRect{0, 0, 720, 480};
        constexpr FrameRate kAudioRate = qelmediatypes::kFrameRate_Audio48000;
        constexpr ZB::AudioChannelType kTrackTypes[] = {ZB::kAudioChannelType_Mono, ZB::kAudioChannelType_Stereo,
                                                        ZB::kAudioChannelType_51};
        // This reference is local, so the sequence is let go when Execute returns. The tracks
        // below use the same audio rate as the sequence.
        const ISequenceRef sequence = SequenceFactory::CreateSequence(
            u"16 channel sequence", qelmediatypes::kFrameRate_VideoNTSC, kFrameRect,
            qelmediatypes::kPixelAspectRatio_DVNTSC, qelmediatypes::kFieldType_LowerFirst, kAudioRate,
            ZB::kAudioChannelType_16Channel, kChannelCount, {}, {}, /*inIsOwnRoot=*/false);
        // Actions only describe a change, and nothing is appended until one is executed. The
        // sequence is its own executor here, and no undo is kept for something that is about to be
        // dropped.
        const auto run = [&](const IActionRef& inAction) {
            IExecutorRef(sequence)->ExecuteWithoutUndo(inAction, /*inNotify=*/false, /*inQuiet=*/false);
        };
        for (const ZB::AudioChannelType type : kTrackTypes) {
            const ITrackRef track(TrackFactory::CreateAudioClipTrack(type, kAudioRate, {}));
            run(ISequenceEditorRef(sequence)->CreateAppendClipTrackAction(track));
        }
        // Submix tracks are appended through the audio track group, while the clip tracks above go
        // through the sequence editor.
        const IAudioTrackGroupRef trackGroup(sequence->GetTrackGroup(kMediaType_Audio));
        for (const ZB::AudioChannelType type : kTrackTypes)
            run(trackGroup->CreateAppendSubMixTrackAction(TrackFactory::CreateAudioMixTrack(type, kAudioRate, {})));
    }
};

template <class C> std::unique_ptr<Command> Create(const UTF16String& inName, const UTF16String& inHelp)
{
    // Works for each command because they all inherit the constructor of Command, which takes the
    // name and the help text.
    return std::make_unique<C>(inName, inHelp);
}

/// The help text is the name, a blank and inUsage.
template <class C> void Register(const UTF16String& inName, const UTF16String& inUsage)
{
    // Hands over the address of Create<C> rather than a command, so the registry can make one
    // without knowing its type.
    qelcore::console::CommandRegistry::RegisterCommand(inName, inName + u' ' + inUsage, &Create<C>);
}

}

// A new command needs a line here besides its type. The usage text begins with the arguments, or
// with the dash if there are none, as Register puts the name and a blank before it.
void RegisterAll()
{
    Register<DropFrameTimeCode>(u"CV.DropFrameTimeCode",
                                u"from[,to] - Generate drop frame timecode for frames # from - to.");
    Register<NonDropFrameTimeCode>(u"CV.NonDropFrameTimeCode",
                                   u"from[,to] - Generate non-drop frame timecode for frames # from - to.");
    Register<FrameTimeCodePAL>(u"CV.FrameTimeCodePAL", u"from[,to] - Generate PAL timecode for frames # from - to.");
    Register<DropFrameTimeCodeFrames>(u"CV.DropFrameTimeCodeFrames",
                                      u"xx:xx:xx:xx - Display number of frames for timecode ");
    Register<NonDropFrameTimeCodeFrames>(u"CV.NonDropFrameTimeCodeFrames",
                                         u"xx:xx:xx:xx - Display number of frames for timecode ");
    Register<PALTimeCodeFrames>(u"CV.PALTimeCodeFrames", u"xx:xx:xx:xx - Display number of frames for PAL timecode ");
    Register<Create16ChannelSequence>(u"CV.Create16ChannelSequence", u"- Creates a sequence with a 16 channel output.");
}

}
