/*
 * Puts other media behind the clips of a project while a test edits it. Change picks a placed
 * clip, goes from it to its master clip and the media that this plays, and hands these to one of
 * six private edits, which answers with words for the test's log. Some edits make offline media
 * from a Tape and link the master clip to it, others change the media or the project directly.
 * What the placed clips play, as GetPlayedStretch finds it, limits how much may be cut from a
 * beginning.
 */
#include "RandomMedia.h"
#include <CV/Clip/IChildClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Content/IContent.h>
#include <CV/Media/IMedia.h>
#include <Clip/Clip.h>
#include <Content/Played.h>
#include <Core/Transaction.h>
#include <Media/Media.h>
#include <Media/TestMediaInfo.h>
#include <Project/TestProject.h>
#include <Sequence/Track/ClipTrackItem.h>
#include <algorithm>

namespace TestEditing {
namespace {

// Media made by CreateMasterClip begin at 3600 s, which leaves room for later links to begin
// earlier without a negative start. GetPlaceOnTape subtracts the same value. GetUnusedStart leaves
// at least kShortestTape when it cuts.
constexpr TickTime kStartOfTape(3600.0), kShortestTape(6.0);

// Only the streams that the tape has are described. A failed creation is noted as a test failure,
// but the method still returns, so a caller may get an empty reference.
IMediaRef CreateMedia(const Tape& inTape, const UTF16String& inPath, const TickTime& inStart)
{
    MediaFactory::OfflineMediaInfo info;
    info.mFilePath = inPath;
    info.mTitle = info.mTapeName = inTape.mName;
    info.mStart = inStart;
    if (inTape.mHasVideo) {
        VideoStreamInfo& video = info.mVideoStreams.emplace_back();
        video.mFrameRate = qelmediatypes::kFrameRate_Video30;
        video.mDuration = inTape.mDuration;
    }
    if (inTape.mSound)
        info.mAudioStreams.push_back({qelmediatypes::kFrameRate_Audio48000, inTape.mDuration, *inTape.mSound});
    IMediaRef media;
    EXPECT_TRUE(ResultSucceeded(MediaFactory::CreateOfflineMedia(info, kMediaOffline_UserRequest, media)));
    return media;
}

// The number goes straight after the name: "other" and "2" give /films/other2.mov, and an empty
// number gives /films/other.mov.
UTF16String MakePath(const char16_t* inTape, const std::string& inNumber)
{
    return u"/films/" + UTF16String(inTape) + Ulvo::MakeString(inNumber + ".mov");
}

}

IMasterClipRef CreateMasterClip(const Tape& inTape)
{
    return MasterClipFactory::CreateMasterClip({CreateMedia(inTape, MakePath(inTape.mName, ""), kStartOfTape)},
                                               qelmediatypes::kTimeDisplay_2997DropTimecode);
}

// Media with an empty tape name give an empty text, not the name of the content. GetPlaceOnTape
// relies on this to leave such content at zero.
UTF16String GetTapeName(const IContentRef& inContent)
{
    const IMediaRef media = GetPlayedMedia(inContent);
    return media ? media->GetTapeName() : inContent->GetName();
}

// A source start of 3599.6 s gives -0.4 s: the file begins earlier than the first one did. Content
// that isn't media content or has no tape name gives zero.
TickTime GetPlaceOnTape(const IContentRef& inContent)
{
    const IMediaContentRef content(inContent);
    const bool isOnTape = content && !GetTapeName(inContent).empty();
    return isOnTape ? content->GetSourceStart() - kStartOfTape : kTime_Zero;
}

std::string RandomMedia::Change(const std::vector<TrackItemRef>& inClips)
{
    if (inClips.empty()) return {};
    const ClipTrackItemRef item(mDice.Pick(inClips));
    const IMasterClipRef masterClip = item->GetChildClip()->GetMasterClip();
    const IContentRef content = masterClip->GetClip(item->GetMediaType(), 0)->GetContent();
    const IMediaRef media = GetPlayedMedia(content);
    if (!media || media->GetTapeName().empty()) return {}; // what the nested sequence had from the start
    // Switch is only for an item whose own clip plays the very content that the master clip has
    // for this media type.
    const bool canSwitch = item->GetClip()->GetContent() == content;
    const UInt32 streamCount = masterClip->GetClipCount(kMediaType_Audio);
    // The first condition that holds wins, and later dice aren't thrown. A master clip with
    // boundaries that escapes the first throw is made whole. GainStream needs one audio clip to
    // copy the channel type from, and Link describes no more than one sound stream, so neither is
    // picked for two or more.
    const std::string what = mDice.OneIn(3)                       ? LinkToAndFro(masterClip)
                             : masterClip->HasContentBoundaries() ? MakeWhole(masterClip)
                             : canSwitch && mDice.OneIn(3)        ? Switch(item)
                             : streamCount == 1 && mDice.OneIn(4) ? GainStream(masterClip, media)
                             : streamCount <= 1 && mDice.OneIn(2) ? Link(masterClip, media)
                                                                  : Grow(media);
    // The media were fetched before the edit, so this names the tape from before it, while the
    // item is described as it is afterwards.
    return what + " of " + Ulvo::MakeStdString(media->GetTapeName()) + ", for " + ToText(*item.Get());
}

// From the first to the last picture that placed clips play.
static std::pair<TickTime, TickTime> GetPlayedStretch(const IMasterClipRef& inMasterClip)
{
    // The reversed limits let the first clip found set both ends. If no clip is placed they stay
    // reversed, and then GetUnusedStart is limited by the duration alone.
    std::pair stretch(kTime_Max, kTime_Min);
    for (UInt32 index = 0; index < inMasterClip->GetClipCount(kMediaType_Any); ++index) {
        const IClipRef own = inMasterClip->GetClip(kMediaType_Any, index);
        for (const NodeRef& parent : NodeRef(own->GetContent())->GetParents()) {
            const ClipRef clip(parent);
            // The master clip's own clip is a parent of the content too, but it isn't placed
            // anywhere. Parents that are no clips are passed over.
            if (!clip || IClipRef(clip) == own) continue;
            const auto [start, end] = clip->GetPlayedContent();
            stretch = {std::min(stretch.first, start), std::max(stretch.second, end)};
        }
    }
    return stretch;
}

// How much of its beginning the tape can do without, and still have enough for the clips that the editor adds.
static TickTime GetUnusedStart(const IMasterClipRef& inMasterClip, const IMediaRef& inMedia)
{
    // With 10 s of media and a first played picture at 7 s, 4 s can go, because 6 s must stay.
    // Media shorter than that would give a negative value, which becomes zero below.
    const TickTime start = std::min(inMedia->GetDuration() - kShortestTape, GetPlayedStretch(inMasterClip).first);
    return std::max(start, kTime_Zero);
}

std::string RandomMedia::Link(const IMasterClipRef& inMasterClip, const IMediaRef& inMedia)
{
    const TickTime longer = mDice.OneIn(2) ? PickTime() : kTime_Zero;
    // A redo may bring back what no clip plays now.
    const bool mayBeTrimmed = !IExecutorRef(mProject)->CanRedo();
    // Above zero, the new file lacks that much of the beginning; below zero, it has that much
    // more. PickTime gives 1 to 25 PAL frames, that is 0.04 to 1 s.
    const TickTime later =
        mayBeTrimmed && mDice.OneIn(3) ? std::min(PickTime(), GetUnusedStart(inMasterClip, inMedia)) : -PickTime();
    // The tape keeps only a pointer to these characters, so the name has to live until the media
    // are made.
    const UTF16String name = inMedia->GetTapeName();
    // From 60 s, a start 0.4 s later and an end 1 s longer give 60.6 s. A start 0.4 s earlier
    // alone gives 60.4 s.
    Tape tape{name.c_str(), inMedia->GetDuration() - later + longer, inMedia->HasStream(kMediaType_Video), {}};
    if (const IAudioStreamRef sound(inMedia->GetStream(kMediaType_Audio)); sound)
        tape.mSound = sound->GetAudioChannelType();
    const UTF16String path =
        mDice.OneIn(3) ? inMedia->GetFilePath() : MakePath(tape.mName, std::to_string(mDice.Between(1, 99)));
    // The start moves by the same amount as the beginning of the tape. Aligned by timecode, the
    // clips thus find their pictures again.
    inMasterClip->UpdateClipsFromMedia({CreateMedia(tape, path, inMedia->GetStart() + later)},
                                       qelmediatypes::kTimeDisplay_2997DropTimecode, qelmediatypes::kFrameRate_Video30,
                                       qelmediatypes::kFrameRate_Audio48000, /*inAlignByTimecode=*/true);
    return "a link to a file that begins " + ToText(later) + " later";
}

std::string RandomMedia::LinkToAndFro(const IMasterClipRef& inMasterClip)
{
    // By timecode a film doesn't come back to a file that lacks the end of a clip.
    const auto [playedStart, playedEnd] = GetPlayedStretch(inMasterClip);
    const TickTime duration = inMasterClip->GetClip(kMediaType_Any, 0)->GetContentDuration();
    // Clips that play from before the content or past its end rule out timecode, for instance one
    // that plays up to 61 s of 60 s.
    const bool isAligned = mDice.OneIn(2) && playedStart >= kTime_Zero && playedEnd <= duration;
    // All links of one call, the one back included, use the same alignment.
    const auto link = [&](const std::vector<IMediaRef>& inMedia) {
        inMasterClip->UpdateClipsFromMedia(inMedia, qelmediatypes::kTimeDisplay_2997DropTimecode,
                                           qelmediatypes::kFrameRate_Video30, qelmediatypes::kFrameRate_Audio48000,
                                           isAligned);
    };
    // Collected before the first link, since afterwards the clips no longer play these media.
    // Video and sound from one file give one entry.
    std::vector<IMediaRef> film;
    for (UInt32 index = 0; index < inMasterClip->GetClipCount(kMediaType_Any); ++index) {
        const IMediaRef media = GetPlayedMedia(inMasterClip->GetClip(kMediaType_Any, index)->GetContent());
        if (std::ranges::find(film, media) == film.end()) film.push_back(media);
    }
    const TickTime start = film[0]->GetStart();
    const SInt64 count = mDice.Between(1, 3);
    for (SInt64 i = 0; i < count; ++i) {
        // The length runs from 0.04 to 20 s, so the other file may be far shorter than what the
        // clips play.
        Tape tape{u"other", PickTime() * mDice.Between(1, 20), mDice.OneIn(2), {}};
        // A tape without video must get sound, or the file would have no stream at all.
        if (!tape.mHasVideo || mDice.OneIn(2))
            tape.mSound = mDice.Pick({ZB::kAudioChannelType_Mono, ZB::kAudioChannelType_Stereo});
        // The two picks put the start up to 0.96 s before or after that of the film.
        const IMediaRef media =
            CreateMedia(tape, MakePath(tape.mName, std::to_string(i)), start + PickTime() - PickTime());
        link({media});
    }
    link(film);
    return std::to_string(count) + " links to other files and back";
}

std::string RandomMedia::Grow(const IMediaRef& inMedia)
{
    const TickTime longer = PickTime();
    // Only the end moves, so the points of the placed clips still mean the same pictures.
    IExecutorRef(mProject)->ExecuteWithoutUndo(inMedia->CreateSetDurationAction(inMedia->GetDuration() + longer),
                                               /*inNotify=*/true, /*inQuiet=*/false);
    NodeRef(inMedia)->Notify(MediaChangedMessage(inMedia)); // as for a file that is there
    return "growth by " + ToText(longer);
}

// The file is there for a moment, with more sound than was known of it.
std::string RandomMedia::GainStream(const IMasterClipRef& inMasterClip, const IMediaRef& inMedia)
{
    using namespace qelmediatypes;
    const TickTime duration = inMedia->GetDuration();
    // Path, names and start are those of the media, so that the info passes for the same file.
    // Durations become whole frames and samples: 60 s are 1500 PAL frames and 2880000 samples.
    const auto file = TestMediaInfo::Create(inMedia->GetFilePath(), {}, {});
    file->mTitle = file->mTapeName = inMedia->GetTapeName();
    file->mStart = inMedia->GetStart();
    if (inMedia->HasStream(kMediaType_Video))
        file->mVideo.push_back(
            MakeObject<TestVideoSource>(duration.ToFrame64(kFrameRate_VideoPAL), kFrameRate_VideoPAL));
    const IContentRef sound = inMasterClip->GetClip(kMediaType_Audio, 0)->GetContent();
    for (int stream = 0; stream < 2; ++stream)
        file->mAudio.push_back(MakeObject<TestAudioSource>(duration.ToFrame64(kFrameRate_Audio48000),
                                                           kFrameRate_Audio48000,
                                                           IAudioRenderableRef(sound)->GetAudioChannelType()));
    MediaRef(inMedia)->AttachMediaInfo(file);
    // The clips are counted after the info is attached, so that one added by it goes offline as
    // well.
    for (UInt32 index = 0; index < inMasterClip->GetClipCount(kMediaType_Audio); ++index)
        MediaRef(GetPlayedMedia(inMasterClip->GetClip(kMediaType_Audio, index)->GetContent()))
            ->SetOffline(kMediaOffline_UserRequest);
    return "a second stream of sound";
}

// The copy has all that the clip shows.
std::string RandomMedia::Switch(const ClipTrackItemRef& inItem)
{
    const IMasterClipRef masterClip = inItem->GetChildClip()->GetMasterClip();
    // The cut ends at the first picture that the item plays, at the latest: with a pick of 0.6 s
    // and a clip that plays from 0.2 s, it is 0.2 s.
    const TickTime start = std::min(PickTime(), ClipRef(inItem->GetClip())->GetPlayedContent().first);
    const IMasterClipRef copy = masterClip->CreateRangeCopy(start, masterClip->GetMaxOutPoint(inItem->GetMediaType()),
                                                            /*inTakeVideo=*/true, /*inTakeAudio=*/true);
    IExecutorRef(mProject)->ExecuteWithoutUndo(
        mProject->CreateAddItemsAction(Select({ProjectItemFactory::CreateClipProjectItem(copy)}),
                                       IProjectItemContainerRef(mProject->GetRootProjectItem())),
        /*inNotify=*/true, /*inQuiet=*/false);
    // In the copy each picture lies earlier by the part cut off, so the offset is negative: after
    // a cut of 0.4 s, what was at 10 s is at 9.6 s.
    const Result result = inItem->SwitchMasterClip(copy, -start, {}, /*inSetOriginalDuration=*/false, {});
    EXPECT_TRUE(ResultSucceeded(result));
    return "a switch to a copy without the first " + ToText(start);
}

std::string RandomMedia::MakeWhole(const IMasterClipRef& inMasterClip)
{
    // Each clip of the master clip is given the media it already plays, now without boundaries.
    // The longest of them sets the duration, so 60 s and 60.4 s give 60.4 s.
    std::map<IClipRef, UlvoUnknownRef> targets;
    TickTime duration;
    for (UInt32 index = 0; index < inMasterClip->GetClipCount(kMediaType_Any); ++index) {
        const IClipRef clip = inMasterClip->GetClip(kMediaType_Any, index);
        const IMediaRef media = GetPlayedMedia(clip->GetContent());
        targets.emplace(clip, UlvoUnknownRef(media));
        duration = std::max(duration, media->GetDuration());
    }
    inMasterClip->UpdateClips(targets, {}, duration, /*inKeepVideo=*/true, /*inKeepAudio=*/true);
    return "the whole file";
}

}
