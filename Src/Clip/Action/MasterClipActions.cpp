/*
 * Builds the actions that change a master clip. The aliases at the top each set one value; the
 * structs with a Commit add several steps to one transaction. Channel groups and content
 * boundaries use steps that run anew on undo and redo, looking up the contents and clips that the
 * master clip has at that moment. In and out points are passed on to the master clip's own clips,
 * gathered in one compound action.
 */
#include <CV/Audio/AudioChannelsPreset.h>
#include <CV/Clip/IClipLoggingInfo.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Content/IContent.h>
#include <CV/Marker/IMarkers.h>
#include <CV/Project/Settings.h>
#include <CV/Sequence/ISequence.h>
#include <Clip/MasterClip.h>
#include <Content/IContentPrivate.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/Transaction.h>
#include <Marker/ShiftInFile.h>
#include <Utils/WholeStep.h>
#include <map>

namespace CV {

using StoreMasterClipNameAction = SetValueAction<&MasterClip::GetName, &MasterClip::SetNameInternal>;
using SetOfflineClipNameAction = SetValueAction<&IClipLoggingInfo::GetClipName, &IClipLoggingInfo::SetClipName>;
using SetAdjustmentLayerAction =
    SetValueAction<&MasterClip::IsAdjustmentLayer, &MasterClip::SetAdjustmentLayerInternal>;
using SetClipCaptureSettingsAction =
    SetValueAction<&MasterClip::GetCaptureSettings, &MasterClip::SetCaptureSettingsInternal>;
using SetClipLoggingInfoAction =
    SetValueAction<&MasterClip::GetLoggingInfoInternal, &MasterClip::SetLoggingInfoInternal>;

/// A link may change the groups between any two steps. So a step gives back what it met, and not what it once set.
struct ExchangeGrouping {
    MasterClipRef mMasterClip;
    // Holds the grouping to put in next, and each run trades it for the one in place. With A in
    // place and B here, Do leaves B there and A here; if a link then turns B into C, Undo puts A
    // back and keeps C for the redo.
    ClipChannelGrouping mOther;
    NewSteps mSteps = {};

    void Do()
    {
        struct Exchange {
            ExchangeGrouping* mStep;
            ClipChannelGrouping* mPlace;
            // mFormer is copied while the step is built, before Do overwrites the place. Do then
            // hands it to mOther for the next run.
            ClipChannelGrouping mNext, mFormer = *mPlace;
            void Do()
            {
                mStep->mMasterClip->ExchangeChannelGrouping(*mPlace, mNext);
                std::swap(mStep->mOther, mFormer);
            }
            void Undo() { Do(); }
        };
        mSteps.Do([&](const ITransactionRef& inSteps) {
            // Searched for in each run, since the place may have changed since the last one. It
            // keeps its own mMappings, whatever mOther carries.
            ClipChannelGrouping& place = mMasterClip->FindChannelGrouping(mOther.mMappings);
            ClipChannelGrouping next = WithLaterStreams(mOther, place.mMappings);
            next.mMappings = place.mMappings;
            AddStep(inSteps, Exchange{this, &place, std::move(next)});
        });
    }
    void Undo() { Do(); }
};

// All that is called after the master clip: its sequence, and the clip in its logging information.
struct SetMasterClipNameAction {
    MasterClipRef mMasterClip;
    UTF16String mName;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The sequence and the logging information are looked up at commit, and either may be
        // absent; the master clip's own name is stored regardless.
        StoreMasterClipNameAction(mMasterClip, mName).Commit(inTransaction);
        if (const ISequenceRef sequence = MasterClipUtils::GetSequence(mMasterClip))
            sequence->CreateSetNameAction(mName)->Commit(inTransaction);
        if (const IClipLoggingInfoRef loggingInfo = mMasterClip->GetLoggingInfoInternal())
            SetOfflineClipNameAction(loggingInfo, mName).Commit(inTransaction);
    }
};

struct SetAudioClipChannelGroupsAction {
    MasterClipRef mMasterClip;
    ClipChannelGrouping mGrouping;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The child clips are listed at commit, so those placed after the action was made get
        // their channels too.
        mMasterClip->CommitChannelGrouping(mGrouping, mMasterClip->GetChildClips(/*inInUseOnly=*/true), inTransaction);
    }
};

void MasterClip::CommitChannelGrouping(const ClipChannelGrouping& inGrouping,
                                       const std::vector<IClipRef>& inPlacedClips, const ITransactionRef& inTransaction)
{
    // A placed clip finds its group by its index and its channel count together. One that is not
    // audio, or has no matching group, keeps the channels it has.
    for (const IClipRef& placedClip : inPlacedClips) {
        const AudioClipRef clip(placedClip);
        const ClipChannelGroup* const group =
            clip ? inGrouping.Find(clip->GetSecondaryIndex(), clip->GetSecondaryContentCount()) : nullptr;
        // Keep registers the new list with the clip, so that AudioClip's ReplaceContents and
        // KeepInStep still reach it while a step holds it.
        if (group)
            AddStep(inTransaction,
                    ExchangeChannels{clip, clip->Keep(GetSecondaryContents(*group, clip->GetContent()))});
    }
    AddStep(inTransaction, ExchangeGrouping{this, inGrouping});
}

IActionRef MasterClip::CreateSetNameAction(const UTF16String& inName)
{
    return CreateAction(SetMasterClipNameAction{this, inName});
}

IActionRef MasterClip::CreateSetAdjustmentLayerAction(bool inAdjustmentLayer)
{
    return CreateAction(SetAdjustmentLayerAction(this, inAdjustmentLayer));
}

IActionRef MasterClip::CreateSetLoggingInfoAction(const IClipLoggingInfoRef& inLoggingInfo)
{
    return CreateAction(SetClipLoggingInfoAction(this, inLoggingInfo));
}

IActionRef MasterClip::CreateSetCaptureSettingsAction(const ICaptureSettingsRef& inCaptureSettings)
{
    return CreateAction(SetClipCaptureSettingsAction(this, inCaptureSettings));
}

IActionRef MasterClip::CreateSetAudioClipChannelGroupsAction(const ClipChannelGroups& inGroups,
                                                             const Guid& inDefaultMappingID,
                                                             const IAudioChannelsPresetRef& inPreset)
{
    // A preset takes the place of inGroups and leaves its ID with the grouping; without one the ID
    // is the empty Guid, for which FindPresetByID answers nothing. The groups are copied now, so a
    // later change of the preset does not reach this action.
    ClipChannelGrouping grouping{inPreset ? inPreset->GetChannelGroups() : inGroups, inDefaultMappingID,
                                 inPreset ? inPreset->GetID() : Guid()};
    RemoveUnmappedChannels(grouping.mGroups, GetSourceChannelMappings());
    return CreateAction(SetAudioClipChannelGroupsAction{this, std::move(grouping)});
}

// One action of all the clips; empty when there are none.
template <class Create> static IActionRef ForEachClip(const std::vector<IClipRef>& inClips, Create inCreate)
{
    // inCreate runs for each clip before this returns, which is why the callers' lambdas may
    // capture their arguments by reference. The set of clips is fixed here, too.
    const auto actions = CompoundAction::Create();
    for (const IClipRef& clip : inClips) actions->AddAction(inCreate(clip));
    return actions;
}

IActionRef MasterClip::CreateSetInPointAction(const Guid& inMediaType, const TickTime& inInPoint)
{
    // This looks at clips of all types. If there are some but none of inMediaType, the result is
    // the empty compound action.
    QELCORE_ASSERT(mClips.size() > 0);
    return ForEachClip(GetClips(inMediaType),
                       [&](const IClipRef& inClip) { return inClip->CreateSetInPointAction(inInPoint); });
}

IActionRef MasterClip::CreateClearInPointAction(const Guid& inMediaType)
{
    QELCORE_ASSERT(mClips.size() > 0);
    return ForEachClip(GetClips(inMediaType),
                       [](const IClipRef& inClip) { return inClip->CreateClearInPointAction(); });
}

IActionRef MasterClip::CreateSetOutPointAction(const Guid& inMediaType, const TickTime& inOutPoint)
{
    QELCORE_ASSERT(mClips.size() > 0);
    return ForEachClip(GetClips(inMediaType),
                       [&](const IClipRef& inClip) { return inClip->CreateSetOutPointAction(inOutPoint); });
}

IActionRef MasterClip::CreateClearOutPointAction(const Guid& inMediaType)
{
    QELCORE_ASSERT(mClips.size() > 0);
    return ForEachClip(GetClips(inMediaType),
                       [](const IClipRef& inClip) { return inClip->CreateClearOutPointAction(); });
}

/// Gives the contents of a master clip's own clips other boundaries. The other clips that play them keep their pictures. All
/// markers stay with theirs, or their next edit would move them all in the media's file. Between two steps a link may give
/// the master clip other contents and boundaries, and a placed clip go to another master clip: each looks anew at who plays
/// what, and how.
struct SetContentBoundariesAction {
    struct Boundaries {
        TickTime mStart = kTime_Invalid, mEnd = kTime_Invalid;
        Boundaries operator+(const TickTime& inShift) const { return {mStart + inShift, mEnd + inShift}; }
    };
    struct SetBoundaries {
        MasterClipRef mMasterClip;
        // Kept without the content's mMoved, which Store adds back with the value it has in that
        // run.
        Boundaries mNew, mOldOfFilm; // all in the film, since a link moves that in its file
        std::map<IContentRef, Boundaries> mOld;
        NewSteps mSteps = {};

        void Do()
        {
            Store([&](const IContentRef&) { return mNew; });
        }
        void Undo()
        {
            // A content that came by a link after the commit has no old boundaries of its own, so
            // it gets those of the first content.
            Store([&](const IContentRef& inContent) {
                const auto found = mOld.find(inContent);
                return found == mOld.end() ? mOldOfFilm : found->second;
            });
        }
        template <class Find> void Store(const Find& inFind)
        {
            // Undo is a fresh run with the old boundaries, over the clips that the master clip has
            // now. The loop ends at the first index without a clip.
            mSteps.Do([&](const ITransactionRef& inSteps) {
                for (UInt32 index = 0; const IClipRef own = mMasterClip->GetClip(kMediaType_Any, index); ++index) {
                    Store(own, inFind(own->GetContent()) + GetMoved(own->GetContent()), inSteps);
                }
            });
        }
        static TickTime GetMoved(const IContentRef& inContent) { return GetFilmStream(inContent).mMoved; }
        static void Store(const IClipRef& inOwnClip, const Boundaries& inBoundaries, const ITransactionRef& inSteps)
        {
            const IContentRef content = inOwnClip->GetContent();
            // Must be read before the boundaries change, as the shift is the difference between
            // the two starts.
            const TickTime formerStart = GetStartInFile(content);
            IContentPrivateRef(content)
                ->CreateSetBoundariesAction(inBoundaries.mStart, inBoundaries.mEnd)
                ->Commit(inSteps);
            // If the start in the file goes from 10 to 4, the shift is 6: a marker at native time
            // 2, which is 12 in the file, has to go to 8 to stay there. Without a shift, or for
            // content that is not media, nothing needs correcting.
            const TickTime shift = formerStart - GetStartInFile(content);
            if (shift == kTime_Zero || content->GetContentType() != kContentType_Media) return;
            KeepChannelsInStep(content, shift, inSteps);
            for (const NodeRef& parent : NodeRef(content)->GetParents()) {
                const ClipRef clip(parent);
                if (!clip) continue;
                clip->GetMarkers()->CreateOffsetMarkersWithNativeTimeAction(shift)->Commit(inSteps);
                const ClipRange range = clip->GetRange();
                const bool isTrimmed = range.mStart != kTime_Invalid && range.mEnd != kTime_Invalid;
                // Markers were offset for each clip that plays the content, but pictures only move
                // in trimmed clips other than inOwnClip, which is meant to take the new
                // boundaries.
                if (isTrimmed && IClipRef(clip) != inOwnClip) clip->MovePictures(shift, inSteps);
            }
        }
    };
    MasterClipRef mMasterClip;
    Boundaries mBoundaries;
    void Commit(const ITransactionRef& inTransaction) const
    {
        SetBoundaries step{mMasterClip, mBoundaries, {}, {}};
        for (UInt32 index = 0; const IContentRef content = mMasterClip->GetContent(kMediaType_Any, index); ++index) {
            const TickTime moved = SetBoundaries::GetMoved(content);
            Boundaries old;
            content->GetBoundaries(old.mStart, old.mEnd);
            step.mOld[content] = old + -moved;
            // The new boundaries are given in the time of the first content. If its mMoved is 10,
            // a new start of 100 is kept as 90, and a stream whose mMoved is 25 gets 115.
            if (index > 0) continue;
            step.mNew = mBoundaries + -moved;
            step.mOldOfFilm = old + -moved;
        }
        AddStep(inTransaction, std::move(step));
    }
};

IActionRef MasterClip::CreateSetContentBoundariesAction(const TickTime& inStart, const TickTime& inEnd)
{
    return CreateAction(SetContentBoundariesAction{this, {inStart, inEnd}});
}

}
