/*
 * Adds to the property store a way to change it by actions: a caller asks for an action here and
 * gives it to an executor, instead of calling the inherited setters directly.
 */
#pragma once
#include <CV/Core/IProperties.h>
#include <Core/PropertiesImpl.h>

namespace CV {
/// A store of properties that can be changed by actions.
class PropertyActionsImpl : public IPropertyActions, public PropertiesImpl {
public:
    using Interfaces = Ulvo::InterfaceList<PropertyActionsImpl, IPropertyActions, PropertiesImpl>;
    UlvoUnknownRef GetOwnerUnknown() { return UlvoUnknownRef(this); }
    IActionRef CreateSetSerializeableValueAction(const ImmutableString& inKey,
                                                 const SerializeableValueBase& inValue) override;
    // Takes an ISerializeable, while the inherited SetOpaqueUnknown accepts an unknown.
    IActionRef CreateSetOpaqueAction(const ImmutableString& inKey,
                                     const InterfaceRef<ISerializeable>& inValue) override;
    IActionRef CreateClearValueAction(const ImmutableString& inKey) override;
};
}
