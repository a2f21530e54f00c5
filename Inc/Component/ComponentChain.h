#pragma once
#include <CV/Component/IComponent.h>
#include <CV/Component/IComponentChain.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <UlvoFoundation/Object.h>
#include <atomic>
#include <vector>

namespace CV {
class IComponentChainPrivate;
using IComponentChainPrivateRef = InterfaceRef<IComponentChainPrivate>;
}
namespace CV {
class IComponentChainPrivate : public UlvoUnknown { // every chain answers it, and IProjectPasses
public:
    static constexpr Guid kInterfaceID{"7927957A-4216-4460-AC77-851740D5C346"};
    virtual void SetClipTrackItem(
        const IClipTrackItemRef& inClipTrackItem) = 0; // these two reach every video filter; at once, without message
    virtual void SetSequence(const ISequenceRef& inSequence) = 0;
};

struct PlacedComponent {
    IComponentRef mComponent;
    UInt32 mIndex;
};

class ComponentChain : public IComponentChain,
                       public IComponentChainPrivate,
                       public IComponentChainEditor,
                       public Node,
                       public ProjectPasses {
public:
    static constexpr Guid kInterfaceID{"3F3C4A69-4AA9-43E5-879C-5B424229020C"};
    using Interfaces = Ulvo::InterfaceList<ComponentChain, IComponentChain, IComponentChainPrivate,
                                           IComponentChainEditor, Node, ProjectPasses, ComponentChain>;
    using ComponentList = std::vector<ChildRef<IComponent>>; // in loops instead of the copying GetComponents:
    const ComponentList&
    GetComponentList() const;         //     for (const IComponentRef& component : chain->GetComponentList())
    virtual bool IsVideo() const = 0; // edits of video chains need no data lock
    SInt32 TakeNextComponentID() { return mNextComponentID++; }
    // At once and without undo: for steps, and for a chain that is being set up. Each sends ComponentChainStructureChangedMessage
    void AppendComponent(const IComponentRef& inComponent); // gives it an ID when it has none
    void InsertComponent(const PlacedComponent& inPlace); // the three throw exInvalidComponentIndex and change nothing
    void RemoveComponent(const PlacedComponent& inPlace);
    void MoveComponent(const IComponentRef& inComponent, const IComponentRef& inAfter); // none: to the front
    UInt32 GetComponentCount() const override;
    Components GetComponents() const override;
    IComponentRef GetComponent(UInt32 inComponentIndex) const override;
    UInt32 FindComponentIndex(const IComponentRef& inComponent) const override;
    IComponentRef GetComponentByID(SInt32 inID) const override;
    bool HasNonIntrinsicComponents() const override;
    IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) override;
    void SetClipTrackItem(const IClipTrackItemRef& inClipTrackItem) override;
    void SetSequence(const ISequenceRef& inSequence) override;
    IActionRef CreateAppendComponentAction(const IComponentRef& inComponent) override;
    IActionRef CreateInsertComponentAction(const IComponentRef& inComponent, UInt32 inIndex) override;
    IActionRef CreateMoveComponentAction(const IComponentRef& inComponent, const IComponentRef& inAfter) override;
    IActionRef CreateRemoveComponentAction(UInt32 inIndex) override;
    IActionRef CreateRemoveComponentAction(const IComponentRef& inComponent) override;
    IActionRef CreateClearComponentsAction() override;
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset) override;
    IActionRef CreatePasteAttributesAction(const IComponentChainRef& inSource,
                                           const ZB::ITimeTransformRef& inFromTimeTransform,
                                           const ZB::ITimeTransformRef& inToTimeTransform,
                                           const ISequenceRef& inSequence, const ITrackItemRef& inTrackItem) override;
    IActionRef CreatePasteFiltersAction(const Components& inComponents,
                                        const ZB::ITimeTransformRef& inFromTimeTransform,
                                        const ZB::ITimeTransformRef& inToTimeTransform, const ISequenceRef& inSequence,
                                        const ITrackItemRef& inTrackItem) override;

protected:
    ComponentChain() : Node("ComponentChain") {}
    void CopyInit(const ComponentChain& inSource);
    UInt32
    Serialize(StoredPart& ioPart); // the section "ComponentChain"; writing: answers the defaults that it has left out
    void VisitParts(const PartVisitor& inVisit) override;
    virtual void OnComponentsChanged(const IComponentRef& inAdded) {
    } // after each edit of the list; empty: nothing new in it

    // Intrinsic components that nobody has touched are flags in a document. They are made when the chain is first asked for its components
    void SetUnmadeDefaults(UInt32 inDefaults);                             // reading; takes two IDs for them
    const ComponentList& GetMadeComponents() const { return mComponents; } // makes nothing
    virtual std::vector<PlacedComponent>
    MakeDefaults(UInt32 inDefaults) const = 0; // asks the host; they have the chain's settings
    virtual UInt32
    TakeOutDefaults(Components& ioComponents) const = 0; // those that a load would put back into the same place
private:
    void PutIn(const IComponentRef& inComponent, UInt32 inIndex); // these two keep list and child nodes together
    IComponentRef TakeOut(UInt32 inIndex);
    void StructureChanged(const IComponentRef& inAdded);
    ComponentList mComponents;
    SInt32 mNextComponentID = 1, mFirstDefaultID = 0;
    std::atomic<UInt32> mUnmadeDefaults{0};
    bool mHasNonIntrinsicComponents = false;
};
using ComponentChainRef = InterfaceRef<ComponentChain>;

// Where an effect slot or a send belongs on a track: effects, then sends, each by their index; fader; meter; again effects, then sends.
UInt32 FindSlotPosition(const Components& inComponents, bool inIsSend, SInt32 inIndex,
                        bool inPreFader); // inComponents: without the one that moves

template <class T> IComponentChainRef CloneChain(const T& inSource)
{
    const auto copy = Ulvo::MakeObject<T>();
    copy->CopyInit(inSource);
    return copy;
}
}
