#pragma once
#include <CV/Component/IComponentChain.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Core/Node.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class ComponentOwner : public IComponentOwner { // the part of a clip item or audio track that holds its chain
public:
    using Interfaces = Ulvo::InterfaceList<ComponentOwner, IComponentOwner>;
    IComponentChainRef GetComponentChain() const override { return mComponents; }
    void Init(const IComponentChainRef& inComponents); // takes the chain. Contract: not empty
    void CopyInit(const ComponentOwner& inSource);     // takes a copy of the source's chain
    void Serialize(StoredPart& ioPart);                // the section "ComponentOwner"
    void
    SetClipTrackItemOnComponents(const IClipTrackItemRef& inClipTrackItem); // after a copy, and after the chain's pass
protected:
    explicit ComponentOwner(Node* inNode) : mComponents(inNode) {}

private:
    ChildRef<IComponentChain> mComponents;
};
}
