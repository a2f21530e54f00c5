#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <UlvoFoundation/Object.h>

namespace CV {
class Link : public ClipItemGroup,
             public ISerializeable { // clips that are edited as one: as a rule the video and the audio of one source
    ULVO_DERIVED_OBJECT(Link, ClipItemGroup, ISerializeable, Link)
public:
    static constexpr Guid kInterfaceID{"CA12AE9F-59D9-47A8-AC7A-E1074C8A007E"};
    static InterfaceRef<Link> Create();
    InterfaceRef<Link> Clone() const; // of the same items
    bool IsLink() const override { return true; }
    static constexpr StoredClass kStored{"Link", kLinkClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override { ClipItemGroup::Serialize(ioPart); }
};
using LinkRef = InterfaceRef<Link>;
}
