/*
 * Builds the film that the editing benchmarks share. The constructor makes takes from offline
 * media, marks a short range in each, adds them to a project beside the sequence, and then lays
 * one linked pair after another on a video and an audio track. The other methods find or select a
 * pair by its number, or make the actions and items for further edits. They compute a pair's place
 * from its number, so they hold only while the pairs lie where the constructor put them.
 */
#include "LongSequence.h"
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Media/MediaFactory.h>
#include <CV/Sequence/ITrackGroup.h>
#include <CV/Sequence/SequenceFactory.h>
#include <CV/Sequence/TrackFactory.h>
#include <CV/Sequence/TrackItemSelectionFactory.h>
#include <stdexcept>

using namespace CV;

namespace {

constexpr FrameRate kFrameRate = qelmediatypes::kFrameRate_VideoPAL;
constexpr FrameRate kSampleRate = qelmediatypes::kFrameRate_Audio48000;
constexpr ParamRect kFrameRect{0, 0, 1920, 1080};
constexpr TickTime kTakeDuration(60.0);
// The marked range runs from 10 to 10.8 of a take of 60, which leaves 10 before it and 49.2 after
// it for trims, slips and transitions.
constexpr TickTime kInPoint(10.0);

// The media is offline, so the path is only a name and no such file has to exist.
IMasterClipRef MakeTake(SInt64 inNumber)
{
    MediaFactory::OfflineMediaInfo file;
    file.mTitle = u"Take " + Ulvo::MakeString(std::to_string(inNumber));
    file.mFilePath = u"/films/" + file.mTitle + u".mov";
    VideoStreamInfo& picture = file.mVideoStreams.emplace_back();
    picture.mFrameRate = kFrameRate;
    picture.mFrameRect = kFrameRect;
    picture.mDuration = kTakeDuration;
    file.mAudioStreams = {{kSampleRate, kTakeDuration, ZB::kAudioChannelType_Stereo}};
    IMediaRef media;
    MediaFactory::CreateOfflineMedia(file, kMediaOffline_UserRequest, media);
    return MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_25Timecode);
}

ISequenceRef MakeSequence()
{
    return SequenceFactory::CreateSequence(u"Long", kFrameRate, kFrameRect, qelmediatypes::kPixelAspectRatio_Square,
                                           qelmediatypes::kFieldType_Progressive, kSampleRate,
                                           ZB::kAudioChannelType_Stereo, /*inSourceFactory=*/{},
                                           /*inPreviewSettings=*/{}, /*inIsOwnRoot=*/false);
}

}

// Needs at least one take, because MakePair divides by their number. mEditor is declared after
// mSequence and so gets the finished sequence.
LongSequence::LongSequence(SInt64 inPairCount, SInt64 inTakeCount) : mSequence(MakeSequence())
{
    // The sequence comes first in the list and the takes follow. DeleteTakes in
    // ManyClipsBenchmark.cpp counts on this order when it spares the sequence.
    ProjectItemList items{
        ProjectItemFactory::CreateClipProjectItem(MasterClipFactory::CreateMasterClip(mSequence, {}))};
    for (SInt64 number = 0; number < inTakeCount; ++number) {
        const IMasterClipRef take = mTakes.emplace_back(MakeTake(number));
        // Both points are set before any pair is made from the take, so that each pair lasts
        // kPairDuration and the pairs meet without gaps.
        Execute(take->CreateSetInPointAction(kMediaType_Any, kInPoint));
        Execute(take->CreateSetOutPointAction(kMediaType_Any, kInPoint + kPairDuration));
        items.push_back(ProjectItemFactory::CreateClipProjectItem(take));
    }
    Add(mProject, mProject->GetRootProjectItem(), items);

    const IClipTrackRef video = TrackFactory::CreateVideoClipTrack(kFrameRate);
    const IClipTrackRef audio = TrackFactory::CreateAudioClipTrack(ZB::kAudioChannelType_Stereo, kSampleRate, {});
    Execute(mEditor->CreateAppendClipTrackAction(ITrackRef(video)));
    Execute(mEditor->CreateAppendClipTrackAction(ITrackRef(audio)));
    for (SInt64 pair = 0; pair < inPairCount; ++pair) {
        // Pair 3 goes to 0.8 * 3 = 2.4, where pair 2 ends.
        Execute(CreateAddAction(MakePair(pair), kPairDuration * pair, Placing::kOverwrite));
        qelcore::threads::PumpMainThread();
    }
    // Forgets the building of the film, so that an Undo in a benchmark can only reach the
    // benchmark's own edits.
    mExecutor->Clear();
}

void LongSequence::Execute(const IActionRef& inAction) const
{
    if (!ResultSucceeded(mExecutor->Execute(inAction))) throw std::runtime_error("An edit has failed.");
}

ITrackItemSelectionRef LongSequence::MakePair(SInt64 inNumber) const
{
    // The takes are used in turn: with 100 of them, pair 250 comes from take 50. The number must
    // not be negative.
    return TrackItemSelectionFactory::CreateSelection(
        mTakes[static_cast<std::size_t>(inNumber) % mTakes.size()], kFrameRate, {},
        /*inDetachFromMasterClip=*/false, TrackItemSelectionMode::kTrackItemSelectionMode_Clip);
}

IActionRef LongSequence::CreateAddAction(const ITrackItemSelectionRef& inItems, const TickTime& inTime,
                                         Placing inPlacing) const
{
    return CV::CreateAddItemsAction(mEditor, inItems, inTime, {.mInsert = inPlacing == Placing::kInsert});
}

// Looks the clip up by the time at which the pair was laid down. After an edit that shifts clips,
// the same number may find another clip or none.
ITrackItemRef LongSequence::GetVideoClip(SInt64 inPair) const
{
    const IClipTrackRef track = mSequence->GetTrackGroup(kMediaType_Video)->GetClipTrack(0);
    return track->GetTrackItem(kTrackItemType_Clip, kPairDuration * inPair);
}

// What was selected before stays selected. A caller that wants a single pair has to clear the
// selection between calls, while AddTransitions calls this repeatedly to gather all pairs.
ITrackItemSelectionRef LongSequence::Select(SInt64 inPair) const
{
    const ITrackItemSelectionRef selection = mSequence->GetCurrentSelection();
    selection->AddLink(mSequence->GetLink(GetVideoClip(inPair), /*inSearchGroups=*/true));
    return selection;
}
