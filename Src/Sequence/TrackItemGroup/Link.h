#pragma once
#include <CV/Core/ClassIDs.h>
#include <CV/Core/ISerializeable.h>
#include <CV/Core/StoredPart.h>
#include <CV/Core/Types.h>
#include <Sequence/TrackItemGroup/ClipItemGroup.h>
#include <UlvoFoundation/Object.h>

namespace CV {

/// Clips that are edited as one: as a rule the video and the audio of one source.
class Link : public ClipItemGroup, public ISerializeable {
    ULVO_DERIVED_OBJECT(Link, ClipItemGroup, ISerializeable, Link)
public:
    static constexpr Guid kInterfaceID{"CA12AE9F-59D9-47A8-AC7A-E1074C8A007E"};
    static constexpr StoredClass kStored{"Link", kLinkClassID, 1};

    Link() : ClipItemGroup(Kind::kLink) {}
    static InterfaceRef<Link> Create();
    /// Another link of the same items, or of their copies, in no container.
    InterfaceRef<Link> Clone(const TrackItemExchange& inExchange = {}) const;

    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override { TrackItemGroup::Serialize(ioPart); }
};
using LinkRef = InterfaceRef<Link>;

}
