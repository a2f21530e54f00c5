#pragma once
#include <CV/Core/Types.h>
#include <string>

namespace CV {

/// A sequence as its project sees it, when it takes it in, numbers it and lets it go.
class ISequencePrivate : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"B65A05E0-64C3-42F3-B448-330D627E27B2"};

    /// Removes every item that plays the master clip, from locked tracks too.
    virtual IActionRef CreateDeleteChildClipsAction(const IMasterClipRef& inMasterClip, const Guid& inMediaType,
                                                    bool inRipple) = 0;
    /// With inKeepLockedItems the items on locked tracks stay selected, and so are removed too. The GUID is not used.
    virtual IActionRef CreateRemoveItemsAction(const ITrackItemSelectionRef& inSelection, bool inRipple, const Guid&,
                                               bool inKeepLockedItems) = 0;
    /// Marks the sequence and all clips on its tracks.
    virtual IActionRef CreateSetInUseAction(bool inInUse) = 0;
    virtual IActionRef CreateSetSequenceIDAction(UInt32 inSequenceID) = 0;
    /// Only stores the value: for the step of an action.
    virtual void SetSequenceID(UInt32 inSequenceID) = 0;
    /// Marks the sequence and all clips on its tracks: for the step of an action.
    virtual void SetInUse(bool inInUse) = 0;
    /// Whether it belongs to a project.
    virtual bool IsInUse() const = 0;
    /// The ID that the track group had in the document from which the fast reader made the sequence; else empty.
    virtual std::string GetLoadedTrackGroupObjectID(const Guid& inMediaType) const = 0;
};
using ISequencePrivateRef = InterfaceRef<ISequencePrivate>;

}
