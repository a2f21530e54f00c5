/*
 * Keeps the audio clips of a master clip in step with the number of audio streams that its file
 * reports. AddClipsOfNewStreams notices another count and commits a FollowStreamsAction, which
 * adds clips for further streams, settles on a grouping for the longer list and leads placed clips
 * to matching groups. Its steps pass through StepsUntilLink, so undo and redo reach them only
 * while the link count is what it was. Clips taken away by an undo are kept in mWaitingClips.
 */
#include <CV/Content/IContent.h>
#include <CV/Media/IMediaInfo.h>
#include <Clip/MasterClip.h>
#include <Content/IContentPrivate.h>
#include <Content/Played.h>
#include <Core/Action.h>
#include <Media/Media.h>
#include <Utils/WholeStep.h>
#include <algorithm>

// A file that comes online may have more sound than was known of it.
namespace CV {

// The media of the first audio clip stands for the whole file. Callers must test the result, as
// there may be none.
IMediaRef MasterClip::GetFirstAudioMedia() const { return GetPlayedMedia(GetContent(kMediaType_Audio, 0)); }

// Zero also stands for a count that is not known, because media or its info is missing.
// AddClipsOfNewStreams therefore does nothing on zero.
UInt32 MasterClip::CountStreamsOfFile() const
{
    const IMediaRef media = GetFirstAudioMedia();
    const IMediaInfoRef mediaInfo = media ? media->GetMediaInfo() : IMediaInfoRef();
    return mediaInfo ? mediaInfo->GetStreamCount(kMediaType_Audio) : 0;
}

// Prefers a group with exactly the channels that the clip plays, in the same order, then the first
// group that shares a channel with it, then the clip's present index, or 0 if that is out of
// range. A clip playing channels 0 and 1 of one sound, with a group for each, gets the group of
// channel 0.
UInt32 MasterClip::FindGroup(const AudioClipRef& inClip, const ClipChannelGroups& inGroups,
                             const std::vector<IClipRef>& inSounds)
{
    std::vector<ClipChannel> played;
    for (const auto& channel : inClip->GetSecondaryContents()) {
        const auto sound = std::ranges::find_if(
            inSounds, [&](const IClipRef& inSound) { return inSound->GetContent() == channel->GetAssignedContent(); });
        const auto index = static_cast<SInt32>(sound - inSounds.begin());
        // A default ClipChannel holds the place of a channel that plays none of the sounds, so the
        // exact comparison still goes position by position.
        played.push_back(sound == inSounds.end() ? ClipChannel() : ClipChannel{index, channel->GetChannelIndex()});
    }
    auto found = std::ranges::find(inGroups, played, &ClipChannelGroup::mClipChannels);
    if (found == inGroups.end()) {
        // The placeholders must go before the search for a shared channel, or two unknown ones
        // would count as a match.
        std::erase(played, ClipChannel());
        found = std::ranges::find_if(inGroups, [&](const ClipChannelGroup& inGroup) {
            return std::ranges::find_first_of(inGroup.mClipChannels, played) != inGroup.mClipChannels.end();
        });
    }
    if (found != inGroups.end()) return static_cast<UInt32>(found - inGroups.begin());
    return inClip->GetSecondaryIndex() < inGroups.size() ? inClip->GetSecondaryIndex() : 0;
}

void MasterClip::FindGroups(const ClipChannelGroups& inGroups, const std::vector<IClipRef>& inSounds,
                            const ITransactionRef& inSteps) const
{
    using SetGroupIndex = SetValueAction<&IAudioClip::GetSecondaryIndex, &IAudioClip::SetSecondaryIndex>;
    // Clips not in use get an index as well, so that it fits the new groups if they are used
    // again.
    for (const IClipRef& clip : GetChildClips(/*inInUseOnly=*/false))
        if (const AudioClipRef sound(clip); sound)
            SetGroupIndex(sound, FindGroup(sound, inGroups, inSounds)).Commit(inSteps);
}

// Counterpart of LoseGainedClip: between them a clip is either in use or in mWaitingClips, and the
// flag on its content follows. For a clip that was not waiting, the erase finds nothing.
void MasterClip::AddGainedClip(const IClipRef& inClip)
{
    ReserveMore(mWaitingClips);
    AddClip(inClip);
    std::erase(mWaitingClips, inClip);
    IContentPrivateRef(inClip->GetContent())->SetWaiting(false);
}

// The clip is kept, so that a redo can add the very same one again.
void MasterClip::LoseGainedClip(const IClipRef& inClip)
{
    RemoveClip(inClip);
    mWaitingClips.push_back(inClip);
    IContentPrivateRef(inClip->GetContent())->SetWaiting(true);
}

/// Keeps steps that count until the next link. That gives the streams of its own file clips, outside the history.
class MasterClip::StepsUntilLink : public ITransaction {
    ULVO_OBJECT(StepsUntilLink, ITransaction)
public:
    StepsUntilLink(const MasterClipRef& inMasterClip, const ITransactionRef& inSteps)
        : mMasterClip(inMasterClip), mSteps(inSteps)
    {
    }
    // Hands on itself and not mSteps, so that the steps of nested actions are wrapped too.
    void CommitAction(const IActionRef& inAction) override { inAction->Commit(this); }
    void AddUndoable(const IUndoableRef& inStep) override { AddStep(mSteps, StepUntilLink{mMasterClip, inStep}); }

private:
    // Remembers the link count at the time its step was added. If that was 4 and a link has made
    // it 5, Do and Undo both pass over the step.
    struct StepUntilLink {
        MasterClipRef mMasterClip;
        IUndoableRef mStep;
        // Must stay below mMasterClip: members are initialised in order of declaration, and this
        // one reads through it.
        UInt32 mLinkCount = mMasterClip->mLinkCount;
        void Do()
        {
            if (mMasterClip->mLinkCount == mLinkCount) mStep->Do();
        }
        void Undo()
        {
            if (mMasterClip->mLinkCount == mLinkCount) mStep->Undo();
        }
    };
    MasterClipRef mMasterClip;
    ITransactionRef mSteps;
};

// Makes a clip for each stream that has none, and new groups of all of them. Placed clips play these then, unless the
// user has given them other channels.
struct MasterClip::FollowStreamsAction {
    MasterClipRef mMasterClip;
    IMediaRef mMedia;
    UInt32 mStreamCount;

    void Commit(const ITransactionRef& inTransaction) const
    {
        CommitSteps(MakeObject<StepsUntilLink>(mMasterClip, inTransaction));
    }

    // The count is recorded even if no clip can be added. With 2 clips and 6 streams, streams 2 to
    // 5 get clips; with fewer streams than clips the loop does not run and no clip is removed.
    void CommitSteps(const ITransactionRef& inTransaction) const
    {
        using SetKnownCount = SetValueAction<&MasterClip::GetKnownStreamCount, &MasterClip::SetKnownStreamCount>;
        using AddClip = CallAction<&MasterClip::AddGainedClip, &MasterClip::LoseGainedClip>;
        SetKnownCount(mMasterClip, mStreamCount).Commit(inTransaction);
        const UInt32 clipCount = mMasterClip->GetClipCount(kMediaType_Audio);
        // Has to be read before clips are added, as CommitGroups keeps the old grouping under
        // these mappings.
        const SourceChannelMappings formerMappings = mMasterClip->GetSourceChannelMappings();
        for (UInt32 stream = clipCount; stream < mStreamCount; ++stream) {
            const IMediaRef media = Media::CreateStreamMedia(mMedia, stream);
            // Stopping here, and not skipping the stream, keeps clip numbers equal to stream
            // numbers.
            if (!media->HasStream(kMediaType_Audio)) break;
            AddClip(mMasterClip, mMasterClip->TakeClip(media, inTransaction)).Commit(inTransaction);
        }
        if (mMasterClip->GetClipCount(kMediaType_Audio) != clipCount) CommitGroups(formerMappings, inTransaction);
    }

    void CommitGroups(const SourceChannelMappings& inFormerMappings, const ITransactionRef& inTransaction) const
    {
        struct ExchangeFormerGroupings {
            MasterClipRef mMasterClip;
            std::vector<ClipChannelGrouping> mOthers;
            // Swapping is its own reverse: after Do, mOthers holds the list that Undo has to bring
            // back.
            void Do() { mMasterClip->mFormerGroupings.swap(mOthers); }
            void Undo() { Do(); }
        };
        const SourceChannelMappings mappings = mMasterClip->GetSourceChannelMappings();
        // Changes go into this local list, and only the step below exchanges it with the member,
        // so that they can be undone.
        std::vector<ClipChannelGrouping> formerGroupings = mMasterClip->mFormerGroupings;
        mMasterClip->mChannelGrouping.Keep(inFormerMappings, formerGroupings); // a link may bring these channels back
        const auto former = std::ranges::find(formerGroupings, mappings, &ClipChannelGrouping::mMappings);
        const bool isKnown = former != formerGroupings.end(); // clips play what they did then
        const ClipChannelGrouping grouping = isKnown ? *former : Regroup(mMasterClip->mChannelGrouping, mappings);
        std::vector<IClipRef> clips = mMasterClip->GetChildClips(/*inInUseOnly=*/true);
        // Leaves the clips that still play their group as it stands, which are to follow the new
        // one. This must come before FindGroups and CommitChannelGrouping, since PlaysItsGroup
        // relies on the present indices and grouping.
        std::erase_if(clips, [&](const IClipRef& inClip) { return isKnown || !PlaysItsGroup(AudioClipRef(inClip)); });
        mMasterClip->FindGroups(grouping.mGroups, mMasterClip->GetClips(kMediaType_Audio), inTransaction);
        AddStep(inTransaction, ExchangeFormerGroupings{mMasterClip, std::move(formerGroupings)});
        mMasterClip->CommitChannelGrouping(grouping, clips, inTransaction);
    }

    // A clip that is not audio arrives as null and gives false, as does one for whose index and
    // channel count no group is found. Otherwise each channel must match in content and index, in
    // order.
    bool PlaysItsGroup(const AudioClipRef& inClip) const
    {
        if (!inClip) return false;
        const SecondaryContents played = inClip->GetSecondaryContents();
        const ClipChannelGroup* const group =
            mMasterClip->mChannelGrouping.Find(inClip->GetSecondaryIndex(), static_cast<UInt32>(played.size()));
        return group && std::ranges::equal(played, mMasterClip->GetSecondaryContents(*group, inClip->GetContent()),
                                           [](const auto& inChannel, const auto& inOther) {
                                               return inChannel->GetContent() == inOther->GetContent() &&
                                                      inChannel->GetChannelIndex() == inOther->GetChannelIndex();
                                           });
    }
};

void MasterClip::AddClipsOfNewStreams(const IClipRef& inChangedClip)
{
    const MediaRef media(GetFirstAudioMedia());
    const bool isFirst = inChangedClip == GetClip(kMediaType_Audio, 0);
    // A change of the first clip goes on without asking for the status, and so without requesting
    // a relink. For other clips, pending info ends the matter here.
    if (!media || (!isFirst && media->GetMediaInfoStatus(/*inRequestRelink=*/true) == kMediaInfo_Pending)) return;
    const UInt32 streamCount = CountStreamsOfFile();
    // A smaller count passes too; the action then records it, and adds nothing if there are clips
    // enough.
    if (streamCount != 0 && streamCount != mKnownStreamCount)
        media->CommitConsequence(CreateAction(FollowStreamsAction{this, media, streamCount}));
}

}
