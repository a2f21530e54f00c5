/*
 * Holds the ordered components of a chain, numbers them, and makes its default components only
 * when somebody asks for the full list. Until then mUnmadeDefaults keeps flags for them, and their
 * IDs are already set aside. GetComponentList turns the flags into components, while GetContents
 * and GetMade show the chain as it stands. Edits first get the full list, then change it and end
 * in StructureChanged, which tells the derived chain and the listeners. Copying carries the flags
 * over, so a copy can make its defaults later under the same IDs.
 */
#include <Component/Component.h>
#include <Component/ComponentChain.h>
#include <Core/MessagePool.h>
#include <Core/MessagePoolers.h>
#include <Core/OneOwner.h>
#include <UlvoFoundation/CriticalSection.h>
#include <Utils/HostEffect.h>
#include <Utils/WholeStep.h>
#include <algorithm>
#include <mutex>

namespace CV {

// Guards the list of every chain that has defaults to make. Once they are made, only the main thread changes it.
static constinit Ulvo::CriticalSection sDefaultsLock;

const ComponentChain::ComponentList& ComponentChain::GetComponentList() const
{
    // A const getter may fill the list here. If the defaults can't be made, the flags stay, the
    // list is returned without them, and the next call tries again.
    if (const UInt32 defaults = mUnmadeDefaults) const_cast<ComponentChain*>(this)->PutInDefaults(defaults);
    return mComponents;
}

std::vector<PlacedComponent> ComponentChain::MakeUsableDefaults(UInt32 inDefaults) const
{
    const InertMessagePipe nobodyHears;
    std::vector<PlacedComponent> made;
    TryEffect([&] { made = MakeDefaults(inDefaults); });
    const auto isUsable = [&](const PlacedComponent& inPlace) { return Accepts(inPlace.mComponent); };
    // It is all or nothing: one default that the chain doesn't accept discards the set, because
    // the flags and the reserved IDs stand for all of them together. PutInDefaults takes an empty
    // result as not made.
    return std::ranges::all_of(made, isUsable) ? made : std::vector<PlacedComponent>();
}

void ComponentChain::PutInDefaults(UInt32 inDefaults)
{
    // Nothing is announced: to everybody else the defaults have been there all along.
    const InertMessagePipe nobodyHears;
    // The defaults are made before the lock is taken, so two threads may each make a set. The
    // slower one finds the flags cleared below and drops its own.
    const std::vector<PlacedComponent> made = MakeUsableDefaults(inDefaults);
    if (made.empty()) return; // the flags stay, for the next save

    Ulvo::CriticalSectionLock lock(sDefaultsLock);
    if (mUnmadeDefaults == 0) return; // another thread was faster
    ReserveMore(mComponents, made.size());
    ComponentList children;
    children.reserve(made.size());
    // The child references are ready before the list is touched, so the loop below only has to
    // move them in.
    for (const PlacedComponent& place : made) children.emplace_back(this) = place.mComponent;

    for (UInt32 number = 0; number < made.size(); ++number) {
        // IDs follow the order of making, not the place: with mFirstDefaultID 7, two defaults get
        // 7 and 8 wherever they are put.
        IComponentPrivateRef(made[number].mComponent)->SetID(static_cast<SInt32>(mFirstDefaultID + number));
        // Each index counts in the list as it has grown so far, and is capped at its end. With one
        // component present and defaults for places 0 and 5, the first goes to 0, the list then
        // has two, and the second goes to 2.
        const std::size_t index = std::min<std::size_t>(made[number].mIndex, mComponents.size());
        mComponents.insert(mComponents.begin() + index, std::move(children[number]));
    }
    // The flags are cleared once all defaults are in, and the lock is released before
    // OnDefaultMade. A handler that asks for the list then doesn't start the making again.
    mUnmadeDefaults = 0;
    lock.Unlock();
    for (const PlacedComponent& place : made) OnDefaultMade(place.mComponent);
}

void ComponentChain::SetUnmadeDefaults(UInt32 inDefaults)
{
    if (inDefaults != 0) {
        // A block of IDs is set aside now, so the numbers don't depend on when the defaults are
        // made. If the next ID is 5 and CountDefaults gives 2, the defaults own 5 and 6 and the
        // next component gets 7.
        mFirstDefaultID = mNextComponentID;
        mNextComponentID += CountDefaults(inDefaults);
    }
    mUnmadeDefaults = inDefaults;
}

static std::unique_lock<Ulvo::CriticalSection> LockWhileUnmade(UInt32 inUnmadeDefaults)
{
    // Without flags the result is a lock that holds nothing, so reading a finished chain costs no
    // locking.
    return inUnmadeDefaults != 0 ? std::unique_lock(sDefaultsLock) : std::unique_lock<Ulvo::CriticalSection>();
}

ComponentChain::Contents ComponentChain::GetContents() const
{
    const auto lock = LockWhileUnmade(mUnmadeDefaults);
    // List and flags are read under one lock, so they belong together: a default is either in the
    // list or still flagged.
    return {{mComponents.begin(), mComponents.end()}, mUnmadeDefaults};
}

IComponentRef ComponentChain::GetMade(std::size_t inIndex) const
{
    const auto lock = LockWhileUnmade(mUnmadeDefaults);
    return inIndex < mComponents.size() ? mComponents[inIndex].Get() : IComponentRef();
}

UInt32 ComponentChain::GetComponentCount() const { return static_cast<UInt32>(GetComponentList().size()); }

Components ComponentChain::GetComponents() const
{
    const ComponentList& components = GetComponentList();
    return {components.begin(), components.end()};
}

IComponentRef ComponentChain::GetComponent(UInt32 inComponentIndex) const
{
    // Called for its effect: the defaults must be in the list before the index is checked against
    // its size.
    GetComponentList();
    QELCORE_REQUIRE(inComponentIndex < mComponents.size());
    return mComponents[inComponentIndex];
}

UInt32 ComponentChain::FindComponentIndex(const IComponentRef& inComponent) const
{
    const ComponentList& components = GetComponentList();
    for (UInt32 index = 0; index < components.size(); ++index)
        if (components[index].Get().Get() == inComponent.Get()) return index;
    // Null ends here too, which MoveComponent uses when there is no component to go after.
    return kComponentIndex_Invalid;
}

IComponentRef ComponentChain::GetComponentByID(SInt32 inID) const
{
    for (const IComponentRef& component : GetComponentList())
        if (component->GetID() == inID) return component;
    return {};
}

bool ComponentChain::HasNonIntrinsicComponents() const
{
    bool hasOne = false;
    ForEachMade([&](const IComponentRef& inComponent) { hasOne |= !inComponent->IsIntrinsic(); });
    return hasOne;
}

static void RequirePlace(bool inIsThere)
{
    QELCORE_ASSERT(inIsThere, "The chain has no such place or component.");
    // Callers use the index without another check, so a bad place has to leave by an exception.
    if (!inIsThere) throw exInvalidComponentIndex();
}

void ComponentChain::AppendComponent(const IComponentRef& inComponent)
{
    InsertComponent({inComponent, GetComponentCount() + 1});
}

void ComponentChain::InsertComponent(const PlacedComponent& inPlace)
{
    const IComponentRef& component = inPlace.mComponent;
    const UInt32 count = GetComponentCount();
    // One past the count is the sign for appending. With three components, index 3 inserts at the
    // end and expects an ID, while index 4 appends and gives a component without an ID the next
    // one. Both end up at place 3.
    const bool isAppended = inPlace.mIndex == count + 1;
    RequirePlace(inPlace.mIndex <= count || isAppended);
    if (!Accepts(component)) {
        QELCORE_ASSERT(false, "The component is not of the chain's kind.");
        throw Ulvo::NullInterfaceException();
    }
    QELCORE_REQUIRE(FindComponentIndex(component) == kComponentIndex_Invalid, "The component is in the chain already.");
    INodePrivate* const root = INodePrivateRef(component)->GetRootNode();
    QELCORE_REQUIRE(!root || root == GetRootNode(), "The component lies in another project.");
    // An mID of 0 leaves the component the ID it has.
    if (inPlace.mID != 0) IComponentPrivateRef(component)->SetID(inPlace.mID);
    QELCORE_ASSERT(isAppended || component->GetID() != 0, "A component is inserted without an ID.");

    Configure(component);
    PutIn(component, std::min(inPlace.mIndex, count));
    if (isAppended && component->GetID() == 0) IComponentPrivateRef(component)->SetID(TakeNextComponentID());
    StructureChanged();
}

void ComponentChain::RemoveComponent(const PlacedComponent& inPlace)
{
    // Only the component decides what is removed. The index and the ID in inPlace are not looked
    // at.
    const UInt32 index = FindComponentIndex(inPlace.mComponent);
    RequirePlace(index != kComponentIndex_Invalid);
    mComponents.erase(mComponents.begin() + index);
    StructureChanged();
}

void ComponentChain::MoveComponent(const IComponentRef& inComponent, const IComponentRef& inAfter)
{
    const UInt32 index = FindComponentIndex(inComponent);
    const UInt32 afterIndex = FindComponentIndex(inAfter);
    RequirePlace(index != kComponentIndex_Invalid);
    RequirePlace(!inAfter || afterIndex != kComponentIndex_Invalid);
    if (index == afterIndex) return;

    const auto source = mComponents.begin() + index;
    const auto target = inAfter ? mComponents.begin() + afterIndex + 1 : mComponents.begin();
    // Only the stretch between both places turns, by one step. In A B C D, moving A after C
    // rotates the first three to B C A D, and moving D after A rotates the last three to A D B C.
    // Without inAfter the component goes to the front.
    if (source < target) std::rotate(source, source + 1, target);
    else std::rotate(target, source, source + 1);
    StructureChanged();
}

void ComponentChain::PutIn(const IComponentRef& inComponent, UInt32 inIndex)
{
    ReserveMore(mComponents);
    ChildRef<IComponent> child(this);
    child = inComponent;
    mComponents.insert(mComponents.begin() + inIndex, std::move(child));
}

void ComponentChain::StructureChanged()
{
    OnComponentsChanged(mComponents);
    Notify(ComponentChainStructureChangedMessage(this));
}

void ComponentChain::OnChildMessage(const Message& inMessage)
{
    // Of the two parameter messages only the plural one counts here.
    // ComponentParamChangedMessagePooler makes it from the single one.
    if (MessageCast<ComponentParamsChangedMessage>(inMessage) || MessageCast<ComponentChangedMessage>(inMessage))
        Notify(ComponentChainChangedMessage(this));
}

void ComponentChain::CopyInit(const ComponentChain& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    const Contents source = inSource.GetContents();
    mComponents.reserve(source.mComponents.size());
    for (const IComponentRef& component : source.mComponents) {
        const IComponentRef copy = component->Clone();
        // The copy takes the ID of its source explicitly, so an ID finds the matching component in
        // both chains. The counters copied below keep later IDs clear of these.
        IComponentPrivateRef(copy)->SetID(component->GetID());
        PutIn(copy, static_cast<UInt32>(mComponents.size()));
    }
    mNextComponentID = inSource.mNextComponentID;
    mFirstDefaultID = inSource.mFirstDefaultID;
    mUnmadeDefaults = source.mDefaults;
}

void ComponentChain::Serialize(StoredPart& ioPart, Components& ioComponents)
{
    StoredPart part = ioPart.Section("ComponentChain", 2);
    part.RequireVersion(1, "ComponentChain");
    Node::Serialize(part);
    part.Objects("Components", "Component", ioComponents);
    // Defaults take new IDs at each load. IDs that are not stored are given back, or each save would count higher.
    const auto isNumberedSinceLoad = [&](const IComponentRef& inComponent) {
        const auto id = static_cast<UInt32>(inComponent->GetID());
        return id >= mFirstDefaultID && id < mNextComponentID;
    };
    // With mFirstDefaultID 5 and a next ID of 7, a list without IDs 5 and 6 is stored with 5 as
    // the next ID. If either is in use, 7 is stored.
    const bool freesIDs =
        part.IsWriting() && mFirstDefaultID != 0 && std::ranges::none_of(ioComponents, isNumberedSinceLoad);
    UInt32 nextID = freesIDs ? mFirstDefaultID : mNextComponentID;
    part.Value("NextComponentID", nextID);
    if (part.IsWriting()) return;

    mNextComponentID = nextID;
    // The stored counter is not relied on alone: if it says 4 and a component has ID 9, the next
    // ID becomes 10. IDs of 0 and below don't count.
    for (const IComponentRef& component : ioComponents)
        if (const SInt32 id = component->GetID(); id > 0)
            mNextComponentID = std::max(mNextComponentID, static_cast<UInt32>(id) + 1);
    const std::size_t storedCount = ioComponents.size();
    RemoveRepeats(ioComponents);
    QELCORE_ASSERT(ioComponents.size() == storedCount,
                   "A duplicate component was found while serializing in this component chain. This indicates a "
                   "problem in the project, which has been corrected by deleting the duplicate item.");
    mComponents.clear();
    mComponents.reserve(ioComponents.size());
    for (const IComponentRef& component : ioComponents) {
        QELCORE_ASSERT(Accepts(component), "A stored chain holds a component of another kind, which is left out.");
        if (Accepts(component)) PutIn(Unshare(component), static_cast<UInt32>(mComponents.size()));
    }
}

void ComponentChain::VisitParts(const PartVisitor& inVisit) { ForEachMade(inVisit); }

void ComponentChain::CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext)
{
    ProjectPasses::CompleteLoad(inLoadSupport, ioContext);
    // Numbers are given after the load, when the counter is already above the stored IDs, so a new
    // one can't repeat them. GetContents is used so that this pass doesn't make the defaults.
    for (const IComponentRef& component : GetContents().mComponents)
        if (component->GetID() == 0) IComponentPrivateRef(component)->SetID(TakeNextComponentID());
}

}
