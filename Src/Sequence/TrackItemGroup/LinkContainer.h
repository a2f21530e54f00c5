#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <Sequence/TrackItemGroup/Link.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {

/// The links of a sequence, a selection or a persistent group, which derive from it. Its operations change it at once
/// and send nothing; the actions that it makes are the undoable forms.
class LinkContainer : public UlvoUnknown {
public:
    static constexpr Guid kInterfaceID{"03962F54-AAEF-4866-8801-3D672E9CDFA5"};
    using Interfaces = Ulvo::InterfaceList<LinkContainer, LinkContainer>;

    UInt32 GetLinkCount() const { return mLinks.GetCount(); }
    /// All links, in the order of their head items. This sorts the whole list: an edit asks FindLink instead.
    void GetLinks(std::vector<LinkRef>& outLinks) const;
    /// The link that holds the clip item, or an empty reference.
    LinkRef FindLink(const ITrackItemRef& inTrackItem) const;

    /// The link must hold two items and stand in no container.
    void AddLink(const LinkRef& inLink);
    /// Removes the link, or else the one with the same head item. There must be one.
    void RemoveLink(const LinkRef& inLink);
    /// Undoes RemoveLink, however few items the link had left by then. One that stands in a container stays there.
    void RestoreLink(const LinkRef& inLink) { mLinks.Restore(inLink); }
    /// Undoes AddLink. A link that is not here any more is left alone.
    void WithdrawLink(const LinkRef& inLink) { mLinks.Withdraw(*inLink.Get()); }
    /// Puts the items of inLink into the link that holds its head item, or into a new one. inLink is not kept.
    void MergeLink(const LinkRef& inLink);
    void ClearLinks() { mLinks.Clear(); }
    /// Adds a clone of each link of inSource, with the same items or the copies of these.
    void CopyLinks(const LinkContainer& inSource, const TrackItemExchange& inExchange = {})
    {
        mLinks.AddClones<Link>(inSource.mLinks, inExchange);
    }
    /// Drops the links between clips that the document no longer links.
    void DropOutdatedLinks();
    /// Dissolves the links with fewer than two items on a track; the others lose the items that are on none.
    void RemoveUnattachedLinks();
    /// The next link that RemoveUnattachedLinks would change, or an empty reference. The caller must clean it up.
    LinkRef TakeTouchedLink() { return static_cast<Link*>(mLinks.TakeTouched()); }
    /// Has the links put in order now, and not only when they are read.
    void Sort() { mLinks.GetAll(); }

    IActionRef CreateAddLinkAction(const LinkRef& inLink);
    IActionRef CreateRemoveLinkAction(const LinkRef& inLink);
    IActionRef CreateRemoveUnattachedLinksAction();

    /// The section "LinkContainer".
    void Serialize(StoredPart& ioPart);
    /// After a load: each item stays in one link, and only if inOwnItems takes it; links of fewer than two go.
    void RepairLinks(const TrackItemFilter& inOwnItems) { mLinks.Repair(inOwnItems); }

protected:
    explicit LinkContainer(bool inIsInDocument = false) : mLinks(inIsInDocument) {}
    ~LinkContainer() override = default;
    void SetLinksInDocument(bool inIsInDocument) noexcept { mLinks.SetInDocument(inIsInDocument); }

private:
    ClipItemGroupList mLinks;
};
using LinkContainerRef = InterfaceRef<LinkContainer>;

}
