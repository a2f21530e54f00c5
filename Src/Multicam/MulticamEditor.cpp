/*
 * Shows one sequence as a multicam picture with sound. Picture switches live in a map from time to
 * camera, filled both from the clips and from SelectVideoTrack, and are turned into a cut list
 * only when a renderer asks. That list is kept until validation, a new switch or a change of
 * recording clears it. A recording saves the switches, drops those ahead of it and brings later
 * ones back when it stops. Sound takes another way: a camera is tried on the clips' contents, and
 * the trials last until PrepareForCameraEdits ends them.
 */
#include "MulticamEditor.h"
#include <CV/Audio/AudioHashAccumulator.h>
#include <CV/Audio/IAudioTrackGroup.h>
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/IClip.h>
#include <CV/Core/IAction.h>
#include <CV/Core/Results.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequenceEditor.h>
#include <CV/Sequence/ITrack.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/SequenceFactory.h>
#include <CV/Sequence/TrackFactory.h>
#include <UlvoFoundation/CriticalSection.h>
#include <algorithm>
#include <cstdint>
#include <optional>

namespace CV {

static constexpr SInt32 kCheckArgument = 0; // ValidateSegments does not read it

namespace {
struct MulticamClip {
    TickTime mStart, mEnd;
    SequenceContentRef mContent;
};
}

// Gives the multicam clips from inFrom to the end of the track; gaps and ordinary clips are left
// out.
static std::vector<MulticamClip> GetMulticamClips(const IClipTrackRef& inTrack, const TickTime& inFrom)
{
    TrackItemList items;
    inTrack->GetTrackItems(kTrackItemType_Clip, inFrom, kTime_Max, items);
    std::vector<MulticamClip> clips;
    for (const ITrackItemRef& item : items) {
        const IClipTrackItemRef clipItem(item);
        if (!clipItem) continue; // a gap
        const SequenceContentRef content(clipItem->GetChildClip()->GetClip()->GetContent());
        if (content && content->IsMulticam()) clips.push_back({item->GetStart(), item->GetEnd(), content});
    }
    return clips;
}

// Stands in when no audio track is chosen. The one empty clip track gives GetAudioTrack something
// to find, so the sound methods need no special case.
static ISequenceRef CreateSilentSequence(const ISequenceRef& inFormat, const ISourceFactoryRef& inSourceFactory)
{
    const ISequenceRef sequence =
        SequenceFactory::CreateSequence(u"Multicam Preview", inFormat, {}, /*inIsOwnRoot=*/false);
    const IAudioTrackGroupRef trackGroup(sequence->GetTrackGroup(kMediaType_Audio));
    const ITrackRef track(
        TrackFactory::CreateAudioClipTrack(trackGroup->GetChannels(), sequence->GetAudioFrameRate(), inSourceFactory));
    const IActionRef append = ISequenceEditorRef(sequence)->CreateAppendClipTrackAction(track);
    // The sequence is private to the editor, so adding its track leaves nothing to undo.
    IExecutorRef(sequence)->ExecuteWithoutUndo(append, /*inNotify=*/true, /*inQuiet=*/false);
    return sequence;
}

IMulticamEditorRef MulticamEditorFactory::CreateMulticamEditor(const ISequenceRef& inSequence, const IFilterFactoryRef&,
                                                               const ISourceFactoryRef& inSourceFactory,
                                                               UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex,
                                                               bool inDoubleWidth)
{
    QELCORE_REQUIRE(inSequence != NULL);
    const auto editor =
        MakeObject<MulticamEditor>(inSequence, inSourceFactory, inVideoTrackIndex, inAudioTrackIndex, inDoubleWidth);
    // GetMulticamRanges only copies the map and does not validate, so the ranges must be there
    // before the editor is handed out.
    editor->CheckSegments(kCheckArgument);
    return editor;
}

// Without an audio track the index becomes 0, which is the track of the silent sequence.
MulticamEditor::MulticamEditor(const ISequenceRef& inSequence, const ISourceFactoryRef& inSourceFactory,
                               UInt32 inVideoTrackIndex, UInt32 inAudioTrackIndex, bool inDoubleWidth)
    : mSequence(inSequence),
      mPreviewSequence(inAudioTrackIndex == kMulticam_NoAudioTrack ? CreateSilentSequence(inSequence, inSourceFactory)
                                                                   : inSequence),
      mVideoTrackIndex(inVideoTrackIndex),
      mAudioTrackIndex(inAudioTrackIndex == kMulticam_NoAudioTrack ? 0 : inAudioTrackIndex),
      mDoubleWidth(inDoubleWidth)
{
    GetAudioTrack(); // throws if there is none
}

// Ends trials that are still running, or the clips' contents would keep them after the editor is
// gone.
MulticamEditor::~MulticamEditor() { PrepareForCameraEdits(); }

// The callers still test the result, and answer with a default rectangle or ratio if it is null.
IVideoSegmentsRef MulticamEditor::GetVideoSource() const
{
    const IVideoSegmentsRef videoSource(mSequence->GetTrackGroup(kMediaType_Video));
    QELCORE_ASSERT(videoSource != NULL, "The sequence of a multicam editor has no video.");
    return videoSource;
}

FrameRate MulticamEditor::GetFrameRate() const
{
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(kMediaType_Video);
    QELCORE_ASSERT(trackGroup != NULL, "The sequence of a multicam editor has no video.");
    return trackGroup ? trackGroup->GetFrameRate() : FrameRate();
}

TickTime MulticamEditor::GetEnd() const { return mSequence->GetEnd(); }

ParamRect MulticamEditor::GetFrameRect() const
{
    const IVideoSegmentsRef videoSource = GetVideoSource();
    ParamRect rect = videoSource ? videoSource->GetFrameRect() : ParamRect();
    if (!mDoubleWidth) return rect;
    // The left edge stays and the width doubles: 100 to 740 becomes 100 to 1380. The sum is done
    // in 64 bits since it may not fit in 32, and is then clamped.
    const SInt64 right = 2 * SInt64(rect.right) - rect.left; // a document may give any frame
    rect.right = static_cast<SInt32>(std::clamp<SInt64>(right, INT32_MIN, INT32_MAX));
    return rect;
}

PixelAspectRatio MulticamEditor::GetPixelAspectRatio() const
{
    const IVideoSegmentsRef videoSource = GetVideoSource();
    return videoSource ? videoSource->GetPixelAspectRatio() : PixelAspectRatio();
}

void MulticamEditor::GetMulticamRanges(std::map<TickTime, bool>& outRanges) const
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    outRanges = mMulticamRanges;
}

// Rebuilds the ranges from the whole track, whatever span is asked for. The switches are not
// cleared, because those made by SelectVideoTrack are kept in the same map.
void MulticamEditor::ValidateSegments(TickTime&, TickTime&, SInt32)
{
    mMulticamCutlistCache.Clear();
    mMulticamRanges.clear();
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(kMediaType_Video);
    if (!trackGroup) return;

    std::optional<SInt32> lastCamera;
    for (const MulticamClip& clip : GetMulticamClips(trackGroup->GetClipTrack(mVideoTrackIndex), kTime_Zero)) {
        // Each range is true at its start and false at its end. A clip that starts where the last
        // one ended erases that end, so touching clips join: 0 to 5, 5 to 8 and 10 to 12 give true
        // at 0, false at 8, true at 10 and false at 12. This needs the clips in order of time.
        const bool continuesRun = mMulticamRanges.erase(clip.mStart) != 0;
        if (!continuesRun) mMulticamRanges[clip.mStart] = true;
        mMulticamRanges[clip.mEnd] = false;

        const SInt32 camera = clip.mContent->GetSelectedTrackIndex();
        // A switch is noted only where the camera differs from the previous clip's; the first clip
        // always counts, as lastCamera is still empty.
        if (std::exchange(lastCamera, camera) != camera) mCameraSwitches[clip.mStart] = camera;
    }
}

// The old cut list was made from segments that no longer hold.
void MulticamEditor::SegmentsValidated(const TickTime&, const TickTime&) { mCutlist.Clear(); }

void MulticamEditor::SelectVideoTrack(const TickTime& inTime, SInt32 inCameraIndex)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    // Validation writes the clips' own cameras into the same map. It has to come first, or one
    // still due could later overwrite this switch at the start of a clip.
    CheckSegments(kCheckArgument);
    mCameraSwitches[inTime] = inCameraIndex;
    mCutlist.Clear();
}

void MulticamEditor::EnableRecord(const TickTime& inTime, SInt32 inCameraIndex, bool inEnable)
{
    // SelectVideoTrack takes this lock again below, so it must allow nesting on one thread.
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    if (inEnable) {
        if (!mRecording) mRecordSnapshot = mCameraSwitches; // a second start would forget what the first has dropped
        SelectVideoTrack(inTime, inCameraIndex);
        // Later switches would cut into the recording, so the chosen camera holds until another is
        // picked. With switches at 0, 10 and 20, starting at 5 leaves those at 0 and 5.
        mCameraSwitches.erase(mCameraSwitches.upper_bound(inTime), mCameraSwitches.end());
    } else {
        RestoreSwitchesFrom(inTime);
    }
    mRecording = inEnable;
    // The cut list depends on mRecording as well as on the switches, so it is out of date on
    // either path.
    mCutlist.Clear();
}

void MulticamEditor::RestoreSwitchesFrom(const TickTime& inTime)
{
    // Empty if there were no switches when recording began, or if they have been restored already,
    // so a repeated stop changes nothing.
    if (mRecordSnapshot.empty()) return;
    auto inForce = mRecordSnapshot.lower_bound(inTime);
    if (inForce != mRecordSnapshot.begin()) --inForce;
    mCameraSwitches[inTime] = inForce->second;
    mCameraSwitches.insert(std::next(inForce), mRecordSnapshot.end());
    mRecordSnapshot.clear();
}

IClipTrackRef MulticamEditor::GetAudioTrack() const
{
    return mPreviewSequence->GetTrackGroup(kMediaType_Audio)->GetClipTrack(mAudioTrackIndex);
}

void MulticamEditor::SelectAudioTrack(const TickTime& inTime, SInt32 inCameraIndex)
{
    const std::vector<MulticamClip> clips = GetMulticamClips(GetAudioTrack(), inTime);
    // All contents are noted before the first trial begins. If one of them throws,
    // PrepareForCameraEdits can still end the trials that did start.
    for (const MulticamClip& clip : clips) mSwitchedSound.insert(clip.mContent);
    for (const MulticamClip& clip : clips) clip.mContent->TryTrackIndex(inCameraIndex);
}

// It looks at no track, so it cannot fail, whatever has become of the clips.
void MulticamEditor::PrepareForCameraEdits()
{
    for (const SequenceContentRef& content : mSwitchedSound) content->EndTrial();
    mSwitchedSound.clear();
}

IAudioRenderableRef MulticamEditor::GetAudioPart() const
{
    return IAudioRenderableRef(mPreviewSequence->GetTrackGroup(kMediaType_Audio));
}

UTF16String MulticamEditor::GetPreviewID() { return GetAudioPart()->GetPreviewID(); }

Result MulticamEditor::CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioGeneratorRef& outRenderer)
{
    return GetAudioPart()->CreateRenderer(inContext, outRenderer);
}

void MulticamEditor::AccumulateHash(AudioHashAccumulator& ioHash, bool inForce)
{
    GetAudioPart()->AccumulateHash(ioHash, inForce);
}

// Drops switches to the camera that is already shown: camera 1 at 0, 1 at 4 and 2 at 9 become 1 at
// 0 and 2 at 9. The first entry always stays.
void MulticamEditor::RemoveRepeatedCameras()
{
    std::optional<SInt32> lastCamera;
    for (auto entry = mCameraSwitches.begin(); entry != mCameraSwitches.end();) {
        const bool isRepeat = std::exchange(lastCamera, entry->second) == entry->second;
        entry = isRepeat ? mCameraSwitches.erase(entry) : std::next(entry);
    }
}

// Asks the factory for a cut list that follows the switches. Without a factory, or if it fails,
// the track group's own list is used, which knows nothing of mCameraSwitches.
ZB::IRenderableCutlistRef MulticamEditor::CreateCutlist()
{
    const ITrackGroupRef trackGroup = mSequence->GetTrackGroup(kMediaType_Video);
    if (!trackGroup) return {};
    const UlvoUnknownRef clipTrack(trackGroup->GetClipTrack(mVideoTrackIndex));

    ZB::IRenderableCutlistRef cutlist;
    if (const ZB::IRenderableCutlistFactoryRef factory = ZB::GetCutlistFactory()) {
        const Result result =
            factory->CreateMulticamCutlist(mMulticamCutlistCache, UlvoUnknownRef(trackGroup), clipTrack,
                                           mCameraSwitches, mDoubleWidth, mRecording, cutlist);
        // A failed call may have left something in cutlist, which would keep the fallback below
        // from running.
        if (!ResultSucceeded(result)) cutlist.Clear();
    }
    if (!cutlist) ZB::IRenderableCutlistProviderRef(trackGroup)->GetRenderableCutlist(cutlist, /*inCreate=*/true);
    return cutlist;
}

Result MulticamEditor::GetRenderableCutlist(ZB::IRenderableCutlistRef& outCutlist, bool)
{
    const Ulvo::CriticalSectionLock lock(GetCorvelLock());
    // Must precede the test of mCutlist, since validation may clear it.
    CheckSegments(kCheckArgument);
    if (!mCutlist) {
        RemoveRepeatedCameras();
        mCutlist = CreateCutlist();
    }
    outCutlist = mCutlist;
    // An empty result is not remembered as a failure; the next call tries to make the list again.
    return mCutlist ? kResult_Success : kResult_Unspecified;
}

Result MulticamEditor::GetRenderableCutlistWithPreviewFiles(ZB::IRenderableCutlistRef& outCutlist, bool inCreate)
{
    return GetRenderableCutlist(outCutlist, inCreate);
}

Result MulticamEditor::GetRenderableCutlistWithAlphaCorrectPreviewFiles(ZB::IRenderableCutlistRef& outCutlist,
                                                                        bool inCreate)
{
    return GetRenderableCutlist(outCutlist, inCreate);
}

}
