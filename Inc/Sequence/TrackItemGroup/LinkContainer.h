#pragma once
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <Sequence/TrackItemGroup/TrackItemGroup.h>
#include <UlvoFoundation/Object.h>
#include <vector>

namespace CV {
class Link;
using LinkRef = InterfaceRef<Link>;
}
namespace CV {
class LinkContainer
    : public UlvoUnknown { // the links of a sequence, a selection or a persistent group, which derive from it. Sends nothing
public:
    static constexpr Guid kInterfaceID{"03962F54-AAEF-4866-8801-3D672E9CDFA5"};
    using Interfaces = Ulvo::InterfaceList<LinkContainer, LinkContainer>;
    virtual void AddLink(const LinkRef& inLink);              // contract: two items
    virtual void RemoveLink(const LinkRef& inLink);           // contract: it is in here
    LinkRef FindLink(const ITrackItemRef& inTrackItem) const; // that holds the clip item; empty: none
    void MergeLink(
        const LinkRef&
            inLink); // its items go into the link that holds its head item, or into a new one; inLink itself is not kept
    UInt32 GetLinkCount() const;
    void GetLinks(std::vector<LinkRef>& outLinks) const; // in order
    void ClearLinks();
    void CopyLinks(const LinkContainer& inSource); // new links of the same items
    void RemapLinks(const TrackItemGroup& inItems);
    void RemoveUnattachedLinks(); // links with fewer than two items on a track go, and such items from the others
    std::vector<LinkRef> TakeTouchedLinks();            // for the action that does the same: only these can need it
    virtual void Sort();                                // after items changed places
    virtual bool IsInDocument() const { return false; } // are its links saved?

    IActionRef CreateAddLinkAction(const LinkRef& inLink);
    IActionRef CreateRemoveLinkAction(const LinkRef& inLink);
    IActionRef CreateRemoveUnattachedLinksAction();
    void Serialize(StoredPart& ioPart); // the section "LinkContainer"
protected:
    LinkContainer() : mLinks(*this) {}
    ~LinkContainer() override = default;

private:
    ClipItemGroupList mLinks;
};
using LinkContainerRef = InterfaceRef<LinkContainer>;
}
