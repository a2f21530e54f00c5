/*
 * Turns changes of a property into actions that can be undone. The Create methods capture the
 * store, the key and the new property, and Commit adds a step that also holds the property being
 * replaced. Do and Undo differ only in which of the two they pass to Store.
 */
#include "Property.h"
#include <CV/Core/ChangeMessage.h>
#include <CV/Core/ISerializeable.h>
#include <Core/Action.h>
#include <Core/Node.h>

namespace CV {

namespace {

using PropertiesImplRef = InterfaceRef<PropertiesImpl>;

// The object whose property a step changes. A root owns the history that the step will lie in, so it is not kept alive
// by it.
class PropertyOwner {
public:
    explicit PropertyOwner(const PropertiesImplRef& inStore)
    {
        const INodePrivateRef node(inStore);
        if (node && node->GetRootNode() == node.Get()) mRoot = Ulvo::WeakReference(inStore);
        // Other nodes, and stores that are no node, are held strongly so that the step can still
        // reach them.
        if (!mRoot) mStore = inStore;
    }
    PropertiesImplRef GetStore() const { return mStore ? mStore : PropertiesImplRef(mRoot.Get()); } // empty: it is gone
private:
    PropertiesImplRef mStore;
    Ulvo::WeakReference mRoot;
};

struct SetProperty {
    PropertyOwner mOwner;
    ImmutableString mKey;
    PropertyPtr mNewProperty, mOldProperty; // empty: none

    void Do() { Store(mNewProperty); }
    void Undo() { Store(mOldProperty); }
    void Store(const PropertyPtr& inProperty)
    {
        const PropertiesImplRef store = mOwner.GetStore();
        if (!store) return;
        // Set before notifying, so that a listener asking the store sees the new state. A store
        // without NotificationImpl changes silently.
        store->SetProperty(mKey, inProperty);
        if (const NotificationImplRef notification{store}) notification->Notify(PropertyChangedMessage({store, mKey}));
    }
};

struct SetPropertyAction {
    PropertiesImplRef mStore;
    ImmutableString mKey;
    PropertyPtr mProperty; // empty: to clear it
    void Commit(const ITransactionRef& inTransaction) const
    {
        // The old property is read at commit, not when the action was created: if A became B in
        // between, Undo brings back B.
        AddStep(inTransaction, SetProperty{PropertyOwner(mStore), mKey, mProperty, mStore->GetProperty(mKey)});
    }
};

}

IActionRef PropertyActionsImpl::CreateSetSerializeableValueAction(const ImmutableString& inKey,
                                                                  const SerializeableValueBase& inValue)
{
    return CreateAction(SetPropertyAction{this, inKey, CreateProperty(inValue, /*inPersistent=*/true)},
                        kNeedsNoDataLock);
}

IActionRef PropertyActionsImpl::CreateSetOpaqueAction(const ImmutableString& inKey, const ISerializeableRef& inValue)
{
    QELCORE_REQUIRE(inValue != NULL);
    // The object is written out here, so changes made to it before the commit are not included.
    return CreateAction(SetPropertyAction{this, inKey, CreateProperty(*inValue.Get())}, kNeedsNoDataLock);
}

IActionRef PropertyActionsImpl::CreateClearValueAction(const ImmutableString& inKey)
{
    return CreateAction(SetPropertyAction{this, inKey, {}}, kNeedsNoDataLock);
}

}
