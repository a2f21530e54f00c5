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
/// What a chain or a track needs of a component. Every component answers it, and IProjectPasses.
class IComponentPrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"13937351-4F9F-4C12-875F-6D72605066D3"};

    virtual SInt32 GetID() const = 0;
    /// Acts at once, without undo or message.
    virtual void SetID(SInt32 inID) = 0;
    virtual IActionRef CreateSetIDAction(SInt32 inID) = 0;
    virtual IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) = 0;
};
using IComponentPrivateRef = InterfaceRef<IComponentPrivate>;

/// The base of every component. It holds the parameters as its children, none of them empty or twice, and passes their
/// changes on. Edits of keyframes go through GetParams, so they also reach what a derived class lists there.
/// A derived class writes CopyInit and Serialize around those here, and Clone as MakeCopy(*this).
class Component : public IComponent, public IComponentPrivate, public Node, public ProjectPasses {
public:
    static constexpr Guid kInterfaceID{"75929E4E-2D02-4023-9783-A09F1FA38A2F"};
    using Interfaces = Ulvo::InterfaceList<Component, IComponent, IComponentPrivate, Node, ProjectPasses, Component>;

    void AddParam(const IComponentParamRef& inParam);
    void ReplaceParam(UInt32 inIndex, const IComponentParamRef& inParam);
    void RemoveAllParams() { mParams.clear(); }
    void SetDisplayName(const UTF16String& inDisplayName) { mDisplayName = inDisplayName; }
    /// Sends ComponentChangedMessage.
    void SetBypass(bool inBypass);
    IActionRef CreateRippleAction(const TickTime& inPosition, const TickTime& inOffset);
    /// Writes or reads the section "Component".
    void Serialize(StoredPart& ioPart);

    UTF16String GetDisplayName() const override { return mDisplayName; }
    SInt32 GetID() const override { return mID; }
    UInt32 GetParamCount() const override { return static_cast<UInt32>(mParams.size()); }
    ComponentParams GetParams() const override;
    IComponentParamRef GetParam(UInt32 inIndex) const override;
    SInt32 GetParamIndex(const IComponentParamRef& inParam) const override;
    bool IsBypassed() const override { return mBypass; }
    IActionRef CreateSetBypassAction(bool inBypass) override;
    bool IsIntrinsic() const override { return mIntrinsic; }
    void SetIntrinsic(bool inIntrinsic) override { mIntrinsic = inIntrinsic; }
    bool GetFilterFlag() const override { return false; }
    SInt32 GetPresetCount() const override { return 0; }
    SInt32 GetCurrentPreset() const override { return 0; }
    void SetCurrentPreset(SInt32 inPreset) override {}
    std::vector<UTF16String> GetPresetNames() const override { return {}; }
    IActionRef CreateResetParamValuesAction(const TickTime& inTime, SInt32 inPreset, bool inIgnoreEmpty) override;
    IActionRef CreateKeyframeTimeTransformAction(const ZB::ITimeTransformRef& inFromTimeTransform,
                                                 const ZB::ITimeTransformRef& inToTimeTransform) override;
    void CopyMatchingParams(const IComponentRef& inComponent) override;
    void NotifyParamChanged(const IComponentParamRef& inParam) override;
    void SetParams(const ComponentParams& inParams) override;

    void SetID(SInt32 inID) override { mID = inID; }
    IActionRef CreateSetIDAction(SInt32 inID) override;
    IActionRef CreateOffsetKeyframesAction(const TickTime& inOffset) override;

protected:
    Component() : Node("Component") {}
    /// Renderers read audio components, but only snapshots of video ones.
    bool NeedsNoDataLock() const { return GetMediaType() == kMediaType_Video; }
    /// Takes all but the ID, with copies of the parameters.
    void CopyInit(const Component& inSource);
    /// What SetParams does under the locks. A derived class tells its filter.
    virtual void TakeParams(const ComponentParams& inParams);
    void NotifyChanged();
    void OnChildMessage(const Message& inMessage) override;

private:
    std::vector<ChildRef<IComponentParam>> mParams;
    UTF16String mDisplayName;
    SInt32 mID = 0;
    bool mBypass = false;
    bool mIntrinsic = false;
};
using ComponentRef = InterfaceRef<Component>;
}
