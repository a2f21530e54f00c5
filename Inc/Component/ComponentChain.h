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
/// What an owner tells the chain, which hands it to the components that it has and to all that come in later. It makes
/// no component. Every chain answers it, and IProjectPasses.
class IComponentChainPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"7927957A-4216-4460-AC77-851740D5C346"};

    /// Acts at once, without undo or message.
    virtual void SetClipTrackItem(const IClipTrackItemRef& inClipTrackItem) = 0;
    /// Acts at once, without undo or message.
    virtual void SetSequence(const ISequenceRef& inSequence) = 0;
    /// One step for the chain and all its filters.
    virtual IActionRef CreateSetSequenceAction(const ISequenceRef& inSequence) = 0;
    /// Gives all audio components the standard channels of the type. Acts at once, without undo or message.
    virtual void SetChannelType(ZB::AudioChannelType inChannelType) = 0;
};
using IComponentChainPrivateRef = InterfaceRef<IComponentChainPrivate>;

/// A component, and its index and its ID in a chain. ID 0: it keeps the one that it has.
struct PlacedComponent {
    IComponentRef mComponent;
    UInt32 mIndex;
    SInt32 mID = 0;
};

/// The base of the video and the audio chain. Its components are its children, none of them twice.
///
/// Nearly every clip has its intrinsic components as they were at first. A document holds one flag for each such
/// default, and so does a chain that was read from it: it has the host make them when it is first asked for its
/// components, which may be on a renderer's thread. What must reach every chain of a project (loading, saving,
/// copying, messages) works on GetContents instead. Benchmarks/ComponentBenchmark.cpp shows the gain.
class ComponentChain : public IComponentChain,
                       public IComponentChainPrivate,
                       public IComponentChainEditor,
                       public Node,
                       public ProjectPasses {
public:
    static constexpr Guid kInterfaceID{"3F3C4A69-4AA9-43E5-879C-5B424229020C"};
    using Interfaces = Ulvo::InterfaceList<ComponentChain, IComponentChain, IComponentChainPrivate,
                                           IComponentChainEditor, Node, ProjectPasses, ComponentChain>;
    using ComponentList = std::vector<ChildRef<IComponent>>;

    /// The components that exist, and the flags of the defaults that belong in between.
    struct Contents {
        Components mComponents;
        UInt32 mDefaults = 0;
    };

    /// Makes nothing, and is whole even while another thread puts in the defaults.
    Contents GetContents() const;
    /// GetComponents without the copy, for loops that leave the list alone.
    const ComponentList& GetComponentList() const;
    virtual bool IsVideo() const = 0;
    /// An ID is given once; undo does not take it back.
    SInt32 TakeNextComponentID() { return static_cast<SInt32>(mNextComponentID++); }

    // Appending, inserting, removing and moving are for steps, and for a chain that is in no project yet. Each acts at
    // once and sends ComponentChainStructureChangedMessage, or throws exInvalidComponentIndex and changes nothing.
    /// Gives the component an ID if it has none.
    void AppendComponent(const IComponentRef& inComponent);
    /// An index one past the end appends. A component that lies in another project is refused, or both would have it.
    void InsertComponent(const PlacedComponent& inPlace);
    /// Finds the component by itself; the index is for the step that puts it back.
    void RemoveComponent(const PlacedComponent& inPlace);
    /// An empty inAfter means the front.
    void MoveComponent(const IComponentRef& inComponent, const IComponentRef& inAfter);

    /// The flags of the defaults that are still to be made. Their meaning is the derived class's.
    UInt32 GetUnmadeDefaults() const { return mUnmadeDefaults; }
    /// Sets their IDs aside now, so that a document is the same whether they have been made or not.
    void SetUnmadeDefaults(UInt32 inDefaults);

    UInt32 GetComponentCount() const override;
    Components GetComponents() const override;
    IComponentRef GetComponent(UInt32 inComponentIndex) const override;
    UInt32 FindComponentIndex(const IComponentRef& inComponent) const override;
    IComponentRef GetComponentByID(SInt32 inID) const override;
    bool HasNonIntrinsicComponents() const override;
    IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) override;

    void SetClipTrackItem(const IClipTrackItemRef& inClipTrackItem) override {}
    void SetSequence(const ISequenceRef& inSequence) override {}
    IActionRef CreateSetSequenceAction(const ISequenceRef& inSequence) override;
    void SetChannelType(ZB::AudioChannelType inChannelType) override {}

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
    /// Writes the section "ComponentChain" with ioComponents, or reads it into the chain.
    void Serialize(StoredPart& ioPart, Components& ioComponents);
    /// Visits the components that exist without allocating, as a step needs it. inVisit must leave the list alone.
    template <class Visit> void ForEachMade(const Visit& inVisit) const
    {
        for (std::size_t index = 0; const IComponentRef component = GetMade(index); ++index) inVisit(component);
    }
    /// Those that a load would put in for the flags. None, if there is no factory or its components are of no use.
    std::vector<PlacedComponent> MakeUsableDefaults(UInt32 inDefaults) const;
    void VisitParts(const PartVisitor& inVisit) override;
    void CompleteLoad(const IProjectLoadSupportRef& inLoadSupport, PostProcessContext& ioContext) override;

    /// Whether the component is of the kind that this chain holds.
    virtual bool Accepts(const IComponentRef& inComponent) const = 0;
    /// Called before a component comes in.
    virtual void Configure(const IComponentRef& inComponent) const {}
    /// Called after each edit of the list. It must not throw.
    virtual void OnComponentsChanged(const ComponentList& inComponents) {}
    /// Asks the host's factory for the defaults, and answers them by rising index; none if there is no factory.
    virtual std::vector<PlacedComponent> MakeDefaults(UInt32 inDefaults) const = 0;
    /// Called for each default once all are in, so that a filter may look at the chain.
    virtual void OnDefaultMade(const IComponentRef& inComponent) const {}
    /// How many components the flags stand for at most.
    virtual UInt32 CountDefaults(UInt32 inDefaults) const = 0;

private:
    void OnChildMessage(const Message& inMessage) override;
    IComponentRef GetMade(std::size_t inIndex) const; // empty past the end
    void PutInDefaults(UInt32 inDefaults);
    void PutIn(const IComponentRef& inComponent, UInt32 inIndex);
    void StructureChanged();

    ComponentList mComponents;
    UInt32 mNextComponentID = 1;
    UInt32 mFirstDefaultID = 0;
    std::atomic<UInt32> mUnmadeDefaults{0};
};
using ComponentChainRef = InterfaceRef<ComponentChain>;

/// Where an effect slot or a send belongs in the chain of a track. The order is: effects, sends, fader, meter, effects,
/// sends, each kind by its index. inComponents must not hold the one that is being placed.
UInt32 FindSlotPosition(const Components& inComponents, bool inIsSend, SInt32 inIndex, bool inPreFader);
}
