/*
 * Gives an object its component chain, and passes copying, storing, the clip track item and
 * keyframe offsets on to it, doing nothing for the last two while there is no chain.
 */
#include <CV/Sequence/ITrackItem.h>
#include <Component/ComponentChain.h>
#include <Component/ComponentOwner.h>
#include <Core/OneOwner.h>

namespace CV {

void ComponentOwner::Init(const IComponentChainRef& inComponents)
{
    QELCORE_REQUIRE(inComponents != NULL);
    mComponents = inComponents;
}

void ComponentOwner::CopyInit(const ComponentOwner& inSource)
{
    // The chain is cloned, so both owners can change theirs independently.
    if (inSource.mComponents) Init(inSource.mComponents->Clone());
}

void ComponentOwner::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("ComponentOwner");
    SerializeOwned(part, "Components", mComponents);
}

void ComponentOwner::SetClipTrackItemOnComponents(const IClipTrackItemRef& inClipTrackItem)
{
    if (mComponents) IComponentChainPrivateRef(mComponents.Get())->SetClipTrackItem(inClipTrackItem);
}

void ComponentOwner::OffsetKeyframes(const TickTime& inOffset, const ITransactionRef& inSteps)
{
    // The action is committed into the caller's transaction and so becomes one of its steps.
    if (mComponents) mComponents->CreateOffsetKeyframesAction(inOffset)->Commit(inSteps);
}

}
