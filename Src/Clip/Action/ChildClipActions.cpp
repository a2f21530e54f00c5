#include <CV/Clip/IMasterClip.h>
#include <Clip/ChildClip.h>
#include <Core/Action.h>

namespace CV {

using SetChildClipMasterClipAction = SetValueAction<&ChildClip::GetMasterClip, &ChildClip::SetMasterClip>;
using SetChildClipNameAction = SetValueAction<&ChildClip::GetName, &ChildClip::SetName>;

IActionRef ChildClip::CreateSetMasterClipAction(const IMasterClipRef& inMasterClip)
{
    return CreateAction(SetChildClipMasterClipAction(this, inMasterClip));
}

IActionRef ChildClip::CreateSetNameAction(const UTF16String& inName)
{
    return CreateAction(SetChildClipNameAction(this, inName));
}

}
