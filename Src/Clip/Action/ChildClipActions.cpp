/*
 * Makes the actions that give a child clip another master clip or another name, both built by
 * SetValueAction from a getter and a setter.
 */
#include <CV/Clip/IMasterClip.h>
#include <Clip/ChildClip.h>
#include <Core/Action.h>
#include <Sequence/Nesting.h>

namespace CV {

struct SetChildClipMasterClipAction {
    ChildClipRef mChildClip;
    IMasterClipRef mMasterClip;
    void Commit(const ITransactionRef& inTransaction) const
    {
        using SetMasterClip = SetValueAction<&ChildClip::GetMasterClip, &ChildClip::SetMasterClip>;
        // Checked at commit, since the nesting may have changed after the action was created, and
        // before any step is added.
        RequireNoCircle(*mChildClip.Get(), mMasterClip);
        SetMasterClip(mChildClip, mMasterClip).Commit(inTransaction);
    }
};
using SetChildClipNameAction = SetValueAction<&ChildClip::GetName, &ChildClip::SetName>;

IActionRef ChildClip::CreateSetMasterClipAction(const IMasterClipRef& inMasterClip)
{
    return CreateAction(SetChildClipMasterClipAction{this, inMasterClip});
}

IActionRef ChildClip::CreateSetNameAction(const UTF16String& inName)
{
    return CreateAction(SetChildClipNameAction(this, inName));
}

}
