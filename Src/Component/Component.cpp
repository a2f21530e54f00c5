/*
 * Keeps the ordered parameter list of a component with its display name, bypass and intrinsic
 * flags, and copies, replaces and stores them. Copying, loading and setting a whole list all fill
 * it through AddParam, which ties each parameter to this component as its child. A child's change
 * arrives in OnChildMessage and leaves as a message that names both the component and the
 * parameter. New lists from outside go through SetParams and the virtual TakeParams, so a derived
 * component can do more with them.
 */
#include <Component/Component.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/ChangeModel.h>
#include <Core/MessagePoolers.h>
#include <Core/OneOwner.h>
#include <Utils/WholeStep.h>
#include <algorithm>

namespace CV {

ComponentParams Component::GetParams() const { return {mParams.begin(), mParams.end()}; }

IComponentParamRef Component::GetParam(UInt32 inIndex) const
{
    QELCORE_ASSERT(inIndex < mParams.size(), "The component has no parameter with that index.");
    // An index past the end gives an empty reference.
    return inIndex < mParams.size() ? mParams[inIndex].Get() : IComponentParamRef();
}

SInt32 Component::GetParamIndex(const IComponentParamRef& inParam) const
{
    // Parameters are compared by identity. An equal clone is not found and gives -1.
    const ComponentParams params = GetParams();
    const auto found = std::ranges::find(params, inParam.Get(), &IComponentParamRef::Get);
    return found == params.end() ? -1 : static_cast<SInt32>(found - params.begin());
}

void Component::AddParam(const IComponentParamRef& inParam)
{
    QELCORE_REQUIRE(inParam != NULL);
    ReserveMore(mParams);
    ChildRef<IComponentParam> child(this);
    child = inParam;
    mParams.push_back(std::move(child));
}

void Component::ReplaceParam(UInt32 inIndex, const IComponentParamRef& inParam)
{
    QELCORE_REQUIRE(inIndex < mParams.size());
    QELCORE_REQUIRE(inParam != NULL);
    mParams[inIndex] = inParam;
}

void Component::SetParams(const ComponentParams& inParams)
{
    ChangeModel(NeedsNoDataLock() ? IDataLockRef() : GetDataLock(), [&] { TakeParams(inParams); });
}

void Component::TakeParams(const ComponentParams& inParams)
{
    // The copy can be edited to look for repeats: {A, B, A} shrinks to two entries against three,
    // and the requirement fails. All checks and the reservation come before RemoveAllParams, so a
    // list that is refused there leaves the old parameters in place.
    ComponentParams params = inParams;
    RemoveRepeats(params);
    QELCORE_REQUIRE(params.size() == inParams.size(), "A component can't hold a parameter twice.");
    for (const IComponentParamRef& param : params) QELCORE_REQUIRE(param != NULL);
    mParams.reserve(params.size());
    RemoveAllParams();
    for (const IComponentParamRef& param : params) AddParam(param);
}

void Component::CopyMatchingParams(const IComponentRef& inComponent)
{
    ComponentParams params = Component::GetParams();
    std::vector<bool> isReplaced(params.size());
    for (const IComponentParamRef& source : inComponent->GetParams()) {
        const UTF16String name = source->GetName();
        if (name.empty()) continue;
        for (std::size_t index = 0; index < params.size(); ++index) {
            // Type and name must both agree, and a place is replaced once. Two sources with the
            // same name and type therefore go to the first and the second such place, not both to
            // the first.
            const bool matches = params[index]->GetType() == source->GetType() && params[index]->GetName() == name;
            if (!matches || isReplaced[index]) continue;
            params[index] = source->Clone();
            isReplaced[index] = true;
            break;
        }
    }
    // Places without a match go back with their own parameter, so the count and the order stay the
    // same.
    SetParams(params);
}

void Component::CopyInit(const Component& inSource)
{
    PropertiesImpl::CopyInit(inSource);
    mDisplayName = inSource.mDisplayName;
    mBypass = inSource.mBypass;
    mIntrinsic = inSource.mIntrinsic;
    mParams.reserve(inSource.mParams.size());
    // Parameters are appended and nothing is cleared, so the target must start without any.
    for (const auto& param : inSource.mParams) AddParam(param->Clone());
}

void Component::SetBypass(bool inBypass)
{
    mBypass = inBypass;
    NotifyChanged();
}

void Component::NotifyChanged() { Notify(ComponentChangedMessage(this)); }

void Component::NotifyParamChanged(const IComponentParamRef& inParam)
{
    Notify(ComponentParamChangedMessage(this, inParam));
}

void Component::OnChildMessage(const Message& inMessage)
{
    if (const auto* const changed = MessageCast<ParamChangedMessage>(inMessage)) NotifyParamChanged(changed->mParam1);
}

void Component::Serialize(StoredPart& ioPart)
{
    StoredPart part = ioPart.Section("Component", 3);
    part.RequireVersion(1, "Component");
    Node::Serialize(part);
    part.Value("ID", AsUnsigned(mID));
    ComponentParams params = part.IsWriting() ? Component::GetParams() : ComponentParams();
    part.Objects("Params", "Param", params);
    part.Value("DisplayName", mDisplayName);
    part.Value("Bypass", mBypass);
    part.Value("Intrinsic", mIntrinsic);
    if (part.IsWriting()) return;
    // A parameter that was stored twice is kept once here, while TakeParams refuses such a list.
    RemoveRepeats(params);
    RemoveAllParams();
    mParams.reserve(params.size());
    for (const IComponentParamRef& param : params) AddParam(Unshare(param));
}

}
