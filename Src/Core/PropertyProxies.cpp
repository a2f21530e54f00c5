#include <CV/Core/IAction.h>
#include <Core/PropertyProxies.h>

namespace CV {

void PropertiesProxy::SetTarget(const IPropertiesRef& inTarget)
{
    // A null target is refused here, so a proxy can be pointed at another object later but not
    // emptied.
    QELCORE_REQUIRE(inTarget != NULL);
    mTarget = inTarget;
}

const IPropertiesRef& PropertiesProxy::GetTarget() const
{
    // Catches a call that arrives before SetTarget; the forwarding methods below rely on this
    // check and make none of their own.
    QELCORE_ASSERT(mTarget != NULL);
    return mTarget;
}

bool PropertiesProxy::GetSerializeableValue(const ImmutableString& inKey, SerializeableValueBase& ioValue)
{
    return GetTarget()->GetSerializeableValue(inKey, ioValue);
}
bool PropertiesProxy::GetBinaryData(const ImmutableString& inKey, ZB::BinaryData& outData)
{
    return GetTarget()->GetBinaryData(inKey, outData);
}
bool PropertiesProxy::GetOpaqueUnknown(const ImmutableString& inKey, UlvoUnknownRef& ioValue)
{
    return GetTarget()->GetOpaqueUnknown(inKey, ioValue);
}
void PropertiesProxy::SetSerializeableValue(const ImmutableString& inKey, const SerializeableValueBase& inValue,
                                            bool inPersistent)
{
    GetTarget()->SetSerializeableValue(inKey, inValue, inPersistent);
}
void PropertiesProxy::SetBinaryData(const ImmutableString& inKey, const ZB::BinaryData& inData, bool inPersistent)
{
    GetTarget()->SetBinaryData(inKey, inData, inPersistent);
}
void PropertiesProxy::SetOpaqueUnknown(const ImmutableString& inKey, const UlvoUnknownRef& inValue, bool inPersistent)
{
    GetTarget()->SetOpaqueUnknown(inKey, inValue, inPersistent);
}
void PropertiesProxy::ClearValue(const ImmutableString& inKey) { GetTarget()->ClearValue(inKey); }
bool PropertiesProxy::PropertyExists(const ImmutableString& inKey) { return GetTarget()->PropertyExists(inKey); }
void PropertiesProxy::CloneProperties(InterfaceRef<IProperties>& outProperties)
{
    GetTarget()->CloneProperties(outProperties);
}
bool PropertiesProxy::CopyProperty(const UlvoUnknownRef& inSource, const ImmutableString& inKey)
{
    return GetTarget()->CopyProperty(inSource, inKey);
}

void PropertyActionsProxy::SetTarget(const UlvoUnknownRef& inObject)
{
    // Asks the object for the actions interface first, so that an object without it is refused
    // before the base's target changes.
    const IPropertyActionsRef inTarget(inObject);
    QELCORE_REQUIRE(inTarget != NULL);
    // The base keeps its own reference and checks that the object has IProperties too. Without
    // this call the inherited getters and setters would have no target.
    PropertiesProxy::SetTarget(IPropertiesRef(inObject));
    mTarget = inTarget;
}

// Hides the base's GetTarget for the methods below; the inherited ones still use the base's.
const IPropertyActionsRef& PropertyActionsProxy::GetTarget() const
{
    QELCORE_ASSERT(mTarget != NULL);
    return mTarget;
}

IActionRef PropertyActionsProxy::CreateSetSerializeableValueAction(const ImmutableString& inKey,
                                                                   const SerializeableValueBase& inValue)
{
    return GetTarget()->CreateSetSerializeableValueAction(inKey, inValue);
}
IActionRef PropertyActionsProxy::CreateSetOpaqueAction(const ImmutableString& inKey,
                                                       const InterfaceRef<ISerializeable>& inValue)
{
    return GetTarget()->CreateSetOpaqueAction(inKey, inValue);
}
IActionRef PropertyActionsProxy::CreateClearValueAction(const ImmutableString& inKey)
{
    return GetTarget()->CreateClearValueAction(inKey);
}

void NotificationProxy::SetTarget(const INotificationRef& inTarget)
{
    QELCORE_REQUIRE(inTarget != NULL);
    mTarget = inTarget;
}

ImmutableString NotificationProxy::GetStationID()
{
    QELCORE_ASSERT(mTarget != NULL);
    return mTarget->GetStationID();
}

}
