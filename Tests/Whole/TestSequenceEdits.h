/*
 * Tries edits on a sequence and requires that each can be undone and redone, with matching
 * messages and item places. SequenceEdits is built for one sequence; TryAll picks items from it
 * and hands Try a small function for each edit, which asks the editor what is possible and makes
 * the action. Try then executes, undoes, redoes and undoes it, while HeardMessages collects what
 * listeners were told. As each edit is taken back before the next, all start from the same places.
 * Choices decides which edits and items get a turn.
 */
#pragma once
#include "TestSequenceUse.h"
#include <Component/TestFilters.h>
#include <Core/Action.h>
#include <Track/TestTransition.h>
#include <random>

// How a host edits a sequence that it knows nothing of beforehand.
namespace HostUse {

/// Which of its edits the host tries, and on which items. Tests try all, each on the first item that it fits.
/// A fuzzer gets through more documents by drawing a few for each.
class Choices {
public:
    Choices() = default;
    Choices(UInt32 inSeed, UInt32 inOneIn) : mRandom(inSeed), mOneIn(inOneIn) {}

    // With mOneIn at 1 every number leaves 0, so all edits are taken; with 4, about a quarter. It
    // must not be 0, as it divides.
    bool Takes() { return mRandom() % mOneIn == 0; }

    /// An empty reference if the list is empty.
    template <class T> T Pick(const std::vector<T>& inList)
    {
        // Choices that take everything pick the first item, so a run without a seed doesn't depend
        // on the random numbers.
        return inList.empty() ? T() : inList[mOneIn == 1 ? 0 : mRandom() % inList.size()];
    }

private:
    // The standard fixes the numbers of this generator, so a seed gives the same draws again.
    std::minstd_rand mRandom;
    UInt32 mOneIn = 1;
};

/// Marks a part of the clip, and makes its media offline. The caller takes that back.
inline void EditMasterClip(const IMasterClipRef& inMasterClip, const IExecutorRef& inExecutor)
{
    inExecutor->Execute(inMasterClip->CreateClearOutPointAction(kMediaType_Any));
    inExecutor->Execute(inMasterClip->CreateSetInPointAction(kMediaType_Any, kTime_Zero));
    const IClipRef clip = inMasterClip->GetClip(kMediaType_Any, 0);
    // The clip may be missing, and its content may be something other than media, such as a
    // sequence; both leave content empty.
    const IMediaContentRef content(clip ? clip->GetContent() : IContentRef());
    if (content && content->GetMedia())
        inExecutor->Execute(content->GetMedia()->CreateSetOfflineAction(kMediaOffline_FileNotFound));
}

/// The types of the messages that reach the listeners of an object and of all below it.
class HeardMessages : public Ulvo::Listener {
public:
    // Listens to the nodes that exist now. Objects that a later edit adds are not heard
    // themselves.
    template <class T> explicit HeardMessages(const InterfaceRef<T>& inSender)
    {
        std::set<INodePrivateRef> nodes;
        INodePrivateRef(inSender)->CollectNodes(/*inDocumentOnly=*/false, nodes);
        for (const INodePrivateRef& node : nodes)
            Ulvo::StationUtils::AddListener(INotificationRef(node)->GetStationID(), *this);
    }
    // Must stop here and not in the base: once this destructor is done, mTypes and this OnMessage
    // are gone.
    ~HeardMessages() override { StopListening(); }
    // Messages may be queued, so it pumps until nothing is left, then hands over the types and
    // starts again with none.
    std::set<std::string> Take()
    {
        while (qelcore::threads::PumpMainThread() != 0) {
        }
        // A track that has gone can't tell of itself. Hosts draw a new structure anew anyway.
        if (mTypes.contains(typeid(SequenceStructureChangedMessage).name()))
            for (const std::type_info* const type :
                 {&typeid(SequenceInfoChangedMessage), &typeid(TrackGroupInfoChangedMessage)})
                mTypes.erase(type->name());
        return std::exchange(mTypes, {});
    }

private:
    // A set keeps a type once, however often it is sent, so kinds of messages are compared, not
    // their number or order.
    void OnMessage(const Message& inMessage) override { mTypes.insert(typeid(inMessage).name()); }
    std::set<std::string> mTypes;
};

/// Runs edits, each as far as its query allows, and takes each back.
class SequenceEdits {
public:
    // The sequence must have its original places at this point, since mPlaces is read here.
    // ioChoices is kept by reference and must outlive this object.
    SequenceEdits(const ISequenceRef& inSequence, const IExecutorRef& inExecutor, Choices& ioChoices)
        : mSequence(inSequence), mExecutor(inExecutor), mChoices(ioChoices)
    {
    }

    void TryAll()
    {
        EditMarkers(IMarkerOwnerRef(mSequence));
        EditDVD();
        EditMixer();
        EditFormat();
        // One picked clip serves all four groups of edits, which works only because Try takes each
        // edit back. A media type without a fitting item on an unlocked track is passed over.
        for (const Guid& mediaType : {kMediaType_Video, kMediaType_Audio}) {
            if (const ITrackItemRef clip = PickItem(mediaType, kTrackItemType_Clip)) {
                EditEdges(clip);
                EditPlace(clip);
                EditClip(IClipTrackItemRef(clip));
                EditEffects(IComponentOwnerRef(clip));
            }
            if (const ITrackItemRef transition = PickItem(mediaType, kTrackItemType_Transition))
                EditTransition(transition);
        }
    }

private:
    /// inMake answers the action, or none where its query refuses it.
    void Try(const std::function<IActionRef()>& inMake)
    {
        // An edit that isn't taken doesn't even run its query.
        const IActionRef action = mChoices.Takes() ? inMake() : IActionRef();
        if (!action) return;
        // An action that leaves the index alone has recorded nothing, and an Undo could then take
        // back something older instead.
        const UInt32 index = mExecutor->GetChangeIndex();
        // Throws away what earlier steps left, so that announced holds this edit only.
        mMessages.Take();
        mExecutor->Execute(action);
        const std::set<std::string> announced = mMessages.Take();
        RequireSound(mSequence, "After an edit:");
        if (mExecutor->GetChangeIndex() != index) {
            const auto edited = GetPlaces(mSequence);
            mExecutor->Undo();
            // Undo may tell of more than the edit did, but not of less: after an edit that sent X
            // and Y, the types X, Y and Z will do, and X alone fails. The comparison needs sorted
            // ranges, which sets are.
            Require(std::ranges::includes(mMessages.Take(), announced), "Undo does not tell of all that it changes.");
            mExecutor->Redo();
            Require(std::ranges::includes(mMessages.Take(), announced), "Redo does not tell of all that it changes.");
            Require(GetPlaces(mSequence) == edited, "Redo does not repeat the edit.");
            // Redo has put the edit back, so a second undo is needed to leave the sequence as it
            // was.
            mExecutor->Undo();
        }
        Require(GetPlaces(mSequence) == mPlaces, "Undo does not put the items back.");
    }

    // Gathers the items of all unlocked tracks of the media type before it picks. If there are
    // none, the reference is empty.
    ITrackItemRef PickItem(const Guid& inMediaType, TrackItemType inType)
    {
        TrackItemList items;
        for (const IClipTrackRef& track : GetClipTracks(mSequence)) {
            if (ITrackRef(track)->GetMediaType() == inMediaType && !ITrackRef(track)->IsLocked())
                std::ranges::copy(track->GetItems(inType), std::back_inserter(items));
        }
        return mChoices.Pick(items);
    }

    /// The item with all that is tied to it.
    ITrackItemSelectionRef Select(const ITrackItemRef& inItem) const
    {
        const ITrackItemSelectionRef selection = TrackItemSelectionFactory::CreateSelection();
        const ITrackItemGroupRef link = mSequence->GetLink(inItem, /*inSearchGroups=*/true);
        TrackItemList items{inItem};
        if (link) link->GetItems(items);
        selection->AddItems(items);
        // Locked items go first, so that transitions and groups are fitted to what is left to
        // edit.
        mSequence->RemoveLockedItemsFromSelection(selection);
        mSequence->FixSelectionTransitions(selection);
        mSequence->FixSelectionGroups(selection);
        return selection;
    }

    void EditEdges(const ITrackItemRef& inClip)
    {
        const Guid grid = inClip->GetMediaType();
        // The queries fill this, and nothing here reads it.
        ITrackItemGroupRef feedback;
        for (const SequenceTrimType side : {kSequenceTrimType_Head, kSequenceTrimType_Tail}) {
            for (const bool ripples : {false, true}) {
                Try([&] {
                    const ITrackItemSelectionRef items = mEditor->BuildTrimEditingSelection(Select(inClip), side);
                    const TrimOptions how{.mRipple = ripples, .mAlignToMediaType = grid};
                    // The query answers how far the trim may go, and that offset is used instead
                    // of the wish. Both calls get the same options, or the answer would be for
                    // another edit.
                    const TickTime offset = QueryTrimItems(mEditor, items, side, -kSomeTime, how, &feedback);
                    return CreateTrimItemsAction(mEditor, items, side, offset, how);
                });
            }
            // Rolls, slips and slides follow the same pattern: a selection, a query, and an action
            // with the offset that the query answered.
            Try([&] {
                const ITrackItemSelectionRef items = mEditor->BuildRollEditingSelection(Select(inClip), side);
                const TickTime offset =
                    mEditor->QueryRollItems(items, side, kSomeTime, /*inLimitByTransitions=*/true, grid, &feedback);
                return mEditor->CreateRollItemsAction(items, side, offset, grid);
            });
        }
        Try([&] {
            const ITrackItemSelectionRef items = mEditor->BuildEditingSelection(Select(inClip));
            const TickTime offset = mEditor->QuerySlipItems(items, kSomeTime, grid, &feedback);
            return mEditor->CreateSlipItemsAction(items, offset, grid);
        });
        Try([&] {
            const ITrackItemSelectionRef items = mEditor->BuildEditingSelection(Select(inClip));
            const TickTime offset = mEditor->QuerySlideItems(items, kSomeTime, grid, &feedback);
            return mEditor->CreateSlideItemsAction(items, offset, grid);
        });
        Try([&]() -> IActionRef {
            // Half of the transition lies on either side of the clip's end. Unlike an offset, the
            // answer here is yes or no, so anything but Ok gives no action.
            const ITransitionTrackItemRef transition =
                TrackItemFactory::CreateTransitionTrackItem(MakeObject<TestTransition>(grid), kSomeTime, 0.5f);
            const UInt32 track = inClip->GetTrackIndex();
            const SequenceResult result = mEditor->QueryAddTransition(transition, grid, track, inClip->GetEnd(),
                                                                      /*inSingleSided=*/false, grid, &feedback);
            if (result != kSequenceResult_Ok) return {};
            return mEditor->CreateAddTransitionAction(transition, track, inClip->GetEnd(), /*inSingleSided=*/false,
                                                      grid);
        });
    }

    // Query and action get the same items, time and options, so a refusal holds for just what
    // would be done. Answers no action if refused.
    IActionRef Place(const ITrackItemSelectionRef& inItems, bool inInsert, const Guid& inGrid) const
    {
        const PlaceOptions how{.mInsert = inInsert, .mAlignToMediaType = inGrid};
        if (QueryAddItems(mEditor, inItems, kSomeTime, how) != kSequenceResult_Ok) return {};
        return CreateAddItemsAction(mEditor, inItems, kSomeTime, how);
    }

    void EditPlace(const ITrackItemRef& inClip)
    {
        const Guid grid = inClip->GetMediaType();
        const TickTime middle = inClip->GetStart() + inClip->GetDuration() / 2;
        Try([&] { return mEditor->CreateRazorAction(middle, grid); });
        Try([&] { return mEditor->CreateExtractAction(kSomeTime, kSomeTime + kSomeTime); });
        Try([&] { return mEditor->CreateLiftAction(kSomeTime, kSomeTime + kSomeTime); });
        Try([&] {
            const ITrackItemSelectionRef items = mEditor->BuildMoveEditingSelection(Select(inClip));
            // The selected items are in the sequence already, so copies of them are inserted.
            return Place(items->CloneWithItemCopies(), /*inInsert=*/true, grid);
        });
        Try([&]() -> IActionRef {
            const IMasterClipRef source = IClipTrackItemRef(inClip)->GetChildClip()->GetMasterClip();
            // Without a master clip there is no source, and without video tracks there is no video
            // frame rate to ask for below.
            if (!source || !mSequence->GetTrackGroup(kMediaType_Video)) return {};
            return Place(TrackItemSelectionFactory::CreateSelection(
                             source, mSequence->GetVideoFrameRate(), {}, /*inDetachFromMasterClip=*/false,
                             TrackItemSelectionMode::kTrackItemSelectionMode_Clip),
                         /*inInsert=*/false, grid);
        });
        Try([&]() -> IActionRef {
            const ITrackItemSelectionRef items = mEditor->BuildMoveEditingSelection(Select(inClip));
            const PlaceOptions how{.mAlignToMediaType = grid};
            if (QueryMoveItems(mEditor, items, kSomeTime, how) != kSequenceResult_Ok) return {};
            return CreateMoveItemsAction(mEditor, items, kSomeTime, how);
        });
        Try([&]() -> IActionRef {
            // Select makes a new selection at each call, so the action gets one that the query has
            // not touched.
            if (mEditor->QueryRemoveItems(Select(inClip), /*inRipple=*/true) != kSequenceResult_Ok) return {};
            return mEditor->CreateRemoveItemsAction(Select(inClip), /*inRipple=*/true, grid);
        });
        Try([&] { return mEditor->CreateRemoveClipTrackAction(grid, inClip->GetTrackIndex()); });
        // Groups are left out of the search this time, as a link and a group are taken apart by
        // different actions.
        if (const ITrackItemGroupRef link = mSequence->GetLink(inClip, /*inSearchGroups=*/false))
            Try([&] { return mEditor->CreateUnlinkItemsAction(link); });
        if (const ITrackItemGroupRef group = mSequence->GetGroup(inClip))
            Try([&] { return mEditor->CreateUngroupItemsAction(group); });
    }

    void EditClip(const IClipTrackItemRef& inItem)
    {
        const IClipRef clip = inItem->GetChildClip()->GetClip();
        Try([&] { return inItem->CreateSetPlaybackSpeedAction(2.0); });
        // Turns the present direction round, so that the edit changes something whatever the clip
        // was like.
        Try([&] { return clip->CreateSetPlayBackwardsAction(!clip->GetPlayBackwards()); });
        EditMarkers(IMarkerOwnerRef(clip));
    }

    void EditTransition(const ITrackItemRef& inItem)
    {
        const ITransitionTrackItemRef transition(inItem);
        const Guid grid = inItem->GetMediaType();
        Try([&] {
            // The tail is asked to go later and the slide below to go earlier; both queries limit
            // the offset to the media.
            const TickTime offset = mEditor->QueryTrimTransition(transition, kSequenceTrimType_Tail, kSomeTime,
                                                                 /*inLimitToMedia=*/true, grid);
            return mEditor->CreateTrimTransitionAction(transition, kSequenceTrimType_Tail, offset, grid);
        });
        Try([&] {
            const TickTime offset =
                mEditor->QuerySlideTransition(transition, -kSomeTime, /*inLimitToMedia=*/true, grid);
            return mEditor->CreateSlideTransitionAction(transition, offset, grid);
        });
    }

    void EditEffects(const IComponentOwnerRef& inOwner)
    {
        const IComponentChainRef chain = inOwner->GetComponentChain();
        const IComponentRef effect = mChoices.Pick(chain->GetComponents());
        if (!effect) return;
        Try([&] { return chain->CreateOffsetKeyframesAction(kSomeTime); });
        Try([&] { return effect->CreateSetBypassAction(!effect->IsBypassed()); });
        if (!effect->IsOffline())
            Try([&] { return effect->CreateResetParamValuesAction(kSomeTime, 0, /*inIgnoreEmpty=*/false); });
        // Audio tracks come here from EditMixer too. They are not track items, and skip the edits
        // that add or remove an effect.
        if (ITrackItemRef(inOwner)) {
            // The effect belongs to this chain already and can have one owner only, so a clone is
            // appended.
            Try([&] { return IComponentChainEditorRef(chain)->CreateAppendComponentAction(effect->Clone()); });
            Try([&] { return IComponentChainEditorRef(chain)->CreateRemoveComponentAction(effect); });
        }
        if (const IComponentParamRef param = mChoices.Pick(effect->GetParams())) EditParam(param);
    }

    void EditParam(const IComponentParamRef& inParam)
    {
        const IComponentParamEditorRef editor(inParam);
        Try([&] { return editor->CreateSetTimeVaryingAction(!inParam->IsTimeVarying()); });
        // Try has undone the toggle, so this asks about the original state. The keyframe edits are
        // tried only on a parameter that varies.
        if (!inParam->IsTimeVarying()) return;
        Try([&] { return editor->CreateRestoreKeyframeAction(kSomeTime); });
        Try([&] { return editor->CreateMoveSegmentAction(kSomeTime, 1.0); });
        Try([&] { return editor->CreateRemoveKeyframeRangeAction(kTime_Zero, kSomeTime); });
    }

    void EditMarkers(const IMarkerOwnerRef& inOwner)
    {
        const IMarkersRef markers = inOwner->GetMarkers();
        MarkerList list;
        markers->GetMarkersOfType(list);
        if (list.empty()) return;
        // Pick runs inside the function, so it uses up a random number only if the edit is taken.
        Try([&] { return markers->CreateMoveMarkerAction(mChoices.Pick(list), kSomeTime); });
        Try([&] { return markers->CreateAddMarkerAction(mChoices.Pick(list)->Clone()); });
        Try([&] { return markers->CreateRemoveMarkersAction({}); });
    }

    void EditDVD()
    {
        const IDVDMarkersRef markers = IDVDMarkerOwnerRef(mSequence)->GetDVDMarkers();
        std::vector<IDVDMarkerRef> list;
        markers->GetMarkers(list);
        // The target must be free, so a marker that is already at kSomeTime rules out the move.
        if (!list.empty() && !markers->GetMarkerAtTime(kSomeTime))
            Try([&] { return markers->CreateMoveDVDMarkerAction(mChoices.Pick(list), kSomeTime); });
        if (!list.empty()) Try([&] { return markers->CreateRemoveDVDMarkersAction(); });

        const IDVDLayoutTreeRef tree = mSequence->GetDVDLayoutTree();
        if (!tree) return;
        // Both edits name menu 0, which must exist.
        if (tree->GetMenuCount(kDVDMenuType_Main) != 0) {
            Try([&] {
                return CreateAction(ChangeDVDMotionButtonDurationAction(kSomeTime, mSequence, 0, kDVDMenuType_Main));
            });
            Try([&] {
                return CreateAction(ChangeDVDBackgroundAction({}, mSequence, 0, kDVDMenuType_Main, kMediaType_Video));
            });
        }
        Try([&] { return mEditor->CreateAddDVDLayoutTreeAction(DVDFactory::CreateDVDLayoutTree()); });
    }

    void EditMixer()
    {
        const IAudioTrackGroupRef mixer(mSequence->GetTrackGroup(kMediaType_Audio));
        if (!mixer) return;
        const IAudioTrackRef master = mixer->GetMasterTrack();
        if (const IAudioTrackRef track(mChoices.Pick(ITrackGroupRef(mixer)->GetClipTracks())); track) {
            Try([&] { return mixer->CreateAssignAudioTrackAction(track, master->GetTrackID()); });
            Try([&] {
                return mixer->CreateAudioSendSelectAction(track, 0, master->GetTrackID(), /*inPreFader=*/false);
            });
            Try([&] {
                const auto filter = MakeObject<TestAudioFilter>("Echo", std::vector{0.5f}, 1);
                return track->CreateAddFilterAction(0, filter, /*inPreFader=*/true);
            });
            // Works on the effects that the track came with; the filter added above has been
            // undone.
            EditEffects(IComponentOwnerRef(track));
        }
        if (const IAudioTrackRef submix = mChoices.Pick(mixer->GetSubMixTracks()))
            Try([&] { return mixer->CreateRemoveSubMixTrackAction(ITrackRef(submix)->GetIndex()); });
    }

    // Another rate may move items to a new grid, and undo must still bring back their exact
    // places.
    void EditFormat()
    {
        if (mSequence->GetTrackGroup(kMediaType_Video))
            Try([&] { return mSequence->CreateSetVideoFrameRateAction(qelmediatypes::kFrameRate_VideoNTSC); });
        if (mSequence->GetTrackGroup(kMediaType_Audio))
            Try([&] { return mSequence->CreateSetAudioFrameRateAction(qelmediatypes::kFrameRate_Audio44100); });
    }

    // The order matters: the editor, the places and the listener are all made from mSequence,
    // which must come first.
    const ISequenceRef mSequence;
    const ISequenceEditorRef mEditor{mSequence};
    const IExecutorRef mExecutor;
    Choices& mChoices;
    const std::vector<std::pair<TickTime, TickTime>> mPlaces = GetPlaces(mSequence);
    HeardMessages mMessages{mSequence};
};

}
