/*
 * Makes the undoable actions that change the contents of a component chain: insert, append,
 * remove, move, clear, shift keyframes and paste. Each Create method wraps a small record in an
 * action, and the record reads the chain only when it is committed. Inserting and removing meet in
 * one exchange step that notes the component, its index and its ID, and the paste records are
 * built from the insert and remove records. Undo and redo look at where a component lies now
 * before they touch the chain, because it may have changed in between.
 */
#include <CV/Clip/IChildClip.h>
#include <CV/Component/IAudioComponent.h>
#include <CV/Component/IVideoFilter.h>
#include <CV/Sequence/ISequence.h>
#include <CV/Sequence/ITrackItem.h>
#include <Clip/Clip.h>
#include <Component/Component.h>
#include <Component/ComponentChain.h>
#include <Component/VideoFilterComponent.h>
#include <Core/Action.h>
#include <Core/CompoundAction.h>
#include <Core/Transaction.h>
#include <Zephyrbase/TimeTransform.h>
#include <algorithm>

namespace CV {

namespace {
/// The clip that the effects of the chain belong to; empty for a track's.
ClipRef FindClip(const ComponentChainRef& inChain)
{
    // The first owner that is a clip track item decides; further owners are not asked.
    for (const NodeRef& owner : inChain->GetParents())
        if (const IClipTrackItemRef item(owner); item) return ClipRef(item->GetChildClip()->GetClip());
    return {};
}

// Asks about this one chain, whereas LiesInChain goes through the component's owners and finds any
// chain.
bool Contains(const ComponentChainRef& inChain, const IComponentRef& inComponent)
{
    return inChain->FindComponentIndex(inComponent) != kComponentIndex_Invalid;
}

bool LiesInChain(const IComponentRef& inComponent)
{
    const auto isChain = [](const NodeRef& inOwner) { return bool(ComponentChainRef(inOwner)); };
    return std::ranges::any_of(NodeRef(inComponent)->GetParents(), isChain);
}

/// While a component is out of its chain, the pictures under its keyframes may move. It follows when it comes back. Undo
/// and redo leave it alone if a change without a record has done their work.
struct ExchangeComponent {
    // The order of these members matters: mClip is found through mChain, and mMoved is then read
    // through mClip, each by its default initializer.
    ComponentChainRef mChain;
    PlacedComponent mPlace;
    // Set by the first run, which is the edit itself and goes ahead without the tests that later
    // runs make.
    bool mWasDone = false;
    ClipRef mClip = FindClip(mChain);
    // How far the clip had moved when the component last entered or left the chain. The difference
    // to the clip's present value is what the keyframes have missed.
    TickTime mMoved = GetMoved();
    NewSteps mSteps = {};

    /// With how far the keyframes have followed: a roll-back takes that from them again.
    struct Exchange {
        ExchangeComponent* mStep;
        TickTime mMoved = mStep->GetMoved();
        // Works as a toggle: a component that is in the chain is taken out, one that is not is put
        // in. That is why Undo can simply call it again. The ID may be set to 0 after a removal
        // because mPlace still holds the one it had in this chain.
        void Do()
        {
            if (mStep->IsInChain()) {
                mStep->mChain->RemoveComponent(mStep->mPlace);
                IComponentPrivateRef(mStep->mPlace.mComponent)->SetID(0);
            } else mStep->mChain->InsertComponent(mStep->mPlace);
            // Swapping, not assigning, keeps the former value for a roll-back. With 10 in the step
            // and 25 here, the step has 25 after Do and 10 again after Undo.
            std::swap(mStep->mMoved, mMoved);
        }
        void Undo() { Do(); }
    };
    // Puts the component in and lets its keyframes catch up with the clip. If the clip stood at 10
    // when the component was removed and stands at 25 now, the keyframes are offset by 15.
    void PutIn()
    {
        mSteps.Do([&](const ITransactionRef& inSteps) {
            if (std::exchange(mWasDone, true)) {
                // On a repeated run the component may be back already, here or elsewhere in the
                // same project. Inserting it again would give it two places, so the step does
                // nothing.
                if (IsInChain() || IsInProject()) return;
                // The chain may have become shorter meanwhile. An index of 5 in a chain of 3
                // components becomes 3, which is the end.
                mPlace.mIndex = std::min(mPlace.mIndex, mChain->GetComponentCount());
            }
            // Has to be read before the exchange runs, since that brings mMoved up to the present
            // value and the difference would be zero.
            const TickTime shift = GetMoved() - mMoved;
            AddStep(inSteps, Exchange{this}); // first: an effect of another project is refused, and stays as it is
            if (shift != kTime_Zero)
                IComponentPrivateRef(mPlace.mComponent)->CreateOffsetKeyframesAction(shift)->Commit(inSteps);
        });
    }
    // The exchange call stands first in the condition so that the flag is set on every run. When
    // this undoes an insertion, PutIn has set the flag already, so it is membership in the chain
    // that decides.
    void TakeOut()
    {
        mSteps.Do([&](const ITransactionRef& inSteps) {
            if (!std::exchange(mWasDone, true) || IsInChain()) AddStep(inSteps, Exchange{this});
        });
    }
    bool IsInChain() const { return Contains(mChain, mPlace.mComponent); }
    // Two nodes belong to the same project when they share a root node. A component without a root
    // counts as outside.
    bool IsInProject() const // it may lie in another chain by now
    {
        INodePrivate* const root = INodePrivateRef(mPlace.mComponent)->GetRootNode();
        return root && root == INodePrivateRef(mChain)->GetRootNode();
    }
    // Without a clip, as in a track's chain, this is zero each time, so no shift ever results.
    TickTime GetMoved() const { return mClip ? mClip->GetRange().mMoved : kTime_Zero; }
};
// The mirror image of RemoveComponent: both use the same two methods, with Do and Undo changed
// round.
struct InsertComponent : ExchangeComponent {
    void Do() { PutIn(); }
    void Undo() { TakeOut(); }
};
struct RemoveComponent : ExchangeComponent {
    void Do() { TakeOut(); }
    void Undo() { PutIn(); }
};

/// Unmade defaults outlast an edit only while the host has no factory for them.
using SetUnmadeDefaultsAction = SetValueAction<&ComponentChain::GetUnmadeDefaults, &ComponentChain::SetUnmadeDefaults>;

struct ComponentInsertAction {
    ComponentChainRef mChain;
    IComponentRef mComponent;
    UInt32 mIndex;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // Tested at commit, so what counts is where the component lies then and not when the
        // action was created.
        QELCORE_REQUIRE(!LiesInChain(mComponent), "The component lies in a chain already.");
        // The new ID is taken once per commit and kept in the step, so a redo hands the chain the
        // same ID again.
        AddStep(inTransaction, InsertComponent{{mChain, {mComponent, mIndex, mChain->TakeNextComponentID()}}});
    }
};

struct ComponentAppendAction {
    ComponentChainRef mChain;
    IComponentRef mComponent;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The count is read at commit, so the component lands behind everything that was added
        // after the action was created.
        ComponentInsertAction{mChain, mComponent, mChain->GetComponentCount()}.Commit(inTransaction);
    }
};

/// Removes mComponent or, if that is empty, the one at the index.
struct ComponentRemoveAction {
    ComponentChainRef mChain;
    IComponentRef mComponent;
    UInt32 mComponentIndex = kComponentIndex_Invalid;
    void Commit(const ITransactionRef& inTransaction) const
    {
        QELCORE_ASSERT((mComponent != NULL) || (mComponentIndex != kComponentIndex_Invalid), "Nothing to remove.");
        if (!mComponent && mComponentIndex == kComponentIndex_Invalid) return;
        // When both are given, the component wins over the index.
        const IComponentRef component = mComponent ? mComponent : mChain->GetComponent(mComponentIndex);
        // Index and ID are noted while the component is still in the chain; the undo needs both to
        // put it back in its place.
        AddStep(inTransaction,
                RemoveComponent{{mChain, {component, mChain->FindComponentIndex(component), component->GetID()}}});
    }
};

struct MoveComponent {
    ComponentChainRef mChain;
    IComponentRef mComponent;
    // An empty reference stands for the front of the chain, both here and in mFormerPredecessor.
    IComponentRef mAfter;
    IComponentRef mFormerPredecessor;
    bool mWasDone = false;
    void Do()
    {
        // The first move goes straight to the chain. Later ones go through MoveAgain, which does
        // nothing if a component is gone.
        if (std::exchange(mWasDone, true)) MoveAgain(mAfter);
        else mChain->MoveComponent(mComponent, mAfter);
    }
    void Undo() { MoveAgain(mFormerPredecessor); }
    // Both the component and the one it shall follow must still be in the chain. An empty inAfter
    // needs no such test, since the front is there in any chain.
    void MoveAgain(const IComponentRef& inAfter) const
    {
        const bool areThere = Contains(mChain, mComponent) && (!inAfter || Contains(mChain, inAfter));
        if (areThere) mChain->MoveComponent(mComponent, inAfter);
    }
};

struct ComponentMoveAction {
    ComponentChainRef mChain;
    IComponentRef mComponent;
    IComponentRef mAfter;
    void Commit(const ITransactionRef& inTransaction) const
    {
        const UInt32 index = mChain->FindComponentIndex(mComponent);
        // The component at index 0 has nothing in front of it, and one that was not found has no
        // place at all. For C in A, B, C the index is 2 and the predecessor B, so undo puts C
        // behind B again.
        const bool hasPredecessor = index != 0 && index != kComponentIndex_Invalid;
        const IComponentRef predecessor = hasPredecessor ? mChain->GetComponent(index - 1) : IComponentRef();
        AddStep(inTransaction, MoveComponent{mChain, mComponent, mAfter, predecessor});
    }
};

struct ClearComponentsAction {
    ComponentChainRef mChain;
    void Commit(const ITransactionRef& inTransaction) const
    {
        for (const IComponentRef& component : mChain->GetComponents())
            ComponentRemoveAction{mChain, component}.Commit(inTransaction);
        // Defaults that are still unmade are not among the components removed above, so their
        // flags need a step of their own.
        if (mChain->GetUnmadeDefaults() != 0) SetUnmadeDefaultsAction(mChain, 0).Commit(inTransaction);
    }
};

// Defaults have no keyframes, so the two actions on keyframes need not make them.
struct OffsetChainKeyframesAction {
    ComponentChainRef mChain;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const
    {
        for (const IComponentRef& component : mChain->GetContents().mComponents)
            IComponentPrivateRef(component)->CreateOffsetKeyframesAction(mOffset)->Commit(inTransaction);
    }
};

struct ComponentChainRippleAction {
    ComponentChainRef mChain;
    TickTime mPosition;
    TickTime mOffset;
    void Commit(const ITransactionRef& inTransaction) const
    {
        if (mOffset == kTime_Zero) return;
        for (const IComponentRef& component : mChain->GetContents().mComponents)
            ComponentRef(component)->CreateRippleAction(mPosition, mOffset)->Commit(inTransaction);
    }
};

/// A chain that gets copies of components, and what they must learn there.
struct PasteTarget {
    ComponentChainRef mChain;
    // Both transforms must be there once a component is copied, because the component's own action
    // requires them.
    ZB::ITimeTransformRef mFrom;
    ZB::ITimeTransformRef mTo;
    // Sequence and track item are handed only to copies that are video filters.
    ISequenceRef mSequence;
    ITrackItemRef mTrackItem;

    /// Effects go behind the two intrinsic components of a video clip, or the first one of an audio clip.
    UInt32 GetEffectIndex() const
    {
        // The count limits the result, so it is a valid place to insert even in a short chain: a
        // video chain with one component gives 1, one with five gives 2.
        constexpr UInt32 kLeadingVideoComponents = 2;
        constexpr UInt32 kLeadingAudioComponents = 1;
        const UInt32 leading = mChain->IsVideo() ? kLeadingVideoComponents : kLeadingAudioComponents;
        return std::min(leading, mChain->GetComponentCount());
    }

    // Clones the source, so the original stays untouched where it is and the copy is free to enter
    // this chain. The copy learns its sequence and track item and has its keyframes remapped
    // before it is inserted.
    void InsertCopy(const ITransactionRef& inTransaction, const IComponentRef& inSource, UInt32 inIndex) const
    {
        const IComponentRef copy = inSource->Clone();
        if (const VideoFilterComponentRef video(copy); video) {
            video->SetSequence(mSequence, /*inNotify=*/false);
            video->SetClipTrackItem(IClipTrackItemRef(mTrackItem));
        }
        copy->CreateKeyframeTimeTransformAction(mFrom, mTo)->Commit(inTransaction);
        ComponentInsertAction{mChain, copy, inIndex}.Commit(inTransaction);
    }
};

struct PasteAttributesAction {
    PasteTarget mTarget;
    ComponentChainRef mSource;
    void Commit(const ITransactionRef& inTransaction) const
    {
        const ComponentChainRef& chain = mTarget.mChain;
        // Read before anything changes, since the source may be the target.
        const Components sources = mSource->GetComponents();
        // Only the intrinsic components make way for those of the source; the effects that the
        // target has stay.
        for (const IComponentRef& component : chain->GetComponents())
            if (component->IsIntrinsic()) ComponentRemoveAction{chain, component}.Commit(inTransaction);
        // The flags mean different defaults in video and audio chains, so they are taken over only
        // between chains of one kind. Equal flags need no step.
        if (chain->GetUnmadeDefaults() != mSource->GetUnmadeDefaults() && chain->IsVideo() == mSource->IsVideo())
            SetUnmadeDefaultsAction(chain, mSource->GetUnmadeDefaults()).Commit(inTransaction);

        // The intrinsic copies take the places 0, 1 and so on, in the order of the source.
        UInt32 index = 0;
        for (const IComponentRef& source : sources)
            if (source->IsIntrinsic()) mTarget.InsertCopy(inTransaction, source, index++);
        // Asked again now that the intrinsic copies are in. With M and O pasted in front of an old
        // effect Z, the index in a video chain is 2, so X and Y go to 2 and 3 and the result is M,
        // O, X, Y, Z.
        index = mTarget.GetEffectIndex();
        for (const IComponentRef& source : sources)
            if (!source->IsIntrinsic()) mTarget.InsertCopy(inTransaction, source, index++);
    }
};

// A component that is neither an audio nor a video filter gets an empty name, which FindLast never
// takes for a match.
ImmutableString GetMatchName(const IComponentRef& inComponent)
{
    if (const IAudioFilterComponentRef audio(inComponent); audio) return audio->GetMatchName();
    if (const IVideoFilterComponentRef video(inComponent); video) return video->GetMatchName();
    return {};
}

struct PasteFiltersAction {
    PasteTarget mTarget;
    Components mComponents;
    void Commit(const ITransactionRef& inTransaction) const
    {
        // Computed once and used for every effect, so each one pushes back the one before it: X
        // and then Y, both at 2, stand as Y, X.
        const UInt32 effectIndex = mTarget.GetEffectIndex();
        for (const IComponentRef& source : mComponents) {
            // An intrinsic component replaces its namesake in the target: the old one is removed
            // and the copy takes the same index. The number of components stays the same, so
            // effectIndex still holds for the next source.
            const UInt32 index = source->IsIntrinsic() ? FindLast(GetMatchName(source)) : effectIndex;
            if (source->IsIntrinsic()) ComponentRemoveAction{mTarget.mChain, {}, index}.Commit(inTransaction);
            mTarget.InsertCopy(inTransaction, source, index);
        }
    }

    // Searches from the back, so the last of several namesakes is found. With three components the
    // loop tests 2, 1 and 0; when the chain is empty or nothing matches, it throws and gives no
    // index.
    UInt32 FindLast(const ImmutableString& inMatchName) const
    {
        const ComponentChain::ComponentList& components = mTarget.mChain->GetComponentList();
        for (auto index = static_cast<UInt32>(components.size()); index-- > 0;)
            if (!inMatchName.empty() && GetMatchName(components[index]) == inMatchName) return index;
        throw exInvalidComponentIndex();
    }
};
}

IActionRef ComponentChain::CreateAppendComponentAction(const IComponentRef& inComponent)
{
    // The second argument tells whether the action can do without the data lock. Those of a video
    // chain can; those of an audio chain take it.
    return CreateAction(ComponentAppendAction{this, inComponent}, IsVideo());
}

IActionRef ComponentChain::CreateInsertComponentAction(const IComponentRef& inComponent, UInt32 inIndex)
{
    return CreateAction(ComponentInsertAction{this, inComponent, inIndex}, IsVideo());
}

IActionRef ComponentChain::CreateMoveComponentAction(const IComponentRef& inComponent, const IComponentRef& inAfter)
{
    return CreateAction(ComponentMoveAction{this, inComponent, inAfter}, IsVideo());
}

IActionRef ComponentChain::CreateRemoveComponentAction(UInt32 inIndex)
{
    // The index is turned into a component at commit, so it refers to the order that the chain has
    // then.
    return CreateAction(ComponentRemoveAction{this, {}, inIndex}, IsVideo());
}

IActionRef ComponentChain::CreateRemoveComponentAction(const IComponentRef& inComponent)
{
    return CreateAction(ComponentRemoveAction{this, inComponent}, IsVideo());
}

IActionRef ComponentChain::CreateClearComponentsAction()
{
    return CreateAction(ClearComponentsAction{this}, IsVideo());
}

IActionRef ComponentChain::CreateSetSequenceAction(const ISequenceRef& inSequence)
{
    // Answers an action without contents, so callers can commit the result as they do with any
    // other chain.
    return CompoundAction::Create(); // only video filters have a sequence
}

IActionRef ComponentChain::CreateOffsetKeyframesAction(const TickTime& inOffset)
{
    return CreateAction(OffsetChainKeyframesAction{this, inOffset}, IsVideo());
}

IActionRef ComponentChain::CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset)
{
    QELCORE_REQUIRE(inPosition >= qelmediatypes::kTime_Zero);
    return CreateAction(ComponentChainRippleAction{this, inPosition, inOffset}, IsVideo());
}

IActionRef ComponentChain::CreatePasteAttributesAction(const IComponentChainRef& inSource,
                                                       const ZB::ITimeTransformRef& inFromTimeTransform,
                                                       const ZB::ITimeTransformRef& inToTimeTransform,
                                                       const ISequenceRef& inSequence, const ITrackItemRef& inTrackItem)
{
    // The transforms are not checked here. InsertCopy meets the check at commit, and only if there
    // is something to copy.
    const PasteTarget target{this, inFromTimeTransform, inToTimeTransform, inSequence, inTrackItem};
    return CreateAction(PasteAttributesAction{target, ComponentChainRef(inSource)}, IsVideo());
}

IActionRef ComponentChain::CreatePasteFiltersAction(const Components& inComponents,
                                                    const ZB::ITimeTransformRef& inFromTimeTransform,
                                                    const ZB::ITimeTransformRef& inToTimeTransform,
                                                    const ISequenceRef& inSequence, const ITrackItemRef& inTrackItem)
{
    const PasteTarget target{this, inFromTimeTransform, inToTimeTransform, inSequence, inTrackItem};
    // The action keeps its own list of the sources, but they are cloned at commit, so a change
    // made to one of them before that is pasted too.
    return CreateAction(PasteFiltersAction{target, inComponents}, IsVideo());
}

}
