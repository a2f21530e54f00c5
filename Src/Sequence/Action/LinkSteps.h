#pragma once
#include "SequenceSteps.h"
#include <Sequence/Action/GroupActions.h>
#include <Sequence/TrackItemGroup/PersistentGroup.h>

/// What the edits of links and groups have in common. A clip is in one link and one group of its sequence at most.
namespace CV {
using TrackItems = std::vector<TrackItemRef>;

/// A plain group of the clips that now lie where the list says.
TrackItemGroupRef FindListedClips(const Sequence& inSequence, const TrackItemInfoList& inList);

/// Has the item's track drawn again where the item lies.
void AnnounceItemInfo(const Sequence& inSequence, const TrackItem& inItem, const ITransactionRef& inTransaction);
void AnnounceLinkChange(const Sequence& inSequence, const TrackItemRef& inItem, const ITransactionRef& inTransaction);

void DissolveLink(const Sequence& inSequence, const LinkContainerRef& inContainer, const LinkRef& inLink,
                  const ITransactionRef& inTransaction);
/// Takes the item out of its link, if it has one. A link that would keep a single item is dissolved.
void LeaveLink(const SequenceRef& inSequence, const TrackItemRef& inItem, const ITransactionRef& inTransaction);
/// Hands a link from the sequence to a group, or back.
void MoveLink(const Sequence& inSequence, const LinkRef& inLink, const LinkContainerRef& inFrom,
              const LinkContainerRef& inTo, const ITransactionRef& inTransaction);
/// The group leaves the sequence, which gets its links, and lets go of every item.
void DissolveGroup(const SequenceRef& inSequence, const PersistentGroupRef& inGroup,
                   const ITransactionRef& inTransaction);

/// Those of the items that are on a track end up in one link, or one group, if there are two. Whatever is left of
/// their former one takes them in.
void RestoreLink(const SequenceRef& inSequence, const TrackItems& inItems, const ITransactionRef& inTransaction);
void RestoreGroup(const SequenceRef& inSequence, const TrackItems& inItems, const ITransactionRef& inTransaction);
}
