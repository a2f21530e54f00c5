#pragma once
#include <CV/Component/IComponent.h>
#include <CV/Component/IComponentParam.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Core/Node.h>
#include <Core/ProjectPasses.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {
class IComponentPrivate;
using IComponentPrivateRef = InterfaceRef<IComponentPrivate>;
}
namespace CV {
class IComponentPrivate : public UlvoUnknown { // every component answers it, and IProjectPasses
public:
    static constexpr Guid kInterfaceID{"13937351-4F9F-4C12-875F-6D72605066D3"};
    virtual SInt32 GetID() const = 0;
    virtual void SetID(SInt32 inID) = 0; // at once, without message
    virtual IActionRef CreateSetIDAction(SInt32 inID) = 0;
    virtual IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) = 0;
};

class Component : public IComponent,
                  public IComponentPrivate,
                  public Node,
                  public ProjectPasses { // the base of every component
public:
    static constexpr Guid kInterfaceID{"75929E4E-2D02-4023-9783-A09F1FA38A2F"};
    using Interfaces = Ulvo::InterfaceList<Component, IComponent, IComponentPrivate, Node, ProjectPasses, Component>;
    void AddParam(const IComponentParamRef& inParam); // at the end; makes it a child. Contract: not empty
    void ReplaceParam(UInt32 inIndex, const IComponentParamRef& inParam);
    void RemoveAllParams();
    void SetDisplayName(const UTF16String& inDisplayName);
    void SetBypass(bool inBypass); // notifies
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset);
    void Serialize(StoredPart& ioPart); // the section "Component"
    UTF16String GetDisplayName() const override;
    SInt32 GetID() const override;
    UInt32 GetParamCount() const override;
    ComponentParams GetParams() const override;
    IComponentParamRef GetParam(UInt32 inIndex) const override;
    SInt32 GetParamIndex(const IComponentParamRef& inParam) const override;
    bool IsBypassed() const override;
    IActionRef CreateSetBypassAction(bool inBypass) override;
    bool IsIntrinsic() const override;
    void SetIntrinsic(bool inIntrinsic) override;
    bool GetFilterFlag() const override;
    SInt32 GetPresetCount() const override;
    SInt32 GetCurrentPreset() const override;
    void SetCurrentPreset(SInt32 inPreset) override;
    std::vector<UTF16String> GetPresetNames() const override;
    IActionRef CreateResetParamValuesAction(const TickTime& inTime, SInt32 inPreset, bool inIgnoreEmpty) override;
    IActionRef CreateKeyframeTimeTransformAction(const ZB::ITimeTransformRef& inFromTimeTransform,
                                                 const ZB::ITimeTransformRef& inToTimeTransform) override;
    void CopyMatchingParams(const IComponentRef& inComponent) override;
    void NotifyParamChanged(const IComponentParamRef& inParam) override;
    void SetParams(const ComponentParams& inParams) override;
    void SetID(SInt32 inID) override;
    IActionRef CreateSetIDAction(SInt32 inID) override;
    IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) override;

protected:
    Component() : Node("Component") {}
    bool NeedsNoDataLock() const { return GetMediaType() == kMediaType_Video; } // so for all edits of video components
    void CopyInit(const Component& inSource);               // all but the ID; with copies of the parameters
    void OnChildMessage(const Message& inMessage) override; // a parameter's change goes to NotifyParamChanged
private:
    std::vector<ChildRef<IComponentParam>> mParams;
    UTF16String mDisplayName;
    SInt32 mID = 0;
    bool mBypass = false, mIntrinsic = false;
};
using ComponentRef = InterfaceRef<Component>;

template <class T> IComponentRef CloneComponent(const T& inSource) // a class's Clone, by its CopyInit
{
    const auto copy = Ulvo::MakeObject<T>();
    copy->CopyInit(inSource);
    return copy;
}
}
