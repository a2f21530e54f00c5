#pragma once
#include <CV/Component/IComponentChain.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>

namespace CV {
/// The part of a clip item or an audio track that holds its chain, as a child of the owner's node. The owner hears the
/// chain in OnChildMessage, and leads the passes of a load on to it.
class ComponentOwner : public IComponentOwner {
public:
    static constexpr Guid kInterfaceID{"2BFB3E2E-E9FA-4EA9-A553-26911DA01301"};
    using Interfaces = Ulvo::InterfaceList<ComponentOwner, IComponentOwner, ComponentOwner>;

    IComponentChainRef GetComponentChain() const override { return mComponents; }
    /// Takes the chain, in place of a former one.
    void Init(const IComponentChainRef& inComponents);
    /// Takes a copy of the source's chain.
    void CopyInit(const ComponentOwner& inSource);
    /// Writes or reads the section "ComponentOwner". A document may bring no chain.
    void Serialize(StoredPart& ioPart);
    /// Call it after a copy, and after the chain's pass of a load: before that there are no filters to tell.
    void SetClipTrackItemOnComponents(const IClipTrackItemRef& inClipTrackItem);
    /// Moves all keyframes outside the history. Take the steps back if it fails, or what comes after it.
    virtual void OffsetKeyframes(const TickTime& inOffset, const ITransactionRef& inSteps);

protected:
    explicit ComponentOwner(Node* inNode) : mComponents(inNode) {}

private:
    ChildRef<IComponentChain> mComponents;
};
using ComponentOwnerRef = InterfaceRef<ComponentOwner>;
}
