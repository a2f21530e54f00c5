#pragma once
#include <CV/Core/Types.h>
#include <string>

namespace CV {
class ISequencePrivate;
using ISequencePrivateRef = InterfaceRef<ISequencePrivate>;
}
namespace CV {
class ISequencePrivate : public UlvoUnknown { // for actions, and for the passes of a load or save
public:
    static constexpr Guid kInterfaceID{"B65A05E0-64C3-42F3-B448-330D627E27B2"};
    virtual IActionRef CreateDeleteChildClipsAction(const IMasterClipRef& inMasterClip, const Guid& inMediaType,
                                                    bool inRipple) = 0;
    virtual IActionRef CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple,
                                               const Guid& /* not read */, bool inKeepLockedItems) = 0;
    virtual IActionRef CreateSetInUseAction(bool inInUse) = 0; // and that of its child clips
    virtual IActionRef CreateSetSequenceIDAction(UInt32 inSequenceID) = 0;
    virtual void SetSequenceID(UInt32 inSequenceID) = 0;
    virtual void SetInUse(bool inInUse) = 0;
    virtual bool IsInUse() const = 0; // it belongs to a project
    virtual std::string
    GetLoadedTrackGroupObjectID(const Guid& inMediaType) const = 0; // in the document that it came from; empty: none
};
}
