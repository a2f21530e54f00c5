#pragma once
#include <CV/Core/Types.h>
#include <CV/Sequence/ITrackItem.h>
#include <CV/Sequence/ITrackItemGroup.h>

namespace CV {

/// The items that an edit works on, with the links and groups among them. Ask it for ITrackItemGroup to list them.
///
/// The items are those of the tracks, but the links and groups are the selection's own: changing a selection never
/// changes a sequence. One that is kept from edit to edit goes by where its items are now, and edits of the tracks pass
/// over those that have left them. Changes happen at once, send no message and cannot be undone. Use it on the main
/// thread.
class ITrackItemSelection : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"D94E3645-D784-4207-976E-4007D628BC13"};

    /// Adds this item alone, without those that are linked to it. It must not be an empty item.
    virtual void AddItem(const ITrackItemRef& inItem) = 0;
    /// The fast way to add many. It does not look for empty items. Those that are selected already stay so once.
    virtual void AddItems(const TrackItemList& inItems) = 0;
    /// The item must be selected. It leaves its link and its group too; one that is left with a single item goes.
    virtual void RemoveItem(const ITrackItemRef& inItem) = 0;

    /// Selects the items of a link, such as ISequence::GetLink answers, and links them in the selection.
    virtual void AddLink(const ITrackItemGroupRef& inLink) = 0;
    /// Removes those items of the link that are selected.
    virtual void RemoveLink(const ITrackItemGroupRef& inLink) = 0;
    /// The selection's link that holds the clip item, or an empty reference. With inSearchGroups, a link inside the
    /// item's group counts too.
    virtual ITrackItemGroupRef FindLink(const ITrackItemRef& inItem, bool inSearchGroups) const = 0;

    /// Selects the items of a group, such as ISequence::GetGroup answers, and groups and links them in the same way.
    virtual void AddGroup(const ITrackItemGroupRef& inGroup) = 0;
    /// Removes those items of the group that are selected.
    virtual void RemoveGroup(const ITrackItemGroupRef& inGroup) = 0;
    /// The selection's group that holds the clip item, or an empty reference.
    virtual ITrackItemGroupRef FindGroup(const ITrackItemRef& inItem) const = 0;

    virtual void Clear() = 0;

    /// Another selection of the same items.
    virtual ITrackItemSelectionRef Clone() const = 0;
    /// A selection of copies of the items, linked and grouped alike and on no track: what a clipboard keeps. Clone the
    /// clipboard again for each paste, which puts the copies themselves onto the tracks. In another project they play, too,
    /// but no bin there has their master clips: add clones of the bin items, and call IClipTrackItem::SwitchMasterClip for
    /// the copies before they are pasted.
    virtual ITrackItemSelectionRef CloneWithItemCopies() const = 0;
};

}
